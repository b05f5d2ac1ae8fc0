// The gold draw: gold for diamonds, for an advert, and once a day for nothing.

#include "server/Economy.h"
#include "server/features/Activities.h"

namespace {
constexpr int kRefused = 1, kTen = 10;
const Json& figures(const char* what) { return Economy::at("activities.edenPark")[what]; }

Json& today(Call& call) {
    Json& park = call.account.put("edenPark");
    const int64_t day = gameDay(call.server.now());
    if (park["day"].integer() != day) park.set("day", day).set("free", false).set("adverts", 0);
    return park;
}
int64_t advertsLeft(Call& call) { return figures("advertsADay").integer() - today(call)["adverts"].integer(); }

Json page(Call& call) {
    return ok({{"freeDraw", !today(call)["free"].flag()},
               {"drawOne", figures("one")},
               {"drawTen", figures("ten")},
               {"advTimes", advertsLeft(call)}});
}

Json draw(Call& call) {
    const bool ten = call.params["type"].integer() == 2, advert = call.params["isVideo"].integer() == 1;
    Json& park = today(call);
    if (advert && (ten || advertsLeft(call) <= 0)) return refused(kRefused, "今日次数已用完");
    if (advert) park.add("adverts", 1);
    else if (!ten && !park["free"].flag()) park.set("free", true);
    else if (std::string why = charge(call.account, {.diamonds = figures(ten ? "ten" : "one").integer()}); !why.empty())
        return refused(kRefused, why);

    park.add("shaken", ten ? kTen : 1);  // for tasks that count it
    Json list = Json::list();
    int64_t total = 0;
    for (int i = 0; i < (ten ? kTen : 1); ++i) {
        const Json& apples = figures("gold");
        const bool doubled = luck(call, "edenDouble", figures("doubledOneIn").integer()) == 0;
        const int64_t gold = apples[int(luck(call, "edenGold", int64_t(apples.size())))].integer() * (doubled ? 2 : 1);
        list.push({{"gold", gold}, {"is_double", int(doubled)}});
        total += gold;
    }
    reward(call, {.gold = total});
    call.account.put("progress").add("goldDraws", ten ? kTen : 1);
    return ok({{"drawList", list}, {"totalGold", total}, {"drawOne", figures("one")}, {"drawTen", figures("ten")}});
}

const CentreEvent event({.type = -1, .title = "伊甸园", .dots = [](Call& call) {
                             return Json::list({!today(call)["free"].flag()});
                         }});

Feature feature("edenPark", [](Replies& on) {
    on.link("edenParkMain", page);
    on.link("edenParkSeek", draw);
});
}  // namespace
