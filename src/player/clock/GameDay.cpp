#include "src/player/clock/GameDay.h"

#include <algorithm>

#include "engine/base/Whole.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/player/User.h"

namespace {
constexpr int kChina = 8;  // hours east of UTC
constexpr int64_t kHour = 3600, kDay = 24 * kHour;
// The range for the delay of an account's new day, after midnight.
constexpr int64_t kMinDelaySeconds = 2, kDelaySpreadSeconds = 20;
constexpr int64_t kDeadConnectionSeconds = 60;  // how long a lost connection may look open

int zoneHours = kChina;
int64_t shownDay = 0;       // the day that the screens show; 0: nobody is logged in
double announcedAt = 0;     // Clock::uptime() of the last announcement
int64_t requestSentAt = 0;  // for ReplyScope
PD::ResetAtLogin resetState([] { shownDay = 0; });

int64_t dayAt(int64_t seconds) { return (seconds + zoneHours * kHour) / kDay; }

void announceNewDay() {
    shownDay = PD::gameDay();
    announcedAt = Clock::uptime();
    Events::dispatch(TM::NEW_DAY);
}

// `delay`: how many seconds after midnight the new day is announced.
void checkDay(int64_t delay) {
    if (!shownDay) return;
    const int64_t day = dayAt(PD::getServerTime_Sec() - delay);
    // Just after midnight, the delayed clock still shows the day before.
    if (day != shownDay && day != shownDay - 1) announceNewDay();
}

int64_t accountDelay() {
    return kMinDelaySeconds + int64_t(std::hash<std::string>{}(PD::user.accid) % kDelaySpreadSeconds);
}

MainAssist::Service service("GameDay", [] {
    MainScene::root()->every(1, [](double) { checkDay(accountDelay()); });
    Events::listen(MainScene::root(), "APP_ENTER_FOREGROUND_EVENT", [](const Event&) { checkDay(0); });
});

// Announces the day again if the connection was lost at that time, for example while the device was asleep. The
// requests for the new day's data have failed then.
MainAssist::OnGameConnected onReconnect(100, [] {
    if (shownDay && announcedAt && Clock::uptime() - announcedAt < kDeadConnectionSeconds) announceNewDay();
});
}  // namespace

namespace PD {
LocalTime gameTime() { return Clock::inZone(getServerTime_Sec(), zoneHours * 60); }
int64_t gameDay() { return dayAt(getServerTime_Sec()); }
LocalTime atGameHour(int hour) { return Clock::local(gameDay() * kDay + (hour - zoneHours) * kHour); }
int64_t deadlineIn(int64_t secondsLeft) {
    if (secondsLeft <= 0) return secondsLeft;
    const int64_t moment = Whole::clampedSum(getServerTime_Sec() - replyDelaySeconds(), secondsLeft);
    return moment > getServerTime_Sec() ? moment : 0;
}
ReplyScope::ReplyScope(int64_t sentAt) : previous_(std::exchange(requestSentAt, sentAt)) {}
ReplyScope::~ReplyScope() { requestSentAt = previous_; }
int64_t replyDelaySeconds() { return requestSentAt ? std::max<int64_t>(0, Clock::seconds() - requestSentAt) : 0; }
int64_t secondsUntil(int64_t moment) {
    return moment < 0 ? moment : std::max<int64_t>(0, moment - getServerTime_Sec());
}
void startDayTracking(const Json& hoursEastOfUtc) {
    zoneHours = int(hoursEastOfUtc.integer(kChina));
    shownDay = gameDay();
}
}  // namespace PD
