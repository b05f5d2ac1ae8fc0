/*
 * Fetches data from the server into PD, starts matches, and delivers reports that must not get
 * lost. Most fetches store the reply first and then dispatch an event or call back, so that
 * receivers find the new data in PD. Reports go through sendReport, which repeats one request
 * under one number until it gets a final answer. Results of matches are also written to storage
 * before they are sent and are removed after that answer, so a later login can take up what is
 * left.
 */
#include "src/parts/requests/Requests.h"

#include <map>
#include <memory>

#include "engine/io/Storage.h"
#include "engine/scene/Events.h"
#include "engine/scene/Node.h"
#include "native/Messages.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Given.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/Lists.h"
#include "src/player/Login.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetMatchStart([] {
    PD::endlessSettle_NoviceParam = PD::surviveSettle_NoviceParam = {};
    PD::endlessTodayBestData = {};
    PD::wjSpecial = Json::object();
});
PD::ResetAtLogin resetLists([] {
    PD::happyCoinIncomeData = PD::happyCoinExpenditureData = PD::happyUndoneOrderData = PD::happyDoneOrderData = {};
    PD::limitedSkinLotteryMainData = PD::soulSnakeData = PD::soulSnakeLevelAward = {};
});

// The Json passed in is ignored: each part requests its data afresh from the link that has the
// same name as the part.
PD::LoginPart soulSnake[] = {
    {"snake_feed_index", [](const Json&) { AM::getSoulSnakeData(); }},
    {"snake_feed_lv_reward_list", [](const Json&) { AM::getSoulSnakeLevelAwardData(); }},
};

PD::NoviceParam noviceParam(const Json& data) {
    return {int(data["isNew"].integer()), int(data["totalPlay"].integer())};
}

// Keeps only the first entry of `daily_rank`, and of `special_config` only the fields listed here.
// A new field from the server has to be added to the list before the game can read it from
// PD::wjSpecial.
void storeEndless(const Json& data) {
    PD::endlessTodayBestData = data["daily_rank"][0];
    PD::wjSpecial = Json::object();
    for (const char* field : {"notDead", "speEvent", "event1_time", "event1_moveCount", "event1_pos", "event2_time",
                              "event3_time", "event3_len", "isHide"}) {
        PD::wjSpecial.set(field, data["special_config"][field]);
    }
    PD::user.noAdTime = data["noAdTime"].number();
    PD::user.seeAdFreeTime = data["seeAdFreeTime"].number();
    PD::endlessSettle_NoviceParam = noviceParam(data);
}

// Runs `store` before `callback`, because the match that `callback` starts may read the stored
// data. After a refusal it shows a toast, stores nothing and calls `failed`. The request uses the
// default parameters, so none of this happens if the scene state has changed before the reply.
void beginMatch(const char* link, bool trial, std::function<void(const Json&)> store, std::function<void()> callback,
                std::function<void()> failed) {
    auto onReply = [=](const Reply& reply) {
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            if (failed) failed();
            return;
        }
        store(reply.data());
        if (callback) callback();
    };
    Machine::requestMsg(link, {{"is_trial", trial ? 1 : 0}}, onReply);
}

// The state of one query, shared by the callbacks of its batches, which keep it alive until the
// last one has run.
struct OnlineQuery {
    AM::OnlinePara para;
    size_t next = 0;
    bool changed = false;
};

