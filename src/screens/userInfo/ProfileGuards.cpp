/*
 * Shows the guards of a player's profile in a row of seats and lets a visitor light the heart.
 * `build` has to run first, because it stores the page and the account that the other methods use
 * and lays out the seats. A successful heart request locks the button and then asks for the
 * ranking again, and that reply ends in `show`, which refills the seats.
 */
#include "src/screens/userInfo/ProfileGuards.h"

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr int kPage = 1600100, kBoardSize = 30;
constexpr double kMinStepForFullNames = 150;  // distance between two seats, in points
// If the seats are closer, names up to the first width are shown in full, and longer ones are cut to the second.
constexpr int kMaxShortName = 8, kCutNameWidth = 6;

// The distance shrinks as places are added: with a gap of 75, the card has 4 places and a step of
// (500 + 75) / 4 = 143.75. There a name of width 8 stays whole, while one of width 9 is cut to 6.
// From 150 on, the width is 12.
int nameWidthFor(const std::string& name, double step) {
    if (step >= kMinStepForFullNames) return kGuardNameWidth;
    return AM::fmtStrByte(name, kMaxShortName) == AM::fmtStrByte(name, -1) ? kMaxShortName : kCutNameWidth;
}
}  // namespace

void showGuard(const ByName& row, const Json& guard, int nameWidth) {
    AM::showPlayer(row, AM::PlayerCard(guard), nameWidth);
    row.setText("guard", AM::formatValue(guard["guard"].number(), {.digit = 1, .type = AM::Rounding::down}));
}
Json guardRankRequest(const std::string& accid) {
    return {{"page_num", 1}, {"page_size", kBoardSize}, {"_accid", accid}};
}

void ProfileGuards::build(BaseGame* page, const std::string& accid) {
    page_ = page;
    accid_ = accid;
    view().onTap("pjRect1/jtBtn", [this] {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "6");
        Panels::open("GuardRank", {{"accid", accid_}}, page_);
    });
    view().onTap("pjRect1/whBtn",
                 [this] { showRules(page_, LG::userinfoTip::guardTitle, LG::userinfoTip::shouhuzhiTip); });
    view().onTap(
        "heartBtn", [this] { lightHeart(); }, 0.5);
    for (const char* button : {"heartBtn", "whBtn", "jtBtn", "tiers"}) AM::setPos(view().node(button), {1, 0});
    seats_.build({.page = page,
                  .card = "pjRect1",
                  .placePrefix = "guardCell",
                  .minPlaces = 3,
                  .maxPlaces = 6,
                  .widthPerPlace = 150,
                  .left = -4,
                  .cardWidth = 500});
}

void ProfileGuards::show(const Json& guards) {
    view().setVisible("noGuards", guards.size() == 0);
    if (accid_ == PD::user.accid) view().setText("noGuards", LG::userinfoTip::noOwnGuards);
    // The strip passes an index below `guards.size()`, so the access needs no further check.
    // Guards beyond the last place are left out.
    seats_.show(int(guards.size()), [&](Node* seat, int index) {
        const Json& guard = guards[size_t(index)];
        showGuard(ByName(seat), guard, nameWidthFor(guard["nickname"].text(), seats_.step()));
    });
}

void ProfileGuards::setLit(bool lit) {
    view().setVisible("lit", lit);
    view().node("heartBtn")->setTouchEnabled(!lit);
}

void ProfileGuards::refresh() {
    auto onReply = [this](const Reply& reply) {
        // A failed reply leaves the guards on the screen as they are.
        if (reply.ok()) show(reply.data()["list"]);
    };
    Machine::requestMsg("guardRank", guardRankRequest(accid_), ifValid(page_, onReply), {.withAnimi = false});
}

void ProfileGuards::lightHeart() {
    // On their own profile, players get a tip and no request is sent.
    if (accid_ == PD::user.accid) return TipMg::showTip(LG::userinfoTip::spotGuardTip);
    auto onReply = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        TipMg::showTip(LG::userinfoTip::shouhuzhiZJ + reply.data()["addGuard"].text());
        // The button is locked as soon as the heart is accepted, without waiting for the new
        // ranking.
        setLit(true);
        refresh();
    };
    Machine::requestMsg("spot_guard", {{"_accid", accid_}}, ifValid(page_, onReply));
}
