// The food farm. The game calculates what the dishes earn and reports it; this file checks the reports and stores the
// farm. Only the server grants food value, boxes and boosts.

#include "server/features/Farm.h"

#include <algorithm>
#include <map>

#include "engine/base/Whole.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/Tables.h"

namespace {
enum RefusalCode { eventEnded = -1002, emptyJar = -10010, tooLittle = 1, notDue, invalidReport };
enum Pay { byFoodValue, byAd };
constexpr int kHighBox = -2;  // a box that the player opens, the lowest code on a plate; -1 is a jar of food value
constexpr int kPlates = 12, kGuideSteps = 15;
constexpr int kSpeedUpFactor = 3;       // on gold, while the income is boosted
constexpr int64_t kSlackSeconds = 300;  // the game may report gold for this much more time than has passed
constexpr int64_t kNewDishesAtOnce = 5, kSecondsPerNewDish = 10;  // limit how fast better dishes appear
constexpr int64_t kMostBoxes = 99;                                // of one grade, on the buy button
constexpr int64_t kMinAwaySeconds = 60;                           // shorter absences earn no gold
// Keys in the totals of all grants. Boxes have their grade as the key.
constexpr const char *kSpeed = "speed", *kMerge = "merge", *kGold = "gold";
constexpr const char* kStarts = "2026-01-01";
constexpr const char* kEnds = "2100-01-01";
constexpr int64_t kEndsAt = 4102416000'000;  // midnight in China at the start of `kEnds`

const Json& rule(std::string_view path) { return Economy::at("farm." + std::string(path)); }
int64_t amount(std::string_view path) { return rule(path).integer(); }
const Json& levelRow(const Json& farm) { return dishRow(farm["level"].integer(1)); }
int64_t nowSeconds(Call& call) { return call.server.now() / 1000; }

bool isRunning(Call& call) { return call.server.now() < kEndsAt; }
Json event(Call& call) { return {{"status", isRunning(call) ? 0 : 1}, {"start", kStarts}, {"end", kEnds}}; }

// Adds to the total of all that the server has ever granted of a kind. The game's reports say which totals it knows, so
// that no grant is lost with a reply.
void grant(Json& farm, const std::string& kind, int64_t count) {
    if (count > 0) farm.ensure("granted").addTo(kind, count);
}

// --- Counters of the day, and pauses between two uses

int64_t timesToday(const Json& farm, const char* counter) { return farm["today"][counter].integer(); }
int64_t countToday(Json& farm, const char* counter) {
    return farm.ensure("today").addTo(counter, 1)[counter].integer();
}
void countAd(Call& call) { countFarmTask(call, watchAds); }  // for an ad whose reward the server has just granted
// Returns the seconds that are left of a pause. `name`: "adDish" or "freeValue".
int64_t pauseLeft(Call& call, const Json& farm, const std::string& name) {
    const int64_t now = nowSeconds(call);
    return std::max<int64_t>(0, cooldownEnd(farm[name + "At"].integer(), now, amount(name + "Pause")) - now);
}

// Returns the record of the jars of food value that may still fall (`left`). Used jars return one by one.
Json& jarDrops(Call& call, Json& farm) {
    const int64_t maxJars = amount("jars.most"), secondsPerJar = amount("jars.back"), now = nowSeconds(call);
    Json& drops = farm.ensure("drops");
    if (!drops.has("left")) drops.set("left", maxJars);
    if (!drops.has("at") || drops["at"].integer() > now) drops.set("at", now);
    const int64_t returned = (now - drops["at"].integer()) / secondsPerJar;
    drops.set("left", std::min(maxJars, drops["left"].integer() + returned)).addTo("at", returned * secondsPerJar);
    if (drops["left"].integer() >= maxJars) drops.set("at", now);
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

// Returns the counters and limits that a new level may change.
Json counters(Call& call) {
    Json& farm = farmOf(call);
    const Json& row = levelRow(farm);
    const int64_t adGrade = row["storeCanGetFoodByWatchVideo"].integer();
    Json data{{"store",
               {{"max_lv", row["storeCanBuyFoodMaxLv"]},
                {"fv_max", rule("dishesADay")},
                {"fv_buy_num", timesToday(farm, "dishes")},
                {"video_food", adGrade ? Json::list({adGrade, 1, rule("adDishesADay")}) : Json::list()},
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
    for (const auto& [field, value] : call.server.handlers().farm) data.set(field, value(call));
    return data;
}

// Pays the gold that the dishes earned between the player's last contact and `until`, for a few hours at most. An ad
// can double it once (`awayGold`). Watching that ad may count as another short absence, so the larger sum is kept.
int64_t earnWhileAway(Call& call, int64_t until) {
    Json& farm = farmOf(call);
    const int64_t now = nowSeconds(call), from = std::min(farm["seen"].integer(now), now);
    farm.set("seen", std::clamp(until, from, now));
    const int64_t away = farm["seen"].integer() - from;
    const int64_t gold = away < kMinAwaySeconds ? 0 : farmEarnings(farm, std::min(away, amount("offlineHours") * 3600));
    if (gold > 0) farm.addTo("gold", gold).set("awayGold", std::max(gold, farm["awayGold"].integer()));
    return gold;
}

void payGuide(Call& call) {  // does so only once
    if (!farmOf(call)["guided"].flag()) addFoodValue(call, amount("guideReward"));
    farmOf(call).set("guided", true);
}

Json info(Call& call) {
    Json& farm = farmOf(call);
    const bool away = !call.params["atTable"].flag();  // an open board that loads its data again says so
    int64_t gold = 0;
    // If the last reply with the gold of an absence got lost, this one repeats it.
    if (away) {
        gold = std::min(farm["awayUnheard"].integer(), farm["awayGold"].integer());
        gold = std::max(gold, earnWhileAway(call, nowSeconds(call)));
        farm.set("awayUnheard", gold);
    }
    if (away && farm["step"].integer() >= kGuideSteps) payGuide(call);  // the request for this reward may have got lost
    const auto remaining = [&](FarmTask task) {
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
        .set("daily_task", {{"sur_buy_food", remaining(buyDishes)}, {"sur_compose_food", remaining(mergeDishes)}});
    return ok(data);
}

// Returns the grades on the plates as plain integers, whatever the game has sent.
Json gradesIn(const Json& site) {
    Json grades = Json::list();
    for (const Json& grade : site) grades.push(grade.integer());
    return grades;
}

// Older accounts may contain values of any size and type here.
void migrateNumbers(Json& account) {
    Json& farm = account.ensure("farm");
    if (farm.has("leftAt")) farm.set("leftAt", farm["leftAt"].integer());
    farm.set("site", gradesIn(farm["site"]));
}

// Stores what the game has calculated, as far as it is plausible. Returns "" or the reason for a refusal.
std::string applyReport(Call& call) {
    Json& farm = farmOf(call);
    const Json& report = call.params;
    // The request for the gold of an absence may contain the same report (`awayGold`) and arrive first. This copy of it
    // lacks the gold that has been paid since.
    if (report.has("at") && report["at"].integer() == farm["leftAt"].integer(-1)) return "";
    const Json site = gradesIn(Json::parse(report["site"].text())), buyTimes = Json::parse(report["buy_times"].text());
    // The report lacks the grants that the game didn't know yet. They are added to it below.
    const Json knownGrants = Json::parse(report["heard"].text());
    const auto missingGrants = [&](const std::string& kind) {
        const int64_t total = farm["granted"][kind].integer();
        return knownGrants.exists() ? total - std::clamp<int64_t>(knownGrants[kind].integer(), 0, total) : 0;
    };
    // The report may be old. The time since then counts as an absence.
    const int64_t lastSeen = std::min(farm["seen"].integer(nowSeconds(call)), nowSeconds(call));
    const int64_t reportTime = std::clamp(report["at"].integer(nowSeconds(call)), lastSeen, nowSeconds(call));
    const int64_t level = farm["level"].integer(), dishes = int64_t(table("foodSundry").size());
    int64_t best = level, worst = 0;
    for (const Json& grade : site) {
        best = std::max(best, grade.integer());
        worst = std::min(worst, grade.integer());
    }
    constexpr const char* kImplausible = "这桌菜对不上，请重新进入";
    if (site.size() != kPlates || worst < kHighBox || best > dishes) return kImplausible;
    // Limits how fast better dishes appear. Each of them uses up some seconds, from a few before the last report on.
    // `risesTaken` is the moment up to which the time is used up, so that more reports don't allow more dishes.
    const int64_t bestKnown = std::max(level, farm["bestDish"].integer());
    int64_t usedUntil = farm["risesTaken"].integer();
    if (usedUntil > reportTime) usedUntil = 0;  // the clock has been set back
    usedUntil = std::max(usedUntil, lastSeen - kNewDishesAtOnce * kSecondsPerNewDish);
    usedUntil += std::max<int64_t>(0, best - bestKnown) * kSecondsPerNewDish;
    if (best > bestKnown && usedUntil > reportTime) return kImplausible;
    if (best > bestKnown) farm.set("bestDish", best).set("risesTaken", usedUntil);
    const Json& dish = dishRow(best);
    const int64_t earned = Whole::clampedProduct(kPlates * kSpeedUpFactor * dish["getCoinSpeed"].integer(),
                                                 reportTime - lastSeen + kSlackSeconds);
    int64_t maxGold =
        Whole::clampedSum(farm["gold"].integer(), Whole::clampedSum(earned, kPlates * dish["salePrice"].integer()));
    if (report["gold"].integer() > maxGold) {  // may contain hours of this table's income, won at the wheel
        maxGold = Whole::clampedSum(maxGold, farmEarnings({{"site", site}}, farm["wonSeconds"].integer()));
        farm.set("wonSeconds", 0);
    }
    // The report proves that the game knows about the gold of its last absence.
    farm.erase("awayUnheard");
    Json bought = Json::list(), boxes = Json::list();
    for (int i = 0; i < dishes; ++i) bought.push(std::max(farm["buyTimes"][i].integer(), buyTimes[i].integer()));
    for (const Json& box : Json::parse(report["junior_box"].text())) {
        const int64_t grade = box[0].integer(), count = std::min(box[1].integer(), kMostBoxes);
        if (int(boxes.size()) < dishes && grade > 0 && grade <= dish["TrigerLvUpFinalLV"].integer() && count > 0)
            boxes.push(Json::list({grade, count}));
    }
    for (int64_t grade = 1; grade <= dishes; ++grade)
        if (const int64_t count = std::min(missingGrants(std::to_string(grade)), kMostBoxes); count > 0)
            boxes.push(Json::list({grade, count}));
    const auto atMost = [&](const char* field, int64_t maximum, const char* kind) {
        return std::clamp<int64_t>(Whole::clampedSum(report[field].integer(), missingGrants(kind)), 0, maximum);
    };
    farm.set("gold", atMost("gold", maxGold, kGold))
        .set("site", site)
        .set("buyTimes", bought)
        .set("boxes", boxes)
        .set("mergeLeft", atMost("auto_merge_surplus", farm["mergeLeft"].integer(), kMerge))
        .set("speedLeft", atMost("speed_time_surplus", farm["speedLeft"].integer(), kSpeed))
        .set("freeBuy", report["free_upgrade_buy"].integer())
        .set("freeMerge", report["free_upgrade_merge"].integer())
        .set("seen", reportTime);
    return "";
}

Json sync(Call& call) {
    if (std::string reason = applyReport(call); !reason.empty()) return refused(invalidReport, reason);
    Json data = Json::object();
    constexpr const char* kTaskTips = "daily_task_tips";
    if (const auto* tips = call.server.handlers().farm.find(kTaskTips)) data.set(kTaskTips, (*tips)(call));
    return ok(data);
}

// Handles a report of a new level. If the game repeats it because the reply got lost, it gets the same reply, but no
// second reward.
Json upgrade(Call& call) {
    Json& farm = farmOf(call);
    const int64_t level = call.params["level"].integer(), oldLevel = farm["level"].integer();
    if (std::string reason = applyReport(call); !reason.empty()) return refused(invalidReport, reason);
    if (level > oldLevel) {
        int64_t best = 0, value = 0;
        for (const Json& grade : farm["site"]) best = std::max(best, grade.integer());
        // This can't be checked earlier, because the report may contain the dish.
        if (level > best) throw Refusal{"这道菜还没有做出来", invalidReport};
        for (int64_t newLevel = oldLevel + 1; newLevel <= level; ++newLevel)
            value += dishRow(newLevel)["unlockReward"].integer();
        farm.set("level", level).set("lastRise", value).ensure("rises").set(std::to_string(level), value);
        addFoodValue(call, value);
    }
    return ok(counters(call).set("food_value", farm["rises"][std::to_string(level)].integer()));
}

// Doubles a reward for an ad, once. `field` holds the value that was granted last.
Json grantAgain(Call& call, const char* field) {
    const int64_t value = farmOf(call)[field].integer();
    if (value <= 0) return refused(notDue, "这份奖励已经翻倍过了");
    farmOf(call).set(field, 0);
    countAd(call);
    addFoodValue(call, value);
    return ok({{"food_value", value}});
}

// --- The shop. Each purchase goes to the boxes on the buy button. If the reply gets lost, the game finds it there when
// it loads the farm again.

Json buyByAd(Call& call) {
    Json& farm = farmOf(call);
    const int64_t timesLeft = amount("adDishesADay") - timesToday(farm, "adDishes");
    if (timesLeft <= 0 || call.params["lv"] != levelRow(farm)["storeCanGetFoodByWatchVideo"])
        return refused(notDue, "今日次数已用完");
    if (pauseLeft(call, farm, "adDish") > 0) return refused(notDue, "还要等一会儿");
    countAd(call);
    countToday(farm, "adDishes");
    farm.set("adDishAt", nowSeconds(call) + amount("adDishPause"));
    grantBoxes(farm, call.params["lv"].integer(), 1);
    return ok({{"surplus_num", timesLeft - 1}, {"cd", rule("adDishPause")}});
}

Json buyByFoodValue(Call& call) {
    Json& farm = farmOf(call);
    const auto grades = numbersIn(levelRow(farm)["storeCanBuyFoodUseFoodValue"].text()),
               prices = numbersIn(levelRow(farm)["BuyFoodCostFoodValue"].text());
    const size_t index = size_t(std::ranges::find(grades, call.params["lv"].integer()) - grades.begin());
    const int64_t timesLeft = amount("dishesADay") - timesToday(farm, "dishes");
    if (index >= std::min(grades.size(), prices.size())) return refused(notDue, "这道菜不用美食值买");
    if (timesLeft <= 0) return refused(notDue, "今日次数已用完");
    if (!payFoodValue(call, prices[index])) return refused(tooLittle, "美食值不足");
    countToday(farm, "dishes");
    grantBoxes(farm, grades[index], 1);
    return ok({{"cost", prices[index]}, {"surplus_times", timesLeft - 1}});
}

// Charges food value or counts an ad, whichever the player has chosen, within the limits of the day. `name`: its limits
// in economy.json. Returns "" or the reason for a refusal.
std::string payWithinLimit(Call& call, const std::string& name, const char* paidCounter, const char* adCounter,
                           int64_t price) {
    Json& farm = farmOf(call);
    const bool isForAd = call.params["type"].integer() == byAd;
    const char* counter = isForAd ? adCounter : paidCounter;
    if (timesToday(farm, counter) >= amount(name + (isForAd ? ".adsADay" : ".aDay"))) return "今日次数已用完";
    if (!isForAd && !payFoodValue(call, price)) return "美食值不足";
    if (isForAd) countAd(call);
    countToday(farm, counter);
    return "";
}

Json superBox(Call& call) {
    Json& farm = farmOf(call);
    const int64_t price = amount("superBox.price"), boxes = amount("superBox.boxes");
    if (std::string reason = payWithinLimit(call, "superBox", "superBoxes", "adSuperBoxes", price); !reason.empty())
        return refused(tooLittle, reason);
    return ok({{"cost", call.params["type"].integer() == byAd ? 0 : price},
               {"boxs", grantBoxes(farm, levelRow(farm)["mediumBoxOpenFood"].integer(), boxes)}});
}

Json speedUp(Call& call) {
    const Json& rules = table("speedAndMatch");
    const bool isForAd = call.params["type"].integer() == byAd;
    const int64_t price = rules["speedNeedFoodValue"].integer();
    if (std::string reason = payWithinLimit(call, "speedUp", "speedUps", "adSpeedUps", price); !reason.empty())
        return refused(tooLittle, reason);
    const int64_t seconds = rules[isForAd ? "speedTimsWatchVideo" : "speedTimsUseFoodValue"].integer();
    grantSpeedUp(farmOf(call), seconds);
    countFarmTask(call, speedUps);
    return ok({{"cost", isForAd ? 0 : price}, {"speed_time", seconds}});
}

Json autoMerge(Call& call) {
    Json& farm = farmOf(call);
    if (timesToday(farm, "autoMerges") >= amount("autoMergesADay")) return refused(notDue, "今日次数已用完");
    countToday(farm, "autoMerges");
    countFarmTask(call, mergeAll);
    countAd(call);
    const int64_t seconds = table("speedAndMatch")["autoComplexTimes"].integer();
    farm.addTo("mergeLeft", seconds);
    grant(farm, kMerge, seconds);
    return ok({{"merge_time", seconds}});
}

Json freeValue(Call& call) {
    Json& farm = farmOf(call);
    const int64_t timesLeft = amount("freeValueADay") - timesToday(farm, "freeValue"),
                  value = levelRow(farm)["watchVideoGetFoodValue"].integer();
    if (timesLeft <= 0) return refused(notDue, "今日次数已用完");
    if (pauseLeft(call, farm, "freeValue") > 0) return refused(notDue, "还要等一会儿");
    countToday(farm, "freeValue");
    countAd(call);
    farm.set("freeValueAt", nowSeconds(call) + amount("freeValuePause"));
    addFoodValue(call, value);
    return ok({{"food_value", value}, {"cd", rule("freeValuePause")}, {"surplus_num", timesLeft - 1}});
}

// --- Jars of food value, which fall on the table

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

// --- Gold for an absence from the open board. The game may ask for it much later. If its last report had no reply, the
// request contains that report.
Json awayGold(Call& call) {
    if (call.params.has("site")) applyReport(call);
    const int64_t gold = earnWhileAway(call, call.params["until"].integer(nowSeconds(call)));
    if (gold > 0 && call.params.has("at")) farmOf(call).set("leftAt", call.params["at"].integer());
    return ok({{"offline_remind", int(gold > 0)}, {"gold_offline", gold}});
}
Json awayGoldAgain(Call& call) {
    Json& farm = farmOf(call);
    const int64_t maxGold = farm["awayGold"].integer(), gold = std::min(maxGold, call.params["gold"].integer(maxGold));
    if (gold <= 0) return refused(notDue, "这份收益已经领过了");
    grantGold(farm, gold);
    farm.set("awayGold", 0);
    countAd(call);
    return ok({{"golds", gold}});
}

// --- The guide

void updateStep(Call& call) {
    Json& farm = farmOf(call);
    farm.set("step", std::clamp<int64_t>(call.params["step"].integer(), farm["step"].integer(), kGuideSteps));
}

Json guideReward(Call& call) {
    updateStep(call);  // the report of the last step may still be on its way
    if (farmOf(call)["step"].integer() < kGuideSteps) return refused(notDue, "先跟着小蛇走完这一程吧");
    payGuide(call);
    return ok({{"foodValue", rule("guideReward")}});
}

Json saveStep(Call& call) {
    updateStep(call);
    return ok();
}

Json countReportedTask(Call& call) {
    const int64_t task = call.params["id"].integer();
    if (task != buyDishes && task != mergeDishes && task != watchAds) return refused(notDue, "没有这项任务");
    countFarmTask(call, int(task));
    return ok();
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
    on.link("hc_set_guide", saveStep);
    on.link("set_daily_task", countReportedTask);
    on.link("pig_log", [](Call&) { return ok({{"status", 0}}); });
    on.userInfo("food", event);
    on.hall("food", event);
    on.migrate(migrateNumbers);
});
}  // namespace

Json& farmOf(Call& call) {
    Json& farm = call.account.ensure("farm");
    // adds unclaimed rewards at once, because mails can't contain food value
    if (farm["today"]["day"] != gameDay(call.server.now())) farm.addTo("foodValue", unclaimedOrderValue(farm["today"]));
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

void addFoodValue(Call& call, int64_t value) { farmOf(call).addTo("foodValue", value); }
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

void farmLink(Handlers& on, const char* link, Json (*answer)(Call&)) {
    on.link(link, [answer](Call& call) {
        if (!isRunning(call)) return refused(eventEnded, "活动已结束");
        // also for players who stay past midnight
        if (!farmTaskProgress(call, enterFarm)) countFarmTask(call, enterFarm);
        return answer(call);
    });
}
