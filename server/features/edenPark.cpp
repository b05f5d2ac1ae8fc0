// The gold draw: gold for diamonds, for an advert, and once a day for nothing.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"

namespace {
constexpr int kRefused = 1, kTen = 10;
const Json& figures(const char* what) { return Economy::at("activities.edenPark")[what]; }

Json& todayOf(Call& call) { return todaysRecord(call.account.ensure("edenPark"), call.server.now()); }
int64_t advertsLeft(Call& call) { return figures("advertsADay").integer() - todayOf(call)["adverts"].integer(); }

Json page(Call& call) {
    return ok({{"freeDraw", !todayOf(call)["free"].flag()},
               {"drawOne", figures("one")},
               {"drawTen", figures("ten")},
               {"advTimes", advertsLeft(call)}});
}

Json draw(Call& call) {
    const bool ten = call.params["type"].integer() == 2, advert = call.params["isVideo"].integer() == 1;
    Json& park = call.account.ensure("edenPark");
    if (advert && (ten || advertsLeft(call) <= 0)) return refused(kRefused, "今日次数已用完");
    const bool free = !advert && !ten && !todayOf(call)["free"].flag();
    const int64_t price = advert || free ? 0 : figures(ten ? "ten" : "one").integer();
    if (!call.isUpToDate("price", price)) return outOfDate();
    if (std::string why = charge(call.account, {.diamonds = price}); !why.empty()) return refused(kRefused, why);
    if (advert) todayOf(call).addTo("adverts", 1);
    if (free) todayOf(call).set("free", true);

    park.addTo("shaken", ten ? kTen : 1);  // for tasks that count it
    Json list = Json::list();
    int64_t total = 0;
    for (int i = 0; i < (ten ? kTen : 1); ++i) {
        const Json& apples = figures("gold");
        const bool doubled = nextRandom(call, figures("doubledOneIn").integer()) == 0;
        const int64_t gold = apples[int(nextRandom(call, int64_t(apples.size())))].integer() * (doubled ? 2 : 1);
        list.push({{"gold", gold}, {"is_double", int(doubled)}});
        total += gold;
    }
    reward(call, {.gold = total});
    call.account.ensure("progress").addTo("goldDraws", ten ? kTen : 1);
    return ok({{"drawList", list}, {"totalGold", total}, {"drawOne", figures("one")}, {"drawTen", figures("ten")}});
}

const CentreEvent event({.type = -1, .title = "伊甸园", .dots = [](Call& call) {
                             return Json::list({!todayOf(call)["free"].flag()});
                         }});

Feature feature("edenPark", [](Handlers& on) {
    on.link("edenParkMain", page);
    on.link("edenParkSeek", draw);
});
}  // namespace
