#pragma once
// The rules of the classic mode: a board of cells with a snake, drawn by FourFightPanel. A blocked snake stops, and
// dies after a moment unless the player turns it in time.

#include <deque>
#include <optional>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

// Cells are numbered from 1, row by row, starting at the lower left.
struct FourMap {
    enum Dir { none, left, right, up, down };

    explicit FourMap(const Json& file = {});
    explicit operator bool() const { return origin > 0; }  // whether the map could be read
    bool isOpen(int cell) const {
        return cell > 0 && cell <= int(road.size()) && road[size_t(cell) - 1] && !isStone(cell);
    }
    bool isStone(int cell) const { return stones[size_t(cell) - 1]; }
    int cells() const { return columns * rows; }
    int next(int cell, Dir dir) const;  // the neighbouring cell; 0 beyond the edge
    Vec2 centre(int cell) const;        // relative to the middle of the board

    static bool isOpposite(Dir a, Dir b) { return a != b && (a + 1) / 2 == (b + 1) / 2; }

    int columns, rows;
    Size size, cell;
    int origin;  // the snake's first cell
    Dir dir;     // of the snake's first step
    std::vector<bool> road, stones;
};

class FourBoard {
public:
    using Dir = FourMap::Dir;
    struct Rules {  // all times in seconds
        double step = 0.3;
        int length = 3;
        double deathDelay = 0.3;
        // Pressing the snake's own direction `taps` times within `window` makes it faster.
        struct {
            double window = 0.001;
            int taps = 1;
            double step = 0.1, duration = 0.001;  // time between two steps; how long the boost lasts
        } boost;
    };
    FourBoard(FourMap map, Rules rules);

    enum class TickResult { none, moved, ate, blocked, died };
    // Call it once a tick. During a pause (not `moving`), only the death delay and the boost continue.
    TickResult tick(double seconds, bool moving);
    // Ignores the direction opposite to the last step. The direction of the last step counts towards the boost.
    enum class PressResult { ignored, ahead, turned };
    PressResult press(Dir dir);
    void revive();                            // puts the head on the start cell; the body grows again
    void cancelDeath() { deathAt_.reset(); }  // because the run has ended

    const FourMap& map() const { return map_; }
    const std::deque<int>& snake() const { return snake_; }  // cells, head first
    int food() const { return food_; }                       // its cell; 0: there is none
    Dir heading() const { return heading_; }                 // of the next step
    Dir lastDir() const { return lastDir_; }                 // of the last step, even if it was blocked
    bool isFree(int cell) const { return map_.isOpen(cell) && !taken_[size_t(cell) - 1]; }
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
    std::vector<bool> taken_;  // by the snake
    int food_ = 0, length_;
    Dir heading_, lastDir_;
    double now_ = 0, sinceStep_ = 0, stepTime_;
    int taps_ = 0;
    Moment deathAt_, windowEnds_, boostEnds_;
};
