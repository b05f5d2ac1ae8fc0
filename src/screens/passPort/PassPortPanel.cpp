// The window of the season pass: what levels bring, the tasks that raise them, and a shop for its coins.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"

namespace {
constexpr int kPages[] = {0, 1600802, 1600806, 1600805};
constexpr const char* kDotsKey = "6";  // of the pass, among those of all activities
constexpr double kUnlockDelay = 0.1, kOfferDelay = 0.2;
constexpr int kClaimable = 2;

// What a tab shows. The server chooses how the level rewards look.
Ref<BaseGame> contentOf(int tab) {
    if (tab == PassPortPanel::tasks) return Panels::create("TXZTask");
    if (tab == PassPortPanel::exchange) return Panels::create("TXZExchange");
    switch (PD::passCheckConfig.rewardShowType) {
        case 1:
            return Panels::create("TXZAward_old");
        case 2:
            return Panels::create("TXZAward");
        default:
            return nullptr;
    }
}

Panels::Entry entry("PassPortPanel", [](const Json& para) { return make<PassPortPanel>(para); });
}  // namespace

PassPortPanel::PassPortPanel(const Json& para)
    : selIndex_(std::clamp(int(para["selIndex"].integer(rewards)), int(rewards), int(exchange))),
      isKingEnter_(para["isKingEnter"].flag()) {}

void PassPortPanel::onEnter() {
    using Lock = PD::funcLockStateEnums;
    if (PD::getFuncState(PD::funcEnums::ActPassport) < Lock::End)
        PD::setFuncState(PD::funcEnums::ActPassport, Lock::End);
    listen(TM::UPDATE_TXZ_TIMEEND, [this] { close(); });
    for (const char* reason : {TM::UPDATE_TXZVIEW_REDPOINT, TM::UPDATE_TXZ_LEVEL})
        listen(reason, [this] { showDots(); });
    load("passPort/passPort/passPort.csb");
    Pass::pinToEdges(*this);
    const PassCheckConfig& pass = PD::passCheckConfig;
    setText("season", "S" + std::to_string(pass.stage));
    setVisible("season", !pass.isTrial);
    setText("time", AM::fmSystemTime2(pass.beginTime) + "-" + AM::fmSystemTime2(pass.endTime));
    onTap("btn_close", [this] {
        Machine::trackPage(kPages[selIndex_], GPD::TYPE_CLOSE);
        close();
    });
    for (int tab : {rewards, tasks, exchange}) onTap("tab_" + std::to_string(tab), [this, tab] { clickTop(tab); });
    clickTop(std::exchange(selIndex_, 0));
    Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
    if (isKingEnter_) openBuyPassPort();
}

void PassPortPanel::clickTop(int tab) {
    if (tab == selIndex_) return;
    selIndex_ = tab;
    Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
    for (int each : {rewards, tasks, exchange}) {
        const std::string name = "tab_" + std::to_string(each);
        setVisible(name + "/on", each == tab);
        setVisible(name + "/off", each != tab);
        if (tabs_[each]) tabs_[each]->Node::setVisible(each == tab);
    }
    if (!tabs_[tab]) tabs_[tab] = contentOf(tab);
    if (BaseGame* content = tabs_[tab]; content && !content->parent()) {
        const Size gap = AM::getGapSize();  // it is as large as the screen, the window's layout stands in its middle
        content->setPosition({-gap.width, -gap.height});
        node("middle")->addChild(content);
    }
    if (tab == rewards) after(kUnlockDelay, [] { Events::dispatch(TM::UPDATE_TXZ_UNLOCK); });
}

void PassPortPanel::openBuyPassPort() {
    after(kOfferDelay, [this] { AM::openBuyPassportPanel(this); });
}

void PassPortPanel::showDots() {
    const bool level = std::ranges::any_of(PD::passLvrewardList["list"], [](const Json& row) {
        return row["cReceive"].integer() == kClaimable || row["kReceive"].integer() == kClaimable;
    });
    const bool task = !PD::isPassComplete() && std::ranges::any_of(PD::passTaskList["list"], [](const Json& row) {
        return row["state"].integer() == kClaimable;
    });
    setVisible("tab_1/dot", level);
    setVisible("tab_2/dot", task);
    setVisible("tab_3/dot", false);
    PD::activityTips.set(kDotsKey, Json::list({level || task}));
    Events::dispatch(TM::UPDATE_TXZENTER_REDPOINT);
}
