#pragma once
// What is sent to a server over one of the three connections.

#include <string>

#include "engine/io/Json.h"

struct SocketMessage {
    int key = 0;  // the message id
    Json value;
    std::string tip;      // a note for the log
    bool noLoad = false;  // without the loading overlay
};
