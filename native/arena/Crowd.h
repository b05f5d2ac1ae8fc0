#pragma once
// The computer snakes of a match: who they are, when new ones come, and who of them may go hunting.

#include <vector>

#include "native/arena/Mind.h"

namespace arena {
struct CrowdRules {
    int snakes = 30;
    double calm = 60;                     // seconds until the first of them may hunt the player
    double longest = 2600;                // of those that are there from the start
    double timid = 0.35, greedy = 0.4;    // shares; the others are hunters
    int goneTicks = 2 * kTicksPerSecond;  // until a dead one is replaced
    double away = 1250;                   // from the player, when it appears
    double kept = 0.6;                    // of the length, by those of a room
    std::vector<int> skins{1};
    std::vector<std::string> names;
    // Those of a room: known players, who come back as themselves. There are as many snakes as these, then.
    struct Face {
        std::string name;
        int skin = 1, team = 0;
    };
    std::vector<Face> room;
};

class Crowd {
public:
    Crowd(CrowdRules rules, World& world, int player, uint64_t seed);

    void tick();  // before the world's
    bool hunts(int snake, int prey) const;
    // One more, with a task of its own.
    Snake& join(Temper temper, double length, Vec2 head, double heading);
    void hunt(int hunter, int prey, double seconds);
    void circle(int snake);

private:
    struct Member {
        int snake;
        Mind mind;
        int goneTicks = 0;
    };
    double newLength();
    Temper newTemper();
    CrowdRules::Face newFace();
    void comeBack(Member& member);
    void sendHunter();

    CrowdRules rules_;
    World& world_;
    int player_;
    Chance chance_;
    std::vector<Member> members_;
    size_t nextName_ = 0;
    int64_t nextHunt_;
};
}  // namespace arena
