#include "server/features/SoloMatches.h"

#include <algorithm>
#include <cmath>

#include "server/Accounts.h"
#include "server/features/Locks.h"
#include "server/features/RecentRuns.h"
#include "server/features/Skins.h"

namespace {
constexpr size_t kLongestName = 64;
constexpr const char* kRecord = "alone";  // of an account: the last few, the newest at the end

struct Limits {
    const char* mode;
    int requiredFunction;   // function, as the game numbers it; 0: is there from the beginning
    int64_t minWinSeconds;  // seconds in which it can be won
};
constexpr Limits kLimits[] = {
    {"endless", 0, 0}, {"survival", 3, 0}, {"melee", 22, 0}, {"baping", 0, 8}, {"pipeline", 23, 60}};
const Limits& limitsOf(const Json& match) {
    const std::string mode = match["model"].text(match["mode"].text());
    const auto found = std::ranges::find(kLimits, mode, &Limits::mode);
    return found == std::end(kLimits) ? kLimits[0] : *found;
}

std::string nameIn(const Call& call) {
    const std::string name = call.params["match"].text();
    return name.size() > kLongestName ? "" : name;
}

Json* requestedMatch(Call& call, const std::string& mode) {
    Json& matches = call.account.ensure(kRecord);
    const std::string name = nameIn(call);
    auto isOf = [&mode](const Json& match) { return mode.empty() || match["mode"].text(mode) == mode; };
    if (!name.empty()) {
        if (Json* match = matches.find("name", name)) return isOf(*match) ? match : nullptr;
    }
    for (int i = int(matches.size()) - 1; i >= 0; --i) {
        Json& match = matches.item(i);
        if (!isOf(match)) continue;
        if (name.empty()) return &match;
        // The mode's start has told of it before it had a name.
        const bool fresh = !match.has("name") && !match.has("lasted") && !match.has("settled");
        if (fresh) match.set("name", name);
        return fresh ? &match : nullptr;
    }
    return nullptr;
}

// Each mode had a record of its own for its last match.
Migration migrateModeMatches([](Json& account) {
    for (const char* mode : {"endless", "survival", "melee", "domination"}) {
        const Json match = account[mode]["match"];
        if (!match.exists()) continue;
        account.ensure(mode).erase("match");
        if (match.has("started") && !match.has("settled") && !match.has("told"))
            account.ensure(kRecord).push(Json(match).set("mode", mode).set("began", match["started"]));
    }
});
}  // namespace

void SoloMatches::end(Json& account, const LocalServer& server) { RecentRuns::end(account.ensure(kRecord), server); }

Json& SoloMatches::begin(Call& call, const char* mode) {
    Json& match = RecentRuns::begin(call.account.ensure(kRecord), call.server);
    if (*mode) match.set("mode", mode);
    if (const std::string name = nameIn(call); !name.empty()) match.set("name", name);
    return match;
}

Json& SoloMatches::beginOrContinue(Call& call, const char* mode) {
    Json* match = requestedMatch(call, mode);
    const bool goesOn = match && (match->has("name") || (!match->has("lasted") && !match->has("settled")));
    if (!goesOn) return begin(call, mode);
    if (*mode) match->set("mode", mode);
    return *match;
}

Json* SoloMatches::find(Call& call, const char* mode) {
    Json* match = requestedMatch(call, mode);
    if (!match) return nullptr;
    match->set("mode", mode);
    const int opensWith = limitsOf(*match).requiredFunction;
    return opensWith == 0 || isFunctionOpen(call.account, opensWith) ? match : nullptr;
}

// Scripted players have played some hundred matches of each mode, with potentials, revivals and all that the dress can add, and
// some that never died for hours: those hardly grew any more after the first. The best of them reached half of these figures in
// the time, and needed twice as long to win.
MatchResult SoloMatches::plausibleResult(Call& call, const Json& match, MatchResult told) {
    constexpr int64_t kShortest = 1, kLongest = 3600;  // seconds; whoever waits for longer claims no more length
    constexpr double kLengthASecond = 120, kKillsASecond = 1.2, kLongestSnake = 7'500'000;
    constexpr double kGrowsFaster = 3, kKillsFaster = 1800;  // by one a second, each so many seconds
    constexpr double kKillsLater = 0.8;                      // a second, after the first hour of an endless match
    constexpr double kDoubles = 1200;                        // so much more of each kill, in hundredths of a percent
    const int64_t seconds = RecentRuns::durationMillis(match, call.server) / 1000;
    if (told.seconds <= 0 || told.seconds > seconds) told.seconds = seconds;
    told.counts = seconds >= kShortest;
    told.won = told.won && told.seconds >= limitsOf(match).minWinSeconds;
    auto cut = [&told](int64_t& value, double most) {
        value = std::max<int64_t>(0, value);
        told.credible &= double(value) <= most;
        value = std::min(value, int64_t(most));
    };
    const auto most = [&](int64_t time, double aSecond, double faster) {
        const double lived = double(std::min(time, kLongest));
        return lived * (aSecond + lived / faster);
    };
    const double dress = std::exp2(double(Skins::bonusOf(call, Skins::BonusKind::kills)) / kDoubles);
    const int64_t begun = told.counts ? seconds + 1 : 0;  // a snake brings its first length into the first second
    cut(told.length, std::min(kLongestSnake, most(begun, kLengthASecond, kGrowsFaster) * dress));
    const int64_t later = told.mode == arena::endless ? std::max<int64_t>(0, told.seconds - kLongest) : 0;
    cut(told.kills, most(told.seconds, kKillsASecond, kKillsFaster) + double(later) * kKillsLater);
    return told;
}

Json SoloMatches::asRepeated(const Json& answer) { return Json(answer).set("repeated", true); }

Json SoloMatches::claimAdReward(Call& call, const char* mode, Json (*more)(Call& call, const Json& match)) {
    constexpr int kNothingToClaim = 1;
    Json* match = find(call, mode);
    if (match && match->has("more")) return asRepeated((*match)["more"]);
    if (!match || (*match)["claimed"] != false) return refused(kNothingToClaim, "奖励已领取");
    call.account.ensure("progress").addTo("doubled", 1);
    const Json told = ok(more(call, *match));
    match->set("claimed", true).set("more", told);
    return told;
}
