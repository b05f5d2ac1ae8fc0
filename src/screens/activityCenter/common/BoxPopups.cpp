/*
 * Fills three pop-ups for boxes and keys: the contents of a box, an exchange of diamonds for keys,
 * and the question before a payment. Each takes its data and callbacks when it is made and does
 * its work in onEnter(). The exchange panel sends its own request and reports the result with an
 * event, while the payment panel hands the purchase to its caller's callback.
 */
#include "src/screens/activityCenter/common/BoxPopups.h"

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardGrid.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/User.h"

namespace {
constexpr int kContentsPage = 1607002, kKeysPage = 1607007, kMaxKeys = 999;
constexpr RevealPace kPace{.spacing = 130, .secondsPerCell = 0.01};

void callIfSet(const std::function<void()>& fn) {
    if (fn) fn();
}

// The owned count is set before the icon is looked up, so it appears even for an item that has no
// icon.
void showItem(const ByName& popup, const KeyOffer& offer) {
    popup.setText("haveText", std::to_string(offer.owned));
    const auto icon = AM::getItemIcon(offer.item);
    if (!icon) return;
    AM::showItemIcon(popup.node<Image>("itemBg/icon"), *icon);
    popup.setPicture("itemBg/quality", icon->itemBg);
    popup.setText("Text_name", icon->item->itemName);
}
}  // namespace

// Takes the first two parts of each entry as id and number. An entry with the parts 12, 3 and 50
// gives three of item 12, and the 50 is ignored; an entry with fewer than two parts is skipped.
std::vector<AM::ItemCount> contentsOf(const Item& box) {
    std::vector<AM::ItemCount> contents;
    for (const std::string& entry : AM::splitStr(box.pram, ";")) {
        const auto parts = AM::splitStr(entry);
        if (parts.size() >= 2) contents.push_back({Json(parts[0]).integer(), Json(parts[1]).integer()});
    }
    return contents;
}

void BoxItemPanel::onEnter() {
    load("actCenter/spaceTimeBox/commonBoxItem.csb");
    Machine::trackPage(kContentsPage, GPD::TYPE_SHOW);
    AM::nodeAction(node("bg"));
    // The list of pairs lives only as long as the loop, so each handler keeps its own copy of the
    // callback.
    for (const auto& [button, callback] : {std::pair{"btn_close", para_.closeFun}, {"sureBtn", para_.okFun}})
        onTap(button, [this, callback = callback] { closeAfter(callback); });
    // With nothing to show, the panel closes at once and calls neither callback.
    if (para_.content.empty()) return close();
    if (PrizeStage::fits(para_.content.size())) node("itemPanel")->setScale(PrizeStage::size);
    revealReward(this, para_.content, {}, kPace);
}

void CurrencyExchangePanel::onEnter() {
    load("actCenter/spaceTimeBox/commonCurrencyExchange.csb");
    AM::nodeAction(node("bg"));
    callIfSet(offer_.onShown);
    showItem(*this, offer_);
    onTap("btn_close", [this] { closeAfter(offer_.onClosed); });
    onTap("buyBtn", [this] { exchange(); });
    count_.build({.minusButton = node("leftBtn"),
                  .plusButton = node("rightBtn"),
                  .number = node("showText"),
                  .changed = [this](int count) { showCost(count); },
                  .fastRepeat = true});
    count_.limit(1, kMaxKeys);
    count_.set(1);
}

// Leaves the chosen number of units alone and draws the texts again for it.
void CurrencyExchangePanel::setOwnedCount(int64_t count) {
    offer_.owned = count;
    showCost(count_.count());
}

// With two keys per unit and a price of "100", a count of 3 shows "x6" and 300. The price is kept
// as text, hence the conversion.
void CurrencyExchangePanel::showCost(int count) {
    setText("haveText", std::to_string(offer_.owned));
    setText("itemBg/num", "x" + std::to_string(count * offer_.keysPerUnit));
    setText("buyBtn/moneyNum", std::to_string(count * Json(offer_.price).integer()));
}

void CurrencyExchangePanel::exchange() {
    const int count = count_.count();
    // Count and price are copied and the panel is not captured, so the deduction doesn't depend on
    // the panel still being open.
    auto onGranted = [count, price = Json(offer_.price).number()](const Json&) {
        Machine::trackPage(kKeysPage, GPD::TYPE_CLICK);
        PD::setDiamond(-price * count, true);
        Events::dispatch(TM::UPDATE_BLUE_KEY, count);
    };
    AM::claimAward(
        node("buyBtn"), "space_time_box_exchange", {{"num", count}},
        {.onGranted = onGranted, .onSuccess = [] {}, .reload = [] { Events::dispatch(TM::UPDATE_BLUE_KEY, 0); }});
}

void PayPanel::onEnter() {
    load("actCenter/spaceTimeBox/commonPay.csb");
    AM::nodeAction(node("bg"));
    callIfSet(offer_.onShown);
    showItem(*this, offer_);
    setText("itemBg/num", "x" + std::to_string(offer_.keysPerUnit));
    // The price goes in as text, without the conversion to an integer that diamonds get, so a
    // price with decimals keeps them.
    setText("buyBtn/moneyNum", "￥" + offer_.price);
    onTap("btn_close", [this] { closeAfter(offer_.onClosed); });
    onTap("buyBtn", [this] { closeAfter(buyFun_); });
}
