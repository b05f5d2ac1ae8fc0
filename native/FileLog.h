#pragma once
// A log file that developers can switch on. Each text is a line, and each day has its own file. Secrets are masked.

#include <string>

#include "engine/io/Json.h"

class FileLog {
public:
    void setUp(const Json& settings);  // `openRecord`: whether the log is on; `path`: its folder
    void add(const std::string& text);

private:
    std::string folder_;  // empty: the log is off
};

std::string logTime();  // "12-22 18:05:09"
