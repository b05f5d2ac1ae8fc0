// Shows a column of tabs at the left, and the page of the chosen tab. Also sends the gifts that the player chooses on
// the pages.

#include "src/screens/socialContact/SocialContactPanel.h"

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"

namespace {
constexpr int kTabs = 5, kGiftPage = 1601015;  // two of the tab numbers aren't used
// Rows stand for tabs and columns for the tabs within a page, both counted from 0. Columns that a
// row leaves out hold 0, which means that there is nothing to report.
constexpr int kAnalyticsPages[kTabs][4] = {{1601001, 1601003}, {}, {1601009, 1601010, 1601011, 1601012}, {}, {1601008}};
constexpr const char* kFlourish = "spine/rank/wjms_kuang";

std::string nameOf(int tab) { return "tab_" + std::to_string(tab); }
// Returns null for tabs 2 and 4, which have no page. The constructor lets these numbers through,
// so the caller has to check.
Ref<SocialPage> makePage(int tab, SocialContactPanel& window) {
    switch (tab) {
        case SocialContactPanel::relations:
            return makeIntimacyPanel(window);
        case SocialContactPanel::board:
            return makeIntimacyRankPanel(window);
        case SocialContactPanel::achievements:
            return makeIntimacyTaskPanel(window);
        default:
            return nullptr;
    }
}

Panels::Entry entry("SocialContactPanel", [](const Json& para) { return make<SocialContactPanel>(para); });
}  // namespace

// Clamping keeps the number within the rows of kAnalyticsPages: 0 becomes 1, and 9 becomes 5.
SocialContactPanel::SocialContactPanel(const Json& para)
    : selIndex_(std::clamp(int(para["selIndex"].integer(relations)), 1, kTabs)) {}

void SocialContactPanel::onEnter() {
    load("socialContact/socialContact/socialContact.csb");
    AM::setPos(node("scrollLeft"), {-1, 0});
    AM::setPos(node("head"), {-1, 1});
    for (const char* name : {"band", "lights"}) AM::setPos(node(name), {0, 1});
    onTap("closeBtn", [this] { leave(); });
    for (int tab : {relations, board, achievements})
        onTap(nameOf(tab), [this, tab] {
            // clickLeft would play the flourish again for the tab that is already shown.
            if (tab != selIndex_) clickLeft(tab);
        });
    listen(TM::UPDATE_SJ_TIMES, [this] { showDots(); });

    giftSender_.build({.screen = this, .sendType = GiftSender::chat, .page = kGiftPage});
    listen(TM::UPDATE_SEND_GIFT, [this](const Event& event) {
        const Json receiver = event.value["toData"];
        // Without a receiver object, the player below would be filled from missing fields.
        if (!event.value["isInChat"].flag() || !receiver.isObject()) return;
        ChatPlayer player;
        player.accid = receiver["accid"].text();
        player.nickname = receiver["nickName"].text();
        player.headUrl = receiver["figure_url"].text();
        player.headFrame = int(receiver["picFrameId"].integer());
        player.dressLv = int(receiver["dress_lv"].integer());
        player.sex = int(receiver["sex"].integer());
        player.charmVal = receiver["totalCharm"].number();
        giftSender_.send(GiftChoice(event.value), player);
    });

    // selIndex_ already holds this tab, so the check for a repeated tap has to stay in the tap
    // handler: within clickLeft it would keep the first page from being made.
    clickLeft(selIndex_);
    // Uses nothing of the window. It stores the flags in PD and announces them, and showDots draws
    // them as one of the listeners.
    auto onTips = [](const Reply& reply) {
        const Json& tips = reply.data();
        // Keeps the flags as they were if the reply brings no object.
        if (!tips.isObject()) return;
        PD::friendRelationApplyTips = tips["friendRelationApplyTips"].flag();
        PD::socialAchievementTips = tips["socialAchievementTips"].flag();
        Events::dispatch(TM::UPDATE_SJ_TIMES);
    };
    after(0, [onTips] { Machine::requestMsg("limited_activity_tips", {}, onTips, {.withAnimi = false}); });
}

// Null if the tab has no page, or hasn't been chosen yet.
SocialPage* SocialContactPanel::page(int tab) const {
    const auto found = pages_.find(tab);
    return found == pages_.end() ? nullptr : found->second;
}
// Expects `tab` from 1 to 5 and `pageTab` from 1 to 4, and doesn't check them. Tab 3 with inner
// tab 2 gives 1601010.
int SocialContactPanel::analyticsPage(int tab, int pageTab) { return kAnalyticsPages[tab - 1][pageTab - 1]; }

void SocialContactPanel::clickLeft(int tab) {
    selIndex_ = tab;
    for (int each : {relations, board, achievements}) {
        setVisible(nameOf(each) + "/icon_1", each != tab);
        setVisible(nameOf(each) + "/sel", each == tab);
    }
    if (!page(tab))
        if (Ref<SocialPage> newPage = makePage(tab, *this)) {
            // The map holds plain pointers and relies on the window to keep the pages as its
            // children.
            pages_[tab] = newPage.get();
            addChild(newPage);
        }
    // Pages that were left are hidden, not removed, so they keep their state until the window
    // closes.
    for (const auto& [each, shown] : pages_) shown->setVisible(each == tab);
    if (page(tab))
        AM::addSpine(node(nameOf(tab) + "/sel/effect"), kFlourish, {.pos = Vec2{}, .loop = false, .autoRemove = true});
}

void SocialContactPanel::showDots() {
    setVisible(nameOf(relations) + "/redpoint", PD::friendRelationApplyTips);
    setVisible(nameOf(achievements) + "/redpoint", PD::socialAchievementTips);
}

// Reports the close under the inner tab that is open at this moment. Without a page, pageTab_ is
// still 1, which gives 0 for tabs 2 and 4, and nothing is reported.
void SocialContactPanel::leave() {
    if (const SocialPage* shown = page(selIndex_)) pageTab_ = shown->selIndex();
    if (const int number = analyticsPage(selIndex_, pageTab_)) Machine::trackPage(number, GPD::TYPE_CLOSE);
    close();
}
