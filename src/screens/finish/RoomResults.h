#pragma once
// The base class of the results of matches with other players. It shows the best three, and takes a player who stays
// too long out of the team, so that the others can continue.

#include "src/parts/windows/BaseGame.h"

struct Winner {
    Winner(const Json& result, const Json& extraInfo);  // `extraInfo`: the player's avatar frame and pendant
    std::string accid, nickname, headUrl;
    int64_t frame, pendant;
    int64_t skin = 1;
    std::string line;  // the text below the name
};

class RoomResults : public BaseGame {
protected:
    // `next`: called when the player taps
    void showPodium(const char* layout, const std::vector<Winner>& winners, std::function<void()> next);
    void leaveTeamLater();             // after some seconds, with a toast
    virtual Json leaveParams() const;  // content of the message `LeaveTeam`
    void leaveTeam() const;
};

constexpr int kResultNameWidth = 14;  // in half-width characters; a Chinese one counts as two
constexpr double kLeaveSeconds = 0.01;
