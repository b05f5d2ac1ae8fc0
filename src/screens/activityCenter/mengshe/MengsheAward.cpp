/*
 * Fills a window with the prizes of a draw or a claimed task, dropping them in one by one on
 * timers that onEnter sets. Its three buttons close the window and hand the player's choice, none
 * or another opening, to the caller's callback. The Sweets helpers turn an opening into a number
 * of boxes and draw a prop's icon, frame and name.
 */
#include "src/screens/activityCenter/mengshe/MengsheAward.h"

#include <algorithm>

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr int kMaxPrizes = 10, kInRow = 5;
constexpr double kDropInterval = 0.2, kDropStartScale = 1.8, kColumn = 180, kRow = 190;
}  // namespace

namespace Sweets {
int countOf(Opening opening) { return opening == ten ? 10 : opening == one ? 1 : 0; }

void setIcon(Image* image, int64_t prop) {
    const ActivityProp* known = PD::getActivityPropsData(prop);
    if (image && known) AM::loadImage(image, known->icon, image->size());
}

void show(const ByName& cell, int64_t prop, const Json& num) {
    const ActivityProp* known = PD::getActivityPropsData(prop);
    setIcon(cell.node<Image>("icon"), prop);
    cell.setText("num", "x" + num.text());
    if (!known) return;
    cell.setPicture("frame", "itembg_" + std::to_string(known->quality));
    cell.setText("name", known->name);
}
}  // namespace Sweets

MengsheAward::MengsheAward(MengsheAwardPara para) : para_(std::move(para)) {
    // Ten drops to one when fewer than ten boxes are left: with left at 7, the button offers a
    // single box.
    if (para_.again == Sweets::ten && para_.left < Sweets::countOf(Sweets::ten)) para_.again = Sweets::one;
}

void MengsheAward::onEnter() {
    load("actCenter/mengshe/award.csb");
    AM::addSpine(node("heading"), "spine/manghe/qlv_jiesuan_diban", {.loop = false, .thenLoop = "animation_xunhuan"});
    setVisible("btn_again", para_.again != Sweets::none);
    setVisible("btn_again/badge", false);
    const int count = Sweets::countOf(para_.again);
    setText("btn_again/text", "再开" + std::to_string(count) + "次");
    setText("btn_again/count", std::to_string(para_.cost * count));
    onTap("btn_close", [this] { answer(Sweets::none); });
    onTap("btn_ok", [this] { answer(Sweets::none); });
    onTap("btn_again", [this] { answer(para_.again); });
    for (int i = 0; i < std::min(kMaxPrizes, int(para_.props.size())); ++i)
        after(kDropInterval * (i + 1), [this, i] { drop(i); });
}

void MengsheAward::answer(Sweets::Opening next) {
    // The callback is copied out, so that the closure doesn't need this window once it is closed.
    // It is empty when the caller wants no answer, as with task prizes.
    const auto answered = para_.onAnswered;
    closeAfter([answered, next] {
        if (answered) answered(next);
    });
}

void MengsheAward::drop(int index) {
    const int count = std::min(kMaxPrizes, int(para_.props.size()));
    auto host = node("goods");
    Ref<Node> cell = node("sample")->clone();
    cell->setName("sweet_" + std::to_string(index + 1));
    cell->setVisible(true);
    // The division by 2.0 keeps half columns: four prizes start at (0 - 1.5) * 180 = -270. A
    // second row is lined up under the first, not centred: with seven prizes, the sixth sits at
    // -360, as the first does.
    const double across = (index % kInRow - (std::min(kInRow, count) - 1) / 2.0) * kColumn;
    const double up = count <= kInRow ? 0 : index < kInRow ? kRow / 2 : -kRow / 2;
    cell->setPosition({host->width() / 2 + across, host->height() / 2 + up});
    host->addChild(cell);
    const Json& prop = para_.props[index];
    Sweets::show(ByName(cell), prop["id"].integer(), prop["num"]);
    cell->setScale(kDropStartScale);
    cell->run(Act::scaleTo(kDropInterval, 1));
    AM::addSpine(cell.get(), "spine/reward/qlv_jiesuan_jiangpin", {.loop = false, .autoRemove = true});
    if (PD::getActivityPropsData(prop["id"].integer())) AM::playSound("sound/manghe/getAward.mp3");
}
