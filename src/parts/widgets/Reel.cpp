/*
 * Shows one cell of an endless strip, whose state is the single number `at_`. `show` sets it at
 * once and `turn` lets an action change it; both go through `place`, which wraps the number and
 * lays out the cells anew.
 */
#include "src/parts/widgets/Reel.h"

#include <cmath>

#include "engine/scene/Action.h"

Reel::Reel(Size window, std::vector<Ref<Node>> cells) : cells_(std::move(cells)) {
    std::erase(cells_, Ref<Node>());  // of a layout that cannot be read
    setAnchor({0, 0});
    setSize(window);
    setClipping(true);
    for (const Ref<Node>& cell : cells_) addChild(cell);
    place(0);
}

// Shortly before the wrap, 7.6 of 8 cells rounds to 8, which the remainder turns into cell 0.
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

// `at`: the cell in the window, and how far the next one has come in.
void Reel::place(double at) {
    if (cells_.empty()) return;
    const double all = count();
    // `floor` also wraps negative values: with 8 cells, 21.5 becomes 5.5, and -1 becomes 7.
    at_ = at - all * std::floor(at / all);
    for (int i = 0; i < count(); ++i) {
        // With 8 cells and `at_` at 2.25, cell 2 is at -0.25 and cell 3 at 0.75, both visible;
        // cell 1 goes from -1.25 to 6.75 and is hidden.
        double above = i - at_;
        if (above <= -1) above += all;
        cells_[size_t(i)]->setPosition({width() / 2, height() * (above + 0.5)});
        cells_[size_t(i)]->setVisible(above < 1);
    }
}
