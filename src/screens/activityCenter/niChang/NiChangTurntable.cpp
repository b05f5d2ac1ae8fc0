/*
 * Shows a prize wheel and plays its draws, with the server deciding what is won. request() fills
 * the shared `state`, from which the show methods redraw coins, wheel and skin. A tap on the draw
 * button goes through drawLot(), which claims a draw, and turn(), which moves the light to the
 * place of the prize. While `turning_` is set, request() leaves `state` alone, so that the wheel
 * can't change under the moving light. The coins fall when the light starts, but the prize counts
 * as won only after it has stopped.
 */
#include "src/screens/activityCenter/niChang/NiChangTurntable.h"

#include <algorithm>
#include <cctype>

#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
constexpr int kPage = 1602201, kPlaces = 10, kBestPlace = 10, kDefaultSkin = 515;
// The values are sent to the analytics as text and count up from 2: coins is 3, diamonds 4 and
// rulesRead 5. A name inserted in between would shift the codes after it.
enum ClickCode { packs = 2, coins, diamonds, rulesRead };
// `status` of a draw for which the player has too few coins: where he can get more.
enum CoinSource { swapForCoins = 1, takePacks };
constexpr int kPriceWhenAllWon = 9999;
constexpr const char* kStepSound = "sound/luckyXunbao.mp3";

// The light moves at least kMinSteps steps: slowly, then fast, and slowly again.
constexpr int kMinSteps = 48;
constexpr double kPrizeDelay = 1;  // seconds from the stop of the light until the prize is shown
constexpr double kIconScale = 0.76, kTextSpeed = 100;
constexpr Color kWinner{255, 224, 122}, kPrize{255, 179, 160};

// The curve of the snake with the best prize's skin. It rises from a lotus.
const std::vector<Vec2> kSnakePath{{924, 178},  {898, 140},  {922, 108},  {958, 103},  {1022, 122},
                                   {1081, 148}, {1122, 186}, {1129, 220}, {1118, 252}, {1077, 284},
                                   {1034, 321}, {1020, 348}, {1024, 376}, {1046, 420}, {1064, 500}};
const SnakeShape kSnakeShape{.radius = 44, .headRadius = 82, .taperLength = 260};

// Shortens dates like "2026-01-09", for which there isn't enough room.
std::string withoutYears(const std::string& dates) {
    // Counts the digits in a row before each dash. In "2026-01-09" the first dash follows four
    // digits, so these are cut off again and the dash is dropped. The second dash follows two
    // digits and stays, which gives "01-09". The cut can't go too far, because the four digits
    // have just been added.
    constexpr size_t kYear = 4;
    std::string result;
    size_t digits = 0;
    for (char c : dates) {
        const bool endsYear = c == '-' && digits == kYear;
        if (endsYear) result.resize(result.size() - kYear);
        else result += c;
        digits = std::isdigit(static_cast<unsigned char>(c)) ? digits + 1 : 0;
    }
    return result;
}
}  // namespace

void NiChangTurntable::onEnter() {
    load("actCenter/niChang/turntable.csb");
    AM::setPos(node("corner"), {1, 1});
    onTap(
        "btn_draw", [this] { drawLot(); }, 0.5);
    onTap(
        "corner/btn_rules", [this] { openRules(); }, 0.5);
    onTap(
        "btn_deal", [this] { openPacks(); }, 0.5);
    for (const char* button : {"corner/coin", "corner/coin/btn_add"})
        onTap(
            button, [this] { openSwap(); }, 0.5);
    showDiamonds("corner/diamond", [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(diamonds)); });
    // The coins and the skin are drawn once before the reply arrives, so until then the page shows
    // 0 coins and the default skin.
    setText("time", withoutYears(period("-")));
    showCoins();
    showSkin();
    request();
    requestData("ni_skin_lottery_reward_list", {}, [this](const Json& data) { showWinners(data["list"], 0); });
}

