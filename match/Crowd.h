#pragma once
// The computer snakes of a match: their names and skins, when new ones appear, and which of them hunt a player.

#include <vector>

#include "match/SnakeAi.h"

namespace arena {
struct CrowdRules {
    int snakes = 30;
    double firstHuntSeconds = 60;                 // until the players may be hunted
    double maxLength = 2600;                      // of new snakes
    double timidShare = 0.35, greedyShare = 0.4;  // the others are hunters
    int respawnTicks = 2 * kTicksPerSecond;       // until a new snake replaces a dead one
    double spawnDistance = 1250;                  // from the player to the place of a new snake
    double growth = 0;                            // share added to the value of their food
    double keptShare = 0.6;                       // of the length, when a computer snake of a room revives
    std::vector<int> skins{1};
    std::vector<std::string> names;
    struct Identity {
        std::string name;
        int skin = 1, team = 0;
    };
    // The computer snakes of a room, which keep their identities when they revive. If there are any, their number
    // replaces `snakes`.
    std::vector<Identity> roomPlayers;
};

class Crowd {
public:
    Crowd(CrowdRules rules, World& world, std::vector<int> playerSnakes, uint64_t seed);

    void tick();  // call it before the world's tick
    bool isHunting(int snake, int prey) const;
    // Adds a computer snake to the field.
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
    void sendHunter(int prey, int64_t& nextHuntTick);
    std::optional<Vec2> onlyPlayerHead() const;  // none: there are several players

    CrowdRules rules_;
    World& world_;
    std::vector<int> playerSnakes_;
    Chance chance_;
    std::vector<Member> members_;
    size_t nextName_ = 0;
    std::vector<int64_t> nextHuntTicks_;  // by player
};
}  // namespace arena
