#pragma once
// The computer snakes of a match: who they are, when new ones come, and who of them may go hunting.

#include <vector>

#include "match/SnakeAi.h"

namespace arena {
struct CrowdRules {
    int snakes = 30;
    double firstHuntSeconds = 60;            // seconds until the first of them may hunt the player
    double longest = 2600;                   // of those that are there from the start
    double timid = 0.35, greedy = 0.4;       // shares; the others are hunters
    int respawnTicks = 2 * kTicksPerSecond;  // until a dead one is replaced
    double spawnDistance = 1250;             // from the player, when it appears
    double growth = 0;                       // the share that food is worth more to them
    double keptShare = 0.6;                  // of the length, by those of a room
    std::vector<int> skins{1};
    std::vector<std::string> names;
    // Those of a room: known players, who come back as themselves. There are as many snakes as these, then.
    struct Identity {
        std::string name;
        int skin = 1, team = 0;
    };
    std::vector<Identity> roomPlayers;
};

class Crowd {
public:
    Crowd(CrowdRules rules, World& world, std::vector<int> players, uint64_t seed);  // the players' snakes

    void tick();  // before the world's
    bool isHunting(int snake, int prey) const;
    // One more, with a task of its own.
    Snake& addSnake(Temper temper, double length, Vec2 head, double heading);
    void hunt(int hunter, int prey, double seconds);
    void startCircle(int snake);

private:
    struct Member {
        int snake;
        SnakeAi ai;
        int deadTicks = 0;
    };
    double newLength();
    Temper newTemper();
    CrowdRules::Identity newIdentity();
    void respawn(Member& member);
    void sendHunter(int prey, int64_t& next);
    std::optional<Vec2> onlyPlayerHead() const;  // where that head is; none: several play

    CrowdRules rules_;
    World& world_;
    std::vector<int> players_;
    Chance chance_;
    std::vector<Member> members_;
    size_t nextName_ = 0;
    std::vector<int64_t> nextHunts_;  // by player
};
}  // namespace arena
