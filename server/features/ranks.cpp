/*
 * Serves pages of the rankings of players and families, and pays rewards for places in days,
 * weeks, months and seasons. The links for players' boards give `page` a board, a period and a
 * filler for the board's own fields. `stepsOf` turns the economy's settings into reward steps for
 * both the pages and the payments, so the two agree. At the end of a period rewards are collected
 * in a mail or, for one board, stored in `rankWon` until `rewardsForHall` hands them over. The
 * numbers in `rankPaid` keep a period from being paid twice.
 */
#include "server/features/Ranks.h"

#include <algorithm>
#include <map>

#include "server/Economy.h"
#include "server/features/Families.h"
#include "server/features/History.h"
#include "server/features/Mail.h"
#include "server/features/SoulSnake.h"
#include "server/features/Tiers.h"
#include "server/Pages.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int64_t kPageRows = 50;
constexpr int kUnknownPlace = 404;  // error code

// The search compares the text of `name` with each key, not pointers. "week" and "weekly" mean the
// same, and an unknown or missing name gives `Period::all`.
Period periodOf(const std::string& name) {
    constexpr std::pair<const char*, Period> kNames[] = {{"daily", Period::day},
                                                         {"week", Period::week},
                                                         {"weekly", Period::week},
                                                         {"month", Period::month},
                                                         {"monthly", Period::month}};
    auto found = std::ranges::find(kNames, name, &std::pair<const char*, Period>::first);
    return found == std::end(kNames) ? Period::all : found->second;
}

// --- Rewards of boards: for places in a day, a week, a month or a season.

// Places that get the same reward
struct Step {
    int64_t first, last;
    Goods goods;
};
// Turns the economy's texts into steps: the n-th text belongs to the n-th entry of `rank.places`,
// the step's last place. Entries 1, 3 and 10 give the steps 1 to 1, 2 to 3 and 4 to 10.
std::vector<Step> stepsOf(std::string_view board, Period period) {
    // Weeks and months multiply the rewards of a day. `Period::all` reads the list of the season
    // instead and keeps the factor 1.
    int64_t factor = 1;
    if (period == Period::week) factor = Economy::amount("rank.week");
    if (period == Period::month) factor = Economy::amount("rank.month");
    std::vector<Step> steps;
    int64_t first = 1;
    for (const Json& text : Economy::at(period == Period::all ? "rank.season" : "rank.day")[board]) {
        Goods goods = goodsIn(text.text());
        // Just gold and diamonds grow with the period; other goods stay as the text gives them.
        goods.gold *= factor;
        goods.diamonds *= factor;
        const int64_t last = Economy::at("rank.places")[int(steps.size())].integer();
        steps.push_back({first, last, goods});
        first = last + 1;
    }
    return steps;
}

// Returns a pointer into `steps`, so the vector must outlive it and stay unchanged. Places after
// the last step give null, and so does 0, which stands for no place, as steps start at 1.
const Step* stepAt(const std::vector<Step>& steps, int64_t place) {
    auto found =
        std::ranges::find_if(steps, [place](const Step& one) { return place >= one.first && place <= one.last; });
    return found == steps.end() ? nullptr : &*found;
}

// Boards of a province don't pay rewards.
Json rewardConfig(Call& call, std::string_view board, Period period) {
    Json rows = Json::list();
    if (call.params["is_province"].integer() != 1)
        for (const Step& step : stepsOf(board, period))
            rows.push(contentOf(step.goods).set("rank", Json::list({step.first, step.last})));
    return ok({{"reward_config", rows}});
}

// --- Boards

// The names of a link's fields: the list of rows, the player's place, and the level of the player's dress
struct FieldNames {
    const char *rows, *place, *level;
};
constexpr FieldNames kUsualFields{"rank", "cur_rank", "cur_dress_lv"},
    kPlainFields{"rank_list", "current_rank", "dress_lv"};

// Adds a board's own fields to a row.
using RowFiller = std::function<void(Json& row, const Json& account, int64_t value)>;

