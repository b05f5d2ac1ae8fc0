// Implements two popups: the new level of a relation, and the question whether to pay diamonds.
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"
#include "src/screens/socialContact/RelationPopups.h"

namespace {
constexpr double kGrowSeconds = 0.5, kSettleSeconds = 0.2, kBarDelay = 0.1, kShownSeconds = 3.5, kGrowScale = 1.2;
constexpr int kPercentPerTick = 3, kNameWidth = 10;

// Overshoots and settles: with `scale` 1, the node grows to 1.2 in 0.5 seconds, then shrinks to 1
// in 0.2.
Act::ActionRef pop(double scale) {
    return Act::sequence({Act::scaleTo(kGrowSeconds, scale * kGrowScale), Act::scaleTo(kSettleSeconds, scale)});
}
}  // namespace

void UpRelationLevel::onEnter() {
    load("socialContact/intimacy/upRelation.csb");
    setName("UpRelationLevel");
    // Hides the popup until fill() has set its contents, and is the size from which pop() makes it
    // grow.
    node("imgbg")->setScale(0);
    after(0, [this] { fill(); });
}

// Begins with the old level and an empty bar. The popup has opened after 0.7 seconds; 0.1 later
// the bar starts to fill and the badge pops, and the new level replaces the old one when the badge
// has settled, after about 1.5 seconds.
void UpRelationLevel::fill() {
    AM::PlayerCard self;
    self.headUrl = PD::user.headUrl;
    self.picFrameId = PD::user.picFrameId;
    AM::showHead(node("mine"), self);
    AM::showHead(node("other"), current_.player);
    setText("myName", AM::fmtStrByte(PD::user.nick, kNameWidth));
    setText("otherName", AM::fmtStrByte(current_.player.nickname, kNameWidth));
    RelationKinds::show(*this, current_.kind);
    setText("level", std::to_string(before_.level));
    node<Bar>("progress")->setPercent(0);
    setText("share", current_.progressText(0));
    node("imgbg")->run(Act::sequence({pop(1), Act::wait(kBarDelay), Act::call([this] {
                                          every(0, [this](double) { run(); });
                                          // The badge returns to the scale it has now, which need
                                          // not be 1.
                                          node("badge")->run(
                                              Act::sequence({pop(node("badge")->scaleX()), Act::call([this] {
                                                                 setText("level", std::to_string(current_.level));
                                                             })}));
                                      })}));
    after(kShownSeconds, [this] { close(); });
}

// Runs on each tick and adds 3 percent until the target is reached. A target of 50 takes 17 steps,
// the last from 48 to 50. A target of 0 still takes one step, which sets percent_ to 1, so that
// the text is shown once and later ticks return early.
void UpRelationLevel::run() {
    const int targetPercent = current_.percent();
    if (percent_ >= targetPercent && percent_ > 0) return;
    percent_ = std::min(percent_ + kPercentPerTick, std::max(targetPercent, 1));
    const bool isFull = percent_ >= targetPercent;
    node<Bar>("progress")->setPercent(isFull ? targetPercent : percent_);
    // The last step shows the exact progress. Before it, the number grows with the bar: progress
    // 120 at a target of 60 percent shows 60 when the bar is at 30. A target of 0 counts as full,
    // so there is no division by it.
    setText("share", current_.progressText(isFull ? current_.progress : current_.progress * percent_ / targetPercent));
}

void forceTipPanel::onEnter() {
    load("socialContact/intimacy/forceTipPanel.csb");
    setName("forceTipPanel");
    AM::nodeAction(node("bg"));
    setText("Text_num", Json(tip_.payNum).text());
    setVisible("closeBtn", tip_.showClose);
    // An empty text leaves the label of the layout in place.
    if (!tip_.cofirmText.empty()) setText("sureBtn", tip_.cofirmText);
    if (!tip_.cancelText.empty()) setText("cancelBtn", tip_.cancelText);
    for (const auto& [name, action] :
         {std::pair("sureBtn", tip_.func), std::pair("cancelBtn", tip_.func2), std::pair("closeBtn", tip_.func3)})
        node(name)->onClick([this, action = action] { closeAfter(action); });
}
