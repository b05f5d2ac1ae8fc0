// Lists the applications to join the family. After each decision, the list is loaded again.

#include "engine/scene/Events.h"
#include "engine/text/Text.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"

namespace {
using namespace FamilyService;
using Pos = FM::Position;
constexpr int kPage = 1630011;
constexpr double kRightsDelay = 0.5;  // until the new rights have arrived
constexpr Color kTextColor{75, 78, 140};
enum TextId { listRefreshed = 10010, allAccepted = 10015, allIgnored = 10016, oneDecided = 10017 };

// Works by messages only: a tap sends a request, the reply to it asks for the list again, and the
// list's own reply reaches show(). No row is taken out locally, so what is on the screen is what
// the last list reply held.
class FamilyApplyForList : public BaseGame {
public:
    void onEnter() override {
        load("family/familyApplyForList.csb");
        AM::nodeAction(node("bg"));
        rows_.build({.host = node("tabViewNode"),
                     .layout = "family/familyApplyForListTemplate.csb",
                     .gap = {0, 8},
                     .muted = true,
                     .emptyHint = node("nullText"),
                     .window = node("bg")},
                    [](ListCell& cell, const FamilyJoinVO& request) { showRow(cell, request); });
        trackVisit(kPage);
        onTap("btn_ignore", [] { answerAll(false); });
        onTap("btn_agree", [] { answerAll(true); });
        onTap("btn_refresh", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "5");
            requestList();
            TipMg::showTip(AM::setLanguage(listRefreshed));
        });
        listen(TM::getID(Messages::FAMILY_JOIN_LIST),
               [this](const Event& event) { show(Json::parse(event.value.text())); });
        // An empty targetAccid in the reply means that it answers answerAll(), which sends "" as
        // the accid. A reply without the field counts as a single decision. So an empty
        // targetAccid with allow = true gives allAccepted, and one with an accid gives oneDecided.
        // The isFull tip takes precedence over all three texts.
        listen(TM::getID(Messages::FAMILY_JOIN_REPLY), [this](const Event& event) {
            const Json reply = Json::parse(event.value.text());
            const bool concernsAll = reply.has("targetAccid") && reply["targetAccid"].text().empty();
            TextId textId = oneDecided;
            if (concernsAll) textId = reply["allow"].flag() ? allAccepted : allIgnored;
            TipMg::showTip(reply["isFull"].flag() ? "住满啦，其他人还在等" : AM::setLanguage(textId));
            c2sFamilyMyFamily();
            requestList();
        });
        // checkRights() reads the rights out of FamilyModel, so running it at once would judge by
        // the old ones.
        listen(FM::FAMILY_UPDATE_OPERATING, [this] { after(kRightsDelay, [this] { checkRights(); }); });
        listen(FM::CONNECTED, [this] { requestList(); });
        // Hidden until the first reply, because before it nobody knows whether there are
        // applications.
        setVisible("nullText", false);
        requestList();
    }

private:
    void requestList() { loadWithRetry(this, c2sFamilyJoinList); }
    static void answerAll(bool allow) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, allow ? "4" : "3");
        c2sFamilyReplyReq(allow, "");
    }

    // The first reply explains in the empty text whether the family needs approvals at all; later
    // ones just say that there are no applications. The text must therefore be chosen before
    // hasLoaded_ is set. Without family data, needsApproval is false.
    void show(const Json& reply) {
        const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo();
        const bool needsApproval = own && own->family.isAgree;
        const char* emptyText = "暂无加入家族的申请";
        if (!hasLoaded_)
            emptyText = needsApproval ? "当前加入家族的玩家需要审批\n可在家族设置中进行修改"
                                      : "当前加入家族的玩家无需审批\n可在家族设置中进行修改";
        hasLoaded_ = true;
        setText("nullText/text", emptyText);
        const auto requests = decodeAll<FamilyJoinVO>(reply["joinRequestInfos"]);
        for (const char* button : {"btn_ignore", "btn_agree"}) node(button)->setEnabled(!requests.empty());
        // Unlike the two buttons above, refreshing depends on the approval setting and not on the
        // list: it stays possible while the list is empty, as long as applications can come in.
        node("btn_refresh")->setEnabled(needsApproval);
        rows_.show(requests);
    }

    static void showRow(ListCell& cell, const FamilyJoinVO& request) {
        AM::PlayerCard card;
        card.nickname = request.nickName;
        card.dressLv = request.dressUpLv;
        card.tier = AM::Tier(request.matchRank, "");
        AM::showPlayer(cell, card);
        AM::addHead(cell.node("portrait"), request.headPic,
                    {.isClip = true, .clipSize = cell.node("portrait")->width(), .accid = request.accid});
        cell.node<Text>("txt_dw")->setColor(kTextColor);  // the tier's own colours are made for a dark background
        cell.node<Text>("txt_dw")->setOutline(kTextColor, 0);
        cell.setText("text5", std::to_string(request.endLessNum));
        // A blackHoleRank without a row in the table gives null. The name is then set to "" and
        // the picture hidden, so that a cell drawn before for somebody else keeps neither.
        const PlainRow* tier = GD::hd_rank[request.blackHoleRank];
        cell.setVisible("img_dw_dev", tier);
        cell.setText("txt_dw_dev", tier ? (*tier)["name"].text() : "");
        if (tier) cell.setPicture("img_dw_dev", "dw_" + (*tier)["icon"].text() + ".png");
        // Both values are copied into the handler, because `request` and the pair of the loop may
        // be gone when the player taps.
        for (const auto& [button, allow] : {std::pair{"okBtn", true}, {"ignoreBtn", false}})
            cell.node(button)->onClick([accid = request.accid, allow = allow] {
                // The next application moves up under the finger, so a fast second tap is ignored.
                if (AM::getButtonState()) c2sFamilyReplyReq(allow, accid);
            });
    }

    // Closes the list if the player is a deputy or elder who may not decide any more.
    void checkRights() {
        const MySelfFamilyVo* own = FM::FamilyModel.getMyFamilyVo();
        const FamilyMemberVO* self = own ? own->self() : nullptr;
        // A leader, an ordinary member or missing family data leave the window open. For a deputy
        // or elder, switching off the approval closes it even if the position still has the
        // permission.
        if (!self || (self->position != Pos::DEPUTY && self->position != Pos::ELDER)) return;
        if (!own->family.isAgree || !own->family.getFamilyJoinPermission(self->position)) close();
    }

    ListOf<FamilyJoinVO> rows_;
    bool hasLoaded_ = false;
};

Panels::Entry entry("FamilyApplyForList", [](const Json&) { return make<FamilyApplyForList>(); });
}  // namespace
