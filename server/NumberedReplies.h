#pragma once
// Executes numbered requests only once: links, and the messages that `replyWith` answers (Families.h). A game that gets
// no reply repeats its request with the same number, and the server then repeats its reply. The replies are in the
// player's account.

#include <string>

#include "server/LocalServer.h"

// Returns the stored reply to an earlier request with this number, with the field `repeated`. Returns absent if there is
// none.
Json numberedReply(const Call& call, const std::string& requestId);
// Stores the reply of a successful request. Refusals are not stored, although a link that returns `refused(...)` keeps its
// changes. Ignores a number that is empty or too long.
void storeNumberedReply(Call& call, const std::string& requestId, const Json& reply);
