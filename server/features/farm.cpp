// The food farm. The game reckons what the dishes earn between two contacts; here its account is checked and kept. Food
// value, boxes and boosts are granted here alone.

#include "server/features/Farm.h"

#include <algorithm>
#include <map>

#include "engine/base/Whole.h"
#include "server/Accounts.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/UserInfo.h"
#include "server/Tables.h"

namespace {
enum RefusalCode { eventEnded = -1002, emptyJar = -10010, tooLittle = 1, notDue, invalidReport };
enum Pay { byFoodValue, byAd };
constexpr int kHighestBox = -2;  // the last of the boxes that a plate may hold; -1 is a jar
constexpr int kPlates = 12, kGuideSteps = 15;
constexpr int kSpeedUpFactor = 3;       // times the usual gold
constexpr int64_t kSlackSeconds = 300;  // seconds that the game may be ahead of its last report
constexpr int64_t kNewDishesAtOnce = 5,
                  kSecondsPerNewDish = 10;  // new dishes, and seconds for each more: the first ones come quickly
constexpr int64_t kMostBoxes = 99;          // of a grade, on the buy button
constexpr int64_t kMinAwaySeconds = 60;     // seconds that count as an absence
constexpr const char *kSpeed = "speed", *kMerge = "merge", *kGold = "gold";  // of what is granted; boxes by their grade
constexpr const char* kStarts = "2026-01-01";
constexpr const char* kEnds = "2100-01-01";
constexpr int64_t kEndsAt = 4102416000'000;  // midnight in China

std::map<std::string, Json (*)(Call&)>& parts() {
    static std::map<std::string, Json (*)(Call&)> all;
    return all;
}

const Json& rule(std::string_view path) { return Economy::at("farm." + std::string(path)); }
int64_t amount(std::string_view path) { return rule(path).integer(); }
const Json& levelRow(const Json& farm) { return dishRow(farm["level"].integer(1)); }
int64_t nowSeconds(Call& call) { return call.server.now() / 1000; }

bool isRunning(Call& call) { return call.server.now() < kEndsAt; }
Json event(Call& call) { return {{"status", isRunning(call) ? 0 : 1}, {"start", kStarts}, {"end", kEnds}}; }
UserInfoPart atLogin("food", event);
HallPart inHall("food", event);

// What the player has ever been granted for the table. The game tells how much of it it has heard of.
void grant(Json& farm, const std::string& what, int64_t count) {
    if (count > 0) farm.ensure("granted").addTo(what, count);
}

// --- Counts of the day, and pauses between two

int64_t timesToday(const Json& farm, const char* what) { return farm["today"][what].integer(); }
int64_t countToday(Json& farm, const char* what) { return farm.ensure("today").addTo(what, 1)[what].integer(); }
void countAd(Call& call) { countFarmTask(call, watchAds); }  // for what has just been granted
// What is left of "adDishPause" or "freeValuePause".
int64_t pauseLeft(Call& call, const Json& farm, const std::string& of) {
    const int64_t now = nowSeconds(call);
    return std::max<int64_t>(0, cooldownEnd(farm[of + "At"].integer(), now, amount(of + "Pause")) - now);
}

// Jars of food value that may still fall. They come back one by one.
Json& jarDrops(Call& call, Json& farm) {
    const int64_t most = amount("jars.most"), each = amount("jars.back"), now = nowSeconds(call);
    Json& drops = farm.ensure("drops");
    if (!drops.has("left")) drops.set("left", most);
    if (!drops.has("at") || drops["at"].integer() > now) drops.set("at", now);
    const int64_t back = (now - drops["at"].integer()) / each;
    drops.set("left", std::min(most, drops["left"].integer() + back)).addTo("at", back * each);
    if (drops["left"].integer() >= most) drops.set("at", now);
    return drops;
}
Json dropRecord(Call& call, Json& farm) {
    const Json& state = jarDrops(call, farm);
    const bool full = state["left"].integer() >= amount("jars.most");
    return {{"surplus_times", state["left"]},
            {"recover_time", full ? 0 : state["at"].integer() + amount("jars.back") - nowSeconds(call)},
            {"cd", rule("jars.every")}};
}

// --- The state

// What a level changes, besides the state itself.
Json counters(Call& call) {
    Json& farm = farmOf(call);
    const Json& row = levelRow(farm);
    const int64_t byAdGrade = row["storeCanGetFoodByWatchVideo"].integer();
    Json data{{"store",
               {{"max_lv", row["storeCanBuyFoodMaxLv"]},
                {"fv_max", rule("dishesADay")},
                {"fv_buy_num", timesToday(farm, "dishes")},
                {"video_food", byAdGrade ? Json::list({byAdGrade, 1, rule("adDishesADay")}) : Json::list()},
                {"video_buy_num", timesToday(farm, "adDishes")},
                {"video_buy_cd", pauseLeft(call, farm, "adDish")}}},
              {"video_food_value",
               {{"dailyMax", rule("freeValueADay")},
                {"received", timesToday(farm, "freeValue")},
                {"cd", pauseLeft(call, farm, "freeValue")},
                {"reward", row["watchVideoGetFoodValue"]}}},
              {"food_value_drop", dropRecord(call, farm)},
              {"super_box",
               {{"foodvalue_max", rule("superBox.aDay")},
                {"foodvalue_num", timesToday(farm, "superBoxes")},
                {"video_max", rule("superBox.adsADay")},
                {"video_num", timesToday(farm, "adSuperBoxes")},
                {"foodvalue_cost", rule("superBox.price")}}}};
    for (const auto& [field, value] : parts()) data.set(field, value(call));
    return data;
}

// While nobody looks, the dishes go on earning for a while. Granted once; an advert doubles it. Who leaves that advert open
// is away once more, for less.
int64_t earnWhileAway(Call& call, int64_t until) {
    Json& farm = farmOf(call);
    const int64_t now = nowSeconds(call), from = std::min(farm["seen"].integer(now), now);
    farm.set("seen", std::clamp(until, from, now));
    const int64_t away = farm["seen"].integer() - from;
    const int64_t gold = away < kMinAwaySeconds ? 0 : farmEarnings(farm, std::min(away, amount("offlineHours") * 3600));
    if (gold > 0) farm.addTo("gold", gold).set("awayGold", std::max(gold, farm["awayGold"].integer()));
    return gold;
}

void payGuide(Call& call) {  // once
    if (!farmOf(call)["guided"].flag()) addFoodValue(call, amount("guideReward"));
    farmOf(call).set("guided", true);
}

Json info(Call& call) {
    Json& farm = farmOf(call);
    const bool away = !call.params["atTable"].flag();  // else the player has been there all the time
    int64_t gold = 0;
    if (away) {  // the most that nobody has heard of: an answer may have got lost
        gold = std::min(farm["awayUnheard"].integer(), farm["awayGold"].integer());
        gold = std::max(gold, earnWhileAway(call, nowSeconds(call)));
        farm.set("awayUnheard", gold);
    }
    if (away && farm["step"].integer() >= kGuideSteps) payGuide(call);  // whose own request may have got lost
    const auto owed = [&](FarmTask task) {
        return std::max<int64_t>(0, farmTaskTarget(task) - farmTaskProgress(call, task));
    };
    Json data = counters(call);
    data.set("cur_guide_step", farm["step"])
        .set("level", farm["level"])
        .set("gold", farm["gold"])
        .set("food_value", farm["foodValue"])
        .set("sync_second", rule("syncSeconds"))
        .set("site", farm["site"])
        .set("free_upgrade",
             {{"merge", farm["freeMerge"]}, {"merge_daily", timesToday(farm, "freeMerges")}, {"buy", farm["freeBuy"]}})
        .set("junior_box", farm["boxes"])
        .set("granted", farm["granted"])
        .set("buy_times", farm["buyTimes"])
        .set("fv_foods", numbersIn(levelRow(farm)["storeCanBuyFoodUseFoodValue"].text()))
        .set("speed_time", {{"surplus", farm["speedLeft"]},
                            {"video_max", rule("speedUp.adsADay")},
                            {"video", timesToday(farm, "adSpeedUps")},
                            {"food_value_max", rule("speedUp.aDay")},
                            {"food_value", timesToday(farm, "speedUps")}})
        .set("auto_merge", {{"surplus", farm["mergeLeft"]},
                            {"max", rule("autoMergesADay")},
                            {"times", timesToday(farm, "autoMerges")}})
        .set("offline", {{"offline_remind", int(gold > 0)}, {"gold_offline", gold}})
        .set("daily_task", {{"sur_buy_food", owed(buyDishes)}, {"sur_compose_food", owed(mergeDishes)}});
    return ok(data);
}

// What stands on the plates: numbers alone are kept, whatever was sent.
Json gradesIn(const Json& site) {
    Json grades = Json::list();
    for (const Json& grade : site) grades.push(grade.integer());
    return grades;
}

// An older record may hold whatever was sent.
Migration numbersOnly([](Json& account) {
    Json& farm = account.ensure("farm");
    if (farm.has("leftAt")) farm.set("leftAt", farm["leftAt"].integer());
    farm.set("site", gradesIn(farm["site"]));
});

// Takes over what the game has reckoned, as far as it can be true. "" or why not.
std::string applyReport(Call& call) {
    Json& farm = farmOf(call);
    const Json& told = call.params;
    // The absence that began with this report came first: it has told the same, and was paid gold that isn't in here.
    if (told.has("at") && told["at"].integer() == farm["leftAt"].integer(-1)) return "";
    const Json site = gradesIn(Json::parse(told["site"].text())), times = Json::parse(told["buy_times"].text());
    // What was granted while this report was being made is not in there.
    const Json heard = Json::parse(told["heard"].text());
    const auto unheard = [&](const std::string& what) {
        const int64_t all = farm["granted"][what].integer();
        return heard.exists() ? all - std::clamp<int64_t>(heard[what].integer(), 0, all) : 0;
    };
    // A report may have been on its way for long. What was earned since then is earned while away.
    const int64_t seen = std::min(farm["seen"].integer(nowSeconds(call)), nowSeconds(call)),
                  now = std::clamp(told["at"].integer(nowSeconds(call)), seen, nowSeconds(call)), since = now - seen;
    const int64_t level = farm["level"].integer(), dishes = int64_t(table("foodSundry").size());
    int64_t best = level, worst = 0;
    for (const Json& grade : site) {
        best = std::max(best, grade.integer());
        worst = std::min(worst, grade.integer());
    }
    // The time counts since the last report, so that nobody rises further by reporting more often. What was taken later
    // than now is of a clock that has been put back.
    const int64_t known = std::max(level, farm["bestDish"].integer()), before = farm["risesTaken"].integer(),
                  taken = std::max(before > now ? 0 : before, now - since - kNewDishesAtOnce * kSecondsPerNewDish) +
                          std::max<int64_t>(0, best - known) * kSecondsPerNewDish;
    if (site.size() != kPlates || worst < kHighestBox || best > dishes || (best > known && taken > now))
        return "这桌菜对不上，请重新进入";
    if (best > known) farm.set("bestDish", best).set("risesTaken", taken);
    const Json& dish = dishRow(best);
    const int64_t earned =
        Whole::clampedProduct(kPlates * kSpeedUpFactor * dish["getCoinSpeed"].integer(), since + kSlackSeconds);
    int64_t gold =
        Whole::clampedSum(farm["gold"].integer(), Whole::clampedSum(earned, kPlates * dish["salePrice"].integer()));
    if (told["gold"].integer() > gold) {  // the wheel may have brought some hours' worth of this very table
        gold = Whole::clampedSum(gold, farmEarnings({{"site", site}}, farm["wonSeconds"].integer()));
        farm.set("wonSeconds", 0);
    }
    farm.erase("awayUnheard");
    Json bought = Json::list(), boxes = Json::list();
    for (int i = 0; i < dishes; ++i) bought.push(std::max(farm["buyTimes"][i].integer(), times[i].integer()));
    for (const Json& box : Json::parse(told["junior_box"].text())) {
        const int64_t grade = box[0].integer(), count = std::min(box[1].integer(), kMostBoxes);
        if (int(boxes.size()) < dishes && grade > 0 && grade <= dish["TrigerLvUpFinalLV"].integer() && count > 0)
            boxes.push(Json::list({grade, count}));
    }
    for (int64_t grade = 1; grade <= dishes; ++grade)
        if (const int64_t count = std::min(unheard(std::to_string(grade)), kMostBoxes); count > 0)
            boxes.push(Json::list({grade, count}));
    const auto atMost = [&](const char* field, int64_t most, const char* what) {
        return std::clamp<int64_t>(Whole::clampedSum(told[field].integer(), unheard(what)), 0, most);
    };
    farm.set("gold", atMost("gold", gold, kGold))
        .set("site", site)
        .set("buyTimes", bought)
        .set("boxes", boxes)
        .set("mergeLeft", atMost("auto_merge_surplus", farm["mergeLeft"].integer(), kMerge))
        .set("speedLeft", atMost("speed_time_surplus", farm["speedLeft"].integer(), kSpeed))
        .set("freeBuy", told["free_upgrade_buy"].integer())
        .set("freeMerge", told["free_upgrade_merge"].integer())
        .set("seen", now);
    return "";
}

Json sync(Call& call) {
    if (std::string why = applyReport(call); !why.empty()) return refused(invalidReport, why);
    Json data = Json::object();
    if (auto tips = parts().find("daily_task_tips"); tips != parts().end()) data.set(tips->first, tips->second(call));
    return ok(data);
}

// Reported again, since the answer was lost, it gives the same answer and no second reward.
Json upgrade(Call& call) {
    Json& farm = farmOf(call);
    const int64_t level = call.params["level"].integer(), before = farm["level"].integer();
    if (std::string why = applyReport(call); !why.empty()) return refused(invalidReport, why);
    if (level > before) {
        int64_t best = 0, value = 0;
        for (const Json& grade : farm["site"]) best = std::max(best, grade.integer());
        if (level > best) return refused(invalidReport, "这道菜还没有做出来");
        for (int64_t reached = before + 1; reached <= level; ++reached)
            value += dishRow(reached)["unlockReward"].integer();
        farm.set("level", level).set("lastRise", value).ensure("rises").set(std::to_string(level), value);
        addFoodValue(call, value);
    }
    return ok(counters(call).set("food_value", farm["rises"][std::to_string(level)].integer()));
}

// An advert doubles what was granted last, once.
Json grantAgain(Call& call, const char* last) {
    const int64_t value = farmOf(call)[last].integer();
    if (value <= 0) return refused(notDue, "这份奖励已经翻倍过了");
    farmOf(call).set(last, 0);
    countAd(call);
    addFoodValue(call, value);
    return ok({{"food_value", value}});
}

// --- The shop. What is bought waits on the buy button, in case that the answer gets lost: the game's next account tells where it is.

Json buyByAd(Call& call) {
    Json& farm = farmOf(call);
    const int64_t left = amount("adDishesADay") - timesToday(farm, "adDishes");
    if (left <= 0 || call.params["lv"] != levelRow(farm)["storeCanGetFoodByWatchVideo"])
        return refused(notDue, "今日次数已用完");
    if (pauseLeft(call, farm, "adDish") > 0) return refused(notDue, "还要等一会儿");
    countAd(call);
    countToday(farm, "adDishes");
    farm.set("adDishAt", nowSeconds(call) + amount("adDishPause"));
    grantBoxes(farm, call.params["lv"].integer(), 1);
    return ok({{"surplus_num", left - 1}, {"cd", rule("adDishPause")}});
}

Json buyByFoodValue(Call& call) {
    Json& farm = farmOf(call);
    const auto sold = numbersIn(levelRow(farm)["storeCanBuyFoodUseFoodValue"].text()),
               prices = numbersIn(levelRow(farm)["BuyFoodCostFoodValue"].text());
    const size_t place = size_t(std::ranges::find(sold, call.params["lv"].integer()) - sold.begin());
    const int64_t left = amount("dishesADay") - timesToday(farm, "dishes");
    if (place >= std::min(sold.size(), prices.size())) return refused(notDue, "这道菜不用美食值买");
    if (left <= 0) return refused(notDue, "今日次数已用完");
    if (!payFoodValue(call, prices[place])) return refused(tooLittle, "美食值不足");
    countToday(farm, "dishes");
    grantBoxes(farm, sold[place], 1);
    return ok({{"cost", prices[place]}, {"surplus_times", left - 1}});
}

// Pays for one of the day's, with food value or an advert. "" or why not.
std::string payOne(Call& call, const std::string& what, const char* counted, const char* byAdCounted, int64_t price) {
    Json& farm = farmOf(call);
    const bool ad = call.params["type"].integer() == byAd;
    const char* name = ad ? byAdCounted : counted;
    if (timesToday(farm, name) >= amount(what + (ad ? ".adsADay" : ".aDay"))) return "今日次数已用完";
    if (!ad && !payFoodValue(call, price)) return "美食值不足";
    if (ad) countAd(call);
    countToday(farm, name);
    return "";
}

Json superBox(Call& call) {
    Json& farm = farmOf(call);
    const int64_t price = amount("superBox.price"), boxes = amount("superBox.boxes");
    if (std::string why = payOne(call, "superBox", "superBoxes", "adSuperBoxes", price); !why.empty())
        return refused(tooLittle, why);
    return ok({{"cost", call.params["type"].integer() == byAd ? 0 : price},
               {"boxs", grantBoxes(farm, levelRow(farm)["mediumBoxOpenFood"].integer(), boxes)}});
}

Json speedUp(Call& call) {
    const Json& rules = table("speedAndMatch");
    const bool ad = call.params["type"].integer() == byAd;
    const int64_t price = rules["speedNeedFoodValue"].integer();
    if (std::string why = payOne(call, "speedUp", "speedUps", "adSpeedUps", price); !why.empty())
        return refused(tooLittle, why);
    const int64_t time = rules[ad ? "speedTimsWatchVideo" : "speedTimsUseFoodValue"].integer();
    grantSpeedUp(farmOf(call), time);
    countFarmTask(call, speedUps);
    return ok({{"cost", ad ? 0 : price}, {"speed_time", time}});
}

Json autoMerge(Call& call) {
    Json& farm = farmOf(call);
    if (timesToday(farm, "autoMerges") >= amount("autoMergesADay")) return refused(notDue, "今日次数已用完");
    countToday(farm, "autoMerges");
    countFarmTask(call, mergeAll);
    countAd(call);
    const int64_t time = table("speedAndMatch")["autoComplexTimes"].integer();
    farm.addTo("mergeLeft", time);
    grant(farm, kMerge, time);
    return ok({{"merge_time", time}});
}

Json freeValue(Call& call) {
    Json& farm = farmOf(call);
    const int64_t left = amount("freeValueADay") - timesToday(farm, "freeValue"),
                  value = levelRow(farm)["watchVideoGetFoodValue"].integer();
    if (left <= 0) return refused(notDue, "今日次数已用完");
    if (pauseLeft(call, farm, "freeValue") > 0) return refused(notDue, "还要等一会儿");
    countToday(farm, "freeValue");
    countAd(call);
    farm.set("freeValueAt", nowSeconds(call) + amount("freeValuePause"));
    addFoodValue(call, value);
    return ok({{"food_value", value}, {"cd", rule("freeValuePause")}, {"surplus_num", left - 1}});
}

// --- Jars of food value that fall on the table

Json dropJar(Call& call) {
    Json& farm = farmOf(call);
    if (jarDrops(call, farm)["left"].integer() <= 0) return refused(notDue, "今天的美食罐都送完了");
    jarDrops(call, farm).addTo("left", -1);
    farm.addTo("jars", 1);
    return ok(dropRecord(call, farm));
}

Json openJar(Call& call) {
    Json& farm = farmOf(call);
    if (farm["jars"].integer() <= 0) return refused(emptyJar, "这只罐子已经空了");
    const int64_t value = amount("jars.value") + farm["level"].integer();
    farm.addTo("jars", -1).set("lastJar", value);
    addFoodValue(call, value);
    return ok({{"food_value", value}});
}

// --- Gold that was earned while the player was away from an open board. The game may ask long after that, and tells how the
// table was left where that report got lost.
Json awayGold(Call& call) {
    if (call.params.has("site")) applyReport(call);
    const int64_t gold = earnWhileAway(call, call.params["until"].integer(nowSeconds(call)));
    if (gold > 0 && call.params.has("at")) farmOf(call).set("leftAt", call.params["at"].integer());
    return ok({{"offline_remind", int(gold > 0)}, {"gold_offline", gold}});
}
Json awayGoldAgain(Call& call) {
    Json& farm = farmOf(call);
    const int64_t most = farm["awayGold"].integer(), gold = std::min(most, call.params["gold"].integer(most));
    if (gold <= 0) return refused(notDue, "这份收益已经领过了");
    grantGold(farm, gold);
    farm.set("awayGold", 0);
    countAd(call);
    return ok({{"golds", gold}});
}

// --- The guide

void takeStep(Call& call) {
    Json& farm = farmOf(call);
    farm.set("step", std::clamp<int64_t>(call.params["step"].integer(), farm["step"].integer(), kGuideSteps));
}

Json guideReward(Call& call) {
    takeStep(call);  // whose own report may still be on its way
    if (farmOf(call)["step"].integer() < kGuideSteps) return refused(notDue, "先跟着小蛇走完这一程吧");
    payGuide(call);
    return ok({{"foodValue", rule("guideReward")}});
}

Feature farm("farm", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("farm",
                    {{"level", 1}, {"gold", rule("startGold")}, {"foodValue", 0}, {"step", 0}, {"site", Json::list()}});
    });
    farmLink(on, "pig_getInfo", info);
    farmLink(on, "setInfo", sync);
    farmLink(on, "upgrade", upgrade);
    farmLink(on, "upgradeMultiple", [](Call& call) { return grantAgain(call, "lastRise"); });
    farmLink(on, "storeVideoBuy", buyByAd);
    farmLink(on, "storeFoodValueBuy", buyByFoodValue);
    farmLink(on, "superBox", superBox);
    farmLink(on, "speedTime", speedUp);
    farmLink(on, "autoMerge", autoMerge);
    farmLink(on, "foodValueReceive", freeValue);
    farmLink(on, "foodValueDrop", dropJar);
    farmLink(on, "foodValueDropReward", openJar);
    farmLink(on, "foodValueDropMultiple", [](Call& call) { return grantAgain(call, "lastJar"); });
    farmLink(on, "offlineGold", awayGold);
    farmLink(on, "offlineGoldMulti", awayGoldAgain);
    farmLink(on, "guide_reward", guideReward);
    farmLink(on, "foodMergeFreeUpgrade", [](Call& call) {
        return ok({{"free_num", countToday(farmOf(call), "freeMerges")}});
    });
    on.link("hc_set_guide", [](Call& call) {
        takeStep(call);
        return ok();
    });
    on.link("set_daily_task", [](Call& call) {
        const int64_t task = call.params["id"].integer();
        if (task != buyDishes && task != mergeDishes && task != watchAds) return refused(notDue, "没有这项任务");
        countFarmTask(call, int(task));
        return ok();
    });
    on.link("pig_log", [](Call&) { return ok({{"status", 0}}); });
});
}  // namespace

