#pragma once
// The exception with which a handler refuses a request and undoes its changes. A link can throw it, and so can the
// `reply` of a message (`replyWith`).

#include <string>

#include "engine/io/Json.h"

struct Refusal {
    std::string why;  // shown to the player
    int code = 1240;
    // A message that corrects what the game still shows; 0 if there is none.
    int correctionId = 0;
    Json correction = {};
};
inline constexpr int kSilentRefusal = 1249;  // hides `why` if the request is a message
