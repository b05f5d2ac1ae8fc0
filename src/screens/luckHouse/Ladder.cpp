/*
 * Clones one row per level from the layout's sample and slides the rows so that the current level
 * lies at the light. The light and the rows are fetched in build, so build has to run before
 * climbTo. climbTo gives each row its place and leaves its look to paint, which derives it from
 * the row's index and the current level alone.
 */
#include "src/screens/luckHouse/Ladder.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/parts/widgets/ByName.h"

namespace {
constexpr double kStep = 72, kClimbSeconds = 0.2;
constexpr Color kPlain{255, 216, 203}, kCurrent{76, 34, 33};
constexpr double kMarkOnHead = 30;  // moves the number of the current level to the snake's forehead
}  // namespace

void Ladder::build(Node* root, int levels, int fullMoonInterval) {
    // Rows of an earlier run are still in the layout, so they go before new ones are cloned.
    for (Node* level : levels_) level->remove();
    levels_.clear();
    const ByName layout(root);
    light_ = layout.node("Image_light");
    fullMoonInterval_ = fullMoonInterval;
    for (int i = 1; i <= levels; ++i) {
        Ref<Node> level = layout.node("Text_item")->clone();
        level->setVisible(true);
        level->setTag(i);
        level->setName("level_" + std::to_string(i));
        const ByName view(level);
        const bool isFullMoon = i % fullMoonInterval == 0;
        view.setText("number", isFullMoon ? "" : std::to_string(i));
        view.setVisible("Image_star", isFullMoon);
        layout.node("Image_1")->addChild(level);
        levels_.push_back(level.get());
    }
}

void Ladder::climbTo(int level, bool animate) {
    for (int i = 1; i <= int(levels_.size()); ++i) {
        Node* label = levels_[size_t(i) - 1];
        // Cancels an unfinished climb, whose callback would otherwise paint the row for an old
        // level.
        label->stopActions();
        // At level 3, row 1 is 144 above the light's y, row 3 at it and row 5 144 below.
        const Vec2 at{label->x(), light_->y() + kStep * (level - i)};
        // While the row still moves, its number keeps the plain colour; the callback paints it
        // again on arrival.
        paint(label, i, level, !animate);
        if (!animate) label->setPosition(at);
        else
            label->run(Act::sequence({Act::ease(Ease::out2, Act::moveTo(kClimbSeconds, at)),
                                      Act::call([this, label, i, level] { paint(label, i, level, true); })}));
    }
}

void Ladder::paint(Node* label, int index, int level, bool arrived) const {
    const ByName view(label);
    const bool isCurrent = index == level, isFullMoon = index % fullMoonInterval_ == 0;
    view.setVisible("body", index < level);
    view.setVisible("ahead", index > level && !isFullMoon);
    view.setVisible("Image_star", isFullMoon && index >= level);
    view.setVisible("Image_down", index < int(levels_.size()) && !isCurrent);  // the head would hide it
    label->setOrder(isCurrent ? 2 : 0);  // above the head; the other levels are below it
    view.node<Text>("number")->setColor(isCurrent && arrived ? kCurrent : kPlain);
    for (const char* mark : {"number", "Image_star"})
        view.node(mark)->setY(label->height() / 2 + (isCurrent ? kMarkOnHead : 0));
}
