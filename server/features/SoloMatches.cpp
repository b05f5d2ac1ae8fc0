#include "server/features/SoloMatches.h"

#include <algorithm>
#include <cmath>

#include "server/features/Locks.h"
#include "server/features/RecentRuns.h"
#include "server/features/Skins.h"

namespace {
constexpr size_t kMaxNameLength = 64;
constexpr const char* kListField = "alone";  // in an account: the list of the last few matches, the newest at the end

struct ModeLimits {
    const char* mode;
    int function;           // the function that must be unlocked (Locks.h); 0: the mode is always open
    int64_t minWinSeconds;  // least time in which a match can be won
};
constexpr ModeLimits kLimits[] = {{"endless", 0, 0},
                                  {"survival", FunctionId::survival, 0},
                                  {"melee", FunctionId::melee, 0},
                                  {"baping", 0, 8},
                                  {"pipeline", FunctionId::pipe, 60}};
const ModeLimits& limitsOf(const Json& match) {
    const std::string mode = match["model"].text(match["mode"].text());
    const auto found = std::ranges::find(kLimits, mode, &ModeLimits::mode);
    return found == std::end(kLimits) ? kLimits[0] : *found;
}

std::string requestedName(const Call& call) {
    const std::string name = call.params["match"].text();
    return name.size() > kMaxNameLength ? "" : name;
}

Json* requestedMatch(Call& call, const std::string& mode) {
    Json& matches = call.account.ensure(kListField);
    const std::string name = requestedName(call);
    auto isOfMode = [&mode](const Json& match) { return mode.empty() || match["mode"].text(mode) == mode; };
    if (!name.empty()) {
        if (Json* match = matches.find("name", name)) return isOfMode(*match) ? match : nullptr;
    }
    for (int i = int(matches.size()) - 1; i >= 0; --i) {
        Json& match = matches.item(i);
        if (!isOfMode(match)) continue;
        if (name.empty()) return &match;
        // The start of the mode has begun the match, without a name.
        const bool isNew = !match.has("name") && !match.has("lasted") && !match.has("settled");
        if (isNew) match.set("name", name);
        return isNew ? &match : nullptr;
    }
    return nullptr;
}

// In old accounts, each mode had its own record of the last match.
void migrateModeMatches(Json& account) {
    for (const char* mode : {"endless", "survival", "melee", "domination"}) {
        const Json match = account[mode]["match"];
        if (!match.exists()) continue;
        account.ensure(mode).erase("match");
        if (match.has("started") && !match.has("settled") && !match.has("told"))
            account.ensure(kListField).push(Json(match).set("mode", mode).set("began", match["started"]));
    }
}

Feature soloMatches("soloMatches", [](Handlers& on) { on.migrate(migrateModeMatches); });
}  // namespace

void SoloMatches::end(Json& account, const LocalServer& server) { RecentRuns::end(account.ensure(kListField), server); }

Json& SoloMatches::begin(Call& call, const char* mode) {
    Json& match = RecentRuns::begin(call.account.ensure(kListField), call.server);
    if (*mode) match.set("mode", mode);
    if (const std::string name = requestedName(call); !name.empty()) match.set("name", name);
    return match;
}

Json& SoloMatches::beginOrContinue(Call& call, const char* mode) {
    Json* match = requestedMatch(call, mode);
    const bool isCurrent = match && (match->has("name") || (!match->has("lasted") && !match->has("settled")));
    if (!isCurrent) return begin(call, mode);
    if (*mode) match->set("mode", mode);
    return *match;
}

Json* SoloMatches::find(Call& call, const char* mode) {
    Json* match = requestedMatch(call, mode);
    if (!match) return nullptr;
    match->set("mode", mode);
    const int function = limitsOf(*match).function;
    return function == 0 || isUnlocked(call.account, function) ? match : nullptr;
}

// The limits come from scripted players, who played some hundred matches of each mode with all bonuses and revivals.
// The best of them reached half of the limits, and needed twice the least time to win. Snakes that lived for hours
// hardly grew after the first hour.
MatchResult SoloMatches::plausibleResult(Call& call, const Json& match, MatchResult reported) {
    constexpr int64_t kMinSeconds = 1, kMaxSeconds = 3600;  // a longer match doesn't raise the limits
    constexpr double kLengthPerSecond = 120, kKillsPerSecond = 1.2, kLongestSnake = 7'500'000;
    // Each of these periods (in seconds) raises the rate by 1 per second.
    constexpr double kLengthRatePeriod = 3, kKillRatePeriod = 1800;
    constexpr double kLaterKillsPerSecond = 0.8;  // after the first hour of an endless match
    // The bonus, in hundredths of a percent, that doubles the limit of the length
    constexpr double kDoublingBonus = 1200;
    const int64_t seconds = RecentRuns::durationMillis(match, call.server) / 1000;
    if (reported.seconds <= 0 || reported.seconds > seconds) reported.seconds = seconds;
    reported.counts = seconds >= kMinSeconds;
    reported.won = reported.won && reported.seconds >= limitsOf(match).minWinSeconds;
    auto limit = [&reported](int64_t& value, double maximum) {
        value = std::max<int64_t>(0, value);
        reported.credible &= double(value) <= maximum;
        value = std::min(value, int64_t(maximum));
    };
    const auto limitAfter = [&](int64_t time, double rate, double ratePeriod) {
        const double limitedSeconds = double(std::min(time, kMaxSeconds));
        return limitedSeconds * (rate + limitedSeconds / ratePeriod);
    };
    const double dressFactor = std::exp2(double(Skins::bonusOf(call, Skins::BonusKind::kills)) / kDoublingBonus);
    // a snake already has its first length in the first second
    const int64_t growthSeconds = reported.counts ? seconds + 1 : 0;
    limit(reported.length,
          std::min(kLongestSnake, limitAfter(growthSeconds, kLengthPerSecond, kLengthRatePeriod) * dressFactor));
    const int64_t laterSeconds =
        reported.mode == arena::endless ? std::max<int64_t>(0, reported.seconds - kMaxSeconds) : 0;
    limit(reported.kills,
          limitAfter(reported.seconds, kKillsPerSecond, kKillRatePeriod) + double(laterSeconds) * kLaterKillsPerSecond);
    return reported;
}

Json SoloMatches::asRepeated(const Json& reply) { return Json(reply).set("repeated", true); }

Json SoloMatches::claimAdReward(Call& call, const char* mode, Json (*pay)(Call& call, const Json& match)) {
    constexpr int kNothingToClaim = 1;
    Json* match = find(call, mode);
    if (match && match->has("more")) return asRepeated((*match)["more"]);
    if (!match || (*match)["claimed"] != false) return refused(kNothingToClaim, "奖励已领取");
    call.account.ensure("progress").addTo("doubled", 1);
    const Json reply = ok(pay(call, *match));
    match->set("claimed", true).set("more", reply);
    return reply;
}
