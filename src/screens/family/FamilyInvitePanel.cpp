// Invites single players to the family, or everybody through the server's chat channel, for diamonds.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using FM::FamilyModel;
constexpr int kInviteAllPage = 1630032, kInvitePage = 1630033, kOfflineText = 10049;

// FamilyModel holds the guests, the costs and the time of the next invitation to all. The window
// only sends requests and draws everything again in show() when the model reports a change.
class FamilyInvitePanel : public BaseGame {
public:
    void onEnter() override {
        load("family/familyInvitePanel.csb");
        AM::nodeAction(node("bg"));
        rows_.build({.host = node("Panel_list"),
                     .layout = "family/familyInviteCell.csb",
                     .gap = {0, 8},
                     .muted = true,
                     .emptyHint = node("Text_empty"),
                     .onPastEnd =
                         [] {
                             // Without a number for the next batch there is nothing more to load,
                             // and reaching the end does nothing.
                             if (FamilyModel.batchNo_next) FamilyModel.requestInviteList(*FamilyModel.batchNo_next);
                         }},
                    [](ListCell& cell, const FamilyGuest& guest) { showRow(cell, guest); });
        onTap("btn_close", [this] { close(); });
        onTap("btnInviteAll", [this] { inviteAll(); });
        for (const char* name : {"Text_empty", "Node_consume", "Text_all_Cd"}) setVisible(name, false);
        listen(FM::FAMILY_INVITE_LIST_CHANGED, [this] { show(); });
        listen(FM::FAMILY_INVITE_SUCCESS, [this] {
            show();
            TipMg::showTip("邀请发送成功");
        });
        listen(FM::CONNECTED, [this] { requestList(); });
        requestList();
    }

private:
    void requestList() {
        loadWithRetry(this, [] {
            // Dropped before the request, so that a reload after a reconnection or at the end of
            // the cooldown starts again at the first batch.
            FamilyModel.resetInviteData();
            FamilyModel.requestInviteList();
        });
    }

    void show() {
        loaded_ = true;
        rows_.show(FamilyModel.friendList);
        const int64_t nextInviteTime = FamilyModel.familyInviteAllTs;
        // Both times are in seconds. If the next invitation is possible at 1000 and the server's
        // time is 940, the countdown runs for 60 seconds; at 1000 the button is bright again.
        const bool coolingDown = nextInviteTime > PD::getServerTime_Sec();
        node<Button>("btnInviteAll")->setBright(!coolingDown);
        setVisible("Text_all_Cd", coolingDown);
        // When the time is up, the list is requested again, and show() then redraws the button
        // with the new data.
        if (coolingDown)
            startCountDown(node<Text>("Text_all_Cd"), nextInviteTime, {.callback = [this] { requestList(); }});
        const auto& costs = FamilyModel.familyInviteAllCosts;
        setVisible("Node_consume", !costs.empty());
        // Only the first cost is displayed, and inviteAll() checks only that one as well.
        if (costs.empty()) return;
        if (const auto icon = AM::getItemIcon(costs.front().itemId))
            AM::showItemIcon(node<Image>("need_icon"), *icon, 0.6);
        setText("need_num", std::to_string(costs.front().itemNum));
    }

    static void showRow(ListCell& cell, const FamilyGuest& guest) {
        AM::PlayerCard card;
        card.nickname = guest.nickname;
        card.headUrl = guest.figureUrl;
        card.picFrameId = guest.pic;
        card.dressLv = guest.dressUpLv;
        AM::showPlayer(cell, card);
        auto button = cell.node<Button>("btnInvite");
        button->setTitle(guest.invited ? "已邀请" : "邀请");
        button->setBright(!guest.invited);
        // The handler keeps a copy of the guest as drawn, so a change of `invited` takes effect
        // when show() draws the rows again. An invited guest who is also offline gets the first
        // tip.
        button->onClick([guest] {
            if (guest.invited) return TipMg::showTip("已经邀请");
            if (guest.offline) return TipMg::showTip(AM::setLanguage(kOfflineText));
            Machine::trackPage(kInvitePage, GPD::TYPE_CLICK);
            FamilyModel.requestInvite(guest.accid);
        });
    }

    // Diamonds and gold are counted in the player's own data, everything else in the bag.
    static int64_t ownedCount(int64_t item) {
        if (item == TM::ID_DIAMOND) return int64_t(PD::user.diamond);
        return item == TM::ID_GOLD ? int64_t(PD::user.coin) : BD::GetBackpackCountByItemId(item);
    }

    void inviteAll() {
        // Before the first list, the time and the costs in the model may be missing or old, and an
        // empty cost list would pass the check below as free.
        if (!loaded_) return;
        if (FamilyModel.familyInviteAllTs > PD::getServerTime_Sec()) return TipMg::showTip("功能冷却中");
        const auto& costs = FamilyModel.familyInviteAllCosts;
        // At a price of 50, owning 49 stops here and owning 50 goes on to the question. The
        // request itself is sent only from the dialog.
        if (!costs.empty() && ownedCount(costs.front().itemId) < costs.front().itemNum)
            return TipMg::showTip("钻石不足");
        DialogMg::showDialog("是否发送到全服频道?", {.showType = DialogMg::custom, .func = [] {
                                                         Machine::trackPage(kInviteAllPage, GPD::TYPE_CLICK);
                                                         FamilyModel.inviteAll();
                                                     }});
    }

    ListOf<FamilyGuest> rows_;
    // Set by the first show() and not reset by later reloads, so the button keeps working while
    // they run.
    bool loaded_ = false;
};

Panels::Entry entry("FamilyInvitePanel", [](const Json&) { return make<FamilyInvitePanel>(); });
}  // namespace
