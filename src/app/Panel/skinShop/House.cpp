/*
 * Gives the skin shop's pages their common parts: the text for remaining time, the dress level
 * badge, the bar of collected pieces and the putting on of a skin. The badge follows
 * UPDATE_FASHION_LEVEL and can send the player to another tab through kShowTab. wear() asks the
 * server first and changes the player's data only on success.
 */
#include "src/app/Panel/skinShop/House.h"

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/skinShop/Texts.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/Fashion.h"
#include "src/app/Player/Shop.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int64_t kHour = 3600, kDay = 24 * kHour;
constexpr int kSnakeSkin = 1, kDressPage = 1200901;
}  // namespace

namespace House {
std::string timeLeft(int64_t seconds) {
    // Rounds up, so a started unit counts in full: 90000 seconds read as 2 days, 3599 as 60
    // minutes, and a single second still as 1 minute.
    auto up = [seconds](int64_t unit) { return (seconds + unit - 1) / unit; };
    if (seconds >= kDay) return AM::fill(LG::skinHouse::outTimeDay, {up(kDay)});
    if (seconds >= kHour) return AM::fill(LG::skinHouse::outTimeHour, {up(kHour)});
    return AM::fill(LG::skinHouse::outTimeMinute, {up(60)});
}

std::string dressBadge() { return "fashionIcon" + std::to_string(PD::getFashionIcon(PD::user.dressLv)) + "_2.png"; }

void bindDress(HousePage* page, const ByName& badge, int type) {
    // Copies the badge, since the listener outlasts this call.
    auto showLevel = [badge] {
        badge.node<Button>("dressBtn")->setPicture(dressBadge());
        badge.setText("dressLv", "Lv." + std::to_string(PD::user.dressLv));
    };
    Events::listen(page, TM::UPDATE_FASHION_LEVEL, [showLevel](const Event&) { showLevel(); });
    showLevel();
    badge.onTap("dressBtn", [type] {
        Machine::pageDot(kDressPage, GPD::TYPE_CLICK);
        enum Raise { byPendants = 1, byEffects };
        Panels::ask("FashionPanel", {{"type", type}}, [](const Json& raise) {
            // The panel's answer picks the tab: 1 for pendants, 2 for effects. Any other answer
            // leaves the page as it is.
            if (raise == int(byPendants)) Events::dispatch(kShowTab, int(pendants));
            if (raise == int(byEffects)) Events::dispatch(kShowTab, int(effects));
        });
    }, 0.2);
}

void showPieces(const ByName& pill, const Pieces& pieces) {
    const Item* item = GD::items[pieces.item];
    // For an unknown item the frame and head keep their present pictures, but the count and bar
    // are still set.
    if (item) pill.setPicture("frame", "anomaly" + std::to_string(item->quality) + ".png");
    if (item) pill.setPicture("head", item->icon + ".png");
    pill.setText("count", std::to_string(pieces.held) + "/" + std::to_string(pieces.need));
    // A need of 0 gives an empty bar and avoids the division.
    pill.node<Bar>("bar")->setPercent(pieces.need > 0 ? AM::percent(double(pieces.held), double(pieces.need)) : 0);
}

void wear(Node* button, int64_t skin, std::function<void()> worn, const char* link) {
    AM::playSound("sound/skinFight.mp3");
    Json asked{{"skinId", skin}};
    // Compared as string_view, because comparing two char pointers would compare addresses and not
    // text. Only this link is sent a type.
    if (link == std::string_view("set_skin")) asked.set("type", kSnakeSkin);
    Machine::claim(button, link, asked,
                   {.book =
                        [skin](const Reply& reply) {
                            // After a refusal the skin worn before remains the one on record.
                            if (!reply.ok()) return;
                            PD::skinThemeData.set("fighting", skin);
                            PD::setSkinID(skin);
                        },
                    .show =
                        [worn = std::move(worn)](const Reply& reply) {
                            TipMg::showTip(reply.ok() ? LG::setBattleSuccess : reply.message());
                            // worn may be empty, and it runs only after success, whereas the tip
                            // appears either way.
                            if (reply.ok() && worn) worn();
                        }});
}
}  // namespace House
