/*
 * Shows a player's best guards in a row of seats and lets the one who looks light a heart. build
 * wires the buttons and calls placeSeats, which settles the number of seats and the width of names
 * that show uses later. light asks the server, marks the heart as lit and calls refresh, whose
 * answer goes through show. guardPage and showGuard also serve the full board, so that both ask
 * for the same page and draw a guard alike.
 */
#include "src/app/Panel/userInfo/ProfileGuards.h"

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/userInfo/Texts.h"
#include "src/app/PanelTools/RulesPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPage = 1600100, kOnBoard = 30;
constexpr int kFewest = 3, kMost = 6;                                // seats
constexpr double kMoreEvery = 150, kRoom = 500, kLeft = -4, kClose = 150;  // points
constexpr int kShortName = 8;                                        // where they stand close together
}  // namespace

void showGuard(const ByName& row, const Json& guard, int nameWidth) {
    AM::showPlayer(row, AM::PlayerCard(guard), nameWidth);
    // Rounded down, so the text doesn't claim more than the guard has.
    row.setText("guard", AM::formatValue(guard["guard"].number(), {.digit = 1, .type = AM::Rounding::down}));
}
// Asks for kOnBoard guards even for the seats, which show kMost of them at the most.
Json guardPage(const std::string& accid) { return {{"page_num", 1}, {"page_size", kOnBoard}, {"_accid", accid}}; }

void ProfileGuards::build(BaseGame* page, const std::string& accid) {
    page_ = page;
    accid_ = accid;
    view().onTap("pjRect1/jtBtn", [this] {
        Machine::pageDot(kPage, GPD::TYPE_CLICK, "6");
        Panels::open("GuardRank", {{"accid", accid_}}, page_);
    });
    view().onTap("pjRect1/whBtn", [this] { showRules(page_, LG::userinfoTip::guardTitle, LG::userinfoTip::shouhuzhiTip); });
    view().onTap("heartBtn", [this] { light(); }, 0.5);
    placeSeats();
}

// A wider screen has more of them.
void ProfileGuards::placeSeats() {
    const double gap = AM::getGapSize().width;
    // Without a gap there are 3 seats, 500 / 3 or about 167 apart, and names keep their width. A
    // gap of 150 gives 3 + 2 = 5 seats, 650 / 5 = 130 apart; that is below kClose, so names are
    // shortened.
    seats_ = std::min(kMost, kFewest + int(2 * gap / kMoreEvery));
    const double step = (kRoom + gap) / seats_;
    if (step < kClose) nameWidth_ = kShortName;
    AM::setSize(view().node("pjRect1"), 3, {1, 0});
    AM::setPos(view().node("pjRect1"), {0.5, 0});
    for (const char* right : {"heartBtn", "whBtn", "jtBtn", "tiers"}) AM::setPos(view().node(right), {1, 0});
    for (int i = 0; i < seats_; ++i) {
        auto seat = view().node("guardCell" + std::to_string(i + 1));
        seat->setPosition({kLeft + (i + 0.5) * step, seat->position().y});
        auto line = seat->child("line");
        // Half way between this seat's centre and the next, counted from the seat's left edge.
        line->setPosition({(seat->width() + step) / 2, line->position().y});
    }
}

void ProfileGuards::show(const Json& guards) {
    view().setVisible("noGuards", guards.size() == 0);
    const int shown = std::min(seats_, int(guards.size()));
    // Every seat is set each time, since a later list may be shorter; the last one shown has no
    // line after it.
    for (int i = 0; i < seats_; ++i) {
        auto seat = view().node("guardCell" + std::to_string(i + 1));
        seat->setVisible(i < shown);
        seat->child("line")->setVisible(i + 1 < shown);
        if (i < shown) showGuard(ByName(seat), guards[size_t(i)], nameWidth_);
    }
}

void ProfileGuards::setLit(bool lit) {
    view().setVisible("lit", lit);
    // A lit heart takes no further tap.
    view().node("heartBtn")->setTouchEnabled(!lit);
}

void ProfileGuards::refresh() {
    auto answered = [this](const Reply& reply) {
        // A failure is passed over without a word, and the seats keep what they show.
        if (reply.ok()) show(reply.data()["list"]);
    };
    Machine::requestMsg("guardRank", guardPage(accid_), alive(page_, answered), {.withAnimi = false});
}

void ProfileGuards::light() {
    // Nobody guards themselves, so on one's own profile no request is made.
    if (accid_ == PD::user.accid) return TipMg::showTip(LG::userinfoTip::spotGuardTip);
    auto answered = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        TipMg::showTip(LG::userinfoTip::shouhuzhiZJ + reply.data()["addGuard"].text());
        // Only now, after the server has agreed; the seats are then asked for again, because the
        // added guard value may change their order.
        setLit(true);
        refresh();
    };
    // Only the page is watched, so this object has to last as long as the page does.
    Machine::requestMsg("spot_guard", {{"_accid", accid_}}, alive(page_, answered));
}