// Returns a page of a board. The player's own row has the key "own".
Json page(Call& call, const std::string& board, Period period, const FieldNames& names, const RowFiller& fillRow) {
    const std::string home = regionOf(call.account);
    const bool isRegional = call.params["is_province"].integer() == 1;
    const Standings ranking = standings(call.server, board, period, isRegional ? home : "");
    // Without steps `stepAt` finds nothing, so each row of a regional page has an empty reward, in
    // line with `rewardConfig`.
    const std::vector<Step> steps = isRegional ? std::vector<Step>{} : stepsOf(board, period);
    auto rowAt = [&](int64_t place) {
        const Standing standing = ranking[place - 1];
        Json row = publicDataOf(call.server, standing.accid);
        const Step* step = stepAt(steps, place);
        row.set("figureurl", row["figure_url"])
            .set("rank", place)
            .set("reward", step ? contentOf(step->goods) : Json::object());
        fillRow(row, call.server.readAccount(standing.accid), standing.value);
        return row;
    };
    // The page number may come under either name; the larger one counts, so the absent one doesn't
    // matter.
    const int64_t requestedPage = std::max(call.params["page"].integer(), call.params["page_num"].integer());
    const RowsOfPage rowRange(requestedPage, kPageRows, ranking.size());
    Json rows = Json::list();
    for (int64_t i = rowRange.first; i < rowRange.end; ++i) rows.push(rowAt(i + 1));

    const int64_t place = ranking.placeOf(call.accid);
    // A ranked player gets a full row even if it isn't on this page. Without a place the filler
    // runs with the value 0, so `own` still gets what the board shows for 0.
    Json ownRow{{"reward", Json::object()}};
    if (place > 0) ownRow = rowAt(place);
    else fillRow(ownRow, call.account, 0);
    return {{names.rows, std::move(rows)},
            {names.place, place},
            {names.level, call.account["user"]["dress_lv"]},
            {"hidden_rank", 0},
            {"province", home},
            {"cur_reward", ownRow["reward"]},
            {"own", ownRow}};
}

Json endless(Call& call, Period period) {
    Json data = page(call, "endless", period, kUsualFields,
                     [](Json& row, const Json&, int64_t value) { row.set("len", value); });
    return ok(std::move(data.set("max_len", data["own"]["len"])));
}

// Returns the board that `list_type` names.
const char* valueBoard(Call& call) {
    constexpr const char* kBoards[] = {"charm", "guard", "survival"};
    // `list_type` counts from 1: 2 gives "guard", 7 is cut to 3 and gives "survival", and a
    // missing one gives "charm".
    return kBoards[std::clamp<int64_t>(call.params["list_type"].integer(1), 1, std::size(kBoards)) - 1];
}
Json values(Call& call) {
    Json data = page(call, valueBoard(call), periodOf(call.params["rank_type"].text()), kUsualFields,
                     [](Json& row, const Json&, int64_t value) { row.set("val", value); });
    return ok(std::move(data.set("max_val", data["own"]["val"])));
}

std::string meleeBoard(Call& call) {
    return "melee" + std::to_string(std::clamp<int64_t>(call.params["gear"].integer(), 0, 2));
}

// For boards of the fastest wins.
Json fastest(Call& call, const std::string& board) {
    Json data = page(call, board, periodOf(call.params["type"].text()), kUsualFields,
                     [](Json& row, const Json&, int64_t value) {
                         // A value of 0, such as that of a player without a place, gets no
                         // `gameTime`, so `cur_gameTime` is left out below.
                         if (value > 0) row.set("gameTime", speedOf(value));
                     });
    if (const Json& time = data["own"]["gameTime"]; time.exists()) data.set("cur_gameTime", time);
    return ok(std::move(data));
}

Json teams(Call& call) {
    Json data = page(call, "teamStars", Period::all, kPlainFields, [](Json& row, const Json&, int64_t stars) {
        const Json tier = tierOf(stars);
        row.set("dan_id", tier["id"]).set("dan_star", tier["star"]);
    });
    return ok(std::move(data.set("dan_id", data["own"]["dan_id"]).set("dan_star", data["own"]["dan_star"])));
}

