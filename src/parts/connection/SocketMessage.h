#pragma once
// A message to a server over one of the three connections.

#include <string>

#include "engine/io/Json.h"

struct SocketMessage {
    int key = 0;  // message id
    Json value;
    std::string tip;      // a note for the log
    bool noLoad = false;  // doesn't show the loading overlay
    // The message charges the player, and `value` is an object. If the reply gets lost and the player sends the message
    // again, the server charges nothing more. Its handler must be made with `replyWith` (server/features/Families.h).
    bool isPayment = false;
};
