#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"
#include "src/screens/socialContact/RelationPopups.h"

namespace {
constexpr double kGrowSeconds = 0.5, kSettleSeconds = 0.2, kBarDelay = 0.1, kShownSeconds = 3.5, kGrowScale = 1.2;
constexpr int kPercentPerTick = 3, kNameWidth = 10;  // percent a tick

Act::R pop(double size) {
    return Act::sequence({Act::scaleTo(kGrowSeconds, size * kGrowScale), Act::scaleTo(kSettleSeconds, size)});
}
}  // namespace

void UpRelationLevel::onEnter() {
    load("socialContact/intimacy/upRelation.csb");
    setName("UpRelationLevel");
    node("imgbg")->setScale(0);
    after(0, [this] { fill(); });
}

void UpRelationLevel::fill() {
    AM::PlayerCard me;
    me.headUrl = PD::user.headUrl;
    me.picFrameId = PD::user.picFrameId;
    AM::showHead(node("mine"), me);
    AM::showHead(node("other"), now_.player);
    setText("myName", AM::fmtStrByte(PD::user.nick, kNameWidth));
    setText("otherName", AM::fmtStrByte(now_.player.nickname, kNameWidth));
    RelationKinds::show(*this, now_.kind);
    setText("level", std::to_string(last_.level));
    node<Bar>("progress")->setPercent(0);
    setText("share", now_.progressText(0));
    node("imgbg")->run(Act::sequence(
        {pop(1), Act::wait(kBarDelay), Act::call([this] {
             every(0, [this](double) { run(); });
             node("badge")->run(Act::sequence(
                 {pop(node("badge")->scaleX()), Act::call([this] { setText("level", std::to_string(now_.level)); })}));
         })}));
    after(kShownSeconds, [this] { close(); });
}

void UpRelationLevel::run() {
    const int whole = now_.percent();
    if (percent_ >= whole && percent_ > 0) return;
    percent_ = std::min(percent_ + kPercentPerTick, std::max(whole, 1));
    const bool full = percent_ >= whole;
    node<Bar>("progress")->setPercent(full ? whole : percent_);
    setText("share", now_.progressText(full ? now_.progress : now_.progress * percent_ / whole));
}

void forceTipPanel::onEnter() {
    load("socialContact/intimacy/forceTipPanel.csb");
    setName("forceTipPanel");
    AM::nodeAction(node("bg"));
    setText("Text_num", Json(tip_.payNum).text());
    setVisible("closeBtn", tip_.showClose);
    if (!tip_.cofirmText.empty()) setText("sureBtn", tip_.cofirmText);
    if (!tip_.cancelText.empty()) setText("cancelBtn", tip_.cancelText);
    for (const auto& [name, then] :
         {std::pair("sureBtn", tip_.func), std::pair("cancelBtn", tip_.func2), std::pair("closeBtn", tip_.func3)})
        node(name)->onClick([this, then = then] { closeAfter(then); });
}
