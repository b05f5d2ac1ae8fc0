#include "src/app/Panel/userInfo/ProfileGuards.h"

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/userInfo/Texts.h"
#include "src/app/PanelTools/RulesPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPage = 1600100, kShown = 3, kOnBoard = 30;
}  // namespace

void showGuard(const ByName& row, const Json& guard) {
    AM::showPlayer(row, AM::PlayerCard(guard));
    row.setText("guard", AM::formatValue(guard["guard"].number(), {.digit = 1, .type = AM::Rounding::down}));
}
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
}

void ProfileGuards::show(const Json& guards) {
    view().setVisible("noGuards", guards.size() == 0);
    for (int i = 0; i < kShown; ++i) {
        const std::string name = "guardCell" + std::to_string(i + 1);
        const bool there = i < int(guards.size());
        view().setVisible(name, there);
        if (there) showGuard(ByName(view().node(name)), guards[size_t(i)]);
    }
}

void ProfileGuards::setLit(bool lit) {
    view().setVisible("lit", lit);
    view().node("heartBtn")->setTouchEnabled(!lit);
}

void ProfileGuards::refresh() {
    auto answered = [this](const Reply& reply) {
        if (reply.ok()) show(reply.data()["list"]);
    };
    Machine::requestMsg("guardRank", guardPage(accid_), alive(page_, answered), {.withAnimi = false});
}

void ProfileGuards::light() {
    if (accid_ == PD::user.accid) return TipMg::showTip(LG::userinfoTip::spotGuardTip);
    auto answered = [this](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        TipMg::showTip(LG::userinfoTip::shouhuzhiZJ + reply.data()["addGuard"].text());
        setLit(true);
        refresh();
    };
    Machine::requestMsg("spot_guard", {{"_accid", accid_}}, alive(page_, answered));
}
