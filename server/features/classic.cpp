// The classic mode: stamina, stages and chapters, runs, boards, and the mode's own skins. Its rules are in the tables
// `classicStage`, `classicChapter`, `classicConfig` and `classicSkin`. The game reports the scores. This file checks
// that each run exists and had enough time for its score.

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/RecentRuns.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
enum RefusalCode { closed = 1, tooLittle, noSuchStage, notDue };
enum Status { locked, open, passed };
constexpr int64_t kMinuteMillis = 60'000, kRevivalRefundMillis = kMinuteMillis;
// The fewest steps per apple that the server accepts. The fastest of thousands of scripted runs needed twice as many,
// with the shortest time between two steps.
constexpr int64_t kMinStepsPerApple = 2;
constexpr int kFirstSkin = 50001;
constexpr const char* kFirstSkinName = "经典像素绿";
constexpr int64_t kPlaces = 100;            // on a board
constexpr int kFurthestResidentStage = 19;  // no resident has passed the last stage yet
// How far the best resident gets between a stage's pass score and its highest score.
constexpr double kBestShare = 0.55;

const Json& stageRow(int64_t stage) { return table("classicStage")[std::to_string(stage)]; }
const Json& config(std::string_view field) { return table("classicConfig")[field]; }
// Returns a number of a list. Its last number also applies to all higher indices.
int64_t numberAt(const std::vector<int64_t>& numbers, int64_t index) {
    return numbers[size_t(std::clamp<int64_t>(index, 0, int64_t(numbers.size()) - 1))];
}

Json& recordOf(Json& account) { return account.ensure("classic"); }
const Json& stageOf(const Json& account, int64_t stage) { return account["classic"]["stages"][std::to_string(stage)]; }

Status statusOf(const Json& account, int64_t stage) {
    if (stageOf(account, stage)["passed"].flag()) return passed;
    const int64_t previousStage = stageRow(stage)["unlockType"].integer();
    return previousStage == 0 || stageOf(account, previousStage)["passed"].flag() ? open : locked;
}

// --- Stamina. It regenerates up to its limit. Bought and free stamina may exceed the limit.

int64_t maxPower(const Json& account) {
    const int level = vipLevel(account);
    return config("power").integer() + (level ? numberAt(numbersIn(config("powerAdd").text()), level - 1) : 0);
}

// Returns the stamina record, with everything that has regenerated so far.
Json& powerOf(Call& call) {
    const int64_t now = call.server.now(), maximum = maxPower(call.account);
    const auto regeneration = numbersIn(config("aotoPram").text());  // minutes, and the stamina that returns in them
    Json& power = recordOf(call.account).ensure("power");
    if (!power.has("now")) power = {{"now", maximum}, {"at", now}};
    if (power["at"].integer() > now) power.set("at", now);  // the clock was ahead before
    const int64_t rounds = (now - power["at"].integer()) / (regeneration[0] * kMinuteMillis);
    if (power["now"].integer() < maximum)
        power.set("now", std::min(maximum, power["now"].integer() + rounds * regeneration[1]));
    power.addTo("at", rounds * regeneration[0] * kMinuteMillis);
    if (power["now"].integer() >= maximum) power.set("at", now);
    return power;
}

int boughtToday(Call& call) {
    const Json& bought = call.account["classic"]["bought"];
    return bought["day"].integer() == gameDay(call.server.now()) ? int(bought["times"].integer()) : 0;
}
// `buyPram` has the purchases a day, the stamina of each, and the prices: "3&20|40,80,160,320".
int64_t powerPrice(int alreadyBought) {
    auto rules = numbersIn(config("buyPram").text());
    return numberAt({rules.begin() + 2, rules.end()}, alreadyBought);
}

// Returns today's free stamina, or absent if it has been claimed or its hour is over.
Json nextFree(Call& call) {
    const auto rules = numbersIn(config("timingPram").text());  // the hour, and the stamina
    const int64_t now = call.server.now(), hour = now / kMinuteMillis / 60 + 8;
    if (hour % 24 > rules[0] || call.account["classic"]["freeDay"].integer(-1) == gameDay(now)) return {};
    return {{"hour", rules[0]}, {"power", rules[1]}, {"status", int(hour % 24 == rules[0])}};
}

