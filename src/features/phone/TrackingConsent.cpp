/*
 * Asks the server about the consent to be tracked and its reward, and keeps the answers in
 * `PM.tracking`. The status and the two login requests send nothing on Android. Each login request
 * also waits for its own flag in `PM.tracking`, so that flag must be set before the request is
 * made. The reward is asked for apart from these, until an answer has come.
 */
#include "src/features/phone/TrackingConsent.h"

#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/rewards/Award.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/player/Login.h"
#include "src/player/PerPlayer.h"

namespace {
constexpr int kGranted = 200;

bool needsConsent() { return shell().platform() != Platform::android; }

PD::LoginPart loginPart("track_authorized", [](const Json&) {
    AM::reqTrackAuthorizedData();
    AM::reqAuditTrackAuthorizedData();
});
}  // namespace

namespace AM {
void getTrackAuthorizedStatus() {
    if (!needsConsent()) return;
    Machine::requestMsg("get_track_authorized_status", {},
                        [](const Reply& reply) {
                            PM.tracking.trackingStatus = reply["status"].integer() == kGranted;
                            Events::dispatch(TM::UPDATE_TRACK_STATUS);
                        },
                        {.withAnimi = false});
}

void reqTrackAuthorizedData() {
    if (!needsConsent() || !PM.tracking.trackingAuthorizedStatus) return;
    Machine::requestMsg("track_authorized", {},
                        [](const Reply& reply) {
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            PM.tracking.trackingAuthorizedReward = reply.data()["receiveRewarded"].flag();
                            PM.tracking.trackingRequestData = reply.data();
                        },
                        {.withAnimi = false});
}

void reqAuditTrackAuthorizedData() {
    if (needsConsent() && PM.tracking.audit_trackingAuthorizedStatus)
        Machine::requestMsg("advertisingTrackingCloudControl", {}, {}, {.withAnimi = false});
}

void getTrackAuthorizedRewards() {
    static PerPlayer<bool> isRequested;  // the hall calls this each time it opens
    if (isRequested()) return;
    // Set before sending, so that a hall opened again while the reply is still due doesn't ask
    // twice.
    isRequested() = true;
    auto onReply = [requestedIn = MainScene::status](const Reply& reply) {
        // A refusal counts as an answer and isn't repeated. Only a request without any answer
        // clears the flag, and the next opening of the hall tries again.
        isRequested() = reply.unanswered();
        if (!reply.ok()) return TipMg::showTip(reply.message());
        PM.tracking.trackingAuthorizedReward = true;
        // If the player has moved on since the request, the reward is credited without a popup.
        showCommonAward(reply.data(), {.hidden = MainScene::status != requestedIn});
    };
    sendUntilAnswered("track_authorized_rewards", {}, onReply, false);
}
}  // namespace AM
