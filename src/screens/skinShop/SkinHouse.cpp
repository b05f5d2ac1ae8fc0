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
PD::ResetAtLogin resetState([] { SkinHouse::themedData = {}; });

std::string timeLeft(int64_t seconds) {
    auto up = [seconds](int64_t unit) { return (seconds + unit - 1) / unit; };
    if (seconds >= kDay) return AM::formatText(LG::skinHouse::outTimeDay, {up(kDay)});
    if (seconds >= kHour) return AM::formatText(LG::skinHouse::outTimeHour, {up(kHour)});
    return AM::formatText(LG::skinHouse::outTimeMinute, {up(60)});
}
}  // namespace

void HousePage::onFirstExpiry(std::vector<int64_t> ends, std::function<void()> fn) {
    cancel(over_);
    std::erase_if(ends, [](int64_t end) { return end <= 0; });
    if (ends.empty()) return;
    over_ = every(1, [this, first = *std::ranges::min_element(ends), fn = std::move(fn)](double) {
        if (PD::getServerTime_Sec() <= first) return;
        cancel(over_);
        fn();
    });
}

namespace SkinHouse {
void loadTotals() {
    AM::loadData(
        "suitAddition", {}, [](const Json& data) { PD::tatolAddData = data; }, [] { Events::dispatch(kTotalsLoaded); });
}

void stretchList(Node* list) {
    if (list) list->setSize({list->width(), list->height() + 2 * AM::getGapSize().height});
}

void avoidNotch(Node* side, Node* list, double by) {
    if (!side || !list || by <= 0) return;
    side->setScale((side->width() + by) / side->width(), side->scaleY());
    side->setX(side->x() + by / 2);
    list->setX(list->x() + by);
}

void showThemeSky(const ByName& page, int64_t theme) {
    enum Action { floating, particles };
    const std::string id = std::to_string(theme), floats = "spine/skinShop/pifu_" + id,
                      falls = "skinshop/skin/sk_lizi" + id;
    page.setPicture("sky", theme ? "themes/sky-" + id : "fair/afternoon");
    auto air = page.node("air");
    air->removeChildren();
    const PlainRow* row = GD::skinTheme[theme];
    const int64_t action = row ? (*row)["action"].integer(-1) : -1;
    if (action == floating && !Animation::file(floats).empty()) AM::addSpine(air, floats);
    if (action == particles && Particles::exists(falls)) air->addChild(Particles::create(falls));
}

void showLentTime(const ByName& page, int64_t ends) {
    page.setVisible("time", ends > 0);
    ends > 0 ? startCountDown(page.node<Text>("time"), ends, {.words = timeLeft})
             : stopCountDown(page.node<Text>("time"));
}

std::string dressBadge() { return "fashionIcon" + std::to_string(PD::getFashionIcon(PD::user.dressLv)) + "_2.png"; }

void bindDress(HousePage* page, const ByName& badge, int type) {
    auto showLevel = [badge] {
        badge.node<Button>("dressBtn")->setPicture(dressBadge());
        badge.setText("dressLv", "Lv." + std::to_string(PD::user.dressLv));
    };
    Events::listen(page, TM::UPDATE_FASHION_LEVEL, [showLevel](const Event&) { showLevel(); });
    showLevel();
    badge.onTap(
        "dressBtn",
        [page, type] {
            Machine::trackPage(kDressPage, GPD::TYPE_CLICK);
            enum Raise { byPendants = 1, byEffects };
            BaseGame* value = Panels::open("FashionPanel", {{"type", type}}, page->parent());
            if (!value) return;
            value->whenDecided([](const Json& raise) {
                if (raise == int(byPendants)) Events::dispatch(kShowTab, int(pendants));
                if (raise == int(byEffects)) Events::dispatch(kShowTab, int(effects));
            });
        },
        0.2);
}

void showPieces(const ByName& pill, const Pieces& pieces) {
    const Item* item = GD::items[pieces.item];
    if (item) pill.setPicture("frame", "anomaly" + std::to_string(item->quality) + ".png");
    if (item) pill.setPicture("head", item->icon + ".png");
    pill.setText("count", std::to_string(pieces.held) + "/" + std::to_string(pieces.need));
    pill.node<Bar>("bar")->setPercent(pieces.need > 0 ? AM::percent(double(pieces.held), double(pieces.need)) : 0);
}

Ornament::Ornament(const Json& row)
    : id(row["id"].integer()),
      wornId(row["pendant"].integer(id)),
      name(AM::plainName(row["name"].text())),
      from(row["getWay"].text()),
      dress(row["dressNum"].integer()),
      price(row["unlockNeed"].integer()),
      theme(row["themeId"].integer()),
      endTime(PD::deadlineIn(row["surplus_time"].integer())),
      unlock(int(row["unlockType"].integer())),
      pieces{row["debrisId"].integer(), row["debrisOwn"].integer(), row["unlockNeed"].integer()},
      own(row["own"].integer() == 1) {}

std::function<void()> sourceOpener(const Ornament& one) {
    if (!one.theme) return nullptr;
    return [theme = one.theme] { Panels::open("ManghePanel", {{"themeID", theme}}); };
}

void showActions(const ByName& cell, const Ornament& one, bool worn) {
    const bool sold = !one.own && (one.unlock == Ornament::byDiamonds || one.unlock == Ornament::byGold);
    cell.setVisible("btn_use", one.own && !worn);
    cell.setVisible("btn_worn", one.own && worn);
    cell.setVisible("btn_buy", sold);
    cell.setVisible("btn_make", one.isMakeable());
    cell.setVisible("btn_pieces", one.lacksPieces());
    cell.setVisible("btn_source", !one.own && one.unlock == Ornament::elsewhere);
    cell.setPicture("btn_buy/icon", one.unlock == Ornament::byGold ? "kit/icon-coin" : "kit/icon-diamond");
    cell.setText("btn_buy/count", std::to_string(one.price));
    showPieces(ByName(cell.node("btn_pieces/pill")), one.pieces);
}

bool obtain(Node* button, ListOf<Ornament> all, const char* link, const Ornament& one, int rewardKind,
            std::function<void(bool got)> answered) {
    if (one.unlock != Ornament::byPieces &&
        AM::moneyNoEnoughTip(nullptr, one.unlock == Ornament::byGold ? AM::Money::gold : AM::Money::diamonds,
                             double(one.price), button))
        return false;
    auto risen = std::make_shared<std::function<void()>>();
    Machine::claim(button, link, {{"skinId", one.id}},
                   {.apply =
                        [risen](const Reply& reply) {
                            if (!reply.ok()) return;
                            PD::setCoin(-reply.data()["costGold"].number(), true);
                            PD::setDiamond(-reply.data()["costDiamonds"].number(), true);
                            *risen = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                        },
                    .show =
                        [risen, all, id = one.id, row = Json::list({rewardKind, one.wornId}),
                         answered = std::move(answered)](const Reply& reply) mutable {
                            if (!reply.ok()) return TipMg::showTip(reply.message()), answered(false);
                            RewardMg::showReward({row}, {.callback = *risen});
                            for (Ornament& each : all.records()) each.own |= each.id == id;
                            all.refresh();
                            answered(true);
                        },
                    .others = all.list()});
    return true;
}

void loadThemed(Node* page, std::function<void()> loaded) {
    AM::loadData(
        "ni_theme", {},
        [](const Json& data) {
            themedData = PD::skinsWithEndTimes(data);
            PD::setPacket(data["packet"]);
        },
        ifValid(page, std::move(loaded)));
}

void markOwned(int64_t skin) {
    Json& themes = PD::skinThemeData.ensure("list");
    for (int i = 0; i < int(themes.size()); ++i)
        if (Json* row = themes.item(i).ensure("skinLab").find("id", skin)) row->set("own", 1).set("expirationTime", 0);
}

void setThemedStep(int64_t themedSkin, const Json& current, const Json& next) {
    Json* row = themedData.ensure("list").find("id", themedSkin);
    if (!row || !current.isObject()) return;
    row->set("own", 1).set("realId", current["id"]).set("current", current).set("next", next);
    row->ensure("skinLab").item(0).set("expirationTime", 0);
}

void wear(Node* button, int64_t skin, std::function<void()> worn, const char* link) {
    Json asked{{"skinId", skin}};
    if (link == std::string_view("set_skin")) asked.set("type", kSnakeSkin);
    Machine::claim(button, link, asked,
                   {.apply =
                        [skin](const Reply& reply) {
                            if (!reply.ok()) return;
                            PD::skinThemeData.set("fighting", skin);
                            PD::setSkinID(skin);
                            if (skin == PD::lockShinId) PD::lockShinId = 0;
                        },
                    .show =
                        [worn = std::move(worn)](const Reply& reply) {
                            TipMg::showTip(reply.ok() ? LG::setBattleSuccess : reply.message());
                            if (reply.ok() && worn) worn();
                        }});
}
}  // namespace SkinHouse
