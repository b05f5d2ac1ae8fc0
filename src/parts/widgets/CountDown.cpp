#include "src/parts/widgets/CountDown.h"

#include "engine/text/Text.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/PerNode.h"
#include "src/player/User.h"

namespace {
struct CountDown {
    int handle = 0;  // 0: it does not run
    int64_t endTime = 0;
    CountDownPara para;
};
PerNode<CountDown> countDowns;

std::string wording(int64_t left, const CountDownPara& para) {
    if (para.words) return para.words(left);
    auto time = double(left);
    if (para.notSimple) return AM::fromatHHMMSS(time);
    if (para.formatType == 1 || para.formatType == 2) return AM::fromatDDHHMMSS(time, false, *para.formatType);
    if (para.formatType) return AM::fromatDDHHMMSS(time, true);
    if (para.showWithNumber) return std::to_string(left);
    return AM::fromatHHMMSS(time, true);
}

void step(Text& text) {
    CountDown now = countDowns.of(&text);  // the callbacks may start another one
    int64_t left = std::max<int64_t>(0, now.endTime - PD::getServerTime() / 1000);
    if (left == 0) {
        stopCountDown(&text);
        countDowns.of(&text).para.callback = {};  // it may have been started twice in this frame
    }
    std::string words = wording(left, now.para);
    text.setText(now.para.strFormat.empty() ? words : AM::formatText(now.para.strFormat, {words}));
    if (now.para.updatefunc) now.para.updatefunc(left);
    if (left == 0 && now.para.callback) now.para.callback();
}
}  // namespace

void startCountDown(Text* text, int64_t endTime, CountDownPara para) {
    if (!text) return;
    stopCountDown(text);
    auto handle = std::make_shared<int>(0);
    *handle = SchedulerUtils::schedule(
        [text = Weak<Text>(text), handle](double) {
            if (text && text->isValid()) step(*text.get());
            else SchedulerUtils::unschedule(*handle);
        },
        1);
    countDowns.of(text) = {*handle, endTime, std::move(para)};
    text->after(0, [text] { step(*text); });
}

void stopCountDown(Text* text) {
    auto known = countDowns.find(text);
    if (known) SchedulerUtils::unschedule(std::exchange(known->handle, 0));
}