// Asks for one batch at a time and calls itself after each reply. With 25 ids it sends 10, 10 and
// 5; the fourth call finds none left, calls `refresh` once if an update reported a change, and
// then `ended`. With no ids it sends nothing and calls `ended` at once.
void requestNextBatch(const std::shared_ptr<OnlineQuery>& query) {
    constexpr size_t kBatch = 10;
    constexpr double kRetrySeconds = 2;
    const std::vector<std::string>& ids = query->para.ids;
    if (query->next >= ids.size()) {
        if (query->changed && query->para.refresh) query->para.refresh();
        if (query->para.ended) query->para.ended();
        return;
    }
    std::string batch;
    // Joins the ids with commas, such as "7,8,9". `next` moves on before the reply is known, so a
    // failed batch is skipped, and the delay below only postpones the batch after it.
    for (size_t i = 0; i < kBatch && query->next < ids.size(); ++i) batch += (i ? "," : "") + ids[query->next++];
    Machine::requestMsg("get_online_status", {{"userIds", batch}, {"isBlackHole", int(query->para.isBlackHole)}},
                        [query](const Reply& reply) {
                            if (!reply.ok()) {  // the players of this batch keep the state that is shown
                                MainScene::root()->after(kRetrySeconds, [query] { requestNextBatch(query); });
                                return;
                            }
                            if (query->para.update && query->para.update(reply.data()["list"])) query->changed = true;
                            requestNextBatch(query);
                        },
                        {.withAnimi = false});
}

constexpr double kResendSeconds = 3;
// A request that is repeated under the same `number`. `accid` is the player it belongs to; it is
// not sent for anyone else.
struct Report {
    std::string link;
    Json params;
    std::function<void(const Reply&)> answered;
    std::string accid, number;
    bool withAnimi;
    std::function<void()> ended = {};
};

// Sends one attempt and arranges the next. No reply leads to another attempt after 3 seconds, a
// server error to one after 30; any other reply, even a refusal, is final and calls `ended`.
// During a login it waits and looks again. If another player is logged in by then, the report is
// dropped without calling `ended`, so a stored result stays in storage.
void sendReport(const std::shared_ptr<Report>& report, bool isRetry = false) {
    constexpr double kServerErrorRetrySeconds = 30;
    const auto retryAfter = [report](double seconds) {
        SchedulerUtils::scheduleOnce([report] { sendReport(report, true); }, seconds);
    };
    const auto callEnded = [report] {
        if (report->ended) report->ended();
    };
    if (PD::isLoggingIn()) return retryAfter(kResendSeconds);
    if (PD::user.accid != report->accid) return;
    auto onReply = [=](const Reply& reply) {
        if (PD::isLoggingIn()) return retryAfter(kResendSeconds);  // the server will repeat its reply
        if (PD::user.accid != report->accid) return;
        // The first attempt passes on whatever reply it gets, a retry only success. So `answered`
        // can run twice: with no reply at first, and later with the success. If a retry is
        // refused, `answered` hears nothing of it, but `ended` still runs.
        if (report->answered && (!isRetry || reply.ok())) report->answered(reply);
        if (reply.unanswered()) retryAfter(kResendSeconds);
        else if (reply["code"].integer() == ReplyCode::serverError) retryAfter(kServerErrorRetrySeconds);
        else callEnded();
    };
    Machine::sendAttempt(report->link, report->params, onReply,
                         {.number = report->number, .isRetry = isRetry, .withAnimi = report->withAnimi && !isRetry});
}

// Counts as a retry from the start: no overlay is shown, and `answered` hears only of success.
void resendLater(const std::shared_ptr<Report>& report) {
    SchedulerUtils::scheduleOnce([report] { sendReport(report, true); }, kResendSeconds);
}

// --- The results of matches

std::map<std::string, std::weak_ptr<Report>> resultReports;  // sent since the game's start, by number

std::string unsentResultsKey() { return AM::serverKey("unsentResults_"); }

// Returns the `link` and the `params` of each stored result, by its number.
Json unsentResults() {
    // Read from storage on each call. The caller gets a copy and must write its changes back
    // itself.
    Storage::refresh(unsentResultsKey());
    return PD::given::object(Json::parse(Storage::text(unsentResultsKey())));
}

