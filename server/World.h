#pragma once
// What can be asked about everybody in the game's world: those who play, and the residents (Residents.h), who are like them
// in all of this. A record is `call.server.record(accid)` for both.

#include "server/LocalServer.h"
#include "server/Residents.h"

// What others see of a player: accid, nickname, figure_url, picFrameId, dress_lv, sex. Screens add what else they show.
Json cardOf(LocalServer& server, const std::string& accid);
Call callOf(LocalServer& server, const std::string& accid);  // for what somebody gets or does without asking

// --- Boards. A new one is a row of `kBoards` in World.cpp and its figures in economy.json.

// A deed of this player's: a length, some charm, the speed of a win (speedOf). Counts for the day, the week, the month and all time.
void score(Json& account, std::string_view board, int64_t value, int64_t now);
int64_t scoreOf(LocalServer& server, const std::string& accid, std::string_view board, Period period = Period::all);

// What the player had when the last period ended in which there was something. It may still have to be paid.
struct EndedScore {
    int64_t number = -1, value = 0;  // of the period; -1: none
};
EndedScore endedScore(const Json& account, std::string_view board, Period period, int64_t now);

struct Standing {
    std::string accid;
    int64_t value = 0;
};
// The best first; who has nothing isn't there. `province`: "" for the whole country.
std::vector<Standing> standings(LocalServer& server, std::string_view board, Period period = Period::all,
                                std::string_view province = {});
int64_t placeOf(const std::vector<Standing>& standings, std::string_view accid);  // from 1; 0: not there
// The place of somebody who had this value at a moment of a period that may be over.
int64_t placeThen(LocalServer& server, std::string_view board, Period period, int64_t moment, int64_t value);
