/*
 * Gives each costly request a number, remembers it while no answer has come, and decides after a
 * reply whether the bag or the whole account is reloaded. The constructor and `handleReply` share
 * `unansweredRequests`: the former takes an entry out, the latter puts it in. `requestAccount`
 * checks two counters before it applies a record, because replies can overtake each other.
 */
#include "src/parts/requests/IdempotentRequest.h"

#include <algorithm>
#include <map>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
struct UnansweredRequest {
    std::string request, number, choiceKey;
    int64_t expiresAt = 0;
};
std::vector<UnansweredRequest> unansweredRequests;
std::map<std::string, std::string> lastChoices;  // for each choice key, the number of the last request
// Goes up with each real reply. `requestAccount` compares it to notice replies that came during a
// load.
int answerCount = 0;

constexpr double kReloadDelay = 1, kRetrySeconds = 5;
int reloadTimer = 0, lastRequestedLoad = 0;
PD::ResetAtLogin resetState([] {
    unansweredRequests.clear();
    // Outdates a load that is under way, so its reply is dropped; cancelling the timer alone would
    // not stop it.
    ++lastRequestedLoad;
    SchedulerUtils::unschedule(std::exchange(reloadTimer, 0));
});

std::vector<UnansweredRequest>::iterator find(const std::string& request) {
    // With a limit of 600 seconds, an entry made at 1000 is found until 1600 and erased at 1601.
    std::erase_if(unansweredRequests,
                  [](const UnansweredRequest& unanswered) { return unanswered.expiresAt < Clock::seconds(); });
    return std::ranges::find(unansweredRequests, request, &UnansweredRequest::request);
}

// `apply` still runs, since it also shows the result. The packet is copied beforehand, because a
// reference would follow the changes that are to be undone.
void withWalletUnchanged(const std::function<void()>& apply) {
    const double coin = PD::user.coin, diamond = PD::user.diamond;
    const Packet packet = PD::packet;
    apply();
    PD::setCoin(coin);
    PD::setDiamond(diamond);
    PD::setPacket(packet);
}

void requestAccount() {
    auto onReply = [number = ++lastRequestedLoad, answersBefore = answerCount](const Reply& reply) {
        if (number != lastRequestedLoad) return;                    // a newer load is on its way
        if (answersBefore != answerCount) return requestAccount();  // the record may be older than the last reply
        // An `ok` reply without data counts as a failure too, as applying it would bring nothing.
        if (!reply.ok() || reply.data().size() == 0) {
            reloadTimer = SchedulerUtils::scheduleOnce(requestAccount, kRetrySeconds);
            return;
        }
        PD::applyReloaded(reply.data());
        Events::dispatch(TM::ACCOUNT_RELOADED);
    };
    const Json noLogin{{"afresh", true}};  // so that the server doesn't cancel the player's search for a match
    Machine::requestMsg("userInfo", noLogin, onReply, {.withAnimi = false, .forceCallBack = true});
}
}  // namespace

std::string IdempotentRequest::newNumber() {
    static int last = 0;
    // The counter tells two requests in the same millisecond apart: 5000-1 and 5000-2. The time
    // tells them from those of an earlier run, where the counter also began at 1.
    return std::to_string(Clock::millis()) + "-" + std::to_string(++last);
}

IdempotentRequest::IdempotentRequest(std::string request, const std::string& choiceKey, bool callerReloads)
    : choiceKey_(choiceKey), callerReloads_(callerReloads), bagLoads_(BD::appliedLoads()) {
    if (request.empty()) return;
    request_ = std::move(request);
    const auto previous = find(request_);
    number_ = previous == unansweredRequests.end() ? newNumber() : previous->number;
    // The entry is taken out while the request is under way. `handleReply` enters it again, with a
    // new time limit, if there is again no reply.
    if (previous != unansweredRequests.end()) unansweredRequests.erase(previous);
    if (choiceKey_.empty()) return;
    std::erase_if(unansweredRequests,
                  [&](const UnansweredRequest& unanswered) { return unanswered.choiceKey == choiceKey_; });
    lastChoices[choiceKey_] = number_;
}

// `request_` stays empty here, so `handleReply` does not remember the request.
IdempotentRequest IdempotentRequest::attempt(const std::string& number, bool isRetry) {
    IdempotentRequest attempt;
    attempt.number_ = number;
    attempt.isRetry_ = isRetry;
    attempt.bagLoads_ = BD::appliedLoads();
    return attempt;
}

bool IdempotentRequest::isSuperseded() const { return !choiceKey_.empty() && lastChoices[choiceKey_] != number_; }

// `apply` runs on silence and refusals as well, so that the caller can react to them.
void IdempotentRequest::handleReply(const Reply& reply, const std::function<void()>& apply) const {
    const bool repeated = reply["repeated"].flag(), noReply = reply.unanswered();
    if (noReply && !request_.empty() && !isSuperseded())
        unansweredRequests.push_back({request_, number_, choiceKey_, Clock::seconds() + kRememberSeconds});
    if (repeated) withWalletUnchanged(apply);
    else apply();
    if (!noReply) ++answerCount;
    const bool succeeded = reply.ok() || reply.done();
    // A retry that fails ends here, without a reload or an event; its caller decides what follows.
    if (isRetry_ && !succeeded) return;
    // A late reply may have changed more than it tells.
    if (noReply || repeated || isRetry_) return PD::reloadAccount();
    if (!succeeded && !callerReloads_) Events::dispatch(TM::CLAIM_REFUSED);
    // The count of bag loads was taken when the request was made, which shows whether a load was
    // applied in between.
    if (reply["code"].integer() == ReplyCode::outOfDate) BD::scheduleReload();
    else BD::reloadIfOvertaken(bagLoads_);
}

bool IdempotentRequest::isUnanswered(const std::string& link, const Json& params) {
    const auto found = find(link + params.dump());  // may remove expired requests, which changes the end
    return found != unansweredRequests.end();
}
bool IdempotentRequest::hasUnanswered() {
    return std::ranges::any_of(unansweredRequests, [](const UnansweredRequest& unanswered) {
        return unanswered.expiresAt >= Clock::seconds();
    });
}

void PD::reloadAccount() {
    BD::scheduleReload();
    // The wait begins anew with each call, so a burst of replies leads to one load.
    SchedulerUtils::unschedule(reloadTimer);
    reloadTimer = SchedulerUtils::scheduleOnce(requestAccount, kReloadDelay);
}
