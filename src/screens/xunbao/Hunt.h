#pragma once
// The treasure hunt as the player's data has it (PD::treasureData): what a turn of the helm costs, what may be won, and
// the chests on the way.

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct HuntChest {
    enum Status { unmet = -1, claimable, claimed };
    explicit HuntChest(const Json& record);
    int64_t value;  // that opens it
    Status status;
    bool needsAd;
    int level;  // of its looks
    Json props;
};

struct TreasureHunt {
    explicit TreasureHunt(const Json& details);
    bool needsAd() const { return adDraws.contains(value + 1); }
    bool hasRedDot() const;  // a try is left, or a chest can be claimed

    std::string rules;
    double price;  // in diamonds; 0: it takes tries
    int64_t triesLeft, value;
    std::set<int64_t> adDraws;  // draws that want one first
    struct Prize {
        int64_t id;
        Json num;
    };
    std::vector<Prize> prizes;
    std::vector<HuntChest> chests;
};

// What an answer has changed, whether or not the screen is still there.
void storeHuntDraw(const Json& reply);
void storeClaimedChest(int64_t value);
void endHunt();  // the server says that it is over
