#include "src/player/clock/GameDay.h"

#include <algorithm>

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/player/User.h"

namespace {
constexpr int kChina = 8;                                          // hours
constexpr int64_t kHour = 3600, kDay = 24 * kHour;                 // seconds
constexpr int64_t kMinDelaySeconds = 2, kDelaySpreadSeconds = 20;  // seconds after midnight
constexpr int64_t kDeadConnectionSeconds = 60;                     // so long a dead line may look alive

int zone = kChina;
int64_t shownDay = 0;  // the day that the screens show; 0: nobody is logged in
double announcedAt = 0;
int64_t requestSentAt = 0;
PD::ResetAtLogin resetState([] { shownDay = 0; });

int64_t dayAt(int64_t seconds) { return (seconds + zone * kHour) / kDay; }

void announceNewDay() {
    shownDay = PD::gameDay();
    announcedAt = Clock::uptime();
    Events::dispatch(TM::NEW_DAY);
}

// `later`: how long this game waits after midnight.
void checkDay(int64_t later) {
    if (!shownDay) return;
    const int64_t day = dayAt(PD::getServerTime_Sec() - later);
    if (day != shownDay && day != shownDay - 1) announceNewDay();
}

int64_t accountDelay() {
    return kMinDelaySeconds + int64_t(std::hash<std::string>{}(PD::user.accid) % kDelaySpreadSeconds);
}

MainAssist::Service service("GameDay", [] {
    MainScene::root()->every(1, [](double) { checkDay(accountDelay()); });
    Events::listen(MainScene::root(), "APP_ENTER_FOREGROUND_EVENT", [](const Event&) { checkDay(0); });
});

// Who was told while the line was broken, as after a night with the lid shut, got no answers.
MainAssist::OnGameConnected onReconnect(100, [] {
    if (shownDay && announcedAt && Clock::uptime() - announcedAt < kDeadConnectionSeconds) announceNewDay();
});
}  // namespace

namespace PD {
LocalTime gameTime() { return Clock::inZone(getServerTime_Sec(), zone * 60); }
int64_t gameDay() { return dayAt(getServerTime_Sec()); }
LocalTime atGameHour(int hour) { return Clock::local(gameDay() * kDay + (hour - zone) * kHour); }
int64_t deadlineIn(int64_t secondsLeft) {
    if (secondsLeft <= 0) return secondsLeft;
    const int64_t moment = Whole::clampedSum(getServerTime_Sec() - replyDelaySeconds(), secondsLeft);
    return moment > getServerTime_Sec() ? moment : 0;
}
ReplyScope::ReplyScope(int64_t askedAt) : before_(std::exchange(requestSentAt, askedAt)) {}
ReplyScope::~ReplyScope() { requestSentAt = before_; }
int64_t replyDelaySeconds() { return requestSentAt ? std::max<int64_t>(0, Clock::seconds() - requestSentAt) : 0; }
int64_t secondsUntil(int64_t moment) {
    return moment < 0 ? moment : std::max<int64_t>(0, moment - getServerTime_Sec());
}
void startDayTracking(const Json& hoursEastOfUtc) {
    zone = int(hoursEastOfUtc.integer(kChina));
    shownDay = gameDay();
}
}  // namespace PD
