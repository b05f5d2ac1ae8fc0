#pragma once
// A text that counts down to a moment of the server's clock, once a second. It ends with the
// text, which has one at most.
//
//     startCountDown(node<Text>("time"), endTime, {.callback = [this] { reload(); }, .strFormat = "(%s)"});

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

class Text;

struct CountDownPara {
    std::function<void()> callback;  // once, at zero; it may start the next one
    std::string strFormat;           // with one place for the time: "(%s)"
    bool showWithNumber = false;     // 125 in place of 02:05
    std::optional<int> formatType;   // in unit words. 1: 2分5秒, no days; 2: 1天1时, or as 1; else the largest unit
    bool notSimple = false;          // 00:02:05
    // None of them: 02:05, and from an hour on 26:02:05.
    std::function<std::string(int64_t left)> words = {};  // in place of all of these
    std::function<void(int64_t left)> updatefunc;         // at each step, with the seconds left
};
void startCountDown(Text* text, int64_t endTime, CountDownPara para = {});  // in seconds
void stopCountDown(Text* text);                                             // calls nobody