Json powerInfo(Call& call) {
    const auto regeneration = numbersIn(config("aotoPram").text()), free = numbersIn(config("timingPram").text()),
               buy = numbersIn(config("buyPram").text());
    const int times = boughtToday(call);
    Json info{{"power", powerOf(call)["now"]},
              {"total", maxPower(call.account)},
              {"autoPram", {{"minute", regeneration[0]}, {"power", regeneration[1]}}},
              {"free", Json::list({Json{{"hour", free[0]}, {"power", free[1]}}})},
              {"freeStatus", 0},
              {"buy", {{"times", buy[0]}, {"power", buy[1]}, {"price", powerPrice(times)}}},
              {"buyTimes", times}};
    if (Json next = nextFree(call); next.exists()) info.set("freeStatus", 1).set("nextFree", next);
    return info;
}

Json claimPower(Call& call) {
    const Json free = nextFree(call);
    if (!free.exists()) return refused(notDue, "今天的时间已过");
    if (free["status"].integer() != 1) return refused(notDue, "还没到领取的时间");
    recordOf(call.account).set("freeDay", gameDay(call.server.now()));
    return ok({{"power", powerOf(call).addTo("now", free["power"].integer())["now"]}});
}

Json buyPower(Call& call) {
    const int times = boughtToday(call);
    const auto rules = numbersIn(config("buyPram").text());
    if (times >= rules[0]) return refused(notDue, "今日次数已用完");
    const int64_t price = powerPrice(times);
    if (!call.isUpToDate("price", price)) return outOfDate();
    if (std::string reason = charge(call.account, {.diamonds = price}); !reason.empty())
        return refused(tooLittle, reason);
    recordOf(call.account).set("bought", {{"day", gameDay(call.server.now())}, {"times", times + 1}});
    return ok({{"spend", price},
               {"power", powerOf(call).addTo("now", rules[1])["now"]},
               {"next", {{"power", rules[1]}, {"price", powerPrice(times + 1)}, {"buyTimes", times + 1}}}});
}

// --- Boards. The results of the residents are calculated from their numbers, and never change.

int64_t furthestStageOf(const Resident& resident) {  // few get far
    return std::min(resident.pick("classic.reach", kFurthestResidentStage),
                    resident.pick("classic.reach2", kFurthestResidentStage)) +
           1;
}
int64_t bestOf(const Resident& resident, int64_t stage) {
    if (furthestStageOf(resident) < stage) return 0;
    constexpr int kSteps = 1000;
    const double skill = double(resident.pick("classic." + std::to_string(stage), kSteps)) / kSteps;
    const int64_t pass = stageRow(stage)["passCondition"].integer(), top = stageRow(stage)["passPoint"].integer();
    return pass + int64_t(skill * skill * kBestShare * double(top - pass));
}
int64_t furthestStageOf(const Json& account) {
    int64_t stage = 0;
    while (stageOf(account, stage + 1)["passed"].flag()) ++stage;
    return stage;
}

// Name of the ranked list with the furthest stage of each player. Followed by a stage's number, it is the list with the
// best scores on that stage.
const std::string kList = "classic ";

template <class OfResident>
Standings boardOf(LocalServer& server, const std::string& list, OfResident valueOf) {
    std::vector<Standing> residents;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        if (const int64_t value = valueOf(resident); value > 0) residents.push_back({resident.accid(), value});
    return {server, list, std::move(residents)};
}
Standings scoresOf(LocalServer& server, int64_t stage) {
    return boardOf(server, kList + std::to_string(stage),
                   [&](const Resident& resident) { return bestOf(resident, stage); });
}
Standings furthestStageBoard(LocalServer& server) {
    return boardOf(server, kList, [](const Resident& resident) { return furthestStageOf(resident); });
}
int64_t placeOn(const Standings& board, const std::string& accid) {  // 0 if it isn't on the board
    const int64_t place = board.placeOf(accid);
    return place <= kPlaces ? place : 0;
}