// `ended` removes the stored result, so it stays stored until a final answer. The map holds only a
// weak pointer: the entry expires once no timer or request holds the report any more, which is how
// the login part below sees that nobody is sending it.
std::shared_ptr<Report> createReport(const std::string& number, const std::string& link, const Json& params,
                                     std::function<void(const Reply&)> answered = {}) {
    // Must be read before `answered` is moved into the report.
    const bool withAnimi = bool(answered);
    const auto report = std::make_shared<Report>(Report{link, params, std::move(answered), PD::lastKnownPlayer(),
                                                        number, withAnimi, [number] { AM::removeResult(number); }});
    resultReports[number] = report;
    return report;
}

// Sends the results that are left from an earlier run of the game, or from before another player's login.
PD::LoginPart unsentResultsPart("unsentResults", [](const Json&) {
    const Json results = unsentResults();
    // A number not yet in the map gives an empty pointer, which counts as expired, so results from
    // an earlier run are sent. Those still being sent are skipped; otherwise two chains of
    // attempts would run for one result.
    for (const auto& [number, result] : results.members())
        if (resultReports[number].expired()) resendLater(createReport(number, result["link"].text(), result["params"]));
});
}  // namespace

namespace AM {
// The report lives only in memory, so it is lost when the game ends; use sendResult for what must
// outlast that. Without `answered` nobody waits for the reply, and no overlay is shown.
void sendUntilAnswered(const std::string& link, const Json& params, std::function<void(const Reply&)> answered,
                       bool withAnimi, std::function<void()> ended) {
    withAnimi &= bool(answered);
    sendReport(std::make_shared<Report>(Report{link, params, std::move(answered), PD::lastKnownPlayer(),
                                               IdempotentRequest::newNumber(), withAnimi, std::move(ended)}));
}

// Stores the result before the first attempt, so that it survives if the game ends while the
// request is under way.
void sendResult(const std::string& link, const Json& params, std::function<void(const Reply&)> answered) {
    sendReport(createReport(storeResult(link, params), link, params, std::move(answered)));
}

// Like sendResult, but the first attempt comes after 3 seconds and already counts as a retry.
void resendResult(const std::string& link, const Json& params, std::function<void(const Reply&)> answered) {
    resendLater(createReport(storeResult(link, params), link, params, std::move(answered)));
}

// Returns the number under which the result is stored. If the same link and parameters are already
// stored, compared as dumped text, their number is used again, so that sending the result once
// more remains the same request. Once the result has been removed, equal parameters get a new
// number.
std::string storeResult(const std::string& link, const Json& params) {
    const Json stored{{"link", link}, {"params", params}};
    Json results = unsentResults();
    for (const auto& [number, result] : results.members())
        if (result.dump() == stored.dump()) return number;
    const std::string number = IdempotentRequest::newNumber();
    Storage::setText(unsentResultsKey(), results.set(number, stored).dump());
    return number;
}

// A number that is not stored, or no longer, changes nothing. With the last result the whole key
// goes, so no empty object is left in storage.
void removeResult(const std::string& number) {
    Json results = unsentResults();
    if (!results.has(number)) return;
    results.erase(number);
    if (results.empty()) Storage::erase(unsentResultsKey());
    else Storage::setText(unsentResultsKey(), results.dump());
}

void endlessUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed) {
    beginMatch("fight_start", trial, storeEndless, std::move(callback), std::move(failed));
}
void surviveUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed) {
    beginMatch(
        "survival_start", trial, [](const Json& data) { PD::surviveSettle_NoviceParam = noviceParam(data); },
        std::move(callback), std::move(failed));
}

void getHappyCoinIncomeList(int page, PageLoaded callback) {
    loadPage(PD::happyCoinIncomeData, "carnival_carnivalWallet", {{"type", 1}}, page, std::move(callback));
}
void getHappyCoinExpenditureList(int page, PageLoaded callback) {
    loadPage(PD::happyCoinExpenditureData, "carnival_carnivalWallet", {{"type", 2}}, page, std::move(callback));
}
// For the exchange list, type 2 asks for the open orders and type 1 for the finished ones.
void getHappyUndoneList(int page, PageLoaded callback) {
    loadPage(PD::happyUndoneOrderData, "carnival_exchangeList", {{"type", 2}, {"pageSize", 20}}, page,
             std::move(callback));
}
void getHappyDoneList(int page, PageLoaded callback) {
    loadPage(PD::happyDoneOrderData, "carnival_exchangeList", {{"type", 1}, {"pageSize", 20}}, page,
             std::move(callback));
}

