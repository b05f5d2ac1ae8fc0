/*
 * Sends the requests of several features and files the replies in the `PD` records: match starts,
 * coin and order lists, the skin lottery, the soul snake, skin tips. Both match starts share one
 * helper, the lists go through `loadPage` and the soul snake through `loadData`. Where a reply is
 * handled here directly, a failed one leaves the stored data untouched. The two topics empty the
 * records again.
 */
#include "src/app/Tools/AM/Requests.h"

#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/HallState.h"
#include "src/app/Player/Lists.h"
#include "src/app/Player/Login.h"
#include "src/app/Player/MatchStart.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/AM/Log.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/TagMg.h"

namespace {
PD::Topic matchStart([] {
    PD::endlessSettle_NoviceParam = PD::surviveSettle_NoviceParam = {};
    PD::endlessTodayBestData = {};
    PD::wjSpecial = Json::object();
});
PD::Topic lists([] {
    PD::happyCoinIncomeData = PD::happyCoinExpenditureData = PD::happyUndoneOrderData = PD::happyDoneOrderData = {};
    PD::limitedSkinLotteryMainData = PD::soulSnakeData = PD::soulSnakeLevelAward = {};
});

// These parts make no use of the login data; each sends a request of its own when its turn comes.
PD::LoginPart soulSnake[] = {
    {"snake_feed_index", [](const Json&) { AM::getSoulSnakeData(); }},
    {"snake_feed_lv_reward_list", [](const Json&) { AM::getSoulSnakeLevelAwardData(); }},
};

// Filled by position, so the order must match the fields of `NoviceParam`.
PD::NoviceParam novice(const Json& data) { return {int(data["isNew"].integer()), int(data["totalPlay"].integer())}; }

void takeEndless(const Json& data) {
    PD::endlessTodayBestData = data["daily_rank"][0];
    // Starts from an empty object, so nothing put in for an earlier match survives, and only the
    // fields named below are taken from `special_config`. A new field has to be added to that list
    // to arrive here.
    PD::wjSpecial = Json::object();
    for (const char* field : {"notDead", "speEvent", "event1_time", "event1_moveCount", "event1_pos", "event2_time",
                              "event3_time", "event3_len", "isHide"}) {
        PD::wjSpecial.set(field, data["special_config"][field]);
    }
    PD::user.noAdTime = data["noAdTime"].number();
    PD::user.seeAdFreeTime = data["seeAdFreeTime"].number();
    PD::endlessSettle_NoviceParam = novice(data);
}

// The common course of a match start: `take` stores the reply first and `callback` runs after it,
// so the callback can already read the fresh records. A failed start shows its message and calls
// neither.
void beginMatch(const char* link, bool trial, std::function<void(const Json&)> take, std::function<void()> callback) {
    // Captures by value, because the reply may come after this function has returned and its
    // arguments are gone.
    Machine::requestMsg(link, {{"is_trial", trial ? 1 : 0}}, [=](Reply reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        take(reply.data());
        if (callback) callback();
    });
}
}  // namespace

namespace AM {
void endlessUseSYSkin(bool trial, std::function<void()> callback) {
    beginMatch("fight_start", trial, takeEndless, std::move(callback));
}
void surviveUseSYSkin(bool trial, std::function<void()> callback) {
    beginMatch(
        "survival_start", trial, [](const Json& data) { PD::surviveSettle_NoviceParam = novice(data); },
        std::move(callback));
}

// Income and expenditure use the same link and differ only in `type`: 1 fills the income record, 2
// the expenditure record. Swapping them would file the entries in the wrong list.
void getHappyCoinIncomeList(int page, PageLoaded callback) {
    loadPage(PD::happyCoinIncomeData, "carnival_carnivalWallet", {{"type", 1}}, page, std::move(callback));
}
void getHappyCoinExpenditureList(int page, PageLoaded callback) {
    loadPage(PD::happyCoinExpenditureData, "carnival_carnivalWallet", {{"type", 2}}, page, std::move(callback));
}
// For orders `type` 2 means the undone ones and 1 the done ones, so the numbers do not follow the
// order of these functions.
void getHappyUndoneList(int page, PageLoaded callback) {
    loadPage(PD::happyUndoneOrderData, "carnival_exchangeList", {{"type", 2}, {"pageSize", 20}}, page,
             std::move(callback));
}
void getHappyDoneList(int page, PageLoaded callback) {
    loadPage(PD::happyDoneOrderData, "carnival_exchangeList", {{"type", 1}, {"pageSize", 20}}, page,
             std::move(callback));
}

void getLimitedSkinLotteryData(std::function<void(bool, const Json&)> callback) {
    Machine::requestMsg("skin_lottery_index", {},
                        [callback](Reply reply) {
                            // Stored before the callback runs, and also when there is none, so a
                            // call without one still refreshes the record.
                            if (reply.ok()) PD::limitedSkinLotteryMainData = reply.data();
                            // Without a callback a failure stays silent; the player is told only
                            // when somebody asked for the result.
                            if (!callback) return;
                            if (reply.ok()) return callback(true, reply.data());
                            // On failure the second argument is the reply's code in place of the
                            // data, so the callback has to look at the flag first.
                            callback(false, reply["code"]);
                            TipMg::showTip(reply.message());
                        },
                        {.withAnimi = bool(callback)});
}
void getSoulSnakeData(std::function<void()> callback) {
    loadData(
        "snake_feed_index", {}, [](const Json& data) { PD::soulSnakeData = data; }, std::move(callback));
}
// Keeps only `lvRewards` and drops the rest of the reply.
void getSoulSnakeLevelAwardData(std::function<void()> callback) {
    loadData(
        "snake_feed_lv_reward_list", {}, [](const Json& data) { PD::soulSnakeLevelAward = data["lvRewards"]; },
        std::move(callback));
}
void reqSkintipsInfo(std::function<void()> callback) {
    Machine::requestMsg("skintips_info", Json::object(),
                        [callback](Reply reply) {
                            // A failure is only logged, and an empty reply is dropped just below.
                            // The callback runs in neither case, so nothing that must happen may
                            // depend on it.
                            if (!reply.ok()) return printLog(reply.message());
                            const Json& tips = reply.data();
                            if (tips.size() == 0) return;
                            PD::skinTips.theme = tips["theme"].flag();
                            PD::skinTips.skin = tips["skin"].flag();
                            PD::skinTips.killSkin = tips["killSkin"].flag();
                            PD::skinTips.pendant = tips["pendant"].flag();
                            // Sent after all four flags are set, so listeners that read them see
                            // one consistent state; the callback follows them.
                            ELDis(TM::UPDATE_SKINSHOP, "");
                            if (callback) callback();
                        },
                        {.withAnimi = bool(callback)});
}
void setGuideState(int type) { Machine::requestMsg("setGuide", {{"type", type}}, {}, {.withAnimi = false}); }
}  // namespace AM
