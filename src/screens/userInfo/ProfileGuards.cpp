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
constexpr int kPage = 1600100, kOnBoard = 30;
constexpr double kClose = 150;               // points from seat to seat
constexpr int kShortName = 8, kCutName = 6;  // in closer ones: what fits, and what is kept of more

int widthOf(const std::string& name, double step) {
    if (step >= kClose) return kGuardNameWidth;
    return AM::fmtStrByte(name, kShortName) == AM::fmtStrByte(name, -1) ? kShortName : kCutName;
}
}  // namespace

void showGuard(const ByName& row, const Json& guard, int nameWidth) {
    AM::showPlayer(row, AM::PlayerCard(guard), nameWidth);
    row.setText("guard", AM::formatValue(guard["guard"].number(), {.digit = 1, .type = AM::Rounding::down}));
}
Json guardRankRequest(const std::string& accid) {
    return {{"page_num", 1}, {"page_size", kOnBoard}, {"_accid", accid}};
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
        "heartBtn", [this] { light(); }, 0.5);
    for (const char* right : {"heartBtn", "whBtn", "jtBtn", "tiers"}) AM::setPos(view().node(right), {1, 0});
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
    seats_.show(int(guards.size()), [&](Node* seat, int index) {
        const Json& guard = guards[size_t(index)];
        showGuard(ByName(seat), guard, widthOf(guard["nickname"].text(), seats_.step()));
    });
}

void ProfileGuards::setLit(bool lit) {
    view().setVisible("lit", lit);
    view().node("heartBtn")->setTouchEnabled(!lit);
}

void ProfileGuards::refresh() {
    auto answered = [this](const Reply& reply) {
        if (reply.ok()) show(reply.data()["list"]);
    };
    Machine::requestMsg("guardRank", guardRankRequest(accid_), ifValid(page_, answered), {.withAnimi = false});
}

void ProfileGuards::light() {
    if (accid_ == PD::user.accid) return TipMg::showTip(LG::userinfoTip::spotGuardTip);
    auto answered = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        TipMg::showTip(LG::userinfoTip::shouhuzhiZJ + reply.data()["addGuard"].text());
        setLit(true);
        refresh();
    };
    Machine::requestMsg("spot_guard", {{"_accid", accid_}}, ifValid(page_, answered));
}
