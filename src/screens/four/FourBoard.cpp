/*
 * Reads a map from JSON and moves a snake over it, with a clock of its own that tick() advances.
 * press() changes the heading, the boost and the death deadline; tick() acts on the deadlines and
 * calls step() once enough time has been collected. `snake_` and `taken_` describe the same cells
 * and must change together, because isFree() looks for the snake only in `taken_`. A board needs a
 * map that converts to true, since placeHead() uses the origin as an index.
 */
#include "src/screens/four/FourBoard.h"

#include <algorithm>

#include "engine/base/Clock.h"

namespace {
constexpr double kTolerance = 1e-6;  // sums of tick times are slightly too small
constexpr int kMaxCells = 10000;

// Returns which cells are marked. With `onlyOnes`, only the value 1 marks a cell, otherwise any value except false.
std::vector<bool> readMarks(const Json& cells, int count, bool onlyOnes) {
    std::vector<bool> marks(size_t(std::max(0, count)));
    for (const auto& [key, value] : cells.members()) {
        const int64_t cell = Json(key).integer();
        const bool counts = onlyOnes ? value.integer() == 1 : !value.isBool() || value.flag();
        if (cell >= 1 && cell <= count) marks[size_t(cell) - 1] = counts;
    }
    return marks;
}
}  // namespace

FourMap::FourMap(const Json& file)
    : columns(int(file["countWidth"].integer())),
      rows(int(file["countHeight"].integer())),
      size{file["width"].number(), file["height"].number()},
      cell{file["cellWidth"].number(), file["cellHeight"].number()},
      origin(int(file["origin"].integer())),
      dir(Dir(std::clamp<int64_t>(file["dir"].integer(), left, down))) {
    // Each side is checked before the product, which therefore can't overflow. A rejected map gets
    // no cells, so isOpen() fails for the origin and the map converts to false.
    if (columns < 1 || rows < 1 || columns > kMaxCells || rows > kMaxCells || cells() > kMaxCells) columns = rows = 0;
    road = readMarks(file["road"], cells(), false);
    stones = readMarks(file["obstacle"], cells(), true);
    if (!isOpen(origin)) origin = 0;
}

// With 5 columns, cell 7 has 8 on its right, 12 above and 2 below. Cell 5 has nothing on its
// right: the column check stops it from wrapping to cell 6.
int FourMap::next(int cell, Dir dir) const {
    const int column = (cell - 1) % columns;
    if (dir == left) return column > 0 ? cell - 1 : 0;
    if (dir == right) return column < columns - 1 ? cell + 1 : 0;
    const int to = dir == up ? cell + columns : cell - columns;
    return to > 0 && to <= cells() ? to : 0;
}

Vec2 FourMap::centre(int number) const {
    const int column = (number - 1) % columns, row = (number - 1) / columns;
    return {(column + 0.5) * cell.width - size.width / 2, (row + 0.5) * cell.height - size.height / 2};
}

FourBoard::FourBoard(FourMap map, Rules rules)
    : map_(std::move(map)),
      rules_(rules),
      taken_(size_t(map_.cells())),
      length_(std::max(2, rules.length)),
      heading_(map_.dir),
      lastDir_(map_.dir),
      stepTime_(rules.step) {
    placeHead();
    placeFood();
}

void FourBoard::placeHead() {
    snake_.assign(1, map_.origin);
    std::fill(taken_.begin(), taken_.end(), false);
    taken_[size_t(map_.origin) - 1] = true;
}

// Never puts the food on the start cell. If no other cell is free, the food stays where it is.
void FourBoard::placeFood() {
    std::vector<int> cells;
    for (int cell = 1; cell <= map_.cells(); ++cell)
        if (isFree(cell) && cell != map_.origin) cells.push_back(cell);
    if (!cells.empty()) food_ = cells[size_t(Random::between(0, int(cells.size()) - 1))];
}

bool FourBoard::isDue(const Moment& moment) const { return moment && now_ + kTolerance >= *moment; }

// The time advances at the end, so that nothing both begins and ends in one tick.
FourBoard::TickResult FourBoard::tick(double seconds, bool moving) {
    // Too few taps within the window: the count starts again. If there were enough, the boost runs
    // until its own end.
    if (isDue(windowEnds_) && taps_ < rules_.boost.taps) stopBoost();
    if (isDue(boostEnds_)) stopBoost();
    TickResult event = TickResult::none;
    if (isDue(deathAt_)) {
        deathAt_.reset();
        event = TickResult::died;
    } else if (moving) {
        sinceStep_ += seconds;
        // One call makes at most one step. With ticks of 0.016 and a step time of 0.3, the 19th
        // tick reaches 0.304 and leaves 0.004.
        if (sinceStep_ + kTolerance >= stepTime_) {
            sinceStep_ -= stepTime_;  // the rest counts for the next step
            event = step();
        }
    }
    now_ += seconds;
    return event;
}

FourBoard::TickResult FourBoard::step() {
    lastDir_ = heading_;
    const int to = map_.next(snake_.front(), heading_);
    // The tail hasn't moved yet, so the cell it is about to leave still blocks the head.
    if (!isFree(to)) {
        // Later blocked steps keep the first deadline. With a step every 0.1 seconds and a delay
        // of 0.3, restarting it would put off death forever.
        if (!deathAt_) deathAt_ = now_ + rules_.deathDelay;
        return TickResult::blocked;
    }
    const bool eats = to == food_;
    if (eats) ++length_;
    snake_.push_front(to);
    taken_[size_t(to) - 1] = true;
    if (int(snake_.size()) > length_) {
        taken_[size_t(snake_.back()) - 1] = false;
        snake_.pop_back();
    }
    // Comes after the head and tail are updated, so that the food can't land on the new head.
    if (eats) placeFood();
    return eats ? TickResult::ate : TickResult::moved;
}

// Compares with the last step, because two quick presses could otherwise turn the snake into itself.
FourBoard::PressResult FourBoard::press(Dir dir) {
    if (FourMap::isOpposite(dir, lastDir_)) return PressResult::ignored;
    // Also takes back a turn that no step has used yet: after a step to the right, pressing up and
    // then right leads right again.
    heading_ = dir;
    if (dir == lastDir_) {
        countBoostTap();
        return PressResult::ahead;
    }
    // A turn cancels death even if the new direction is blocked too; the next step then sets a new
    // deadline.
    deathAt_.reset();
    stopBoost();
    return PressResult::turned;
}

void FourBoard::countBoostTap() {
    if (!windowEnds_) windowEnds_ = now_ + rules_.boost.window;
    // Only the tap that completes the number starts the boost; further taps don't prolong it.
    if (++taps_ != rules_.boost.taps || boostEnds_) return;
    stepTime_ = rules_.boost.step;
    boostEnds_ = now_ + rules_.boost.duration;
}

void FourBoard::stopBoost() {
    stepTime_ = rules_.step;
    taps_ = 0;
    windowEnds_.reset();
    boostEnds_.reset();
}

// `length_` and the food stay. The start cell never holds food, so the head can't be put on it.
void FourBoard::revive() {
    stepTime_ = rules_.step;
    placeHead();
}
