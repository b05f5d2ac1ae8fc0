#pragma once
// The treasure hunt, as PD::treasureData holds it: the price of a draw, the prizes, and the chests that the player
// reaches by drawing.

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct HuntChest {
    enum Status { unmet = -1, claimable, claimed };
    explicit HuntChest(const Json& record);
    int64_t value;  // number of draws that opens it
    Status status;
    bool needsAd;
    int level;  // number in the names of its pictures
    Json props;
};

struct TreasureHunt {
    explicit TreasureHunt(const Json& details);
    bool needsAd() const { return adDraws.contains(value + 1); }
    bool hasRedDot() const;  // a try is left, or a chest can be claimed

    std::string rules;
    double price;               // in diamonds; 0: a draw uses up a try
    int64_t triesLeft, value;   // `value`: number of draws so far
    std::set<int64_t> adDraws;  // numbers of the draws for which the player must watch an ad
    struct Prize {
        int64_t id;
        Json num;
    };
    std::vector<Prize> prizes;
    std::vector<HuntChest> chests;
};

// These functions store what a reply has changed. Call them even if the screen has closed.
void storeHuntDraw(const Json& reply);
void storeClaimedChest(int64_t value);
void endHunt();  // the server has said that the hunt is over
