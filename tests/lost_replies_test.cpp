// Tests that every request that pays or claims is executed only once, even if its reply gets lost and the player taps
// again. The second tap is not refused and costs nothing, and the wallet shows what the server has.
#include <filesystem>
#include <fstream>
#include <numeric>
#include <set>

#include "engine/io/Http.h"
#include "engine/scene/Loop.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
// The delay applies twice to a request, once on its way to the server and once for the reply. The
// settle time is also the longest wait for a refused request to be sent again.
constexpr double kNetworkDelay = 0.02, kSettleSeconds = 2.5;
// Requests that change the account without a number. "pay" and "follow_reward" have the phone's own order number. The
// others load something and also grant, once, what is due. "txz_get_info" takes away the coins of the last season.
const std::set<std::string> kWithoutNumber{"pay",          "follow_reward", "userInfo",
                                           "refresh_hall", "headBoxList",   "txz_get_info"};

// Sits between the game and the local server as the route of Http. Requests take effect on the
// server, but the game may get a failure in place of the real reply. The tests play lines, look
// into lostLinks_ to see what got lost, and let tapAgain() check the second tap.
class LostReplies : protected PlayedGame {
protected:
    // The route is set before start(), so requests sent during the start also pass through
    // answer(). While this constructor runs, a virtual call ends in this class, so an override in
    // a derived suite takes part only after construction.
    LostReplies() {
        Http::setRoute([this](const HttpRequest& request, std::function<void(HttpReply)> done) {
            Loop::postAfter(kNetworkDelay, [this, request, done = std::move(done)] { answer(request, done); });
            return true;
        });
        start();
    }

    // Passes a request to the server. If `losesReplies_` is set, the first reply to each request with a number gets
    // lost.
    virtual void answer(const HttpRequest& request, const std::function<void(HttpReply)>& done) {
        const App::Address address = app.address();
        const std::string serverUrl = "http://" + address.host + ":" + std::to_string(address.http);
        if (!request.url.starts_with(serverUrl)) return done({.statusText = "no connection"});
        const std::string target = request.url.substr(serverUrl.size());
        const std::string number = Json::parse(request.body)["requestId"].text();
        // The order of the conditions matters: a number is stored only while replies are being
        // lost. insert() reports true for a new number alone, so the first request with number 7
        // loses its reply and a repeat with 7 gets one.
        const bool isLost = losesReplies_ && !number.empty() && seenNumbers_.insert(number).second;
        const std::string link = target.substr(target.rfind('/') + 1), before = goods();
        auto onReply = [=, this](const WebReply& webReply) {
            // The server has already executed a request that is listed here. For a request whose
            // reply does arrive, a code other than 0 goes into refusals_, where tapAgain() finds
            // it.
            if (isLost) lostLinks_.push_back(link);
            else if (!number.empty() && Json::parse(webReply.body)["code"] != 0)
                refusals_ += link + " " + webReply.body + " ";
            // This status stays if the reply is lost, so the game learns of a failure but not that
            // the server did the work.
            HttpReply reply{.status = 500};
            if (!isLost)
                reply = {
                    .status = webReply.status, .body = webReply.bytes(), .headers = {{"Content-Type", webReply.type}}};
            Loop::postAfter(kNetworkDelay, [done, reply] { done(reply); });
        };
        app.runOnServer([&](LocalServer& server) { server.handleHttp(request.method, target, request.body, onReply); });
        // A repeat of a request without a number can't be recognised by its number, so such a
        // request must leave goods() unchanged. The links in kWithoutNumber are exempt.
        if (!number.empty() || kWithoutNumber.contains(link)) return;
        EXPECT_EQ(goods(), before) << link << " needs a number";
    }

    // Money, items and skins.
    std::string goods() {
        // Of the skins, just the owned ones count here, so a request without a number may change
        // the other fields, for example skins.worn.
        const Json record = account();
        return record["wallet"].dump() + record["bag"].dump() + record["skins"]["owned"].dump();
    }

    // Everything that an account can gain or lose.
    std::string possessions() {
        const Json record = account();
        return record["wallet"].dump() + record["bag"].dump() + record["skins"].dump();
    }

