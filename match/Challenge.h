#pragma once
// What a mode asks of the player beside growing: to dodge, to hunt, to circle land. It moves on with the match, after the
// world, and holds what the view draws of it.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "match/World.h"

namespace arena {
class Field;
class Crowd;

// A helmet that floats down; whoever takes it survives one more blow.
struct HelmetDrop {
    Vec2 at;
    int64_t born, landingTick;  // ticks
};

// Ground in squares, each of them somebody's.
struct Land {
    static constexpr double kSquare = 30;
    enum : int { unowned = -1, outside = -2 };
    int side = 0;            // so many squares
    std::vector<int> owner;  // row by row, from the bottom; a snake, or one of the above
    Vec2 middle(int column, int row) const {
        return {(column + 0.5 - side / 2.0) * kSquare, (row + 0.5 - side / 2.0) * kSquare};
    }
};

// A winding way to the middle. Angles count all its turns.
struct Spiral {
    static constexpr double kTurnSpacing = 300;  // points from one turn to the next
    static constexpr double kHeartRadius = 110;  // points from the very middle: a head that is nearer touches the heart
    double outer, inner, reachedAngle;           // angles: where it begins and ends, and how far the player has come
    double doorAngle() const { return inner + 2 * kPi; }  // of the heart's chamber, where the last wall ends
    static Vec2 wallAt(double angle) { return towards(angle) * (kTurnSpacing * angle / (2 * kPi)); }
    static Vec2 pathAt(double angle) { return towards(angle) * (kTurnSpacing * angle / (2 * kPi) - kTurnSpacing / 2); }
};

// Teams on their way to a sum of their lengths.
struct Race {
    double goal;
    std::vector<double> teamLengths;  // of the teams, in their order
    int place(int team) const;
    double lengthToGoal() const { return goal - std::ranges::max(teamLengths); }  // to the first of them
    static constexpr int kSpurtLength = 400;                                      // from then on it is close
};

class Challenge {
public:
    Challenge(Field& field, uint64_t seed) : field_(field), chance_(seed) {}
    static std::unique_ptr<Challenge> of(Field& field, uint64_t seed);  // null: the mode has none
    virtual ~Challenge() = default;

    virtual void begin() {}  // everybody is there
    virtual void tick() = 0;
    virtual void onPlayerKill(const Death&) {}                  // by who plays alone
    virtual void onPlayerRevived() {}                           // the player's snake lives again
    virtual double percentOf(const Snake&) const { return 0; }  // percent, where the mode counts it
    virtual bool won() const { return false; }
    virtual bool isEnding() const { return false; }                 // it is as good as won, and shows that by itself
    virtual bool isCompetitor(const Snake&) const { return true; }  // else it only lives on the field
    virtual std::vector<int> titles(const Snake&) const { return {}; }  // earned in this match: rows of the table kda
    struct SpawnPoint {
        Vec2 at;
        double heading, clearance;  // to each side
    };
    virtual std::optional<SpawnPoint> playerSpawn() const { return {}; }  // where the player appears; none: anywhere

    std::vector<HelmetDrop> helmetDrops;
    std::optional<Land> land;
    std::optional<Spiral> spiral;
    std::optional<Race> race;

protected:
    Snake& player() const;  // of who plays alone
    World& world() const;
    Crowd& crowd() const;
    double playedSeconds() const;  // since the match began, without the time that was spent dead
    void say(const std::string& words, int snake = kNobody);  // to whom; kNobody: to all

    Field& field_;
    Chance chance_;
};
}  // namespace arena
