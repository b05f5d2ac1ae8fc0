#pragma once
// Answers questions about all players, including the residents (Residents.h). `call.server.readAccount(accid)` returns
// the account of either, and `account(accid)` the same for writing.
//
// There may be 100,000 accounts, so no feature may go through all of them. The server keeps ranked lists instead and
// updates them when an account changes (`Handlers::enterLists`, `LocalServer::rankedList`).

#include "server/LocalServer.h"
#include "server/Residents.h"

// Returns the public data that most screens show of a player: accid, nickname, figure_url, picFrameId, dress_lv, sex
// and is_tiktok. Screens add more fields.
Json publicDataOf(LocalServer& server, const std::string& accid);
// Returns a call on behalf of a player who has sent no request.
Call callOnBehalfOf(LocalServer& server, const std::string& accid);

// Returns the players who follow this one, the latest first.
const Ranking& fansOf(LocalServer& server, const std::string& accid);

// Returns the province on whose boards the player is: the home province, until the player chooses another one.
std::string regionOf(const Json& account);

// --- Boards. A new board needs a row in `kBoards` in Players.cpp and its scores in economy.json.

// Counts a result of the player for the day, the week, the month and all time. It can be a length, some charm or a
// speed (`speedOf`), for example.
void addScore(Json& account, std::string_view board, int64_t value, int64_t now);
// Returns the scores of all residents, by number, with resident 1 at index 0.
std::vector<int64_t> residentScores(LocalServer& server, std::string_view board, Period period, int64_t at);
int64_t scoreOf(LocalServer& server, const std::string& accid, std::string_view board, Period period = Period::all);

// A player's result in the last period that has ended and in which the player had one. Its reward may still be unpaid.
struct EndedScore {
    int64_t periodNumber = -1, value = 0;  // number of the period, or -1 if there is none
};
EndedScore endedScore(const Json& account, std::string_view board, Period period, int64_t now);

// Ranks players and residents together, the best first. Those without a score are left out. Valid only during the call.
class Standings {
public:
    // `list` is the name of the players' ranked list. The residents may come in any order.
    Standings(const LocalServer& server, std::string list, std::vector<Standing> residents);
    int64_t size() const { return players_.size() + int64_t(residents_.size()); }
    Standing operator[](int64_t index) const;         // from 0
    int64_t placeOf(const std::string& accid) const;  // from 1; 0 if the player is not on the board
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
// Returns the standings on a board. An empty `province` stands for the whole country.
Standings standings(LocalServer& server, std::string_view board, Period period = Period::all,
                    const std::string& province = {});
// Returns the place that `value` had at a moment, in a period that may have ended since.
int64_t placeAtMoment(LocalServer& server, std::string_view board, Period period, int64_t moment, int64_t value);
