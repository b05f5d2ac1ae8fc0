#include "src/screens/hall/HallSnake.h"

#include "engine/base/Clock.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"

namespace {
constexpr const char* kStage = "skin/taizi/ani_snack";
constexpr int64_t kFirstSkin = 1;
constexpr int kSnakeSkin = 1;  // the `type` of a snake's skin for the server

// The first number of `bodyMovepram` is for the hall. 0: the body moves.
bool hasStillBody() {
    const SkinClient* row = GD::skinClient[PD::user.skinID];
    const auto numbers = AM::splitStrI(row ? row->fields["bodyMovepram"].text() : "");
    return !numbers.empty() && numbers.front().value_or(0) != 0;
}
}  // namespace

void HallSnake::updateSkin() {
    AM::showSnake({.parent = hall_.bg.node(kStage),
                   .skinID = PD::user.skinID,
                   .pos = {0, 104},
                   .scale = 1.6,
                   .countScale = 1.4,
                   .headScale = 1.1,
                   .stop = hasStillBody(),
                   .pendantID = PD::user.pendantID});
    updateLimitSkin();
}

void HallSnake::updatePendant() { AM::showPendant(hall_.bg.node(kStage), PD::user.pendantID); }

void HallSnake::updateLimitSkin() {
    hall_.cancel(std::exchange(skinAction_, 0));
    if (PD::getSkinIsLimit(PD::user.skinID) == PD::skinType::permanent) return;
    Machine::requestMsg("fight_list", {}, ifValid(&hall_, [this](const Reply& reply) {
                            if (reply.ok()) {
                                PD::clearSkinDatas();
                                PD::addSkinList(reply.data()["list"], "hall");
                            }
                            scheduleExpiry(reply.ok());
                        }));
}

// If the list could not be loaded, a skin that isn't in the old list may have been won since, so it stays.
void HallSnake::scheduleExpiry(bool isListLoaded) {
    if (PD::getSkinIsLimit(PD::user.skinID) == PD::skinType::permanent) return;  // or evolved from a permanent skin
    auto owned = PD::skinDatas.find(PD::user.skinID);
    if (owned == PD::skinDatas.end()) {
        if (isListLoaded) reset();
        return;
    }
    hall_.cancel(skinAction_);
    skinAction_ = hall_.every(1, [this, ends = owned->second.overTimestamp](double) {
        if (Clock::seconds() >= ends) reset();
    });
}

void HallSnake::reset() {
    hall_.cancel(std::exchange(skinAction_, 0));
    Machine::requestMsg("set_skin", {{"skinId", kFirstSkin}, {"type", kSnakeSkin}}, [](const Reply& reply) {
        if (reply.ok()) PD::setSkinID(kFirstSkin);
        else TipMg::showTip(reply.message());
    });
}
