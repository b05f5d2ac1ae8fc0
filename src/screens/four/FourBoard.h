#pragma once
// A board of the classic mode and the snake on it: the rules alone, without pictures or fingers. The snake takes a step
// each time that the step clock is due. One that finds its way blocked stands still, and for a moment a turn saves it.

#include <deque>
#include <optional>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

// Cells are numbered from 1, row by row, from the lower left one.
struct FourMap {
    enum Dir { none, left, right, up, down };

    explicit FourMap(const Json& file = {});
    explicit operator bool() const { return origin > 0; }  // it could be read, and the snake has a place
    bool open(int cell) const {
        return cell > 0 && cell <= int(road.size()) && road[size_t(cell) - 1] && !isStone(cell);
    }
    bool isStone(int cell) const { return stones[size_t(cell) - 1]; }
    int cells() const { return columns * rows; }
    int next(int cell, Dir dir) const;  // 0: beyond the edge
    Vec2 centre(int cell) const;        // from the board's middle

    static bool isOpposite(Dir a, Dir b) { return a != b && (a + 1) / 2 == (b + 1) / 2; }

    int columns, rows;
    Size size, cell;
    int origin;
    Dir dir;  // in which the snake sets out
    std::vector<bool> road, stones;
};

class FourBoard {
public:
    using Dir = FourMap::Dir;
    struct Rules {  // times in seconds
        double step = 0.3;
        int length = 3;
        double deathDelay = 0.3;
        struct {
            double window = 0.001;  // so many taps ahead within it ...
            int taps = 1;
            double step = 0.1, duration = 0.001;  // ... make the snake step so fast, for so long
        } boost;
    };
    FourBoard(FourMap map, Rules rules);

    enum class TickResult { none, moved, ate, blocked, died };
    // Once a tick. `moving`: the step clock runs; the death delay and the boost run on without it.
    TickResult tick(double seconds, bool moving);
    // The player presses a way. Against that of the last step it does nothing; along it the snake hurries.
    enum class PressResult { ignored, ahead, turned };
    PressResult press(Dir dir);
    void revive();                            // a head on the origin, which grows again
    void forgetDeath() { deathAt_.reset(); }  // the run has ended otherwise

    const FourMap& map() const { return map_; }
    const std::deque<int>& snake() const { return snake_; }  // cells, the head first
    int food() const { return food_; }                       // 0: there is none
    Dir heading() const { return heading_; }                 // of the next step
    Dir lastDir() const { return lastDir_; }                 // of the last one, also of one that was blocked
    bool free(int cell) const { return map_.open(cell) && !taken_[size_t(cell) - 1]; }
    bool isDying() const { return deathAt_.has_value(); }

private:
    using Moment = std::optional<double>;
    bool isDue(const Moment& moment) const;
    TickResult step();
    void placeHead();
    void placeFood();
    void countBoostTap();
    void stopBoost();

    const FourMap map_;
    const Rules rules_;
    std::deque<int> snake_;
    std::vector<bool> taken_;
    int food_ = 0, length_;
    Dir heading_, lastDir_;
    double now_ = 0, sinceStep_ = 0, stepTime_;
    int taps_ = 0;
    Moment deathAt_, windowEnds_, boostEnds_;
};
