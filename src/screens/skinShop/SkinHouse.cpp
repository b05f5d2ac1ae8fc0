/*
 * Shared steps for the skin shop's pages: they load the themed skins and bonus totals into shared
 * data, fill in parts of a page or cell, and obtain or put on goods. A server action has two
 * halves: apply writes the result into the player's data, then show updates what is on screen.
 * Cells draw from an Ornament built from a server row, and obtain() marks that record as owned and
 * refreshes its list. loadThemed() has to fill themedData before setThemedStep() can find a row in
 * it.
 */
#include "src/screens/skinShop/SkinHouse.h"

#include <algorithm>

#include "engine/widgets/Animation.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Loading.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Fashion.h"
#include "src/player/User.h"
#include "src/screens/skinShop/Texts.h"

namespace {
constexpr int64_t kHour = 3600, kDay = 24 * kHour;
constexpr int kSnakeSkin = 1, kDressPage = 1200901;
// Drops the cached themed skins at login, so that one player's list does not carry over to the
// next.
PD::ResetAtLogin resetState([] { SkinHouse::themedData = {}; });

// Picks the largest unit that fits and rounds up: 90000 seconds (25 hours) gives 2 days, 3601
// gives 2 hours and 59 gives 1 minute. Just under a limit the smaller unit can reach its full
// count, as 3599 gives 60 minutes.
std::string timeLeft(int64_t seconds) {
    auto roundedUp = [seconds](int64_t unit) { return (seconds + unit - 1) / unit; };
    if (seconds >= kDay) return AM::formatText(LG::skinHouse::outTimeDay, {roundedUp(kDay)});
    if (seconds >= kHour) return AM::formatText(LG::skinHouse::outTimeHour, {roundedUp(kHour)});
    return AM::formatText(LG::skinHouse::outTimeMinute, {roundedUp(60)});
}
}  // namespace

// Calls fn once, after the earliest of the end times has passed. A new call replaces the previous
// watch, even when it starts none because no end time is left.
void HousePage::onFirstExpiry(std::vector<int64_t> endTimes, std::function<void()> fn) {
    cancel(expiryTimer_);
    // An end of 0 or less means no time limit; left in, it would be the minimum and fire at the
    // first tick.
    std::erase_if(endTimes, [](int64_t end) { return end <= 0; });
    if (endTimes.empty()) return;
    expiryTimer_ = every(1, [this, firstEnd = *std::ranges::min_element(endTimes), fn = std::move(fn)](double) {
        if (PD::getServerTime_Sec() <= firstEnd) return;
        // Cancelled before fn runs, because fn may call onFirstExpiry() again and a later cancel
        // would stop the new timer.
        cancel(expiryTimer_);
        fn();
    });
}

