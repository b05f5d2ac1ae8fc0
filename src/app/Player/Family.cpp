/*
 * Holds the player's family id and, while there is one, asks for the season every 120 seconds. The
 * login's `familyId` and later changes both pass through setOwnFamilyId, which starts or stops the
 * timer.
 */
#include "src/app/Player/Family.h"

#include "src/app/Player/Login.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/Machine.h"
#include "src/app/views/MainScene.h"

namespace {
constexpr double kAskAgain = 120;
int poll = 0;

PD::LoginPart part("familyId", [](const Json& data) { PD::setOwnFamilyId(data["familyId"].text()); });

void askSeason() {
    Machine::requestMsg("familySession", {}, [](const Reply& reply) {
        // A failed request leaves the last known season in place.
        if (!reply.ok()) return;
        PD::user.seasonSwitch = reply.data()["switch"].flag();
        PD::user.season_startTime = reply.data()["startTime"].integer();
        PD::user.season_endTime = reply.data()["endTime"].integer();
    });
}
}  // namespace

namespace PD {
void setOwnFamilyId(const std::string& id) {
    user.familyId = id;
    FM::reqfamilySession(id);
}
const std::string& getOwnFamilyId() { return user.familyId; }
bool ownFamily() { return !user.familyId.empty(); }
}  // namespace PD

void FM::reqfamilySession(const std::string& familyId) {
    Node* root = MainScene::root();
    if (!root) return;
    // The old timer goes first, so a change of family leaves one running, not two.
    root->cancel(poll);
    poll = familyId.empty() ? 0 : root->every(kAskAgain, [](double) { askSeason(); });
}
