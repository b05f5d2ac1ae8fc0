// Windows that ask for permissions: to track the player for ads (first with a reward, later as a reminder), and to use
// the album or the microphone, after the player has refused the phone's own question.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"

namespace {
constexpr int kPromptPage = 1606001, kReminderPage = 1606002, kGranted = 200;
constexpr int kExplanationPages = 1613000;  // the kind of permission is added

// Common part of the two tracking windows. A subclass loads its layout first and then calls
// bindButtons(), which ties the buttons and events to it. The answer can come from the reply to
// "open_tracking" or, after the game has returned to the foreground, from a new status request.
// Whichever comes first passes through decideOnce() to tryShowRewardOrHit(); later ones are
// dropped.
class TrackingScreen : public BaseGame {
public:
    explicit TrackingScreen(int page) : BaseGame(BackKey::asksToExit), page_(page) {}

protected:
    void bindButtons() {
        Machine::trackPage(page_, GPD::TYPE_SHOW);
        PM.tracking.trackingRequestData = {};
        onTap("btn_close", [this] {
            // Counts as a decision, so that a reply still on its way can no longer ask for rewards
            // or open the reminder.
            decided_ = true;
            AM::showNextPop();
            leave();
        });
        onTap("btn_confirm", [this] {
            Machine::trackPage(page_, GPD::TYPE_CLICK);
            auto onReply = [this](const Reply& reply) {
                // Only the status 200 counts as granted. Any other one is a refusal, but it still
                // ends the window through decideOnce().
                PM.tracking.trackingStatus = reply["status"].integer() == kGranted;
                decideOnce();
            };
            Machine::requestMsg("open_tracking", {}, ifValid(this, onReply), {.withAnimi = false});
        });
        // Stores no answer itself: the subclass reads trackingStatus as it stands when this event
        // arrives.
        listen(TM::UPDATE_TRACK_STATUS, [this] {
            if (statusRequested_) decideOnce();
        });
        onForeground([this](int64_t) {
            statusRequested_ = true;
            AM::getTrackAuthorizedStatus();
        });
    }
    virtual void tryShowRewardOrHit() = 0;

private:
    void decideOnce() {
        if (decided_) return;
        // Set before the call, so that an event raised inside tryShowRewardOrHit() finds the
        // decision already made.
        decided_ = true;
        tryShowRewardOrHit();
        leave();
    }
    void leave() {
        Machine::trackPage(page_, GPD::TYPE_CLOSE);
        close();
    }

    const int page_;
    bool decided_ = false,
         statusRequested_ = false;  // by this screen; replies to other requests are ignored
};

class TrackingPanel : public TrackingScreen {
public:
    explicit TrackingPanel(const Json& data) : TrackingScreen(kPromptPage), rewards_(data["rewards"]) {}
    void onEnter() override {
        load("tracking/tracking.csb");
        auto list = node<ListView>("ListView_1");
        auto sample = node("Item");
        for (const Json& reward : rewards_) {
            const Item* item = GD::items[reward["id"].integer()];
            // A reward whose id is not in the item table gets no row.
            if (!item) continue;
            Ref<Node> row = sample->clone();
            row->setVisible(true);
            if (auto icon = AM::getItemIcon(reward["id"].integer()))
                AM::showItemIcon(ByName(row).node<Image>("Image_item"), *icon, 0.6);
            ByName(row).setText("Text_name", AM::plainName(item->itemName) + "  x" + reward["num"].text());
            list->push(row);
        }
        bindButtons();
    }

private:
    // Has three outcomes. If tracking is granted, the rewards are requested. At the account's
    // first refusal on this device nothing is stored yet, so the default `true` comes back and
    // `false` is saved. At the next refusal the stored "false" is found and the reminder opens.
    void tryShowRewardOrHit() override {
        if (PM.tracking.trackingStatus) return AM::getTrackAuthorizedRewards();
        const std::string key = "tracking_" + PD::user.accid;  // false after the player has declined once
        if (Json(AM::getLocalData(key, true)).text() != "false") return AM::saveLocalData(key, false);
        // Added to the main scene and not to this window, because leave() closes this window right
        // after.
        if (Ref<BaseGame> reminder = Panels::create("trackingHintPanel")) MainScene::root()->addChild(reminder);
    }
    const Json rewards_;
};

class TrackingHintPanel : public TrackingScreen {
public:
    TrackingHintPanel() : TrackingScreen(kReminderPage) {}
    void onEnter() override {
        load("tracking/trackingHit.csb");
        bindButtons();
    }

private:
    // A second refusal just closes the window, so the reminder does not lead to another one. After
    // a grant, the rewards are requested unless trackingAuthorizedReward is already set; then the
    // next pop-up follows at once.
    void tryShowRewardOrHit() override {
        if (!PM.tracking.trackingStatus) return;
        if (PM.tracking.trackingAuthorizedReward) AM::showNextPop();
        else AM::getTrackAuthorizedRewards();
    }
};

// Explains why a permission is needed and hands the player's answer to decide(): true for the
// confirm button, no argument for cancel and close. With an unknown "uiType" the layout keeps its
// own texts and nothing is reported, but the buttons still work.
class LimitsConfirmPanel : public BaseGame {
public:
    explicit LimitsConfirmPanel(const Json& para)
        : BaseGame(BackKey::asksToExit), kind_(int(para["uiType"].integer())) {}
    void onEnter() override {
        load("common/limitsConfirmPanel.csb");
        AM::nodeAction(node("bg"));
        struct Explanation {
            LG::Words title, content;
        };
        // The order must follow the values of kind_, which is used less one as the index: 2 picks
        // the second entry, the microphone's.
        constexpr Explanation kExplanations[] = {{LG::limiteStr::AlbumTitle, LG::limiteStr::AlbumContent},
                                                 {LG::limiteStr::SpeechTitle, LG::limiteStr::SpeechContent}};
        if (isKnown()) {
            setText("titleLab", kExplanations[kind_ - 1].title);
            setText("contentLab", kExplanations[kind_ - 1].content);
        }
        track(GPD::TYPE_SHOW);
        onTap("closeBtn", [this] {
            track(GPD::TYPE_CLOSE);
            decide();
        });
        onTap("cancelBtn", [this] {
            track(GPD::TYPE_CLICK, "2");
            track(GPD::TYPE_CLOSE);
            decide();
        });
        onTap("sureBtn", [this] {
            track(GPD::TYPE_CLICK, "1");
            track(GPD::TYPE_CLOSE);
            decide(true);
        });
    }

private:
    // Guards both the index into kExplanations and the page number, for example 1613000 + 2 =
    // 1613002.
    bool isKnown() const { return kind_ == 1 || kind_ == 2; }
    void track(const std::string& action, const std::string& material = {}) const {
        if (isKnown()) Machine::trackPage(kExplanationPages + kind_, action, material);
    }
    const int kind_;  // 1: album, 2: microphone
};

Panels::Entry prompt("trackingPanel", [](const Json& para) { return make<TrackingPanel>(para); });
// TrackingPanel creates the reminder by this name, so the two strings must stay equal.
Panels::Entry reminder("trackingHintPanel", [](const Json&) { return make<TrackingHintPanel>(); });
Panels::Entry explanation("limitsConfirmPanel", [](const Json& para) { return make<LimitsConfirmPanel>(para); });
}  // namespace
