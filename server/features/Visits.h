#pragma once
// Records who has visited a player, guarded them or given them something. The profile lists them, and the hall shows
// the news.

#include "server/LocalServer.h"

enum class News { visit = 1, guard, gift };
void noteVisit(Call& call, const std::string& accid);  // call this when the caller opens this player's profile
void addNews(Json& account, News news);
void noteGuard(Call& call, Json& receiver);  // call this when the caller has guarded `receiver`