    // Repeats the taps after which a reply got lost.
    void tapAgain(const std::string& taps) {
        // Requests and replies that are still under way would otherwise change the account after
        // the snapshot below.
        driver.wait(kSettleSeconds);
        const std::string before = possessions(),
                          linkNames = std::accumulate(lostLinks_.begin(), lostLinks_.end(), std::string());
        SCOPED_TRACE(taps + " " + linkNames);
        lostLinks_.clear();
        refusals_.clear();
        std::istringstream lines(taps);
        // "tap btn_end; tap Button_confirm" gives two taps, as ws skips the blank after the
        // semicolon. An empty text gives none, and then just the checks below run.
        for (std::string tap; std::getline(lines >> std::ws, tap, ';');) {
            play("try " + tap);
            driver.wait(kSettleSeconds);
        }
        EXPECT_EQ(refusals_, "");
        // A repeat with a known number gets its reply and leaves this list empty. An entry means
        // that a new number was sent, and a new purchase may rightly change the account.
        if (lostLinks_.empty()) {  // otherwise the tap may have hit something else
            EXPECT_EQ(possessions(), before);
        }
        EXPECT_EQ(play("expect sums"), "");
    }

    bool losesReplies_ = true;
    // Kept for the whole test, so a number loses its reply once at most.
    std::set<std::string> seenNumbers_;
    std::vector<std::string> lostLinks_;
    std::string refusals_;
};

// --- All payments and claims of the play scripts

std::vector<std::string> linesOf(const std::string& play) {  // without the lines that only look at the screen
    std::ifstream script("tests/plays/" + play + ".play");
    std::vector<std::string> lines;
    for (std::string line; std::getline(script, line);) {
        const bool isCheck = line.starts_with("expect") && !line.starts_with("expect state");
        if (!line.empty() && line[0] != '#' && !isCheck && !line.starts_with("shot")) lines.push_back(line);
    }
    return lines;
}

struct LostRepliesInPlays : LostReplies, testing::TestWithParam<std::string> {};

// The last line that starts with "tap" is remembered, because a reply can also get lost during a
// later line. Clearing the list before each line keeps an old loss from causing another repeat.
TEST_P(LostRepliesInPlays, AreRepeatedWithoutASecondPayment) {
    std::string tap;
    for (const std::string& line : linesOf(GetParam())) {
        if (line.starts_with("tap")) tap = line;
        lostLinks_.clear();
        play(line);
        if (!lostLinks_.empty()) tapAgain(tap);
    }
}

// The relative path works because main() sets the working folder before it calls InitGoogleTest(),
// which evaluates the parameters of the suites.
std::vector<std::string> scripts() {
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator("tests/plays"))
        if (file.path().extension() == ".play") names.push_back(file.path().stem().string());
    std::ranges::sort(names);
    return names;
}
// GoogleTest accepts letters, digits and underscores in these names, so "a-b" becomes "ab". Two
// scripts that differ in removed characters alone would clash, as the names within a suite must be
// unique.
std::string nameOf(std::string text) {
    // isalnum() is undefined for negative values, which a plain char can have.
    std::erase_if(text, [](unsigned char c) { return !std::isalnum(c) && c != '_'; });
    return text;
}
INSTANTIATE_TEST_SUITE_P(All, LostRepliesInPlays, testing::ValuesIn(scripts()),
                         [](const auto& info) { return nameOf(info.param); });

// --- Refused requests: the same tap sends them again

// These requests are repeated by the game itself, or by the player in another way.
const std::set<std::string> kNotRepeatedByTheTap{"set_daily_task", "offlineGold", "modifyAgeSex", "guide_set_status",
                                                 "novice_task_box"};

// Refuses a numbered request the first time it comes after a tap, without asking the server, and
// lets later ones through. The same tap must then send the refused request again instead of
// leaving the game stuck.
struct RefusedRequestsInPlays : LostReplies, testing::TestWithParam<std::string> {
    RefusedRequestsInPlays() { losesReplies_ = false; }
    void answer(const HttpRequest& request, const std::function<void(HttpReply)>& done) override {
        const std::string link = request.url.substr(request.url.rfind('/') + 1);
        // insert() comes last, so that just the requests which qualify are noted. After a tap on a
        // buy button, the first classic_buy is refused and the second one passes, until the next
        // tap in the script clears the set.
        const bool isRefused = Json::parse(request.body)["requestId"].isSet() && !kNotRepeatedByTheTap.contains(link) &&
                               refusedOnce_.insert(link).second;
        if (!isRefused) {
            notRepeated_.erase(link);
            return LostReplies::answer(request, done);
        }
        notRepeated_.insert(link);
        Loop::postAfter(kNetworkDelay,
                        [done] { done({.status = 200, .body = R"({"code":5,"message":"请稍后再试"})"}); });
    }
    // Plays the tap again, and returns why it failed. If its window has closed, the tap before it opens the window
    // again.
    std::string repeatTap(const std::string& tap, const std::string& previousTap) {
        const std::string failure = play(tap);
        if (!failure.starts_with("there is no")) return failure;
        const std::string reopenFailure = play(previousTap);
        driver.wait(0.5);
        return reopenFailure.empty() ? play(tap) : reopenFailure;
    }
    std::set<std::string> refusedOnce_;  // links refused since the last tap
    std::set<std::string> notRepeated_;  // refused links that the game has not sent again
};

