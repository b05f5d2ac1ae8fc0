#include "src/parts/widgets/Reel.h"

#include <cmath>

#include "engine/scene/Action.h"

Reel::Reel(Size window, std::vector<Ref<Node>> cells) : cells_(std::move(cells)) {
    std::erase(cells_, Ref<Node>());  // null if a layout couldn't be loaded
    setAnchor({0, 0});
    setSize(window);
    setClipping(true);
    for (const Ref<Node>& cell : cells_) addChild(cell);
    place(0);
}

int Reel::shown() const { return cells_.empty() ? 0 : int(std::lround(at_)) % count(); }
void Reel::show(int cell) { place(cell); }
int Reel::stepsTo(int cell) const { return cells_.empty() ? 0 : (cell - shown() + count()) % count(); }

void Reel::turn(ReelTurn turn) {
    const double from = shown();
    run(Act::sequence(
        {Act::wait(turn.delay),
         Act::ease(Ease::inOut4, Act::change(turn.seconds, from, from + turn.cells, [this](double at) { place(at); })),
         Act::call([stopped = std::move(turn.stopped)] {
             if (stopped) stopped();
         })}));
}

// The integral part of `at` is the cell in the window, its fraction is how much of the next cell is visible.
void Reel::place(double at) {
    if (cells_.empty()) return;
    const double total = count();
    at_ = at - total * std::floor(at / total);
    for (int i = 0; i < count(); ++i) {
        double offset = i - at_;
        if (offset <= -1) offset += total;
        cells_[size_t(i)]->setPosition({width() / 2, height() * (offset + 0.5)});
        cells_[size_t(i)]->setVisible(offset < 1);
    }
}