Json rows(Call& call, const Standings& board, const char* field) {
    Json list = Json::list();
    for (int64_t i = 0; i < std::min(kPlaces, board.size()); ++i)
        list.push(publicDataOf(call.server, board[i].accid).set(field, board[i].value));
    return list;
}

// --- Chapters and stages

// The reward for the first pass of a stage. The gold in the table would be four days' income for one evening, so
// players get a tenth of it.
Goods rewardOf(int64_t stage) {
    constexpr int kGoldDivisor = 10;
    Goods goods = goodsIn(stageRow(stage)["reward"].text());
    goods.gold /= kGoldDivisor;
    return goods;
}
std::string asText(const Goods& goods) {  // "6,1000;44023,1"
    std::string text = "6," + std::to_string(goods.gold);
    for (const Prop& prop : goods.props) text += ";" + std::to_string(prop.id) + "," + std::to_string(prop.num);
    return text;
}

Json stageRecord(Call& call, int64_t stage) {
    const Json& row = stageRow(stage);
    const auto board = scoresOf(call.server, stage);
    const int64_t place = placeOn(board, call.accid);
    const bool done = stageOf(call.account, stage)["passed"].flag();
    Json record{{"id", stage},
                {"rank", place ? place : -1},
                {"score", stageOf(call.account, stage)["best"].integer()},
                {"status", int(statusOf(call.account, stage))},
                {"rewardStatus", int(done)},
                {"firstPass", int(done)},
                {"reward", asText(rewardOf(stage))}};
    for (const char* field : {"mapCfg", "costPower", "unlockType", "passCondition", "length", "speed", "addSpeed"})
        record.set(field, row[field]);
    if (board.size() > 0) record.set("first", publicDataOf(call.server, board[0].accid).set("score", board[0].value));
    return record;
}

const Json& chapterRow(int64_t chapter) { return table("classicChapter")[std::to_string(chapter)]; }

enum RewardStatus { unmet, claimable, claimed };
RewardStatus rewardStatus(const Json& account, int64_t chapter) {
    if (account["classic"]["chapters"].contains(chapter)) return claimed;
    const auto stages = numbersIn(chapterRow(chapter)["stage"].text());
    const bool allPassed =
        std::ranges::all_of(stages, [&](int64_t stage) { return statusOf(account, stage) == passed; });
    return allPassed ? claimable : unmet;
}

int64_t wornOf(const Json& account) { return account["classic"]["worn"].integer(kFirstSkin); }

Json index(Call& call) {
    const int64_t chapter = call.params["chapter"].integer(1);
    if (!chapterRow(chapter).exists()) return refused(noSuchStage, "没有这一章");
    const std::string pram = chapterRow(chapter)["chapterPram"].text();  // "1|47531,7;40006,2"
    Json ids = Json::list(), stages = Json::object();
    for (int64_t stage : numbersIn(chapterRow(chapter)["stage"].text())) {
        ids.push(stage);
        stages.set(std::to_string(stage), stageRecord(call, stage));
    }
    return ok({{"power", powerInfo(call)},
               {"fighting", wornOf(call.account)},
               {"chapterReward",
                {{"status", int(rewardStatus(call.account, chapter))},
                 {"video", numbersIn(pram)[0]},
                 {"reward", pram.substr(pram.find('|') + 1)}}},
               {"stageIds", ids},
               {"stages", stages}});
}

Json chapterReward(Call& call) {
    const int64_t chapter = call.params["chapter"].integer();
    if (!chapterRow(chapter).exists() || rewardStatus(call.account, chapter) != claimable)
        return refused(notDue, "现在还不能领取");
    const std::string pram = chapterRow(chapter)["chapterPram"].text();
    recordOf(call.account).ensure("chapters").push(chapter);
    return ok(reward(call, goodsIn(pram.substr(pram.find('|') + 1))));
}

// --- Runs. A revival gives the run a new id. The result of a run may arrive after the next run has begun, so the last
// few runs stay open (RecentRuns.h).