TEST_P(RefusedRequestsInPlays, AreSentAgainByTheSameTap) {
    std::string tap, previousTap;
    for (const std::string& line : linesOf(GetParam())) {
        // "try tap btn_buy" is stored as "tap btn_buy", and the tap stored before it moves to
        // previousTap.
        const size_t tapStart = line.find("tap ");  // the line may begin with "try"
        if (tapStart != line.npos) {
            previousTap = std::exchange(tap, line.substr(tapStart));
            refusedOnce_.clear();
        }
        notRepeated_.clear();
        play(line);
        // Long enough for the two network delays of 0.02 seconds that a refusal takes.
        driver.wait(0.1);
        if (notRepeated_.empty() || tap.empty()) continue;
        driver.wait(1);
        // A failure that ends with "it is disabled" is not skipped below, because a button that
        // stays disabled keeps the player from sending the request again.
        const std::string failure = repeatTap(tap, previousTap);
        // Something else may be on the screen by now.
        if (!failure.empty() && !failure.ends_with("it is disabled")) continue;
        // The message is built only on failure, when notRepeated_ still has an entry, so begin()
        // can be read.
        EXPECT_TRUE(driver.waitUntil([this] { return notRepeated_.empty(); }, kSettleSeconds))
            << tap << " does not send again: " << *notRepeated_.begin();
    }
}
INSTANTIATE_TEST_SUITE_P(All, RefusedRequestsInPlays, testing::ValuesIn(scripts()),
                         [](const auto& info) { return nameOf(info.param); });

// --- Lost replies to requests that no play script sends

struct UnusualRequest {
    const char* link;
    const char* lines;  // the last line sends the request; if several taps are needed to repeat it, they follow a "*"
};
// Semicolons separate the lines of a row, and a row must not end with one, because the end of the
// text marks the request whose reply gets lost. Account lines at the start of a row run before the
// game reaches the hall, later ones while it is running.
const UnusualRequest kUnusualRequests[] = {
    {"activity_store_buy", "open TimeShopPanel; tap TimeShopPanel/cell_2/touch; tap btn_buy"},
    {"time_shop_buy",
     R"(account bag.51 5000; open ActCenterPanel {"selType":21}; tap TimeCabinPanel/cell_1/touch; tap btn_buy)"},
    {"ni_activity_shop_buy", R"(open ActCenterPanel {"selType":19}; tap cell_0/btn_diamonds)"},
    {"history_black_shop_buy", R"(open ActCenterPanel {"selType":20}; tap cell_0/btn_diamonds)"},
    {"space_time_box_receive_reward",
     R"(account bag.54 500; account bag.55 500; open ActCenterPanel {"selType":23}; tap cell_0/Button_buy; tap btn_sure)"},
    {"jlottery_receiveTaskRewards",
     R"(open ActCenterPanel {"selType":26}; account endless.played 900; open ActCenterPanel {"selType":26}; tap btn_claim)"},
    {"ni_skin_lottery_free_coin", R"(open ActCenterPanel {"selType":16}; tap btn_deal; tap btn_free)"},
    {"upgrade_act_reward",
     R"(open ActCenterPanel {"selType":18}; account progress.advanced 900; tap closeBtn; open ActCenterPanel {"selType":18}; tap item1/btn_claim)"},
    {"buy_prop", "open BugleNoEnouth; tap sureBtn"},
    {"classic_buy_power", "open FourHallPanel; tap btn_next; tap btn_next; tap btn_ok; tap btn_power; tap btn_buy"},
    {"classic_buy", "open FourShopPanel; tap scroll/2/btn_buy"},
    {"vvip_red_package", "open SendRedEnvelope; tap sendBtn"},
    {"snake_feed_reward", "account soulSnake.metres 90000; open SoulSnakeLevelAwardPanel; tap cell_0/btn_claim"},
    {"snake_feed_video_food", "open SoulSnakePanel; tap btn_feed; tap cell_0/btn_claim"},
    {"txz_task_reward",
     "open TXZTask; account endless.played 900; account endless.kills 900; open TXZTask; tap cell_0/getBtn"},
    {"txz_refresh_task", "open TXZTask; tap cell_0/flushBtn; tap Button_confirm"},
    {"txz_finish_task", "open TXZTask; tap cell_0/onewcBtn; tap Button_confirm"},
    {"txz_exchange", "open PassPortPanel; account bag.45015 5000; tap tab_3; tap TXZExchange/cell_3"},
    {"activation", R"(account skins.owned [1,2,3,5,7,8,9,10,11,12,13,14,15]; open SkinShop {"tab":1}; tap activate)"},
    {"seeAdExchange", "open AttributeAcquire; tap comBtn"},
    {"ni_theme_upgrade",
     R"(account skins.owned [1,501]; account bag.45023 500; account bag.45024 500; open SkinShop {"tab":5}; tap btn_act)"},
    {"replaceEntry",
     R"(account skins.owned [10]; account skins.worn 10; account skins.holes {"10":{"1":{"id":101,"picture":5,"upgradeId":205,"upgradePicture":7}}}; open SkinShop {"tab":3}; tap xlbtn; tap changeBtn)"},
    {"vvipDailyreward", "open VipPrivilegePanel; tap Button_mrLingqu"},
    {"receive_box_rewards_all", R"(open SkinSelectedChestPanel {"chestId": 44101}; tap addBtn; tap btnOk)"},
    {"modifyAgeSex", "open ModifyUserInfoPanel; tap sex_2; tap ModifyGenderPanel/btn_ok"},
    {"manghe_freeGold", R"(open ManghePanel {"themeID":1004}; tap ImageAddTip)"},
    {"treasure_cumulative", "open XunbaoPanel; account hunt.value 100; open XunbaoPanel; tap awardItem4/touch"},
    {"survive_daily_reward",
     "open LenRewardPanel; account dayTotals.survival.total 9000; open LenRewardPanel; tap tab_2; tap "
     "page_2/cell_0/btn_claim"},
    {"carnival_orderExchange",
     R"(account bag.45009 9000; open snakeCarnival; tap Button_tab_3; tap snakeCarnivalShop/item_2; tap DialogPanel/Button_confirm; tap snakeCarnivalModifyAddr/Panel_shengming; type TextField_name 小蛇; type TextField_phoneNum 1; type TextField_address 月亮路; tap snakeCarnivalModifyAddr/btn_confirm)"},
    {"ni_skin_upgrade", R"(account skins.owned [1]; account bag.1501 60; open SkinShop {"tab":5}; tap btn_act)"},
    {"achievement_task_reward",
     R"(account relationSteps {"0":{"best":9}}; open SocialContactPanel; tap tab_5; tap cell1/btn_get)"},
    {"relieve_establish_relation", "open SocialContactPanel; * tap btn_end; tap Button_confirm"},
    {"force_relieve",
     "open SocialContactPanel; tap btn_end; tap Button_confirm; * tap btn_force; tap forceTipPanel/sureBtn"},
    {"carnival_taskReward",
     R"(open snakeCarnival; tap Button_tab_4; account endless.played 900; account endless.kills 900; tap Button_close; open snakeCarnival; tap Button_tab_4; tap Button_lingqu)"},
};

