#pragma once
// Moderation: what players upload is reviewed before others see it, pictures and voices of the profile, own avatars. `review`
// of an account is the answer that its next uploads get: 0 passed, -2021 rejected, -2022 still to be looked at. What waits
// passes after a minute.

#include "server/LocalServer.h"

enum class Review { passed = 1, rejected, pending };
Review reviewOf(const Json& upload, int64_t now);  // `upload`: {url, state, since}
void addVoiceFields(const Json& account, int64_t now, Json& card);
