// Whatever pays or claims is done once, also when its answer gets lost and the player taps again: then nothing is refused,
// nothing more is paid, and the purse shows what the server holds.
#include <filesystem>
#include <fstream>
#include <numeric>
#include <set>

#include "engine/io/Http.h"
#include "engine/scene/Loop.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
// Both are in seconds. kWay is spent once on the way to the server and once on the way back, so an
// answer takes at least 0.04. kSettles is the pause after which the account is compared, and the
// longest wait for a refused request to be sent again.
constexpr double kWay = 0.02, kSettles = 2.5;
// The phone's orders have numbers of their own. The others hand out what is due as the player looks, once; a new season of the
// pass takes the old one's coins.
const std::set<std::string> kWithoutNumber{"pay",          "follow_reward", "userInfo",
                                           "refresh_hall", "headBoxList",   "txz_get_info"};

// Stands between the game and a server of its own. Every request of the game goes through
// `answer`, which lets the server do the work and then withholds the first answer to each request
// number. The members below record what was lost and what was refused, and `tapAgain` repeats the
// taps and judges by these records and by the account.
class LostAnswers : protected PlayedGame {
protected:
    // The route has to be set before start(), or the first requests of the game would bypass it.
    // While this constructor runs, a virtual call still reaches the `answer` of this class, and
    // loses_ is still true; what a derived class changes counts only afterwards.
    LostAnswers() {
        Http::setRoute([this](const HttpRequest& request, std::function<void(HttpReply)> done) {
            // The request is copied into the closure because it is answered only after this
            // function has returned.
            Loop::postAfter(kWay, [this, request, done = std::move(done)] { answer(request, done); });
            return true;
        });
        start();
    }

    // While it loses, the game never hears the first answer to what carries a number.
    virtual void answer(const HttpRequest& request, const std::function<void(HttpReply)>& done) {
        const App::Address to = house.address();
        const std::string own = "http://" + to.host + ":" + std::to_string(to.http);
        // Requests to other hosts fail at once and are not counted, so the test does not depend on
        // a network.
        if (!request.url.starts_with(own)) return done({.statusText = "no connection"});
        const std::string target = request.url.substr(own.size());
        const std::string number = Json::parse(request.body)["requestId"].text();
        // The order of the conditions matters: a number is remembered only while answers are being
        // lost. insert() reports true just for a new number, so a repeat with the same number gets
        // its answer, whereas a new number for the same link is lost again.
        const bool lost = loses_ && !number.empty() && heard_.insert(number).second;
        // The goods are read before the server sees the request, for the comparison at the end.
        const std::string link = target.substr(target.rfind('/') + 1), before = goods();
        auto answered = [=, this](const WebReply& given) {
            // A lost answer is noted by its link and not judged, whatever its code. Of the answers
            // that the game does hear, a numbered one with a code other than 0 counts as refused.
            // That is how a repeat shows up that the server turns down instead of answering as
            // before.
            if (lost) lost_.push_back(link);
            else if (!number.empty() && Json::parse(given.body)["code"] != 0) refused_ += link + " " + given.body + " ";
            // A lost answer reaches the game as a bare status 500 although the server has already
            // done its work. This is the case in which doing it twice would cost the player
            // something.
            HttpReply reply{.status = 500};
            if (!lost)
                reply = {.status = given.status, .body = given.bytes(), .headers = {{"Content-Type", given.type}}};
            Loop::postAfter(kWay, [done, reply] { done(reply); });
        };
        // The check below counts on the request being handled by the time runOnServer returns.
        house.runOnServer(
            [&](LocalServer& server) { server.handleHttp(request.method, target, request.body, answered); });
        // A request without a number cannot be recognised when it is repeated, so it must not
        // change the goods. Links that may do so nevertheless have to be listed in kWithoutNumber.
        if (!number.empty() || kWithoutNumber.contains(link)) return;
        EXPECT_EQ(goods(), before) << link << " needs a number";
    }

    // Takes only the owned skins, unlike `held`, so that a request without a number may still
    // change other things about skins, such as which one is worn.
    std::string goods() {
        const Json mine = account();
        return mine["wallet"].dump() + mine["bag"].dump() + mine["skins"]["owned"].dump();
    }

    std::string held() {  // what an account can gain or lose
        const Json mine = account();
        return mine["wallet"].dump() + mine["bag"].dump() + mine["skins"].dump();
    }

