// An invitation into a team, which the player can accept for 15 seconds. Several invitations can be open, one above the
// other.

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Team.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/group/Texts.h"

namespace {
constexpr int kPage = 1130013, kAnswerSeconds = 15, kShieldSeconds = 300;
constexpr double kHeadSize = 94;

class GroupInvitePanel : public BaseGame {
public:
    // Members are initialised in the order of their declaration, and self_ is made from model_, so
    // model_ has to stay declared before it.
    explicit GroupInvitePanel(const Json& invitation)
        : inviter_(invitation["invitationUser"]),
          teamId_(invitation["teamId"]),
          model_(Rooms::modelOf(invitation["gameModel"].text())),
          self_(Rooms::ownRecord(model_)) {
        // Takes the time spent in the background off the countdown. With 12 seconds left and 20
        // away, std::max gives 0 instead of -8, and the next tick of the timer refuses the
        // invitation.
        onForeground([this](int64_t secondsAway) {
            secondsLeft_ = std::max<int64_t>(0, secondsLeft_ - secondsAway);
            showSecondsLeft();
        });
    }

    void onEnter() override {
        load("group/csb/groupInvite.csb");
        AM::nodeAction(node("bg"));
        AM::addHead(node("head"), inviter_.headUrl, {.isClip = true, .clipSize = kHeadSize, .accid = inviter_.accid});
        AM::addHeadBox(node("head"), inviter_.picFrameId, kHeadSize);
        // Without an icon for the inviter's rank, the layout's tier widgets are left as they are.
        if (const AM::Tier tier = Rooms::tier(model_, inviter_.rankId); tier.icon) {
            AM::showTier(*this, tier);
            setText("tier", tier.name);
        }
        setText("txt_nickname", inviter_.nickname);
        setText("txt_mode", model_.blackHole ? LG::GroupInvite::devour : LG::GroupInvite::team);
        setShielded(false);
        onTap("btn_accept", [this] { accept(); });
        // A plain refusal is tracked as "2" and sends 0 seconds. With the box ticked it is "3" and
        // sends 300. This is the only path that passes on the shield time.
        onTap("btn_refuse", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, shielded_ ? "3" : "2");
            refuse(shielded_ ? kShieldSeconds : 0);
        });
        trackVisit(kPage);
        onTap("btn_shield", [this] { setShielded(!shielded_); });
        // At the login the panel closes without sending an answer. The second check relies on the
        // order of the status values: those above hall count as having left it.
        listen(TM::SCENE_LEFT, [this] {
            if (MainScene::status == MainScene::login) close();
            if (MainScene::status > MainScene::hall) refuse(0);  // a match begins, so answer the waiting inviter
        });
        listen(TM::UPDATE_TEAM_INFO, [this] {  // the player has joined by another invitation to this team
            if (PD::teamInfo.isInTeam && PD::teamInfo.teamId == teamId_) close();
        });
        // Tests before it counts down, so 0 stays visible for one tick: 15 ticks bring 15 down to
        // 0, and the 16th refuses. Running out of time sends 0 seconds even if the box is ticked.
        every(1, [this](double) {
            if (secondsLeft_ <= 0) return refuse(0);
            --secondsLeft_;
            showSecondsLeft();
        });
    }

    bool survivesStateChange() const override { return true; }  // the invitation still needs an answer

private:
    // Accepting is disabled while the player chooses to get no more invitations for a while.
    void setShielded(bool ticked) {
        shielded_ = ticked;
        setVisible("btn_shield/tick", ticked);
        auto accept = node<Button>("btn_accept");
        accept->setEnabled(!ticked);
        accept->setGrey(ticked);
    }
    void showSecondsLeft() {
        setText("txt_tip", AM::formatText(LG::willNotRecept, {secondsLeft_}));
        setText("txt_left", std::to_string(secondsLeft_));
    }

    // Sends the consent and closes at once, without waiting for a reply.
    void accept() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "1");
        Rooms::send(Messages::InvitedOperation,
                    {{"isAgree", true}, {"teamId", teamId_}, {"beInvitiedUser", self_}, {"gameModel", model_.name}},
                    "同意");
        close();
    }
    // Shared by the button, the timer and the change of scene. `seconds` is how long the player
    // wants no more invitations, 0 for no pause. Unlike the consent, the message also names the
    // inviter.
    void refuse(int seconds) {
        Rooms::send(Messages::InvitedOperation,
                    {{"isAgree", false},
                     {"teamId", teamId_},
                     {"beInvitiedUser", self_},
                     {"seconds", seconds},
                     {"invitationAccid", inviter_.accid},
                     {"gameModel", model_.name}},
                    "不同意");
        close();
    }

    const TeamUser inviter_;
    const Json teamId_;
    // A reference, so the model must outlive the panel.
    const Rooms::Model& model_;
    const Json self_;
    int64_t secondsLeft_ = kAnswerSeconds;
    bool shielded_ = false;
};

Panels::Entry entry("GroupInvitePanel", [](const Json& invitation) { return make<GroupInvitePanel>(invitation); });
}  // namespace
