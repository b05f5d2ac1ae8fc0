/*
 * Keeps one number for a request that got no reply, and decides after each reply what has to be
 * loaded again. The constructor takes the number from `unheard` or makes a new one, and `answered`
 * enters the request there if silence was the result. `loadHeld` then fetches the account. The
 * counters `loadsAsked` and `answersSoFar` tell it whether the data it gets is still current.
 */
#include "src/parts/requests/Booking.h"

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
constexpr int64_t kSameFor = 10 * 60;  // seconds
constexpr int kOutOfDate = 409;        // what the player saw is no longer so

struct Unheard {
    std::string asked, number, chooses;
    int64_t until = 0;
};
std::vector<Unheard> unheard;
std::map<std::string, std::string> lastChoices;  // the numbers of the last ones
int answersSoFar = 0;

constexpr double kCalm = 1, kNextTry = 5;
int lateLoad = 0, loadsAsked = 0;
PD::Topic anotherLogin([] {
    unheard.clear();
    // With a higher count, a load that is still under way finds its number outdated and drops its
    // reply.
    ++loadsAsked;
    SchedulerUtils::unschedule(std::exchange(lateLoad, 0));
});

std::vector<Unheard>::iterator find(const std::string& asked) {
    // An entry made at second 1000 is still found at 1600 and goes at 1601. Erasing moves the
    // others, so an iterator from an earlier call must not be used after this.
    std::erase_if(unheard, [](const Unheard& one) { return one.until < Clock::seconds(); });
    return std::ranges::find(unheard, asked, &Unheard::asked);
}

// Lets `book` run in full, then puts the amounts back. With 500 coins and a repeated grant of 100,
// `book` may make it 600, and 500 is restored until the load brings the server's figure.
void withPurseAsItIs(const std::function<void()>& book) {
    const double coin = PD::user.coin, diamond = PD::user.diamond;
    const Packet packet = PD::packet;
    book();
    PD::setCoin(coin);
    PD::setDiamond(diamond);
    PD::setPacket(packet);
}

void loadHeld() {
    auto answered = [number = ++loadsAsked, booked = answersSoFar](const Reply& reply) {
        if (number != loadsAsked) return;               // another one is on its way
        if (booked != answersSoFar) return loadHeld();  // it may not know yet
        if (!reply.ok() || reply.data().size() == 0)
            return void(lateLoad = SchedulerUtils::scheduleOnce(loadHeld, kNextTry));
        PD::takeHeld(reply.data());
        Events::dispatch(TM::AFRESH);
    };
    const Json noLogin{{"afresh", true}};  // whoever waits for a match goes on waiting
    Machine::requestMsg("userInfo", noLogin, answered, {.withAnimi = false, .forceCallBack = true});
}
}  // namespace

std::string Booking::newNumber() {
    static int last = 0;
    return std::to_string(Clock::millis()) + "-" + std::to_string(++last);
}

Booking::Booking(std::string asked, const RequestPara& para, const std::string& chooses)
    : number_(para.number),
      chooses_(chooses),
      behind_(para.behind),
      asksAfresh_(para.asksAfresh),
      bagLoads_(BD::loads()) {
    if (asked.empty() || !number_.empty()) return;
    asked_ = std::move(asked);
    const auto before = find(asked_);
    number_ = before == unheard.end() ? newNumber() : before->number;
    if (before != unheard.end()) unheard.erase(before);
    if (chooses_.empty()) return;
    // A new choice drops unheard ones of its kind. After A and then B, choosing A again gets a new
    // number.
    std::erase_if(unheard, [&](const Unheard& one) { return one.chooses == chooses_; });
    lastChoices[chooses_] = number_;
}

bool Booking::isReplaced() const { return !chooses_.empty() && lastChoices[chooses_] != number_; }

void Booking::answered(const Reply& reply, const std::function<void()>& book) const {
    const bool repeated = reply["repeated"].flag(), silence = reply.unanswered();
    // A request whose number came from the caller has an empty `asked_` and is not entered.
    if (silence && !asked_.empty() && !isReplaced())
        unheard.push_back({asked_, number_, chooses_, Clock::seconds() + kSameFor});
    repeated ? withPurseAsItIs(book) : book();
    // Counted after `book`, so that `loadHeld` asks again if this reply came while it was loading.
    if (!silence) ++answersSoFar;
    const bool good = reply.ok() || reply.done();
    if (behind_ && !good) return;
    if (silence || repeated || behind_) return PD::loadAfresh();  // also what follows from something that is heard late
    if (!good && !asksAfresh_) Events::dispatch(TM::REFUSED);
    if (reply["code"].integer() == kOutOfDate) BD::loadWhenCalm();
    else BD::booked(bagLoads_);
}

bool Booking::isUnheard(const std::string& asked) { return find(asked) != unheard.end(); }
bool Booking::unsure() {
    return std::ranges::any_of(unheard, [](const Unheard& one) { return one.until >= Clock::seconds(); });
}

void PD::loadAfresh() {
    BD::loadWhenCalm();
    // Starting the wait again turns several calls within a second into one load.
    SchedulerUtils::unschedule(lateLoad);
    lateLoad = SchedulerUtils::scheduleOnce(loadHeld, kCalm);
}