void NiChangTurntable::onExit() { Pictures::unload("wheel/back"); }

// Loads the whole state anew. `onLoaded` runs after everything is redrawn, and is dropped without
// a call if the light is turning.
void NiChangTurntable::request(std::function<void()> onLoaded) {
    if (turning_) return;
    requestData("ni_skin_lottery_index", {}, [this, onLoaded = std::move(onLoaded)](const Json& data) {
        if (turning_) return;  // a draw has begun since the request
        // Replaces the whole struct, so `prizes` starts empty and the loop below can't add to an
        // older list. The order of the rows must be kept, because `won` is used as an index into
        // it.
        state = {.loaded = true,
                 .won = int(data["lotteryNum"].integer()),
                 .coins = data["coinNum"].integer(),
                 .coinsPerSwap = data["num_per_ex"].integer(),
                 .diamondsPerSwap = data["exchange_diamonds"].integer(),
                 .swaps = data["exchangeTimes"].integer(),
                 .maxSwaps = data["exchange"].integer(),
                 .packs = data["goods"]};
        for (const Json& row : data["rewards"]) state.prizes.emplace_back(row);
        // The dot is switched on first because an earlier reply may have hidden it, for example
        // before the free coins became available again.
        setVisible("btn_deal/dot", true);
        if (data["dailyFree"].flag()) setRedHide();
        showCoins();
        showWheel();
        showSkin();
        if (onLoaded) onLoaded();
    });
}

void NiChangTurntable::showCoins() { setText("corner/coin/count", std::to_string(state.coins)); }

void NiChangTurntable::setRedHide() {
    setVisible("btn_deal/dot", false);
    showDot(false);
}

// --- The wheel

void NiChangTurntable::showWheel() {
    // This is also true for an empty list of prizes. The price below therefore reads `prizes[won]`
    // only while that index exists.
    const bool allWon = state.isAllWon();
    setVisible("left", !allWon);
    setText("left/line/count",
            std::to_string(int(state.prizes.size()) - state.won) + std::string(LG::niChangTurntable::times));
    setText("btn_draw/line/price", std::to_string(allWon ? kPriceWhenAllWon : state.prizes[size_t(state.won)].coins));
    setVisible("lit", false);

    std::vector<std::pair<const WheelPrize*, bool>> wheel;  // each prize, and whether it is won
    // The flag has to be set before sorting, because only the order of the list tells what is won:
    // with `won` at 3, the entries 0, 1 and 2 are won, wherever they lie on the wheel.
    for (int i = 0; i < int(state.prizes.size()); ++i) wheel.emplace_back(&state.prizes[size_t(i)], i < state.won);
    // The panel follows from the rank, not from the number in `place`: prizes at 1, 2 and 4 fill
    // panels 1, 2 and 3. turn() counts the rank in the same way, and both must agree for the light
    // to stop at the right prize.
    std::ranges::stable_sort(wheel, {}, [](const auto& entry) { return entry.first->place; });
    for (int i = 0; i < kPlaces; ++i) {
        const std::string number = std::to_string(i + 1);
        const bool exists = size_t(i) < wheel.size();
        setVisible("prize_" + number, exists);
        if (!exists) continue;
        const auto [prize, won] = wheel[size_t(i)];
        const ByName panel(node("panel_" + number)), cell(node("prize_" + number));
        panel.setVisible("rare", prize->rare);
        panel.setVisible("won", won);
        cell.setVisible("won", won);
        const auto icon = AM::getItemIcon(prize->id);
        const Item* item = GD::items[prize->id];
        if (icon) AM::showItemIcon(cell.node<Image>("icon"), *icon, kIconScale);
        cell.node("icon")->setOpacity(won ? 150 : 255);
        // A name from the server comes first, then the name of the item. If the item or its icon
        // is missing, the text for an unknown prize is shown.
        const std::string itemName =
            item && icon ? AM::plainName(item->itemName) : std::string(LG::niChangTurntable::unknown);
        cell.setText("name", prize->name.empty() ? itemName : prize->name);
        // Captures the id and not the pointer, because the next request() replaces the list that
        // the pointer leads into.
        onTap("prize_" + number, [this, id = prize->id] { AM::awardDetails(popups(), id); });
    }
}

