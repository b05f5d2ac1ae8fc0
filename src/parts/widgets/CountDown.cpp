/*
 * Keeps one countdown for each text in `countDowns` and runs `update` on it every second. The
 * seconds left are calculated anew from the server's clock each time, so late ticks don't add up
 * to an error. At zero, `update` stops the schedule, shows the final text and then calls the
 * callbacks.
 */
#include "src/parts/widgets/CountDown.h"

#include "engine/text/Text.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/PerNode.h"
#include "src/player/User.h"

namespace {
struct CountDown {
    int handle = 0;  // 0: not running
    int64_t endTime = 0;
    CountDownPara para;
};
PerNode<CountDown> countDowns;

std::string timeText(int64_t left, const CountDownPara& para) {
    // The first option that is set wins, so `notSimple` hides `formatType`, which hides
    // `showWithNumber`.
    if (para.formatTime) return para.formatTime(left);
    auto time = double(left);
    if (para.notSimple) return AM::fromatHHMMSS(time);
    if (para.formatType == 1 || para.formatType == 2) return AM::fromatDDHHMMSS(time, false, *para.formatType);
    if (para.formatType) return AM::fromatDDHHMMSS(time, true);
    if (para.showWithNumber) return std::to_string(left);
    return AM::fromatHHMMSS(time, true);
}

void update(Text& text) {
    CountDown countDown = countDowns.of(&text);  // a copy, because the callbacks may start another countdown
    int64_t left = std::max<int64_t>(0, countDown.endTime - PD::getServerTime() / 1000);
    // The old countdown is stopped before its callbacks run. Stopping it afterwards would end one
    // that a callback has just started.
    if (left == 0) {
        stopCountDown(&text);
        countDowns.of(&text).para.callback = {};  // if it was started twice in this frame, `update` runs once more
    }
    std::string timeLeft = timeText(left, countDown.para);
    text.setText(countDown.para.strFormat.empty() ? timeLeft : AM::formatText(countDown.para.strFormat, {timeLeft}));
    if (countDown.para.updatefunc) countDown.para.updatefunc(left);
    if (left == 0 && countDown.para.callback) countDown.para.callback();
}
}  // namespace

void startCountDown(Text* text, int64_t endTime, CountDownPara para) {
    if (!text) return;
    stopCountDown(text);
    // The handle is known only after scheduling, so the function shares a number that is filled in
    // later. With it, the function can unschedule itself when the text has gone.
    auto handle = std::make_shared<int>(0);
    *handle = SchedulerUtils::schedule(
        [text = Weak<Text>(text), handle](double) {
            if (text && text->isValid()) update(*text.get());
            else SchedulerUtils::unschedule(*handle);
        },
        1);
    countDowns.of(text) = {*handle, endTime, std::move(para)};
    // Shows the time without waiting for the first second.
    text->after(0, [text] { update(*text); });
}

void stopCountDown(Text* text) {
    auto countDown = countDowns.find(text);
    if (countDown) SchedulerUtils::unschedule(std::exchange(countDown->handle, 0));
}
