#pragma once
// The residents, 300 computer players who live on the server. Their names, online times and scores follow only from
// their number and the time. They cost nothing until somebody asks for them, and they are the same on every server. The
// features fill their accounts like those of players (`Handlers::newResident`).

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "server/Calendar.h"

// Converts seconds to a speed, and a speed back to seconds. Boards on which the shortest time wins store speeds, so
// that the highest value is the best. 0 means that there is no time.
int64_t speedOf(int64_t seconds);

inline constexpr int kResidents = 300;

struct Resident {
    int number = 0;  // from 1; 0 if this is no resident

    static Resident byId(std::string_view accid);  // number 0 if the id belongs to no resident
    explicit operator bool() const { return number > 0; }

    std::string accid() const;
    std::string nickname() const;
    struct Home {
        std::string province, city;
    };
    Home home() const;
    // Returns a number from 0 to `count` - 1, always the same one for the same question.
    int pick(std::string_view question, int count) const;
    // Returns the resident's score of all time on a board. On a season board, that is about what the resident has at
    // the end of each season.
    int64_t allTimeScore(std::string_view board) const;
    bool isOnline(int64_t now) const;
};

// Returns the scores of all residents on a board, by number, with resident 1 at index 0. Empty if economy.json has no
// such board. The scores grow during a period, faster for some than for others, so that the order changes a little
// every time.
std::vector<int64_t> simulatedScores(std::string_view board, Period period, int64_t now);

// Registers a board that starts a new season each month. `starsAfter` returns the stars with which a resident begins
// the next season.
struct SeasonBoard {
    SeasonBoard(const char* name, int64_t (*starsAfter)(int64_t stars));
};
