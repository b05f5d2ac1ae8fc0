#pragma once
// A message to a server over one of the three connections.

#include <string>

#include "engine/io/Json.h"

struct SocketMessage {
    int key = 0;  // message id
    Json value;
    std::string tip;      // a note for the log
    bool noLoad = false;  // doesn't show the loading overlay
};