Json blackHole(Call& call) {
    Json data = page(call, "blackHole", Period::all, kUsualFields, [](Json& row, const Json&, int64_t stars) {
        const Json tier = blackHoleTierOf(stars);
        row.set("rankIcon", tier["icon"]).set("rankName", tier["name"]).set("star", tier["star"]);
    });
    // A value of its own, because `data` is changed while these fields are read.
    const Json ownRow = data["own"];
    return ok(std::move(data.set("cur_rankIcon", ownRow["rankIcon"])
                            .set("cur_rankName", ownRow["rankName"])
                            .set("cur_star", ownRow["star"])
                            .set("cur_gameScore", 0)));
}

Json pets(Call& call) {
    Json data = page(call, "petMetres", Period::all, kUsualFields, [](Json& row, const Json& account, int64_t) {
        row.set("snakeInfo", petOf(account).set("stageName", ""));
    });
    return ok(std::move(data.set("curSnakeInfo", data["own"]["snakeInfo"])));
}

Json clothes(Call& call) {
    Json data = page(call, "dress", Period::all, kPlainFields,
                     [](Json& row, const Json&, int64_t value) { row.set("dress_val", value); });
    const Json& user = call.account["user"];
    return ok(std::move(data.set("dress_val", user["dress_val"])
                            .set("figure_url", user["figure_url"])
                            .set("nickname", user["nickname"])));
}

// The moment before this month began: for any time in March it lies at the end of February, which
// selects the season before the running one.
int64_t endOfLastMonth(int64_t now) { return periodStart(Period::month, now) - 1; }

// "DAILY" and "WEEKLY" rank by activity. Any other text means the season: the last one if
// `lastSeason` is 1, else the running one.
std::vector<FamilyScore> familyScores(Call& call, const std::string& period) {
    if (period == "DAILY") return familiesByActivity(call.server, Period::day);
    if (period == "WEEKLY") return familiesByActivity(call.server);
    const int64_t now = call.server.now();
    return familiesBySeasonWork(call.server, call.params["lastSeason"].integer() == 1 ? endOfLastMonth(now) : now);
}

// Ranks families by what their members have done together.
Json families(Call& call) {
    const std::string period = call.params["timeType"].text();
    std::vector<FamilyScore> scores = familyScores(call, period);
    // Goes before the numbering, so families without a score take no place. The order of the rest
    // stays.
    std::erase_if(scores, [](const FamilyScore& one) { return one.score <= 0; });

    const RowsOfPage page(call.params["page"].integer(1), kPageRows, int64_t(scores.size()));
    const std::string ownFamily = familyIdOf(call.account);
    Json rows = Json::list(), data = Json::object();
    // Goes through all scores, not just the page, because the player's own family may be
    // elsewhere. Other families off the page are skipped before their cards are built.
    for (int64_t i = 0; i < int64_t(scores.size()); ++i) {
        const auto& [family, value] = scores[size_t(i)];
        const bool isOnPage = i >= page.first && i < page.end;
        if (!isOnPage && family != ownFamily) continue;
        Json row{{"rank", i + 1}, {"family", familyCard(call.server, family)}, {"val", value}};
        if (period == "SEASON")
            row.set("rewards", messageItems(goodsIn(ladderStep(Economy::at("familySeason")["places"], i + 1).text())));
        if (isOnPage) rows.push(row);
        if (family == ownFamily) data.set("myRankInfo", row);
    }
    // A family that was dropped for lack of a score is shown with rank 0. A player without a
    // family gets no `myRankInfo`.
    if (!ownFamily.empty() && !data.has("myRankInfo"))
        data.set("myRankInfo", {{"rank", 0}, {"family", familyCard(call.server, ownFamily)}, {"val", 0}});
    return ok(std::move(data.set("list", std::move(rows))));
}

Json changeRegion(Call& call) {
    const Json province = call.params["new_province"];
    if (!table("residents")["provinces"].contains(province)) return refused(kUnknownPlace, "没有找到这个地区");
    call.account.set("region", province);
    return ok();
}

// --- Rewards at the end of a period or season. They are paid at the first login or visit of the hall after it, mostly
// by mail.

// The hall shows the rewards of this board in a window. Other rewards come by mail.
constexpr std::string_view kBoardShownInHall = "endless";