struct LostRepliesElsewhere : LostReplies, testing::TestWithParam<UnusualRequest> {};

TEST_P(LostRepliesElsewhere, AreRepeatedWithoutASecondPayment) {
    losesReplies_ = false;
    playAll({"reply onBack {}", "account allEvents true", "account wallet.diamonds 100000",
             "account wallet.gold 10000000", "account recharge.total 598"});
    app.runOnServer([](LocalServer& server) {  // a relation, which the player can end
        server.shared("relations")
            .ensure("pairs")
            .set("100001 200002", {{"one", "100001"}, {"other", "200002"}, {"kind", 1}, {"leaving", ""}});
    });
    const std::string text = GetParam().lines;
    const size_t firstTap = text.find('*');
    std::istringstream lines(text);
    bool isInHall = false;
    for (std::string line; std::getline(lines >> std::ws, line, ';');) {
        if (!isInHall && !line.starts_with("account")) {
            isInHall = true;
            ASSERT_TRUE(reach("hall"));
            driver.wait(1);
        }
        // getline() reaches the end of the text with the last line alone. For "open BugleNoEnouth;
        // tap sureBtn" this gives false, then true, so just the reply to the tap gets lost.
        losesReplies_ = lines.eof();
        EXPECT_EQ(play(line.substr(line.find_first_not_of("* "))), "");
        driver.wait(1);
    }
    // Proves that the row really sends its request. Replies to other links may have got lost too.
    EXPECT_EQ(std::ranges::count(lostLinks_, GetParam().link), 1);
    // Without "*" the last tap is repeated: "open TXZTask; tap cell_0/flushBtn; tap
    // Button_confirm" gives "tap Button_confirm". Otherwise everything after the "*" is repeated.
    tapAgain(firstTap == text.npos ? text.substr(text.rfind("tap")) : text.substr(firstTap + 1));
}
INSTANTIATE_TEST_SUITE_P(All, LostRepliesElsewhere, testing::ValuesIn(kUnusualRequests),
                         [](const auto& info) { return nameOf(info.param.link); });
}  // namespace