Json& runsOf(Json& account) { return recordOf(account).ensure("open"); }

// Older accounts have a single run.
void migrateSingleRun(Json& account) {
    if (const Json run = account["classic"]["run"]; run.exists()) {
        account.ensure("classic").erase("run");
        if (run.has("id")) runsOf(account).push(run);
    }
}

std::string newRunId(Call& call) {
    const int64_t number = recordOf(call.account).addTo("runs", 1)["runs"].integer();
    return call.accid + "_" + std::to_string(number);
}

// Returns the run of a request, or null if it has ended. Also finds it by the id that it had before its last revival.
Json* runOf(Call& call) {
    const Json& id = call.params["gameId"];
    Json &runs = runsOf(call.account), *run = runs.find("id", id);
    const bool hasCurrentId = run;
    if (!run) run = runs.find("before", id);
    if (!run || !id.isSet() || (*run)["stage"] != call.params["stage"]) return nullptr;
    // The game has received the reply to the revival, so its price won't be refunded.
    if (hasCurrentId || call.params["score"].integer() > (*run)["fell"].integer()) run->set("spent", 0);
    return run;
}
// Returns the run that a request ends. If the game sends the id from before the last revival and no higher score, it
// never got the reply to that revival. Then the revival is undone and refunded, within a minute.
Json* endedRun(Call& call) {
    Json* run = runOf(call);
    const int64_t spent = run ? (*run)["spent"].integer() : 0;
    if (spent == 0 || call.server.now() - (*run)["revivedAt"].integer() > kRevivalRefundMillis) return run;
    run->set("id", call.params["gameId"]).set("spent", 0).erase("before");
    reward(call.account, call.server.now(), {.diamonds = spent});
    const Json diamonds{{"itemId", ItemId::diamonds}, {"itemNum", call.account["wallet"]["diamonds"]}, {"extJson", ""}};
    call.push(call.accid, Messages::GAME_PUSH_INVENTORY_CHG, {{"items", Json::list({diamonds})}});
    return run;
}
void endRun(Call& call, const Json* run) { runsOf(call.account).erase(run); }
Json refuseEndedRun() { return refused(closed, "这一局已经结束"); }

int64_t reportedScore(Call& call, int64_t stage) {
    return std::clamp<int64_t>(call.params["score"].integer(), 0, stageRow(stage)["passPoint"].integer());
}
// Limits the score to the apples that the run had time for.
int64_t plausibleScore(Call& call, const Json& run) {
    const int64_t stage = run["stage"].integer(), stepMillis = numbersIn(stageRow(stage)["addSpeed"].text())[2];
    return std::min(reportedScore(call, stage),
                    RecentRuns::durationMillis(run, call.server) / (kMinStepsPerApple * stepMillis));
}

Json& storeBestScore(Call& call, int64_t stage, int64_t score) {
    Json& record = recordOf(call.account).ensure("stages").ensure(std::to_string(stage));
    return record.set("best", std::max(record["best"].integer(), score));
}

int maxRevivals(Call& call) {
    return int(config("Revive").integer() + (vipSeconds(call.account, call.server.now()) ? 1 : 0));
}

Json start(Call& call) {
    const int64_t stage = call.params["stage"].integer();
    if (!stageRow(stage).exists()) return refused(noSuchStage, "这一关还没有开放");
    const Status status = statusOf(call.account, stage);
    if (status == locked) return refused(noSuchStage, "先通过前一关吧");
    const int64_t cost = numbersIn(stageRow(stage)["costPower"].text())[status == passed];
    if (powerOf(call)["now"].integer() < cost) return refused(tooLittle, "体力不足");
    Json record = stageRecord(call, stage);
    const std::string id = newRunId(call);
    RecentRuns::begin(runsOf(call.account), call.server).set("id", id).set("stage", stage).set("revived", 0);
    const int level = vipLevel(call.account);
    return ok({{"stage", record},
               {"curPower", powerOf(call).addTo("now", -cost)["now"]},
               {"gameId", id},
               {"reviveInfo",
                {{"total", maxRevivals(call)},
                 {"diaPram", numbersIn(config("diaPram").text())},
                 {"adPram", config("adPram")},
                 {"vip", config("reviveAdd1")},
                 {"vvip", level ? numberAt(numbersIn(config("reviveAdd2").text()), level - 1) : 0},
                 {"isVip", int(vipSeconds(call.account, call.server.now()) != 0)}}}});
}

