#pragma once
// Pictures, voice recordings and avatars that players upload. Others see them only after a review. For play scripts and
// tests, the field `review` of an account sets the result for its next uploads: 0 passed, -2021 rejected, -2022
// pending. A pending upload passes after a minute.

#include "server/LocalServer.h"

enum class Review { passed = 1, rejected, pending };
Review reviewOf(const Json& upload, int64_t now);                   // `upload`: {url, state, since}
void addVoiceFields(const Json& account, int64_t now, Json& card);  // adds the player's voice recording to the card