    // Repeats the taps, separated by semicolons, after an answer was lost. An empty string repeats
    // nothing, but the sums are still checked.
    void tapAgain(const std::string& taps) {
        // What is still under way must arrive before the account is read, or its effect would be
        // blamed on the repeated tap.
        driver.wait(kSettles);
        // The links are joined for the trace before lost_ is cleared.
        const std::string before = held(), links = std::accumulate(lost_.begin(), lost_.end(), std::string());
        SCOPED_TRACE(taps + " " + links);
        lost_.clear();
        refused_.clear();
        std::istringstream each(taps);
        // "tap a; tap b" becomes "try tap a" and "try tap b", since std::ws drops the space after
        // the semicolon. The result of play is ignored because the button may have gone.
        for (std::string tap; std::getline(each >> std::ws, tap, ';');) play("try " + tap), driver.wait(kSettles);
        EXPECT_EQ(refused_, "");
        // A repeat with the old number is not lost again, so lost_ stays empty and the account
        // must be unchanged. If a link is in it, the tap sent a new number and thus asked for
        // something new, which may well change the account.
        if (lost_.empty()) {  // else something else stands there by now
            EXPECT_EQ(held(), before);
        }
        EXPECT_EQ(play("expect sums"), "");
    }

    // Derived tests switch this off to let answers through.
    bool loses_ = true;
    // Is not cleared between taps, so a number loses its answer at most once in a test.
    std::set<std::string> heard_;
    std::vector<std::string> lost_;
    // Holds link and body of each refusal; empty means that there was none.
    std::string refused_;
};

// --- All that the play scripts pay and claim

std::vector<std::string> linesOf(const std::string& play) {  // what is done in it, not what is looked at
    // The path is relative to the working directory. A script that cannot be opened yields no
    // lines.
    std::ifstream script("tests/plays/" + play + ".play");
    std::vector<std::string> lines;
    for (std::string line; std::getline(script, line);) {
        // Lines with "expect state" are kept, unlike the other expectations.
        const bool looks = line.starts_with("expect") && !line.starts_with("expect state");
        if (!line.empty() && line[0] != '#' && !looks && !line.starts_with("shot")) lines.push_back(line);
    }
    return lines;
}

// The Test base of gtest comes from TestWithParam, whose parameter is the name of a script without
// its extension.
struct LostInPlays : LostAnswers, testing::TestWithParam<std::string> {};

// An answer can also get lost in a line after the tap, so the last tap is kept and repeated then.
// The results of play are ignored, as a lost answer may keep the script from going on as written.
TEST_P(LostInPlays, AreGivenAgainAndCountOnce) {
    std::string tap;
    for (const std::string& line : linesOf(GetParam())) {
        if (line.starts_with("tap")) tap = line;
        lost_.clear();
        play(line);
        if (!lost_.empty()) tapAgain(tap);
    }
}

// Runs while gtest puts its list of tests together, so the directory must exist by then. The order
// of a directory_iterator is unspecified; sorting keeps the order of the tests the same
// everywhere.
std::vector<std::string> scripts() {
    std::vector<std::string> all;
    for (const auto& file : std::filesystem::directory_iterator("tests/plays"))
        if (file.path().extension() == ".play") all.push_back(file.path().stem().string());
    std::ranges::sort(all);
    return all;
}
// gtest accepts only letters, digits and underscores in these names: "a-b" becomes "ab". Names
// must still differ after that, since gtest wants them unique.
std::string nameOf(std::string text) {
    std::erase_if(text, [](unsigned char c) { return !std::isalnum(c) && c != '_'; });
    return text;
}
INSTANTIATE_TEST_SUITE_P(All, LostInPlays, testing::ValuesIn(scripts()),
                         [](const auto& info) { return nameOf(info.param); });

// --- ... and after a refusal the same tap asks again

// The game asks again by itself, or the player in another way.
const std::set<std::string> kNotByThatTap{"set_daily_task", "offlineGold", "modifyAgeSex", "guide_set_status",
                                          "novice_task_box"};

// Loses nothing, but refuses each numbered link once per tap before the server sees it. The server
// has done nothing then, and the next request for that link is passed on.
struct RefusedInPlays : LostAnswers, testing::TestWithParam<std::string> {
    RefusedInPlays() { loses_ = false; }
    void answer(const HttpRequest& request, const std::function<void(HttpReply)>& done) override {
        const std::string link = request.url.substr(request.url.rfind('/') + 1);
        // The link is inserted last, so only a link that may be refused gets into asked_. Being
        // there already means that this request is the repeat.
        const bool refuses = Json::parse(request.body)["requestId"].isSet() && !kNotByThatTap.contains(link) &&
                             asked_.insert(link).second;
        // A link that is asked for again no longer waits, whatever the server answers.
        if (!refuses) return waiting_.erase(link), LostAnswers::answer(request, done);
        waiting_.insert(link);
        // Status 200 with a code other than 0 is a refusal, not a broken connection, so the game
        // hears an answer here.
        Loop::postAfter(kWay, [done] { done({.status = 200, .body = R"({"code":5,"message":"请稍后再试"})"}); });
    }
    // What is in the way of a tap. Where a window has gone with its button, the tap before opens it.
    std::string again(const std::string& tap, const std::string& before) {
        // play returns an empty string on success and otherwise what was in the way.
        const std::string gone = play(tap);
        if (!gone.starts_with("there is no")) return gone;
        const std::string why = play(before);
        driver.wait(0.5);
        return why.empty() ? play(tap) : why;
    }
    std::set<std::string> asked_, waiting_;  // since the last tap; those that were refused and not asked again
};

