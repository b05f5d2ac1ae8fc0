#pragma once
// Who came to see a player, who guarded them and who gave them something: lists for the profile, and news for the hall.

#include "server/LocalServer.h"

enum class News { visit = 1, guard, gift };
void noteVisit(Call& call, const std::string& accid);  // the caller looks at this player's profile
void addNews(Json& account, News news);
void noteGuard(Call& call, Json& receiver);  // the caller has guarded them
