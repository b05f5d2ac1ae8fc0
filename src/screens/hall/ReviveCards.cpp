/*
 * Asks the server for the revive card offers, then decides from the reply whether the hall shows
 * the button and whether a red dot marks it. Three seconds after a failed request it tries again,
 * and these retries show no tip if they fail too. While an open offer is waiting, a timer checks
 * the clock once a second and requests the offers again at the earliest end of a wait. The reply
 * then sets the timer anew.
 */
#include "src/screens/hall/ReviveCards.h"

#include <algorithm>

#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/start/Switches.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/clock/GameDay.h"
#include "src/screens/hall/HallPanel.h"

namespace {
constexpr int kForAd = 1;
constexpr double kRetrySeconds = 3;
constexpr int64_t kUnlimited = -1;

bool hasClaimsLeft(const Json& offer) {
    const int64_t limit = offer["limit"].integer();
    return limit == kUnlimited || limit > offer["exchangeNum"].integer();
}
}  // namespace

void ReviveCards::initReviveCard() {
    AM::addSpine(hall_.button("btn_reviveCard").node("eff"), "spine/revive/icon_zhulidali", {.pos = Vec2{}});
    getReviveConf();
    Events::listen(&hall_, TM::UPDATE_REVIVE_CARD, [this](const Event&) { getReviveConf(); });
}

void ReviveCards::getReviveConf(bool isRetry) {
    auto onReply = [this, isRetry](const Reply& reply) {
        if (reply.ok()) return show(reply.data());
        if (!isRetry) TipMg::showTip(reply.message());
        hall_.cancel(retryTimer_);
        retryTimer_ = hall_.after(kRetrySeconds, [this] { getReviveConf(true); });
    };
    Machine::requestMsg("getConf", {}, ifValid(&hall_, onReply), {.withAnimi = !isRetry});
}

void ReviveCards::show(const Json& offers) {
    bool isOpen = false, hasAdOffer = false;
    int64_t nextClaim = 0;
    for (const Json& offer : offers) {
        if (offer["isOpen"].text() != "1") continue;
        isOpen = true;
        // An open offer without claims left still keeps the button visible, because `isOpen` is
        // set before this check.
        if (!offer["exchangeTime"].isSet() || !hasClaimsLeft(offer)) continue;
        const int64_t availableAt = PD::deadlineIn(offer["exchangeTime"].integer());
        // 0 stands for "none yet" and must stay out of the minimum, or it would win over each real
        // moment.
        if (availableAt > 0) nextClaim = nextClaim ? std::min(nextClaim, availableAt) : availableAt;
        else if (offer["type"].integer() == kForAd) hasAdOffer = true;
    }
    hall_.showDot("btn_reviveCard", hasAdOffer && PM.advOpen);
    awaitNext(nextClaim);
    hall_.bg.setVisible("btn_reviveCard", isOpen && PD::isReviveCard);
    hall_.sortBtns();
}

void ReviveCards::awaitNext(int64_t moment) {
    hall_.cancel(std::exchange(cooldownTimer_, 0));
    if (!moment) return;
    cooldownTimer_ = hall_.every(1, [this, moment](double) {
        if (PD::secondsUntil(moment) > 0) return;
        // Stops the timer before the request. Otherwise it would send another one each second
        // until the reply arrives.
        hall_.cancel(std::exchange(cooldownTimer_, 0));
        getReviveConf();
    });
}
