#pragma once
// The residents: three hundred players whom nobody plays, bots. Who they are, when they are online and how they fare follows
// from their number and the game's time alone: they cost nothing until somebody asks, and every server has the same ones.
// Their records are made by the features, as those of real players are (World.h).

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "server/Calendar.h"

// Boards on which the fastest is the best count speed. Also the way back: from a speed to its seconds. 0 stands for none.
int64_t speedOf(int64_t seconds);

inline constexpr int kResidents = 300;

struct Resident {
    int number = 0;  // from 1; 0: nobody

    static Resident byId(std::string_view accid);  // number 0 when it is no resident's
    explicit operator bool() const { return number > 0; }

    std::string accid() const;
    std::string nickname() const;
    struct Home {
        std::string province, city;
    };
    Home home() const;
    // A choice out of `of`, from 0: always the same one for the same question.
    int pick(std::string_view question, int of) const;
    // What they have on a board of all time. On a season board, about what they end each season with.
    int64_t allTimeScore(std::string_view board) const;
    bool isOnline(int64_t now) const;
};

// What each of them has on a board now, by number, the first at 0. Empty when economy.json has no such board. In the
// course of a period they play, one more, another less, so that the order is a little different each time.
std::vector<int64_t> simulatedScores(std::string_view board, Period period, int64_t now);

// Registers a board whose stars belong to a season, which lasts a month. `starsAfter` returns the stars that the next season
// begins with.
struct SeasonBoard {
    SeasonBoard(const char* name, int64_t (*starsAfter)(int64_t stars));
};
