#include "src/parts/requests/IdempotentRequest.h"

#include <algorithm>
#include <map>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int64_t kRememberSeconds = 10 * 60;  // seconds
constexpr int kOutOfDate = 409;                // what the player saw is no longer so

struct UnansweredRequest {
    std::string request, number, choiceKey;
    int64_t expiresAt = 0;
};
std::vector<UnansweredRequest> unansweredRequests;
std::map<std::string, std::string> lastChoices;  // the numbers of the last ones
int answerCount = 0;

constexpr double kReloadDelay = 1, kRetrySeconds = 5;
int reloadTimer = 0, lastRequestedLoad = 0;
PD::ResetAtLogin resetState([] {
    unansweredRequests.clear();
    ++lastRequestedLoad;
    SchedulerUtils::unschedule(std::exchange(reloadTimer, 0));
});

std::vector<UnansweredRequest>::iterator find(const std::string& asked) {
    std::erase_if(unansweredRequests, [](const UnansweredRequest& one) { return one.expiresAt < Clock::seconds(); });
    return std::ranges::find(unansweredRequests, asked, &UnansweredRequest::request);
}

void withWalletUnchanged(const std::function<void()>& book) {
    const double coin = PD::user.coin, diamond = PD::user.diamond;
    const Packet packet = PD::packet;
    book();
    PD::setCoin(coin);
    PD::setDiamond(diamond);
    PD::setPacket(packet);
}

void requestAccount() {
    auto answered = [number = ++lastRequestedLoad, booked = answerCount](const Reply& reply) {
        if (number != lastRequestedLoad) return;             // another one is on its way
        if (booked != answerCount) return requestAccount();  // it may not know yet
        if (!reply.ok() || reply.data().size() == 0)
            return void(reloadTimer = SchedulerUtils::scheduleOnce(requestAccount, kRetrySeconds));
        PD::applyReloaded(reply.data());
        Events::dispatch(TM::ACCOUNT_RELOADED);
    };
    const Json noLogin{{"afresh", true}};  // whoever waits for a match goes on waiting
    Machine::requestMsg("userInfo", noLogin, answered, {.withAnimi = false, .forceCallBack = true});
}
}  // namespace

std::string IdempotentRequest::newNumber() {
    static int last = 0;
    return std::to_string(Clock::millis()) + "-" + std::to_string(++last);
}

IdempotentRequest::IdempotentRequest(std::string asked, const RequestPara& para, const std::string& chooses)
    : number_(para.number),
      choiceKey_(chooses),
      isRetry_(para.isRetry),
      callerReloads_(para.callerReloads),
      bagLoads_(BD::appliedLoads()) {
    if (asked.empty() || !number_.empty()) return;
    request_ = std::move(asked);
    const auto before = find(request_);
    number_ = before == unansweredRequests.end() ? newNumber() : before->number;
    if (before != unansweredRequests.end()) unansweredRequests.erase(before);
    if (choiceKey_.empty()) return;
    std::erase_if(unansweredRequests, [&](const UnansweredRequest& one) { return one.choiceKey == choiceKey_; });
    lastChoices[choiceKey_] = number_;
}

bool IdempotentRequest::isSuperseded() const { return !choiceKey_.empty() && lastChoices[choiceKey_] != number_; }

void IdempotentRequest::handleReply(const Reply& reply, const std::function<void()>& book) const {
    const bool repeated = reply["repeated"].flag(), silence = reply.unanswered();
    if (silence && !request_.empty() && !isSuperseded())
        unansweredRequests.push_back({request_, number_, choiceKey_, Clock::seconds() + kRememberSeconds});
    repeated ? withWalletUnchanged(book) : book();
    if (!silence) ++answerCount;
    const bool good = reply.ok() || reply.done();
    if (isRetry_ && !good) return;
    if (silence || repeated || isRetry_)
        return PD::reloadAccount();  // also what follows from something that is heard late
    if (!good && !callerReloads_) Events::dispatch(TM::CLAIM_REFUSED);
    if (reply["code"].integer() == kOutOfDate) BD::scheduleReload();
    else BD::reloadIfOvertaken(bagLoads_);
}

bool IdempotentRequest::isUnanswered(const std::string& asked) { return find(asked) != unansweredRequests.end(); }
bool IdempotentRequest::hasUnanswered() {
    return std::ranges::any_of(unansweredRequests,
                               [](const UnansweredRequest& one) { return one.expiresAt >= Clock::seconds(); });
}

void PD::reloadAccount() {
    BD::scheduleReload();
    SchedulerUtils::unschedule(reloadTimer);
    reloadTimer = SchedulerUtils::scheduleOnce(requestAccount, kReloadDelay);
}
