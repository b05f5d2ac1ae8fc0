/*
 * Fills up to three podium places from a list whose first entry takes `place_1`, animates them in,
 * and starts listening for a tap shortly afterwards. A separate timer takes the player out of the
 * team. The message for that gets its content from the virtual leaveParams(), so a derived screen
 * can change the content without touching the sending.
 */
#include "src/screens/finish/RoomResults.h"

#include "engine/scene/Action.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"
#include "src/screens/finish/Texts.h"

namespace {
constexpr double kTapDelaySeconds = 0.5, kTeamTimeoutSeconds = 15;
constexpr size_t kPlaces = 3;
constexpr double kHeadSize = 60, kSnakeScale = 1.8, kSmallSnakeScale = 1.5, kSnakeDown = -16;
// The first entry only keeps the index equal to `i`; the first place grows on the spot.
constexpr Vec2 kStartPoints[] = {{}, {460, 380}, {874, 380}};  // from where the second and the third place fly in
}  // namespace

// `skin` and `line` aren't read from the JSON. They keep their defaults unless the caller sets
// them before showPodium().
Winner::Winner(const Json& result, const Json& extraInfo)
    : accid(result["accid"].text()),
      nickname(result["nickname"].text()),
      headUrl(result["headUrl"].text()),
      frame(extraInfo["picFrameId"].integer(PM.defaultPicFrameId)),
      pendant(extraInfo["pendant_id"].integer()) {
    if (accid == kComputerAccount) accid.clear();  // computer players have no profile
}

void RoomResults::showPodium(const char* layout, const std::vector<Winner>& winners, std::function<void()> next) {
    load(layout);
    AM::fitBg(node("night"));
    for (size_t i = 0; i < kPlaces; ++i) {
        auto place = node("place_" + std::to_string(i + 1));
        if (!place) continue;
        // With two winners, `place_3` is hidden and left unfilled.
        place->setVisible(i < winners.size());
        if (i >= winners.size()) continue;
        const Winner& winner = winners[i];
        const ByName column(place);
        column.setText("text_name", AM::fmtStrByte(winner.nickname, kResultNameWidth));
        column.setText("text_line", winner.line);
        AM::addHead(column.node("head"), winner.headUrl,
                    {.isClip = true, .clipSize = kHeadSize, .accid = winner.accid});
        AM::addHeadBox(column.node("head"), winner.frame, kHeadSize);
        AM::showSnake({.parent = column.node("snake"),
                       .skinID = winner.skin,
                       .pos = {0, kSnakeDown},
                       .scale = i == 0 ? kSnakeScale : kSmallSnakeScale,
                       .pendantID = winner.pendant});
        if (i == 0) {
            place->setScale(0);
            // The wait of 0.6 seconds outlasts the flight of the others (0.3 + 0.2), so the first
            // place appears last.
            place->run(Act::sequence({Act::wait(0.6), Act::scaleTo(0.2, 1.2), Act::scaleTo(0.1, 1)}));
            continue;
        }
        // Must be read before setPosition() moves the place to its starting point.
        const Vec2 endPosition = place->position();
        place->setPosition(kStartPoints[i]);
        place->setScale(1.6);
        place->setOpacity(0);
        place->run(
            Act::together({Act::fadeIn(0.2), Act::sequence({Act::scaleTo(0.3, 1), Act::moveTo(0.2, endPosition)})}));
    }
    // Taps in the first half second don't reach `next`.
    after(kTapDelaySeconds, [this, next = std::move(next)] { onTap("touch", next); });
}

void RoomResults::leaveTeamLater() {
    after(kTeamTimeoutSeconds, [this] {
        // Checked when the time is up, not when the timer starts. The message is sent in both
        // cases.
        if (PD::teamInfo.isInTeam) TipMg::showTip(LG::finishData::exitTeamTip);
        leaveTeam();
    });
}

Json RoomResults::leaveParams() const { return {{"accid", PD::user.accid}}; }

void RoomResults::leaveTeam() const {
    SocketClient::sendData({.key = Messages::LeaveTeam, .value = leaveParams(), .noLoad = true});
}
