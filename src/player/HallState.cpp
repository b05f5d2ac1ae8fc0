/*
 * Fills the state of the hall's features from the login reply and from later updates, and sends
 * events for two of them. The reset has to run before the login parts: some of these leave a value
 * alone when the reply lacks it, so the value of the last login would stay.
 */
#include "src/player/HallState.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
// Assigning {} restores the member defaults, such as notStarted for the farm and empty objects for
// the ranking rewards. No event is sent.
PD::ResetAtLogin resetState([] {
    PD::day7Icon = PD::moonActIcon = {};
    PD::switches = {};
    PD::state = {};
    PD::skinTips = {};
    PD::socialAchievementTips = PD::friendRelationApplyTips = false;
    PD::pigOpenState = {};
    PD::WJRankRewad = {};
    PD::limitedSkinLotteryOpenState = 0;
    PD::lengthActData = PD::specialGiftBagData = PD::divinationStage = {};
    PD::newBagStatusOpen = false;
});

PD::LoginPart parts[] = {
    {"fir_gift_switch",
     [](const Json& data) {
         if (data["fir_gift_switch"].exists()) PD::switches.first_rechange = data["fir_gift_switch"].flag();
     }},
    {"food", [](const Json& data) { PD::updatePigOpenState(data["food"]); }},
    {"new_bag_status", [](const Json& data) { PD::newBagStatusOpen = data["new_bag_status"].flag(); }},
};
}  // namespace

namespace PD {
void updatePigOpenState(const Json& food) {
    if (!food.isSet()) return;
    // Replaces the whole state; without a status the farm counts as not started.
    pigOpenState = {.status = int(food["status"].integer(PigOpenState::notStarted)),
                    .startTime = food["start"].text(),
                    .endTime = food["end"].text()};
    if (pigOpenState.status == PigOpenState::ended) Events::dispatch(TM::UPDATE_PIG_ACTIVE_CLOSE);
}

void updatePigOpenState(PigOpenState::Status status) { updatePigOpenState(Json{{"status", int(status)}}); }

void setSkinTips(const Json& tips) {
    if (tips.size() == 0) return;
    skinTips.theme = tips["theme"].flag();
    skinTips.skin = tips["skin"].flag();
    skinTips.killSkin = tips["killSkin"].flag();
    skinTips.pendant = tips["pendant"].flag();
}

void setLengthActData(const Json& data) {
    lengthActData = data.isSet() ? data : Json();
    // Sent for absent data too, so that listeners learn that no event is left.
    Events::dispatch(TM::UPDATE_LENGTH_ACT);
}
}  // namespace PD