Json& farmOf(Call& call) {
    Json& farm = call.account.ensure("farm");
    if (farm["today"]["day"] != gameDay(call.server.now()))  // no letter holds food value
        farm.addTo("foodValue", unclaimedOrderValue(farm["today"]));
    todaysRecord(farm, call.server.now());
    return farm;
}

const Json& dishRow(int64_t grade) { return table("foodSundry")[std::to_string(grade)]; }

int64_t farmEarnings(const Json& farm, int64_t seconds) {
    int64_t speed = 0;
    for (const Json& grade : farm["site"]) speed += dishRow(grade.integer())["getCoinSpeed"].integer();
    return Whole::clampedProduct(speed, seconds);
}

void grantSpeedUp(Json& farm, int64_t seconds) {
    farm.addTo("speedLeft", seconds);
    grant(farm, kSpeed, seconds);
}
void grantGold(Json& farm, int64_t gold) {
    farm.addTo("gold", gold);
    grant(farm, kGold, gold);
}

Json grantBoxes(Json& farm, int64_t grade, int64_t count) {
    const Json boxes = Json::list({grade, count});
    farm.ensure("boxes").push(boxes);
    grant(farm, std::to_string(grade), count);
    return Json::list({boxes});
}

void addFoodValue(Call& call, int64_t more) { farmOf(call).addTo("foodValue", more); }
bool payFoodValue(Call& call, int64_t price) {
    if (farmOf(call)["foodValue"].integer() < price) return false;
    addFoodValue(call, -price);
    return true;
}

void countFarmTask(Call& call, int task, int64_t times) {
    farmOf(call).ensure("today").ensure("tasks").addTo(std::to_string(task), times);
    if (task == mergeDishes) call.account.ensure("progress").addTo("dishes", times);
}
int64_t farmTaskProgress(Call& call, int task) {
    return farmOf(call)["today"]["tasks"][std::to_string(task)].integer();
}

void farmLink(const Handlers& on, const char* link, Json (*answer)(Call&)) {
    on.link(link, [answer](Call& call) {
        if (!isRunning(call)) return refused(eventEnded, "活动已结束");
        if (!farmTaskProgress(call, enterFarm)) countFarmTask(call, enterFarm);  // who stays until midnight comes again
        return answer(call);
    });
}

FarmPart::FarmPart(const char* field, Json (*value)(Call&)) { parts()[field] = value; }
