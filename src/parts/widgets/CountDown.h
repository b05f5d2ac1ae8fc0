#pragma once
// Shows in a text how much time is left until a moment of the server's clock, and updates it every second. A text has
// one countdown at most, which ends when the text is removed.
//
//     startCountDown(node<Text>("time"), endTime, {.callback = [this] { reload(); }, .strFormat = "(%s)"});

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

class Text;

struct CountDownPara {
    std::function<void()> callback;  // called once, at zero; may start the next countdown
    std::string strFormat;           // a text with one %s for the time
    // By default, the time is shown as 02:05, or as 26:02:05 from one hour on.
    bool showWithNumber = false;  // 125 instead of 02:05
    // With Chinese units. 1: 2分5秒, without days; 2: 1天1时, or as 1; others: only the largest unit.
    std::optional<int> formatType;
    bool notSimple = false;                                    // 00:02:05
    std::function<std::string(int64_t left)> formatTime = {};  // returns the text to show, instead of all these formats
    std::function<void(int64_t left)> updatefunc;              // called at each update, with the seconds left
};
void startCountDown(Text* text, int64_t endTime, CountDownPara para = {});  // `endTime` is in seconds
void stopCountDown(Text* text);                                             // doesn't call `callback`
