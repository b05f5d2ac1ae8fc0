#pragma once
// The log file that developers switch on: a line a text, one file a day, secrets masked.

#include <string>

#include "engine/io/Json.h"

class FileLog {
public:
    void setUp(const Json& settings);  // {`openRecord`, `path`: a folder}
    void add(const std::string& text);

private:
    std::string folder_;  // "": off
};

std::string logTime();  // "12-22 18:05:09"
