#include "src/screens/luckHouse/Ladder.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "src/parts/widgets/ByName.h"

namespace {
constexpr double kStep = 72, kClimbSeconds = 0.2;
constexpr Color kPlain{255, 216, 203}, kNow{76, 34, 33};
constexpr double kMarkOnHead = 30;  // the current level stands on the snake's forehead
}  // namespace

void Ladder::build(Node* root, int levels, int fullMoon) {
    for (Node* level : levels_) level->remove();
    levels_.clear();
    const ByName in(root);
    light_ = in.node("Image_light").get();
    fullMoon_ = fullMoon;
    for (int i = 1; i <= levels; ++i) {
        Ref<Node> level = in.node("Text_item")->clone();
        level->setVisible(true);
        level->setTag(i);
        level->setName("level_" + std::to_string(i));
        const ByName view(level);
        const bool full = i % fullMoon == 0;
        view.setText("number", full ? "" : std::to_string(i));
        view.setVisible("Image_star", full);
        in.node("Image_1")->addChild(level);
        levels_.push_back(level.get());
    }
}

void Ladder::climbTo(int level, bool animate) {
    for (int i = 1; i <= int(levels_.size()); ++i) {
        Node* label = levels_[size_t(i) - 1];
        label->stopActions();
        const Vec2 at{label->x(), light_->y() + kStep * (level - i)};
        paint(label, i, level, !animate);
        if (!animate) label->setPosition(at);
        else
            label->run(Act::sequence({Act::ease(Ease::out2, Act::moveTo(kClimbSeconds, at)),
                                      Act::call([this, label, i, level] { paint(label, i, level, true); })}));
    }
}

void Ladder::paint(Node* label, int index, int level, bool arrived) const {
    const ByName view(label);
    const bool now = index == level, full = index % fullMoon_ == 0;
    view.setVisible("body", index < level);
    view.setVisible("ahead", index > level && !full);
    view.setVisible("Image_star", full && index >= level);
    view.setVisible("Image_down", index < int(levels_.size()) && !now);  // behind the head
    label->setOrder(now ? 2 : 0);                                        // the head is between them
    view.node<Text>("number")->setColor(now && arrived ? kNow : kPlain);
    for (const char* mark : {"number", "Image_star"})
        view.node(mark)->setY(label->height() / 2 + (now ? kMarkOnHead : 0));
}
