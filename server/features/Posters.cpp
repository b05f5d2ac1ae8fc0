#include "server/features/Posters.h"

#include <algorithm>
#include <string_view>
#include <tuple>
#include <vector>

#include "server/Calendar.h"
#include "server/features/History.h"

namespace {
// The poster that was shown longest ago comes next. This list decides between equals, and posters that aren't listed
// come last. The first one doesn't take turns: it has every day on which it is due.
constexpr std::string_view kOrder[] = {"tickets", "moon",  "divination", "ride",   "newYear", "first",
                                       "wheel",   "lucky", "ladders",    "family", "bag"};
}  // namespace

struct PosterQueue {
    static constexpr int kRestDays = 2;  // free days before the same poster comes again

    static std::vector<const Poster*>& allPosters() {
        static std::vector<const Poster*> instance;
        return instance;
    }

    static bool isDue(Call& call, const Poster& poster) {
        return (!poster.function_ || isUnlocked(call.account, poster.function_)) && poster.due_(call);
    }

    // Returns the name of the poster whose day it is, or "".
    static std::string todaysPoster(Call& call) {
        const Json& account = call.account;
        if (account["posters"].isText()) return account["posters"].text();
        if (!Poster::areShownTo(account)) return "";
        Json& turns = call.account.ensure("posterTurns");
        const int64_t day = gameDay(call.server.now());
        if (turns["day"].integer() == day) return turns["name"].text();
        const Poster* next = nullptr;
        auto rank = [&](const Poster& poster) {
            return std::tuple(poster.place_ ? turns["last"][poster.name_].integer() : 0, poster.place_);
        };
        for (const Poster* poster : allPosters()) {
            const bool rested = !poster->place_ || turns["last"][poster->name_].integer() + kRestDays < day;
            if (rested && (!next || rank(*poster) < rank(*next)) && isDue(call, *poster)) next = poster;
        }
        if (!next) return "";
        turns.set("day", day).set("name", next->name_).set("asked", false).ensure("last").set(next->name_, day);
        return next->name_;
    }
};

Poster::Poster(const char* name, int function, bool (*due)(Call& call))
    : name_(name), place_(int(std::ranges::find(kOrder, name) - kOrder)), function_(function), due_(due) {
    PosterQueue::allPosters().push_back(this);
}

bool Poster::areShownTo(const Json& account) {
    return !isFirstWeek(account) && (!account["veteran"].flag() || account["posters"].flag());
}

bool Poster::isDueToday(Call& call) const { return PosterQueue::todaysPoster(call) == name_; }

bool Poster::shouldPopUp(Call& call) const {
    if (!isDueToday(call) || call.account["posterTurns"]["asked"].flag()) return false;
    call.account.ensure("posterTurns").set("asked", true);
    return true;
}