// Plays a script and, whenever a line leads to a refusal, expects the latest tap to send the
// refused links again.
TEST_P(RefusedInPlays, AreAskedAgainByTheSameTap) {
    std::string tap, before;
    for (const std::string& line : linesOf(GetParam())) {
        const size_t taps = line.find("tap ");  // also after a try
        // After "tap a" and "try tap b", `before` is "tap a" and `tap` is "tap b". Clearing asked_
        // lets every new tap of the script be refused once; `again` does not clear it, so its
        // repeat gets through.
        if (taps != line.npos) before = std::exchange(tap, line.substr(taps)), asked_.clear();
        waiting_.clear();
        play(line);
        // Longer than the 0.04 seconds for both ways, so a refusal has arrived before waiting_ is
        // looked at.
        driver.wait(0.1);
        if (waiting_.empty() || tap.empty()) continue;
        driver.wait(1);
        const std::string why = again(tap, before);
        // A disabled button is no excuse: the test goes on and fails unless the game asks again in
        // time.
        if (!why.empty() && !why.ends_with("it is disabled")) continue;  // something else stands there by now
        // The message is built only on failure, when waiting_ is not empty and begin() can be
        // read.
        EXPECT_TRUE(driver.waitUntil([this] { return waiting_.empty(); }, kSettles))
            << tap << " asks no more for " << *waiting_.begin();
    }
}
INSTANTIATE_TEST_SUITE_P(All, RefusedInPlays, testing::ValuesIn(scripts()),
                         [](const auto& info) { return nameOf(info.param); });

// --- ... and what no script comes to

struct Way {
    // The link is the last part of the request's address and also names the test. The lines are
    // separated by semicolons and must not end with one, because the last line is recognised by
    // the end of the text.
    const char *link, *lines;  // the last line is the tap that asks for it; where it needs several, they follow a *
};
// Lines with "account" before the first other line take effect before the hall is reached. Later
// ones change the account in between, which is why some ways open the same window twice.
const Way kWays[] = {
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

struct LostElsewhere : LostAnswers, testing::TestWithParam<Way> {};

// Follows one way with all answers coming through, loses only the answer to its last line, and
// then repeats the tap.
TEST_P(LostElsewhere, AreGivenAgainAndCountOnce) {
    // The fixture starts out losing answers, which would disturb the preparations.
    loses_ = false;
    playAll({"reply onBack {}", "account allEvents true", "account wallet.diamonds 100000",
             "account wallet.gold 10000000", "account recharge.total 598"});
    house.runOnServer([](LocalServer& server) {  // somebody who is close to the player
        server.shared("relations")
            .ensure("pairs")
            .set("100001 200002", {{"one", "100001"}, {"other", "200002"}, {"kind", 1}, {"leaving", ""}});
    });
    const std::string all = GetParam().lines;
    const size_t again = all.find('*');
    std::istringstream lines(all);
    bool inHall = false;
    for (std::string line; std::getline(lines >> std::ws, line, ';');) {
        // exchange() runs only for lines other than "account", so the first of these enters the
        // hall and the later ones find inHall set.
        if (!line.starts_with("account") && !std::exchange(inHall, true)) {
            ASSERT_TRUE(reach("hall"));
            driver.wait(1);
        }
        // getline meets the end of the text only in the last piece; the pieces before it end at a
        // semicolon.
        loses_ = lines.eof();
        // Removes the star that marks where the repetition starts: "* tap btn_end" is played as
        // "tap btn_end".
        EXPECT_EQ(play(line.substr(line.find_first_not_of("* "))), "");
        driver.wait(1);
    }
    // A count of 0 means that the way does not lead to its link, more than 1 that the game asked
    // with a new number.
    EXPECT_EQ(std::ranges::count(lost_, GetParam().link), 1);
    // Without a star only the last tap is repeated, "tap sureBtn" for buy_prop. It is found by the
    // last "tap" in the text, so the node in that line must not have these letters in its name.
    // With a star, all that follows it is repeated, as for relieve_establish_relation, where the
    // confirmation has to be opened anew.
    tapAgain(again == all.npos ? all.substr(all.rfind("tap")) : all.substr(again + 1));
}
INSTANTIATE_TEST_SUITE_P(All, LostElsewhere, testing::ValuesIn(kWays),
                         [](const auto& info) { return nameOf(info.param.link); });
}  // namespace