// If the game repeats the request because the reply got lost, it gets the same reply and pays nothing.
Json revive(Call& call) {
    enum { byDiamonds, byAd };
    const Json& oldId = call.params["gameId"];
    if (const Json* revivedRun = oldId.isSet() ? runsOf(call.account).find("before", oldId) : nullptr)
        return ok({{"gameId", (*revivedRun)["id"]}, {"spend", 0}});
    Json* run = runOf(call);
    if (!run) return refuseEndedRun();
    const int64_t used = (*run)["revived"].integer();
    if (used >= maxRevivals(call)) return refused(notDue, "复活次数已用完");
    const int64_t price =
        call.params["type"].integer() == byAd ? 0 : numberAt(numbersIn(config("diaPram").text()), used);
    beginSpendingDay(call);
    if (std::string reason = charge(call.account, {.diamonds = price}); !reason.empty())
        return refused(tooLittle, reason);
    const std::string id = newRunId(call);
    run->set("before", oldId)
        .set("id", id)
        .set("fell", plausibleScore(call, *run))
        .set("revived", used + 1)
        .set("revivedAt", call.server.now())
        .set("spent", price);
    return ok({{"gameId", id}, {"spend", price}});
}

// Tells a player who may buy a revival how many points are missing for a better place.
Json reviveInfo(Call& call) {
    enum { beatOwnRecord = 1, enterBoard, overtake, alreadyFirst };
    const int64_t stage = call.params["stage"].integer();
    if (!stageRow(stage).exists()) return refused(noSuchStage, "这一关还没有开放");
    const int64_t score = reportedScore(call, stage), best = stageOf(call.account, stage)["best"].integer();
    const Standings board = scoresOf(call.server, stage);
    const int64_t playersAhead = board.countAbove(score - 1) - (best >= score), last = std::min(kPlaces, board.size());
    Json desc{{"type", int(beatOwnRecord)}};
    if (playersAhead == 0) desc = {{"type", int(alreadyFirst)}};
    else if (score <= best) return ok({{"descInfo", desc}});
    else if (playersAhead >= kPlaces - 1)
        desc = {{"type", int(enterBoard)}, {"score", board[last - 1].value - score + 1}};
    else
        desc = {
            {"type", int(overtake)}, {"score", board[playersAhead - 1].value - score + 1}, {"before", playersAhead}};
    return ok({{"descInfo", desc}});
}

Json fail(Call& call) {
    const Json* run = endedRun(call);
    if (!run) return refuseEndedRun();
    endRun(call, run);
    return ok();
}

// Handles the first pass of a stage, which pays a reward and unlocks the next stage. The run may continue for a high
// score.
Json pass(Call& call) {
    Json* run = runOf(call);
    if (!run) return refuseEndedRun();
    const int64_t stage = (*run)["stage"].integer(), score = plausibleScore(call, *run);
    if (score < stageRow(stage)["passCondition"].integer()) return refused(notDue, "分数还不够");
    if (statusOf(call.account, stage) == passed) return refused(notDue, "首通奖励已领取");
    storeBestScore(call, stage, score).set("passed", true);
    run->set("isNew", true);
    return ok(reward(call, rewardOf(stage)));
}

// Handles the end of a run for a high score. If the report of the first pass is still on its way, the run stays open
// for it.
Json settle(Call& call) {
    Json* run = endedRun(call);
    if (!run || run->has("over")) return refuseEndedRun();
    const int64_t stage = (*run)["stage"].integer(), score = plausibleScore(call, *run);
    const bool wasPassed = statusOf(call.account, stage) == passed;
    if (!wasPassed && score < stageRow(stage)["passCondition"].integer()) return refused(notDue, "先通过这一关吧");
    // The score of a first pass is already stored as the best one, although this run has set it.
    const bool isNew = !wasPassed || (*run)["isNew"].flag() || score > stageOf(call.account, stage)["best"].integer();
    storeBestScore(call, stage, score);
    if (wasPassed) endRun(call, run);
    else run->set("over", true);
    const Json record = stageRecord(call, stage);
    return ok({{"first", record["first"]},
               {"info", {{"isNew", isNew}, {"rank", record["rank"]}, {"score", record["score"]}}}});
}