void NiChangTurntable::showSkin() {
    // If no prize has the best place, as before the first reply, the default skin is shown. The id
    // of the prize serves both as item and as skin.
    const auto best = std::ranges::find(state.prizes, kBestPlace, &WheelPrize::place);
    const int64_t skin = best == state.prizes.end() ? kDefaultSkin : best->id;
    const Item* item = GD::items[skin];
    setText("skinName", item ? AM::plainName(item->itemName) : "");
    SnakeShape shape = kSnakeShape;
    shape.skinID = skin;
    showSnakeAt(node("skin"), shape, kSnakePath);
}

void NiChangTurntable::drawLot() {
    if (!state.loaded || turning_) return;
    if (state.isAllWon()) return TipMg::showTip(LG::niChangTurntable::choujiangTip);
    // Shared by the two callbacks below: `apply` stores the function that creditCommonAward
    // returns, and `show` calls it after the light has stopped. `apply` must have run first, since
    // calling an empty std::function throws.
    auto showPrize = std::make_shared<std::function<bool()>>();
    auto apply = [showPrize](const Reply& reply) {
        if (reply.ok() && reply.data()["success"].flag()) *showPrize = AM::creditCommonAward(reply.data());
    };
    auto show = [this, showPrize](const Reply& reply) {
        if (!checkReply(reply)) {
            // Without an answer the page can't know whether the draw took place, so it loads the
            // state again.
            if (reply.unanswered()) request();
            return;
        }
        const Json& data = reply.data();
        if (!data["success"].flag()) {
            const int64_t reason = data["status"].integer();
            if (reason == swapForCoins) return openSwap();
            if (reason == takePacks) return openPacks();
            return TipMg::showTip(LG::huobibuzu);
        }
        // Only the coins change now. If `state.won` changed here too, a redraw of the wheel would
        // give the prize away before the light gets there.
        state.coins -= data["cost"].integer();
        showCoins();
        // `lotteryNum` counts the prizes won including this one, so 4 means the fourth prize, at
        // index 3. The clamp keeps the index inside the list if the number is 0 or too large.
        const int won = std::clamp(int(data["lotteryNum"].integer()), 1, int(state.prizes.size()));
        turn(state.prizes[size_t(won) - 1].place, [this, showPrize, won] {
            // Must come before showWheel(), which reads it to mark the prize as won and to show
            // the next price.
            state.won = won;
            showWheel();
            if (state.isAllWon()) Events::dispatch(TM::UPDATE_NICHANGLIST, "");
            (*showPrize)();
        });
    };
    Machine::claim(node("btn_draw"), "ni_skin_lottery_lottery", {{"actId", activityId()}},
                   {.apply = apply, .show = show});
}