// Collects rewards that are due at the same time in one mail.
struct RankMail {
    Goods goods;
    std::string text;
    void add(const std::string& board, int64_t place, const Step* step) {
        // A place without a reward adds no line, and without lines `send` sends no mail.
        if (!step) return;
        goods += step->goods;
        text += "<br/>" + board + "：第" + std::to_string(place) + "名";
    }
    void send(Call& call, const std::string& title) const {
        if (!text.empty()) sendMail(call, title, "你的名次换来了这些奖励：" + text, goods);
    }
};

// Pays once for the ended period of a board that `endedScore` reports. The number of the period
// goes into `rankPaid` before anything is paid, and a later call with the same number stops there.
void payOut(Call& call, RankMail& mail, std::string_view board, const char* boardName, Period period, const char* key,
            const char* periodName) {
    const int64_t now = call.server.now();
    const auto [number, value] = endedScore(call.account, board, period, now);
    const std::string paidField = std::string(board) + " " + key;
    // The default -1 lets even period 0 be paid. An equal or older number is turned away: if 8 is
    // stored, 8 stops here and 9 is paid.
    if (value <= 0 || call.account["rankPaid"][paidField].integer(-1) >= number) return;
    call.account.ensure("rankPaid").set(paidField, number);
    // The place counts as it was at the last moment of the period, however late the player logs
    // in.
    const int64_t place = placeAtMoment(call.server, board, period, lastMomentOf(period, number), value);
    // The handlers hear of each weekly place that gets here, with or without a reward, and once,
    // since the check above lets a week pass one time.
    if (period == Period::week)
        for (const auto& [handler] : call.server.handlers().weeklyPlace) handler(call, board, place);
    const std::vector<Step> steps = stepsOf(board, period);
    const Step* step = stepAt(steps, place);
    // The hall's board is stored in `rankWon` rather than mailed. `of` carries the period's
    // number, by which `rewardsForHall` knows what the game has confirmed.
    if (board != kBoardShownInHall) mail.add(std::string(boardName) + periodName, place, step);
    else if (step)  // without `dressInfo`, which could be outdated when the hall asks for the reward
        call.account.ensure("rankWon").set(period == Period::day ? "daily" : key,
                                           reward(call.account, call.server.now(), step->goods).set("of", number));
}

// `board` is the key of the scores, `name` the word for the mail. Months are paid just where
// `monthly` is true.
constexpr struct {
    const char *board, *name;
    bool monthly;
} kPaidBoards[] = {{"endless", "无尽", true},     {"survival", "生存", true},    {"charm", "魅力", true},
                   {"guard", "守护", true},       {"melee0", "小打小闹", false}, {"melee1", "打成一团", false},
                   {"melee2", "天翻地覆", false}, {"baping", "霸屏", false},     {"pipeline", "管道", false}};

// Sent until the game confirms it in `rankSeen`, because a reply may get lost. Older games confirm nothing and get it
// once.
Json rewardsForHall(Call& call) {
    const Json rewards = call.account["rankWon"], &seen = call.params["rankSeen"];
    Json unseen = Json::object();
    // If the daily reward has `of` 7, a `rankSeen` with daily 7 drops it and one with 6 has it
    // sent again. A prize without `of` can't be confirmed and counts as unseen.
    for (const auto& [period, prize] : rewards.members())
        if (!prize.has("of") || !(prize["of"] == seen[period])) unseen.set(period, prize);
    if (unseen.empty() || !seen.exists()) call.account.erase("rankWon");
    else call.account.set("rankWon", unseen);
    return unseen.empty() ? Json() : unseen;
}

// True if the player's family has a score in last month's season. The hall then shows it.
Json hadFamilySeason(Call& call) {
    const std::string family = familyIdOf(call.account);
    if (family.empty()) return Json(false);
    const std::vector<FamilyScore> scores = familiesBySeasonWork(call.server, endOfLastMonth(call.server.now()));
    return Json(
        std::ranges::any_of(scores, [&](const FamilyScore& score) { return score.id == family && score.score > 0; }));
}

