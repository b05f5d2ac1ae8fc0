// What fell from the tree: an apple for each draw, and the buttons to shake on.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/activityCenter/EdenPark.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
constexpr int kPage = 1200402, kColumns = 5;
// The distance between neighbouring apples, across and down.
constexpr Vec2 kStep{180, 205};
constexpr double kAppleInterval = 0.2, kAppleStartScale = 1.8;
constexpr Color kDoubled{255, 229, 89};
}  // namespace

namespace EdenPark {
Result::Result(const Json& from)
    : total(from["totalGold"].integer()), drawOne(from["drawOne"].integer()), drawTen(from["drawTen"].integer()) {
    for (const Json& won : from["drawList"]) list.emplace_back(won);
}

void decorateAdButton(const ByName& in, const std::string& button) {
    AM::addSpine(in.node(button + "/glint"), "spine/fight/jiesuan/xydcj_anniu", {.pos = Vec2{}});
    AM::checkAdState(in.node(button + "/icon"));
    AM::setNodeBubbling(in.node(button));
}

// The apple in the layout is taken out and kept as a pattern; showApple() clones it for each
// prize. Ten draws fill the grid one by one, while the other kinds show a single apple in the
// middle, with the snake.
void AwardPanel::onEnter() {
    load("edenPark/getAward.csb");
    AM::setPos(node("btn_close"), {1, 1});
    AM::addSpine(node("rays"), "spine/manghe/qlv_jiesuan_diban", {.pos = Vec2{}, .thenLoop = "animation_xunhuan"});
    apple_ = node("apple")->detach();
    const bool ten = kind_ == tenTimes;
    setText("buy1Btn/count", std::to_string(result_.drawOne));
    setText("buy10Btn/count", std::to_string(result_.drawTen));
    // With ads left, the ad button stands beside the button for the kind just drawn: ten after ten
    // draws, one after the others. Without ads, both paid buttons are shown.
    setVisible("buy1Btn", !ten || !moreAds_);
    setVisible("buy10Btn", ten || !moreAds_);
    setVisible("advBtn", moreAds_);
    decorateAdButton(*this, "advBtn");
    // The panel is closed before `onDraw_` starts the next draw, as the constructor's comment
    // promises.
    auto again = [this](const char* button, Kind kind, int dot) {
        onTap(button, [this, kind, dot] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(dot));
            close();
            onDraw_(kind);
        });
    };
    again("buy1Btn", once, 1);
    again("buy10Btn", tenTimes, 2);
    again("advBtn", forAd, 4);
    onTap("btn_close", [this] { close(); });
    if (!ten) {
        auto grid = node("grid");
        PrizeStage::addSnake(grid, {grid->width() / 2, grid->height() / 2}, 1);
        return showApple(0);
    }
    // Both values are shared with the callback. The timer's number is known only when every() has
    // returned, yet the callback needs it to cancel the timer.
    auto next = std::make_shared<size_t>(0);
    auto step = std::make_shared<int>(0);
    *step = every(kAppleInterval, [this, next, step](double) {
        showApple((*next)++);
        // Ten prizes take ten calls. An empty list ends after the first, in which showApple() does
        // nothing.
        if (*next >= result_.list.size()) cancel(*step);
    });
}

void AwardPanel::showApple(size_t index) {
    if (index >= result_.list.size()) return;
    const Prize& won = result_.list[index];
    Ref<Node> apple = apple_->clone();
    apple->setName("apple_" + std::to_string(index + 1));
    // Five to a row, with column 2 in the middle. Index 7 is column 2 of row 1: centred, and 205 *
    // 1.5 = 307.5 below the grid's top. Index 0 lies 360 left of the centre and 102.5 below the
    // top.
    const int column = int(index) % kColumns, row = int(index) / kColumns;
    auto grid = node("grid");
    apple->setPosition(kind_ == tenTimes
                           ? Vec2{grid->width() / 2 + (column - 2) * kStep.x, grid->height() - kStep.y * (row + 0.5)}
                           : Vec2{grid->width() / 2, grid->height() / 2});
    grid->addChild(apple);
    const ByName view(apple);
    view.setText("count", "x" + std::to_string(won.gold));
    view.setText("name", won.doubled ? LG::actCenter::doubledGold : LG::actCenter::gold);
    if (won.doubled) view.node<Text>("name")->setColor(kDoubled);
    const double size = kind_ == tenTimes ? 1 : PrizeStage::size;
    // Starts at 1.8 times its final size and shrinks within one timer interval, so an apple has
    // about settled when the next one comes.
    apple->setScale(kAppleStartScale * size);
    apple->run(Act::scaleTo(kAppleInterval, size));
    AM::addSpine(apple, "spine/reward/qlv_jiesuan_jiangpin", {.loop = false, .autoRemove = true});
}
}  // namespace EdenPark