// --- Skins. Each one that the player owns is an item in the bag.

bool ownsSkin(const Json& account, int id) { return id == kFirstSkin || propCount(account, id) > 0; }

Json skins(Call& call) {
    const int64_t worn = wornOf(call.account);
    Json list = Json::list(
        {Json{{"id", kFirstSkin}, {"skinName", kFirstSkinName}, {"fighting", worn == kFirstSkin}, {"state", 1}}});
    for (const auto& [key, row] : table("classicSkin").members()) {
        const int id = int(Json(key).integer());
        const auto unlockWay = numbersIn(row["unlockWay"].text());  // 1 (for diamonds), and the price
        list.push({{"id", id},
                   {"skinName", row["skinName"]},
                   {"fighting", worn == id},
                   {"state", int(ownsSkin(call.account, id))},
                   {"buy_type", unlockWay[0]},
                   {"buy_need", unlockWay[1]},
                   {"dressNum", row["dressNum"]}});
    }
    return ok({{"list", list}});
}

Json buySkin(Call& call) {
    const int id = call.number("skinId");
    const Json& row = table("classicSkin")[std::to_string(id)];
    if (!row.exists()) return refused(noSuchStage, "没有找到皮肤");
    if (ownsSkin(call.account, id)) return refused(notDue, "已拥有该皮肤");
    if (std::string reason = charge(call.account, {.diamonds = numbersIn(row["unlockWay"].text())[1]}); !reason.empty())
        return refused(tooLittle, reason);
    addDressValue(call.account, row["dressNum"].integer());
    return ok(reward(call, {.props = {{id, 1}}}));
}

Json wearSkin(Call& call) {
    const int id = call.number("skinId");
    if (!ownsSkin(call.account, id)) return refused(notDue, "尚未拥有该皮肤");
    recordOf(call.account).set("worn", id);
    return ok();
}

Json scoreBoard(Call& call) {
    const int64_t stage = call.params["stage"].integer();
    if (!stageRow(stage).exists()) return refused(noSuchStage, "这一关还没有开放");
    return ok({{"list", rows(call, scoresOf(call.server, stage), "score")}});
}
Json stageBoard(Call& call) {
    const auto board = furthestStageBoard(call.server);
    return ok({{"list", rows(call, board, "stage")},
               {"stage", furthestStageOf(call.account)},
               {"rank", placeOn(board, call.accid)}});
}

Feature classic("classic", [](Handlers& on) {
    on.enterLists([](const Json& account, const EnterList& enter) {
        for (const auto& [stage, record] : account["classic"]["stages"].members())
            if (record["best"].integer() > 0) enter(kList + stage, record["best"].integer());
        if (const int64_t furthest = furthestStageOf(account); furthest > 0) enter(kList, furthest);
    });
    on.newAccount([](Json& account) { account.set("classic", Json::object()); });
    on.link("classic_index", index);
    on.link("classic_start", start);
    on.link("classic_revive", revive);
    on.link("classic_revive_info", reviveInfo);
    on.link("classic_fail", fail);
    on.link("classic_stage_reward", pass);
    on.link("classic_settle", settle);
    on.link("classic_free_power", claimPower);
    on.link("classic_buy_power", buyPower);
    on.link("classic_shop_list", skins);
    on.link("classic_buy", buySkin);
    on.link("classic_set_skin", wearSkin);
    on.link("classic_chapter_reward", chapterReward);
    on.link("classic_rank", scoreBoard);
    on.link("barrier_rank", stageBoard);
    on.migrate(migrateSingleRun);
});
}  // namespace