// `callback` gets true with the stored data, or false with the server's code, and a toast follows.
// Without a `callback` the data is loaded silently: no overlay, no toast. A failure leaves the
// earlier data in place.
void getLimitedSkinLotteryData(std::function<void(bool, const Json&)> callback) {
    Machine::requestMsg("skin_lottery_index", {},
                        [callback](Reply reply) {
                            Json& pool = PD::limitedSkinLotteryMainData;
                            if (reply.ok()) pool = PD::given::object(reply.data());
                            // Computed as soon as the reply comes, because the remaining seconds
                            // count from then. It must follow the assignment above, which replaces
                            // the whole object.
                            if (reply.ok()) pool.set("ends", PD::deadlineIn(pool["surplus_seconds"].integer()));
                            if (!callback) return;
                            if (reply.ok()) return callback(true, pool);
                            callback(false, reply["code"]);
                            TipMg::showTip(reply.message());
                        },
                        {.withAnimi = bool(callback)});
}
void getSoulSnakeData(std::function<void()> callback) {
    loadData(
        "snake_feed_index", {},
        [](const Json& data) {
            PD::soulSnakeData = data;
            AM::ELDis(TM::UPDATE_SOULSNAKE);
        },
        std::move(callback));
}
void getSoulSnakeLevelAwardData(std::function<void()> callback) {
    loadData(
        "snake_feed_lv_reward_list", {}, [](const Json& data) { PD::soulSnakeLevelAward = data["lvRewards"]; },
        std::move(callback));
}
// `callback` runs only when new tips were stored. A failure is just logged, and an empty reply
// keeps the earlier tips; in both cases neither the event nor `callback` follows.
void reqSkintipsInfo(std::function<void()> callback) {
    Machine::requestMsg("skintips_info", Json::object(),
                        [callback](Reply reply) {
                            if (!reply.ok()) return printLog(reply.message());
                            if (reply.data().size() == 0) return;
                            PD::setSkinTips(reply.data());
                            ELDis(TM::UPDATE_SKINSHOP, "");
                            if (callback) callback();
                        },
                        {.withAnimi = bool(callback)});
}
// Repeated in the background until answered, with no overlay and no message to the player.
void setGuideState(int type) { sendUntilAnswered("setGuide", {{"type", type}}); }

void checkUserOnlineState(OnlinePara para) {
    requestNextBatch(std::make_shared<OnlineQuery>(OnlineQuery{std::move(para)}));
}

// Stores only the id and the star of the season, and only on success. `callback` hears of failures
// too; since no toast is shown here, telling the player is up to the caller.
void reqDevourInfo(Node* node, std::function<void(const Reply&)> callback) {
    Machine::requestMsg("devour_info", {{"model", "black_hole"}}, ifValid(node, [callback](const Reply& reply) {
                            const Json& rank = reply.data()["seasonInfo"];
                            if (reply.ok())
                                PD::setDevourRankData({{"id", rank["id"].integer()}, {"star", rank["star"].integer()}});
                            if (callback) callback(reply);
                        }));
}

// Only switches the red point on. A reply without `mail_tips` dispatches nothing, so a point
// already shown has to be cleared elsewhere.
void checkHaveNewMail() {
    Machine::requestMsg("mail_tips", {},
                        [](const Reply& reply) {
                            if (!reply.ok()) printLog(reply.message(), "mail_tips");
                            else if (reply.data()["mail_tips"].isSet())
                                Events::dispatch(TM::UPDATE_MAIL_RED_POINT, true);
                        },
                        {.withAnimi = false});
}
}  // namespace AM
