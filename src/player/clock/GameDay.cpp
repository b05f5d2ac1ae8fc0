#include "src/player/clock/GameDay.h"

#include <algorithm>

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/player/User.h"

namespace {
constexpr int kChina = 8;                           // hours
constexpr int64_t kHour = 3600, kDay = 24 * kHour;  // seconds
constexpr int64_t kEarliest = 2, kSpread = 20;      // seconds after midnight
constexpr int64_t kLineBreaks = 60;                 // so long a dead line may look alive

int zone = kChina;
int64_t known = 0;  // the day that the screens show; 0: nobody is logged in
double toldAt = 0;
int64_t heardAskedAt = 0;
PD::Topic topic([] { known = 0; });

int64_t dayAt(int64_t seconds) { return (seconds + zone * kHour) / kDay; }

void tell() {
    known = PD::gameDay();
    toldAt = Clock::running();
    Events::dispatch(TM::NEW_DAY);
}

// `later`: how long this game waits after midnight.
void look(int64_t later) {
    if (!known) return;
    const int64_t day = dayAt(PD::getServerTime_Sec() - later);
    if (day != known && day != known - 1) tell();
}

int64_t ownDelay() { return kEarliest + int64_t(std::hash<std::string>{}(PD::user.accid) % kSpread); }

MainAssist::Service service("GameDay", [] {
    MainScene::root()->every(1, [](double) { look(ownDelay()); });
    Events::listen(MainScene::root(), "APP_ENTER_FOREGROUND_EVENT", [](const Event&) { look(0); });
});

// Who was told while the line was broken, as after a night with the lid shut, got no answers.
MainAssist::OnGameConnected again(100, [] {
    if (known && toldAt && Clock::running() - toldAt < kLineBreaks) tell();
});
}  // namespace

namespace PD {
LocalTime gameTime() { return Clock::inZone(getServerTime_Sec(), zone * 60); }
int64_t gameDay() { return dayAt(getServerTime_Sec()); }
LocalTime atGameHour(int hour) { return Clock::local(gameDay() * kDay + (hour - zone) * kHour); }
int64_t momentIn(int64_t secondsLeft) {
    if (secondsLeft <= 0) return secondsLeft;
    const int64_t moment = Whole::sum(getServerTime_Sec() - sinceAsked(), secondsLeft);
    return moment > getServerTime_Sec() ? moment : 0;
}
Hearing::Hearing(int64_t askedAt) : before_(std::exchange(heardAskedAt, askedAt)) {}
Hearing::~Hearing() { heardAskedAt = before_; }
int64_t sinceAsked() { return heardAskedAt ? std::max<int64_t>(0, Clock::seconds() - heardAskedAt) : 0; }
int64_t secondsTo(int64_t moment) { return moment < 0 ? moment : std::max<int64_t>(0, moment - getServerTime_Sec()); }
void beginDays(const Json& hoursEastOfUtc) {
    zone = int(hoursEastOfUtc.integer(kChina));
    known = gameDay();
}
}  // namespace PD