namespace SkinHouse {
// The totals are stored in the first callback and announced from the second, so listeners of
// kTotalsLoaded can read them from PD::tatolAddData.
void loadTotalBonuses() {
    AM::loadData(
        "suitAddition", {}, [](const Json& data) { PD::tatolAddData = data; }, [] { Events::dispatch(kTotalsLoaded); });
}

// Adds the gap twice, for above and below: a height of 1000 with a gap of 40 becomes 1080. It
// works from the current height, so a second call on the same list stretches it again.
void stretchList(Node* list) {
    if (list) list->setSize({list->width(), list->height() + 2 * AM::getGapSize().height});
}

// Widens the side bar by the given width and moves the list clear of it. With a bar of 200 and a
// width of 50, the scale is 1.25, the bar moves by 25 and the list by 50. The half step keeps the
// left edge in place for a bar anchored at its middle. The moves are relative, so a repeated call
// shifts both again.
void avoidNotch(Node* side, Node* list, double width) {
    if (!side || !list || width <= 0) return;
    side->setScale((side->width() + width) / side->width(), side->scaleY());
    side->setX(side->x() + width / 2);
    list->setX(list->x() + width);
}

void showThemeSky(const ByName& page, int64_t theme) {
    enum Action { floating, particles };
    const std::string id = std::to_string(theme), animation = "spine/skinShop/pifu_" + id,
                      particleFile = "skinshop/skin/sk_lizi" + id;
    page.setPicture("sky", theme ? "themes/sky-" + id : "fair/afternoon");
    auto air = page.node("air");
    // Clears the previous theme's effect first, or effects would pile up when the player changes
    // themes.
    air->removeChildren();
    const PlainRow* row = GD::skinTheme[theme];
    // The fallback must be -1, since 0 is a real action (floating). A theme without a row thus
    // gets no effect, and neither does one whose animation or particle file is missing.
    const int64_t action = row ? (*row)["action"].integer(-1) : -1;
    if (action == floating && !Animation::file(animation).empty()) AM::addSpine(air, animation);
    if (action == particles && Particles::exists(particleFile)) air->addChild(Particles::create(particleFile));
}

void showLentTime(const ByName& page, int64_t endTime) {
    page.setVisible("time", endTime > 0);
    auto time = page.node<Text>("time");
    // The old countdown must be stopped too, because the same view may have shown a lent skin
    // before.
    if (endTime > 0) startCountDown(time, endTime, {.formatTime = timeLeft});
    else stopCountDown(time);
}

std::string dressBadgePicture() {
    return "fashionIcon" + std::to_string(PD::getFashionIcon(PD::user.dressLv)) + "_2.png";
}

// Shows the dress level at once and again at each level event, which is tied to the page. The
// badge is captured by value, so the callbacks do not depend on the caller's copy.
void bindDress(HousePage* page, const ByName& badge, int type) {
    auto showLevel = [badge] {
        badge.node<Button>("dressBtn")->setPicture(dressBadgePicture());
        badge.setText("dressLv", "Lv." + std::to_string(PD::user.dressLv));
    };
    Events::listen(page, TM::UPDATE_FASHION_LEVEL, [showLevel](const Event&) { showLevel(); });
    showLevel();
    badge.onTap(
        "dressBtn",
        [page, type] {
            Machine::trackPage(kDressPage, GPD::TYPE_CLICK);
            enum RaiseBy { byPendants = 1, byEffects };
            BaseGame* fashionPanel = Panels::open("FashionPanel", {{"type", type}}, page->parent());
            if (!fashionPanel) return;
            // The fashion panel's answer picks the tab to show: 1 for pendants, 2 for effects.
            // Another answer leaves the current tab.
            fashionPanel->whenDecided([](const Json& raiseBy) {
                if (raiseBy == int(byPendants)) Events::dispatch(kShowTab, int(pendants));
                if (raiseBy == int(byEffects)) Events::dispatch(kShowTab, int(effects));
            });
        },
        0.2);
}

// Holding 30 of 40 pieces gives the text "30/40" and a bar three quarters full. An unknown item
// leaves the pictures as they were, and a need of 0 empties the bar instead of dividing by zero.
void showPieces(const ByName& pill, const Pieces& pieces) {
    const Item* item = GD::items[pieces.item];
    if (item) pill.setPicture("frame", "anomaly" + std::to_string(item->quality) + ".png");
    if (item) pill.setPicture("head", item->icon + ".png");
    pill.setText("count", std::to_string(pieces.held) + "/" + std::to_string(pieces.need));
    pill.node<Bar>("bar")->setPercent(pieces.need > 0 ? AM::percent(double(pieces.held), double(pieces.need)) : 0);
}

// wornId falls back to id when the row has no pendant, so id must stay declared before it: members
// are initialised in the order of declaration. unlockNeed fills both the price and the number of
// pieces needed, and the remaining seconds become a fixed deadline.
Ornament::Ornament(const Json& row)
    : id(row["id"].integer()),
      wornId(row["pendant"].integer(id)),
      name(AM::plainName(row["name"].text())),
      sourceText(row["getWay"].text()),
      dress(row["dressNum"].integer()),
      price(row["unlockNeed"].integer()),
      theme(row["themeId"].integer()),
      endTime(PD::deadlineIn(row["surplus_time"].integer())),
      unlock(int(row["unlockType"].integer())),
      pieces{row["debrisId"].integer(), row["debrisOwn"].integer(), row["unlockNeed"].integer()},
      own(row["own"].integer() == 1) {}

// Returns an empty function for an ornament without a theme, so test the result before calling it.
// The theme is copied, so the opener may outlive the ornament.
std::function<void()> sourceOpener(const Ornament& ornament) {
    if (!ornament.theme) return nullptr;
    return [theme = ornament.theme] { Panels::open("ManghePanel", {{"themeID", theme}}); };
}

// Sets the visibility of every button on each call, so a reused cell keeps none from its previous
// ornament. The price and pieces are filled in even while their buttons are hidden.
void showActions(const ByName& cell, const Ornament& ornament, bool worn) {
    const bool sold = !ornament.own && (ornament.unlock == Ornament::byDiamonds || ornament.unlock == Ornament::byGold);
    cell.setVisible("btn_use", ornament.own && !worn);
    cell.setVisible("btn_worn", ornament.own && worn);
    cell.setVisible("btn_buy", sold);
    cell.setVisible("btn_make", ornament.isMakeable());
    cell.setVisible("btn_pieces", ornament.lacksPieces());
    cell.setVisible("btn_source", !ornament.own && ornament.unlock == Ornament::elsewhere);
    cell.setPicture("btn_buy/icon", ornament.unlock == Ornament::byGold ? "kit/icon-coin" : "kit/icon-diamond");
    cell.setText("btn_buy/count", std::to_string(ornament.price));
    showPieces(ByName(cell.node("btn_pieces/pill")), ornament.pieces);
}

// Returns false when the player cannot pay, and then sends nothing and does not call onReply. True
// means only that the claim was started; onReply later tells whether it succeeded.
bool obtain(Node* button, ListOf<Ornament> list, const char* link, const Ornament& ornament, int rewardKind,
            std::function<void(bool got)> onReply) {
    // Pieces are not money, so that unlock skips this check. Of the others, byGold is checked
    // against gold and the rest against diamonds.
    if (ornament.unlock != Ornament::byPieces &&
        AM::moneyNoEnoughTip(nullptr, ornament.unlock == Ornament::byGold ? AM::Money::gold : AM::Money::diamonds,
                             double(ornament.price), button))
        return false;
    // Shared by the two callbacks: apply stores the dress gain here, and show runs it after the
    // reward popup.
    auto showDressGain = std::make_shared<std::function<void()>>();
    Machine::claim(button, link, {{"skinId", ornament.id}},
                   {.apply =
                        [showDressGain](const Reply& reply) {
                            if (!reply.ok()) return;
                            // Costs are passed negated, as changes to the balance: a cost of 300
                            // goes in as -300.
                            PD::setCoin(-reply.data()["costGold"].number(), true);
                            PD::setDiamond(-reply.data()["costDiamonds"].number(), true);
                            *showDressGain = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                        },
                    .show =
                        [showDressGain, list, id = ornament.id, row = Json::list({rewardKind, ornament.wornId}),
                         onReply = std::move(onReply)](const Reply& reply) mutable {
                            if (!reply.ok()) {
                                TipMg::showTip(reply.message());
                                onReply(false);
                                return;
                            }
                            RewardMg::showReward({row}, {.callback = *showDressGain});
                            // The match is on id, although the reward row above uses wornId. The
                            // |= keeps ornaments that are already owned, and the refresh must come
                            // after it to draw the new state.
                            for (Ornament& each : list.records()) each.own |= each.id == id;
                            list.refresh();
                            onReply(true);
                        },
                    .alsoDisabled = list.list()});
    return true;
}

// Only onLoaded depends on the page still being there; the data and the packet are stored even if
// the page has closed.
void loadThemed(Node* page, std::function<void()> onLoaded) {
    AM::loadData(
        "ni_theme", {},
        [](const Json& data) {
            themedData = PD::skinsWithEndTimes(data);
            PD::setPacket(data["packet"]);
        },
        ifValid(page, std::move(onLoaded)));
}

void markOwned(int64_t skin) {
    Json& themes = PD::skinThemeData.ensure("list");
    // Goes through all themes without stopping at a match, as a skin may be listed under several.
    // An expiry of 0 makes the skin permanent.
    for (int i = 0; i < int(themes.size()); ++i)
        if (Json* row = themes.item(i).ensure("skinLab").find("id", skin)) row->set("own", 1).set("expirationTime", 0);
}

// Changes nothing if the skin is not in the loaded list or current is not an object.
void setThemedStep(int64_t themedSkin, const Json& current, const Json& next) {
    Json* row = themedData.ensure("list").find("id", themedSkin);
    if (!row || !current.isObject()) return;
    // The new step's id goes into realId, while the row keeps its own id, so later calls still
    // find it by themedSkin.
    row->set("own", 1).set("realId", current["id"]).set("current", current).set("next", next);
    row->ensure("skinLab").item(0).set("expirationTime", 0);
}

void wear(Node* button, int64_t skin, std::function<void()> onWorn, const char* link) {
    Json params{{"skinId", skin}};
    // The string_view makes this compare the text and not the pointers, so link must not be null.
    if (link == std::string_view("set_skin")) params.set("type", kSnakeSkin);
    Machine::claim(button, link, params,
                   {.apply =
                        [skin](const Reply& reply) {
                            if (!reply.ok()) return;
                            PD::skinThemeData.set("fighting", skin);
                            PD::setSkinID(skin);
                            // Putting on the skin held in lockShinId clears that mark; another
                            // skin leaves it.
                            if (skin == PD::lockShinId) PD::lockShinId = 0;
                        },
                    .show =
                        [onWorn = std::move(onWorn)](const Reply& reply) {
                            // The tip appears on success and failure alike, but onWorn runs only
                            // on success and may be empty.
                            TipMg::showTip(reply.ok() ? LG::setBattleSuccess : reply.message());
                            if (reply.ok() && onWorn) onWorn();
                        }});
}
}  // namespace SkinHouse
