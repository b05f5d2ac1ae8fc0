// The gold draw. It costs diamonds, and is free once a day and after some ads.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"

namespace {
// Draws random amounts of gold, one or ten at a time, and pays their sum. The day's record holds
// whether the free draw is used and how many ads were spent, and both the page and the draw read
// it. A draw first settles its price, then charges, and only then updates the counters.
constexpr int kRefused = 1, kTen = 10;  // `kRefused`: error code
const Json& setting(const char* name) { return Economy::at("activities.edenPark")[name]; }

Json& todayOf(Call& call) { return todaysRecord(call.account.ensure("edenPark"), call.server.now()); }
int64_t adsLeft(Call& call) { return setting("advertsADay").integer() - todayOf(call)["adverts"].integer(); }

Json page(Call& call) {
    return ok({{"freeDraw", !todayOf(call)["free"].flag()},
               {"drawOne", setting("one")},
               {"drawTen", setting("ten")},
               {"advTimes", adsLeft(call)}});
}

Json draw(Call& call) {
    const bool ten = call.params["type"].integer() == 2, forAd = call.params["isVideo"].integer() == 1;
    Json& record = call.account.ensure("edenPark");
    // An ad pays for a single draw only, never for ten.
    if (forAd && (ten || adsLeft(call) <= 0)) return refused(kRefused, "今日次数已用完");
    // A draw for an ad leaves the day's free draw unused.
    const bool free = !forAd && !ten && !todayOf(call)["free"].flag();
    const int64_t price = forAd || free ? 0 : setting(ten ? "ten" : "one").integer();
    // Compares the price that the game showed with the current one before charging. If the free
    // draw is already used, a request with price 0 no longer matches and costs nothing.
    if (!call.isUpToDate("price", price)) return outOfDate();
    if (std::string why = charge(call.account, {.diamonds = price}); !why.empty()) return refused(kRefused, why);
    if (forAd) todayOf(call).addTo("adverts", 1);
    if (free) todayOf(call).set("free", true);

    // Kept beside the day's record, not in it.
    record.addTo("shaken", ten ? kTen : 1);  // a task of the carnival counts these
    Json list = Json::list();
    int64_t total = 0;
    for (int i = 0; i < (ten ? kTen : 1); ++i) {
        const Json& amounts = setting("gold");
        // Each of the ten draws gets its own chance to double and its own amount: an entry of 100
        // would bring 200 if the first random number is 0.
        const bool doubled = nextRandom(call, setting("doubledOneIn").integer()) == 0;
        const int64_t gold = amounts[int(nextRandom(call, int64_t(amounts.size())))].integer() * (doubled ? 2 : 1);
        list.push({{"gold", gold}, {"is_double", int(doubled)}});
        total += gold;
    }
    reward(call.account, call.server.now(), {.gold = total});
    call.account.ensure("progress").addTo("goldDraws", ten ? kTen : 1);
    return ok({{"drawList", list}, {"totalGold", total}, {"drawOne", setting("one")}, {"drawTen", setting("ten")}});
}

// The dot shows only for the free draw, not for draws left for ads.
const CentreEvent event({.type = -1, .title = "伊甸园", .dots = [](Call& call) {
                             return Json::list({!todayOf(call)["free"].flag()});
                         }});

Feature feature("edenPark", [](Handlers& on) {
    on.link("edenParkMain", page);
    on.link("edenParkSeek", draw);
});
}  // namespace
