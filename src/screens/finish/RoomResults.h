#pragma once
// What the results of all matches in rooms share: the best three on their drums, and that nobody holds up the team who
// stays with the results for long.

#include "src/parts/windows/BaseGame.h"

struct Winner {
    Winner(const Json& result, const Json& looks);  // `looks`: the player's extraInfo; empty for the usual ones
    std::string accid, nickname, headUrl;
    int64_t frame, pendant;
    int64_t skin = 1;
    std::string line;  // below the name
};

class RoomResults : public BaseGame {
protected:
    void showPodium(const char* layout, const std::vector<Winner>& best, std::function<void()> next);
    void leaveTeamLater();
    virtual Json leaveParams() const;  // what LeaveTeam says
    void leaveTeam() const;
};

constexpr int kResultNameWidth = 14;  // width; a Chinese character counts 2
constexpr double kLeaveSeconds = 0.01;
