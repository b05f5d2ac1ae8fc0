#pragma once
// What can be asked about everybody in the game's world: those who play, and the residents (Residents.h), who are like them
// in all of this. A record is `call.server.record(accid)` for both, and `account(accid)` is there to write into it.
//
// There may be 100,000 accounts, so nobody goes through all of them: what is asked about everybody is a list that the server
// keeps as the records change (`on.lists`, LocalServer::list).

#include "server/LocalServer.h"
#include "server/Residents.h"

// What others see of a player: accid, nickname, figure_url, picFrameId, dress_lv, sex. Screens add what else they show.
Json cardOf(LocalServer& server, const std::string& accid);
Call callOf(LocalServer& server, const std::string& accid);  // for what somebody gets or does without asking

const Ranking& fansOf(LocalServer& server, const std::string& accid);  // who follows them, the latest first

// The province whose boards somebody is on: where they live, until they choose another one there.
std::string regionOf(const Json& account);

// --- Boards. A new one is a row of `kBoards` in World.cpp and its figures in economy.json.

// A deed of this player's: a length, some charm, the speed of a win (speedOf). Counts for the day, the week, the month and all time.
void addScore(Json& account, std::string_view board, int64_t value, int64_t now);
std::vector<int64_t> residentScores(LocalServer& server, std::string_view board, Period period,
                                    int64_t at);  // by number, the first at 0
int64_t scoreOf(LocalServer& server, const std::string& accid, std::string_view board, Period period = Period::all);

// What the player had when the last period ended in which there was something. It may still have to be paid.
struct EndedScore {
    int64_t periodNumber = -1, value = 0;  // of the period; -1: none
};
EndedScore endedScore(const Json& account, std::string_view board, Period period, int64_t now);

// Players and residents, the best first; who has nothing isn't there. Good while the call lasts.
class Standings {
public:
    // `list`: the players' (LocalServer::list). Residents come in any order.
    Standings(const LocalServer& server, std::string list, std::vector<Standing> residents);
    int64_t size() const { return players_.size() + int64_t(residents_.size()); }
    Standing operator[](int64_t index) const;         // from 0
    int64_t placeOf(const std::string& accid) const;  // from 1; 0: not there
    int64_t countAbove(int64_t value) const;

private:
    int64_t countResidentsAbove(int64_t value) const;
    int64_t countBefore(size_t resident) const {
        return players_.countAbove(residents_[resident].value - 1) + int64_t(resident);
    }

    const LocalServer& server_;
    std::string list_;
    const Ranking& players_;
    std::vector<Standing> residents_;
};
// `province`: "" for the whole country.
Standings standings(LocalServer& server, std::string_view board, Period period = Period::all,
                    const std::string& province = {});
// The place of somebody who had this value at a moment of a period that may be over.
int64_t placeAtMoment(LocalServer& server, std::string_view board, Period period, int64_t moment, int64_t value);
