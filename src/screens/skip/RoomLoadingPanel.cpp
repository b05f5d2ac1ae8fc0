/*
 * Leads a room match from the wait for a room to the connection with its server. A derived screen
 * calls ensureRoom and, once the room is known from its result or through onRoomReady, goes on
 * with gotoFight. Then configure, preload and connect follow one another, with loadConfiguration
 * and apply in between when the server's tables are used. A failed download or a long wait leads
 * to offerRetry, which repeats just that step.
 */
#include "src/screens/skip/RoomLoadingPanel.h"

#include "engine/scene/Events.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/RetryDialog.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/skip/Preload.h"

namespace {
constexpr double kRetryOfferDelay = 15;
// Version and text belong together: a version of -1 means that no usable text is stored.
constexpr const char *kVersionKey = "gameConfigVer", *kConfigKey = "gameConfigV", *kNone = "-1";
constexpr const char* kSlow = "网络不太给力，对局还没有准备好";
}  // namespace

RoomLoadingPanel::RoomLoadingPanel(FightMode mode) : mode_(mode) {
    setName("SkipPanel_" + std::to_string(mode));
    listen(TM::getID(Messages::CreateRoom), [this](const Event& event) {
        // After a retry, a second message may come; only the first one counts.
        if (hasRoom_) return;
        hasRoom_ = true;
        Rooms::storeMatch(Rooms::readMessage(event), mode_, Rooms::MatchSource::loading);
        onRoomReady();
    });
}

bool RoomLoadingPanel::ensureRoom() {
    // Reads the flag and clears it, so that it can't count for the next match too. If it was set,
    // onRoomReady isn't called from here, and the caller has to go on by itself.
    hasRoom_ = std::exchange(PM.intoGroup, false);
    if (!hasRoom_) requestRoom();
    return hasRoom_;
}

void RoomLoadingPanel::requestRoom() {
    SocketClient::sendData({.key = Messages::JoInRoom,
                            .value = {{"skinId", PD::user.skinID},
                                      {"killSkinId", PD::user.fightSkin},
                                      {"extraInfo", PD::getSelfExtraInfo()}},
                            .tip = "请求加入房间"});
    after(kRetryOfferDelay, [this] {
        if (!hasRoom_) offerRetry(kSlow, [this] { requestRoom(); });
    });
}

void RoomLoadingPanel::offerRetry(const std::string& reason, std::function<void()> retry) {
    showRetryDialog(reason, ifValid(this, std::move(retry)));
}

void RoomLoadingPanel::gotoFight() { configure(); }

// With debug links, the server can replace the tables of room matches. Releases use their own.
void RoomLoadingPanel::configure() {
    if (shell().platform() == Platform::windows || PM.userReleaseLink || !SET::configByPhp) {
        PD::setMapData();
        return preload();
    }
    const int storedVersion = int(Json(AM::getLocalData(kVersionKey, kNone)).integer(-1));
    // With 41 stored and 42 in PD::user.ver, the new tables are loaded; with 42 stored, the stored
    // text is used. If nothing is stored, -1 makes even version 0 count as newer.
    if (PD::user.ver > storedVersion) return loadConfiguration(PD::user.ver);
    const std::string text = AM::getLocalData(kConfigKey);
    if (!text.empty()) return apply(text);
    // The version is stored but its text is missing. Resetting the version makes the retry load
    // the tables instead of ending here again.
    AM::saveLocalData(kVersionKey, kNone);
    TipMg::showTip(LG::getConfiglNul);
    offerRetry(LG::getConfiglNul, [this] { configure(); });
}

void RoomLoadingPanel::loadConfiguration(int version) {
    Machine::requestMsg("gameConfig", {{"ver", version}},
                        ifValid(this,
                                [this, version](const Reply& reply) {
                                    if (!reply.ok()) {
                                        TipMg::showTip(reply.message());
                                        return offerRetry(reply.message(), [this] { configure(); });
                                    }
                                    if (!reply.data()["settings"].exists()) {
                                        AM::saveLocalData(kVersionKey, kNone);
                                        return offerRetry(LG::getConfiglNul, [this] { configure(); });
                                    }
                                    // Saved only after both checks, so a bad reply doesn't
                                    // overwrite the stored text. The whole reply is kept, because
                                    // apply parses the same form whether it is new or stored.
                                    AM::saveLocalData(kVersionKey, std::to_string(version));
                                    AM::saveLocalData(kConfigKey, reply.text);
                                    apply(reply.text);
                                }),
                        {.withAnimi = false});
}

void RoomLoadingPanel::apply(const std::string& text) {
    PD::setGameConfig(Json::parse(text));
    PD::setMapData();
    preload();
}

void RoomLoadingPanel::preload() {
    preloadFight(
        this, {.skins = roomSkins(PD::userList), .speedField = speedField(), .mapElements = mode_ == fightMode_devour},
        [this] { connect(); });
}

// The first messages of the match server start the match.
void RoomLoadingPanel::connect() {
    SocketFightClient::connect();
    // Nothing here cancels this timer, so the offer comes unless the panel is gone by then. A
    // retry closes the old connection first and starts a new wait.
    after(kRetryOfferDelay, [this] {
        offerRetry(kSlow, [this] {
            SocketFightClient::disConnect();
            connect();
        });
    });
}