Feature ranks("ranks", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("blackHole", {{"stars", 0}}); });
    // The link's name and period come from the pair; the capture copies `period`, since the loop's
    // variable is gone when a call arrives.
    for (auto [link, period] : {std::pair{"daily_rank", Period::day},
                                {"week_rank", Period::week},
                                {"month_rank", Period::month},
                                {"total_rank", Period::all}})
        on.link(link, [period = period](Call& call) { return endless(call, period); });
    on.link("meili_shouhu_rank", values);
    on.link("big_fight_rankInfo", [](Call& call) { return fastest(call, meleeBoard(call)); });
    on.link("baping_fight_rankInfo",
            [](Call& call) { return fastest(call, call.params["model"].text() == "baping" ? "baping" : "pipeline"); });
    on.link("team_national_rank", teams);
    on.link("devour_fight_rankInfo", blackHole);
    on.link("rank_snake_feed", pets);
    on.link("dress_up_rank", clothes);

    on.link("rank_reward",
            [](Call& call) { return rewardConfig(call, "endless", periodOf(call.params["type"].text())); });
    on.link("meili_shouhu_reward",
            [](Call& call) { return rewardConfig(call, valueBoard(call), periodOf(call.params["rank_type"].text())); });
    on.link("team_rank_reward", [](Call& call) { return rewardConfig(call, "teamStars", Period::all); });
    on.link("big_fight_rewardConfig", [](Call& call) { return ok(rankRewards(meleeBoard(call))); });
    on.link("familyRankList", families);
    on.link("change_location", changeRegion);
    // Days, weeks and months go first, in one mail, then each season by itself. All of them check
    // `rankPaid`, so a repeated run pays nothing twice.
    on.periodEnd([](Call& call) {
        payRankRewards(call);
        paySeason(call, "rank");
        paySeason(call, "blackHole");
    });
    on.hall("endless_rank_rewad", rewardsForHall);
    on.userInfo("familyLastSeason", hadFamilySeason);
});
}  // namespace

void payRankRewards(Call& call) {
    RankMail mail;
    for (const auto& [board, name, monthly] : kPaidBoards) {
        payOut(call, mail, board, name, Period::day, "day", "日榜");
        payOut(call, mail, board, name, Period::week, "week", "周榜");
        if (monthly) payOut(call, mail, board, name, Period::month, "month", "月榜");
    }
    mail.send(call, "排行榜奖励");
}

// Pays for the season stored in the account if it's over, and returns the place in it, or 0 if it
// still runs. Without a stored season the running one counts, so nothing is due.
int64_t paySeason(Call& call, std::string_view part) {
    const bool teams = part == "rank";
    const std::string board = teams ? "teamStars" : "blackHole", placeField = board + " place";
    const int64_t now = call.server.now(), running = teams ? rankedSeason(now) : blackHoleSeason(now),
                  season = call.account[part]["season"].integer(running);
    if (season >= running) return 0;
    // `running - season` tells how many seasons back the end lies: 12 running and 10 stored give
    // 2. The score must still be that of the old season, so this has to run before the account
    // moves on to the new one.
    const int64_t place = placeAtMoment(call.server, board, Period::all, seasonEnd(now, running - season),
                                        scoreOf(call.server, call.accid, board));
    Json& paid = call.account.ensure("rankPaid");
    // A season that is already paid returns the place noted then, and sends no second mail.
    if (paid[board].integer() >= season) return paid[placeField].integer(place);
    paid.set(board, season).set(placeField, place);
    const std::string name = teams ? "排位赛季榜" : "黑洞赛季榜";
    const std::vector<Step> steps = stepsOf(board, Period::all);
    RankMail mail;
    mail.add(name, place, stepAt(steps, place));
    mail.send(call, name + "奖励");
    return place;
}

Json rankRewards(std::string_view board) {
    // Uses the same steps as `payOut`, so the rewards listed are those paid.
    auto rows = [board](Period period) {
        Json list = Json::list();
        for (const Step& step : stepsOf(board, period))
            list.push(contentOf(step.goods).set("min", step.first).set("max", step.last));
        return list;
    };
    return {{"dayConfig", rows(Period::day)}, {"weekConfig", rows(Period::week)}};
}
