// The window of the season pass. Its three tabs show the rewards for levels, the tasks, and a shop for pass coins.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"

namespace {
// Indexed by tab. Tabs start at 1, so the first entry is a filler.
constexpr int kPages[] = {0, 1600802, 1600806, 1600805};
constexpr const char* kDotsKey = "6";  // of the season pass in PD::activityTips
constexpr double kUnlockDelay = 0.1, kOfferDelay = 0.2;

// Creates the content of a tab. The server chooses the look of the level rewards.
Ref<BaseGame> contentOf(int tab) {
    if (tab == PassPortPanel::tasks) return Panels::create("TXZTask");
    if (tab == PassPortPanel::exchange) return Panels::create("TXZExchange");
    switch (PD::passCheckConfig.rewardShowType) {
        case 1:
            return Panels::create("TXZAward_old");
        case 2:
            return Panels::create("TXZAward");
        default:
            // For an unknown look the tab stays empty. `clickTop` accepts null and asks again at
            // the next visit.
            return nullptr;
    }
}

Panels::Entry entry("PassPortPanel", [](const Json& para) { return make<PassPortPanel>(para); });
}  // namespace

// A missing index means the rewards, and others are limited to the three tabs: 0 becomes 1, and 7
// becomes 3. `clickTop` relies on this range for its arrays.
PassPortPanel::PassPortPanel(const Json& para)
    : selIndex_(std::clamp(int(para["selIndex"].integer(rewards)), int(rewards), int(exchange))),
      isKingEnter_(para["isKingEnter"].flag()) {}

void PassPortPanel::onEnter() {
    using Lock = PD::funcLockStateEnums;
    // The state is only raised, so it is written at the first opening and left alone once it has
    // reached `End`.
    if (PD::getFuncState(PD::funcEnums::ActPassport) < Lock::End)
        PD::setFuncState(PD::funcEnums::ActPassport, Lock::End);
    listen(TM::UPDATE_TXZ_TIMEEND, [this] { close(); });
    for (const char* event : {TM::UPDATE_TXZVIEW_REDPOINT, TM::UPDATE_TXZ_LEVEL}) listen(event, [this] { showDots(); });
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
    // `clickTop` ignores the tab that is already selected. Setting `selIndex_` to 0 first makes it
    // treat the initial tab as a change and create its content.
    clickTop(std::exchange(selIndex_, 0));
    // Draws the dots here, and through `showDots` the one in the hall.
    Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
    if (isKingEnter_) openBuyPassPort();
}

void PassPortPanel::clickTop(int tab) {
    if (tab == selIndex_) return;
    selIndex_ = tab;
    Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
    for (int other : {rewards, tasks, exchange}) {
        const std::string name = "tab_" + std::to_string(other);
        setVisible(name + "/on", other == tab);
        setVisible(name + "/off", other != tab);
        // `BaseGame` has its own `setVisible` that takes a node's name, so the one for the whole
        // node needs the qualifier.
        if (tabs_[other]) tabs_[other]->Node::setVisible(other == tab);
    }
    if (!tabs_[tab]) tabs_[tab] = contentOf(tab);
    // A tab's content is added at its first visit, and afterwards just shown and hidden. It keeps
    // its state, and its timers may run while it is hidden.
    if (BaseGame* content = tabs_[tab]; content && !content->parent()) {
        const Size gap = AM::getGapSize();  // `content` fills the screen, which may be larger than the window's layout
        content->setPosition({-gap.width, -gap.height});
        node("middle")->addChild(content);
    }
    // Sent at each change to the rewards, since levels may have been gained on another tab. The
    // delay lets new content get in place first.
    if (tab == rewards) after(kUnlockDelay, [] { Events::dispatch(TM::UPDATE_TXZ_UNLOCK); });
}

void PassPortPanel::openBuyPassPort() {
    after(kOfferDelay, [this] { AM::openBuyPassportPanel(this); });
}

void PassPortPanel::showDots() {
    // A row counts if either its ordinary reward or the one for the king pass can be claimed.
    const bool hasReward = std::ranges::any_of(PD::passLvrewardList["list"], [](const Json& row) {
        return row["cReceive"].integer() == claimable || row["kReceive"].integer() == claimable;
    });
    const bool hasFinishedTask =
        !PD::isPassComplete() && std::ranges::any_of(PD::passTaskList["list"], [](const Json& row) {
            return row["state"].integer() == claimable;
        });
    setVisible("tab_1/dot", hasReward);
    setVisible("tab_2/dot", hasFinishedTask);
    setVisible("tab_3/dot", false);
    // Stored before the event, because the entrance in the hall reads the first element of this
    // list when the event arrives.
    PD::activityTips.set(kDotsKey, Json::list({hasReward || hasFinishedTask}));
    Events::dispatch(TM::UPDATE_TXZENTER_REDPOINT);
}
