#pragma once
// The task that a mode gives the player besides growing, such as dodging, hunting or capturing land. A challenge
// advances with the match, after the world. It also holds the data that is drawn for it.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "match/World.h"

namespace arena {
class Field;
class Crowd;

// A helmet that floats down. The player who picks it up survives one more death.
struct HelmetDrop {
    Vec2 at;
    int64_t born, landingTick;  // ticks
};

// The field as squares of land, which snakes can own.
struct Land {
    static constexpr double kSquare = 30;
    enum : int { unowned = -1, outside = -2 };
    int squaresPerSide = 0;  // squares on each side
    std::vector<int> owner;  // row by row from the bottom: the id of a snake, `unowned` or `outside`
    Vec2 middle(int column, int row) const {
        return {(column + 0.5 - squaresPerSide / 2.0) * kSquare, (row + 0.5 - squaresPerSide / 2.0) * kSquare};
    }
};

// The spiral way of the pipe mode. An angle includes all full turns, so it identifies one point of the way.
struct Spiral {
    static constexpr double kTurnSpacing = 300;   // points from one turn to the next
    static constexpr double kHeartRadius = 110;   // points from the centre; a head that comes nearer touches the heart
    double outerAngle, innerAngle, reachedAngle;  // angles: the way's beginning, its end, and the player's progress
    int wrongWayWarnings = 0;                     // shown between the furthest point and the player
    double doorAngle() const { return innerAngle + 2 * kPi; }  // the last wall ends here, at the entrance to the heart
    static Vec2 wallAt(double angle) { return unitVector(angle) * (kTurnSpacing * angle / (2 * kPi)); }
    static Vec2 pathAt(double angle) {
        return unitVector(angle) * (kTurnSpacing * angle / (2 * kPi) - kTurnSpacing / 2);
    }
};

// Teams that compete for a total length.
struct Race {
    double goal;
    std::vector<double> teamLengths;  // in the order of their numbers, from 1
    int place(int team) const;        // 1 for the leading team
    double lengthToGoal() const { return goal - std::ranges::max(teamLengths); }  // of the leading team
    static constexpr int kSpurtLength = 400;  // the final spurt begins when the leading team lacks only this length
};

class Challenge {
public:
    Challenge(Field& field, uint64_t seed) : field_(field), chance_(seed) {}
    static std::unique_ptr<Challenge> of(Field& field, uint64_t seed);  // null: the mode has none
    virtual ~Challenge() = default;

    virtual void begin() {}  // called when all snakes are on the field
    virtual void tick() = 0;
    virtual void onPlayerKill(const Death&) {}  // in modes for one player
    virtual void onPlayerRevived() {}
    virtual double percentOf(const Snake&) const { return 0; }  // in modes with `Score::percent`
    virtual bool isWon() const { return false; }
    virtual bool isEnding() const { return false; }  // the match is won, and the challenge is still showing that
    virtual bool isCompetitor(const Snake&) const { return true; }  // false for snakes that aren't ranked
    // Returns the titles that the snake has earned, as rows of the table kda.
    virtual std::vector<int> titles(const Snake&) const { return {}; }
    struct SpawnPoint {
        Vec2 at;
        double heading, clearance;  // free points on each side
    };
    // Returns where the player's snake appears, or nothing if it may appear anywhere.
    virtual std::optional<SpawnPoint> playerSpawn() const { return {}; }

    std::vector<HelmetDrop> helmetDrops;
    std::optional<Land> land;
    std::optional<Spiral> spiral;
    std::optional<Race> race;

protected:
    Snake& player() const;  // in modes for one player
    World& world() const;
    Crowd& crowd() const;
    double playedSeconds() const;  // the match's clock, which may stop while the player is dead
    void say(const std::string& words, int snake = kNobody);  // `snake`: the reader; kNobody: all players

    Field& field_;
    Chance chance_;
};
}  // namespace arena