// Moves the light from panel to panel until it stops at a place of the wheel.
void NiChangTurntable::turn(int place, std::function<void()> onStopped) {
    const int places = int(state.prizes.size());
    // The rank of the place among the existing prizes, from 1: one more than the number of prizes
    // that lie before it.
    const int target =
        1 + int(std::ranges::count_if(state.prizes, [place](const WheelPrize& prize) { return prize.place < place; }));
    // The part before `target` is a multiple of `places`, so the light makes full rounds and then
    // goes on to the target. With ten prizes and target 3 that is 48 + 10 - 8 + 3 = 53 steps.
    // `places` is a divisor here and must not be 0; drawLot() turns an empty wheel away before it
    // claims.
    const int last = kMinSteps + places - kMinSteps % places + target;
    turning_ = true;
    blockTouches(true);
    // The light goes round the existing prizes, but the angle of a step depends on all the panels:
    // 360 / 10 = 36 degrees. Place 3 is thus at 72 degrees.
    auto light = [this, places](int count) {
        node("lit")->setVisible(true);
        node("lit")->setRotation((loopPlace(count, places) - 1) * 360.0 / kPlaces);
        AM::playSound(kStepSound);
        return true;
    };
    auto onLightStopped = [this, onStopped = std::move(onStopped)] {
        after(kPrizeDelay, [this, onStopped] {
            // Cleared before `onStopped`, so that a request() which it sets off isn't ignored.
            turning_ = false;
            blockTouches(false);
            onStopped();
        });
    };
    // `last` is at least 50, so it lies beyond the bound 47 and the light always ends at the slow
    // pace. The final bound is one past `last` to cover the last step too.
    runLight(this, {.last = last,
                    .paces = {{5, 0.1}, {8, 0.03}, {47, 0.02}, {last + 1, 0.2}},
                    .light = light,
                    .stopped = onLightStopped});
}

// --- The winners, the pop-ups and the rules

// Shows the winners one after the other, repeated without end.
void NiChangTurntable::showWinners(const Json& list, int index) {
    // An empty list ends the chain here; it also keeps the size from being 0 in the division
    // below.
    if (list.size() == 0) return;
    const Json& row = list[index % int(list.size())];
    const Item* item = GD::items[row["id"].integer()];
    auto strip = node("winners/strip");
    strip->removeChildren();
    auto line = AM::addRichText(strip, {.anchor = {0, 0.5}});
    auto add = [&line](const std::string& text, Color color) {
        line->push({.color = color, .text = text, .size = 22});
    };
    add(row["nickname"].text() + " ", kWinner);
    add(LG::niChangTurntable::choudao, {});
    add(" " + (item ? AM::plainName(item->itemName) : std::string(LG::niChangTurntable::unknown)), kPrize);
    add(LG::niChangTurntable::jiangli, {});
    // Measured after the texts are added, since they set the width. The line starts just outside
    // the right edge and ends just outside the left one: a strip of 400 and a line of 300 make
    // 700, or 7 seconds.
    const double y = strip->height() / 2, distance = strip->width() + line->width();
    line->setPosition({strip->width(), y});
    // The list is captured by value, because the parameter is a reference that needn't outlive
    // this call. ifValid() guards the next round against a page that is gone.
    line->run(Act::sequence({Act::moveTo(distance / kTextSpeed, {-line->width(), y}),
                             Act::call(ifValid(this, [this, list, index] { showWinners(list, index + 1); }))}));
}

// drawLot() comes here as well when the server reports too few coins, so this case is tracked like
// a tap on the coins.
void NiChangTurntable::openSwap() {
    if (!state.loaded) return;
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(coins));
    popups()->addChild(makeWheelExchange(this));
}
void NiChangTurntable::openPacks() {
    if (!state.loaded) return;
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(packs));
    popups()->addChild(makeWheelPacks(this));
}

void NiChangTurntable::openRules() {
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(rulesRead));
    std::string prices;
    // Joins the prices in the order of the draws: 10 and 20 become "10个、20个". Before the first
    // reply there are no prizes, and the rules appear without prices.
    for (const WheelPrize& prize : state.prizes)
        prices += (prices.empty() ? "" : std::string(LG::niChangTurntable::between)) + std::to_string(prize.coins) +
                  std::string(LG::niChangTurntable::piece);
    // A copy, because the prices are added to it and the shared text must stay as it is.
    std::vector<RulesPart> rules = LG::niChangTurntable::niChangTurntableTip;
    rules[LG::niChangTurntable::pricesIn].text += prices;
    showActivityRules(std::move(rules));
}

namespace {
Panels::Entry entry("NiChangTurntable", [](const Json& para) { return make<NiChangTurntable>(para); });
}
