// Tests the popups that follow a rise of the player's dress value, the dress contest of a room, and how the server
// reports the rise.
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"
#include "tests/server_host.h"

namespace {
// Drives the popups and the contest panel in a running scene, then the server code that reports a
// rise in `dressInfo`. The fixture builds such a reply with `gain`, hands it over with `show` and
// reads the screen through `popups` and `rows`. `events` and `calls` collect what happens
// meanwhile, so a test with several rounds has to reset them before each one. The tests in the
// hall compare the game's copy of the value with the server's.
class Dress : public ScreenTest {
protected:
    // 400 + 60 is 460, not the 540 that `gain` reports, so a test that sees 540 knows that
    // `dress_val` was taken over and nothing was added up.
    Dress() {
        PD::user.accid = "me";
        PD::user.dressLv = 4;
        PD::user.dressVal = 400;
        for (const auto& key : {TM::UPDATE_FASHION_LEVEL, TM::UPDATE_REQ_FASHION})
            AM::ELAdd(root, key, [this, key](const Event&) { events.push_back(key); });
    }

    // The old level is fixed at 4, so `level` 5 means a new level and 4 none. Likewise a `rank`
    // equal to `oldRank` means that the player has passed nobody.
    static Json gain(int level, int64_t rank, int64_t oldRank, const char* neighbours = "[]") {
        return {{"add_dress", 60},   {"dress_val", 540}, {"upgradeNeed", 600},  {"dress_lv", level},
                {"ori_dress_lv", 4}, {"now_rank", rank}, {"ori_rank", oldRank}, {"near_rank", Json::parse(neighbours)}};
    }
    void show(const Json& dressInfo) {
        UpDressMg::showUpDress(dressInfo, {.callback = [this] { ++calls; }});
    }
    // All open popups are listed, each followed by a space, so comparing with "UpLevel " also
    // proves that the other two are closed.
    std::string popups() {
        std::string result;
        for (const char* name : {"UpDressPanel", "UpLevel", "UpRank"})
            result += hasNode(name) ? name + std::string(" ") : "";
        return result;
    }
    // Returns the names from top to bottom. A star marks the player's own row, which shows how many ranks it has risen.
    std::string rows() {
        // Sorted by descending y, the topmost row first. Two rows at the same height would share a
        // key, and only the later one would be listed.
        std::map<double, std::string, std::greater<>> byHeight;
        for (int i = 1; i <= 5; ++i) {
            const std::string name = "row_" + std::to_string(i);
            auto row = root->find(name);
            if (row && row->visible())
                byHeight[row->y()] = driver.text(name + "/name") + (driver.shown(name + "/rise") ? "* " : " ");
        }
        std::string result;
        for (const auto& [y, name] : byHeight) result += name;
        return result;
    }

    std::vector<std::string> events;
    int calls = 0;
};
using EventNames = std::vector<std::string>;
}  // namespace

TEST_F(Dress, CallsBackAtOnceIfTheValueHasNotRisen) {
    // None of these has a positive `add_dress`. The last two carry levels that must be ignored
    // then: 9 or 2 in place of the stored 4.
    for (const char* info : {"", "{}", "false", "[]", R"({"add_dress": 0, "dress_lv": 9, "dress_val": 900})",
                             R"({"add_dress": -5, "dress_lv": 2})"}) {
        calls = 0;
        show(Json::parse(info));
        EXPECT_EQ(calls, 1) << info;
        EXPECT_EQ(popups(), "") << info;
    }
    EXPECT_EQ(PD::user.dressLv, 4);
    EXPECT_EQ(events, EventNames{});
    EXPECT_FALSE(app.takeSent("link guide_unlock_status"));
}

TEST_F(Dress, ShowsThePopupsOneAfterTheOther) {
    struct Case {
        Json info;
        double level, rank, end;  // seconds until each popup opens, or until the last has closed; 0: doesn't open
    };
    // With all three popups, the level opens at 2.5 seconds, the rank at 5, and the last one
    // closes at 7.5.
    constexpr double kGainSeconds = 2.5, kLevelSeconds = 2.5, kRankSeconds = 2.5;
    for (const Case& c :
         {Case{gain(4, 9, 9), 0, 0, kGainSeconds},
          {gain(5, 9, 9), kGainSeconds, 0, kGainSeconds + kLevelSeconds},
          {gain(4, 8, 9, R"([{"accid": "me", "rank": 8}, {"rank": 9}])"), 0, kGainSeconds, kGainSeconds + kRankSeconds},
          {gain(5, 8, 9, R"([{"accid": "me", "rank": 8}, {"rank": 9}])"), kGainSeconds, kGainSeconds + kLevelSeconds,
           kGainSeconds + kLevelSeconds + kRankSeconds}}) {
        events.clear();
        calls = 0;
        PD::setFuncState(PD::funcEnums::GameTeam, PD::funcLockStateEnums::Locked, {.notify = 0});
        show(c.info);
        // The value is stored and both events are sent as soon as the popups start, not when they
        // end.
        EXPECT_EQ(PD::user.dressVal, 540);
        EXPECT_EQ(events, (EventNames{TM::UPDATE_FASHION_LEVEL, TM::UPDATE_REQ_FASHION}));
        EXPECT_EQ(popups(), "UpDressPanel ");
        double now = 0;
        // Takes seconds since `show`, not since the last call, and waits for the difference:
        // `at(2.6)` after `at(2.4)` waits 0.2. The times must therefore not decrease.
        auto at = [&](double time) {
            driver.wait(time - now);
            now = time;
            return popups();
        };
        constexpr double kMargin = 0.1;
        at(kGainSeconds - kMargin);
        play("key back");
        EXPECT_EQ(popups(), "UpDressPanel ");
        if (c.level > 0) {
            EXPECT_EQ(at(c.level + kMargin), "UpLevel ");
        }
        if (c.rank > 0) {
            EXPECT_EQ(at(c.rank + kMargin), "UpRank ");
        }
        // Until just before the last popup closes, neither the callback nor the request may come;
        // both must be there 0.2 seconds later.
        at(c.end - kMargin);
        EXPECT_EQ(calls, 0);
        EXPECT_FALSE(app.takeSent("link guide_unlock_status"));
        at(c.end + kMargin);
        EXPECT_EQ(calls, 1);
        EXPECT_EQ(popups(), "");
        EXPECT_TRUE(app.takeSent("link guide_unlock_status"));
    }
}

TEST_F(Dress, ATapClosesAPopup) {
    show(gain(5, 8, 9));
    for (const char* popup : {"UpDressPanel ", "UpLevel ", "UpRank "}) {
        driver.wait(0.5);  // an earlier tap would be meant for the last popup
        EXPECT_EQ(popups(), popup);
        EXPECT_EQ(calls, 0);
        driver.tapAt({667, 375});
    }
    // By now 3 * 0.5 + 0.1 = 1.6 seconds have passed, less than one popup stays open by itself, so
    // the taps have closed all three.
    driver.wait(0.1);
    EXPECT_EQ(calls, 1);
}

TEST_F(Dress, MovesThePlayerPastOthersInTheRanking) {
    // The entries aren't sorted by rank, and one rank is a string. There are six players for five
    // rows, so "e", the last by rank, gets none.
    constexpr const char* kSix =
        R"([{"accid": "e", "rank": 7, "nickname": "e"}, {"accid": "a", "rank": 3, "nickname": "a"},
        {"accid": "me", "rank": 2, "nickname": "me"}, {"accid": "b", "rank": "4", "nickname": "b"},
        {"accid": "c", "rank": 5, "nickname": "c"}, {"accid": "d", "rank": 6, "nickname": "d"}])";
    struct Case {
        int64_t oldRank;
        const char *neighbours, *firstRows, *lastRows;
    };
    // The player is second now and starts where `oldRank` puts him: from 5 he has passed "a", "b"
    // and "c" and starts below them. Without an entry of his own no row has a star, but the last
    // still moves to the top. Data that isn't a list gives no rows, yet the popup opens and closes
    // as usual.
    for (const Case& c : {Case{3, kSix, "a me* b c d ", "me* a b c d "},
                          {5, kSix, "a b c me* d ", "me* a b c d "},
                          {9, kSix, "a b c d me* ", "me* a b c d "},  // has passed more players than there are rows
                          {9, R"([{"accid": "a", "nickname": "a"}, {"accid": "b", "nickname": "b"}])", "a b ", "b a "},
                          {9, R"([{"accid": "me", "nickname": "me"}])", "me* ", "me* "},
                          {9, "false", "", ""}}) {
        root->addChild(Panels::create("UpRank", gain(4, 2, c.oldRank, c.neighbours)));
        EXPECT_EQ(rows(), c.firstRows);
        // The moves must be over after 2.4 seconds with the popup still open; at 2.6 it has closed
        // itself.
        driver.wait(2.4);
        EXPECT_EQ(rows(), c.lastRows);
        EXPECT_TRUE(hasNode("UpRank"));
        driver.wait(0.2);
        EXPECT_FALSE(hasNode("UpRank"));
    }
}

// Popups that open later must not store an older value again.
TEST_F(Dress, StoresTheValueWhenTheRewardArrives) {
    auto first = UpDressMg::storeAndShowLater({{"add_dress", 5}, {"dress_val", 405}, {"dress_lv", 4}});
    auto second = UpDressMg::storeAndShowLater({{"add_dress", 5}, {"dress_val", 410}, {"dress_lv", 4}});
    EXPECT_EQ(PD::user.dressVal, 410);
    // The popups start in reverse order. If showing them stored the value, `first` would put 405
    // back over 410.
    second();
    first();
    EXPECT_EQ(PD::user.dressVal, 410);
    MainScene::status = MainScene::fight;  // the popups don't follow the player into a match
    MainScene::closeWindows();
    EXPECT_EQ(popups(), "");
}

// The arena waits for the event `dbpRankFinish`, so it must come once, whatever the data of the players.
TEST_F(Dress, ContestReportsItsEndOnce) {
    int endEvents = 0;
    auto contest = [&](const char* players) {
        endEvents = 0;
        PD::userList = Json::parse(players);
        Ref<BaseGame> panel = Panels::create("DbpRank");
        panel->setName("contest");
        // Listens before the panel joins the scene, so that an end reported at once is counted
        // too.
        Events::listen(panel, "dbpRankFinish", [&](const Event&) { ++endEvents; });
        root->addChild(panel);
    };
    // The rows are sorted by `dressVal`, and "d" with -5 gets none, as there are six rows for
    // seven players. A missing value counts as 0 and a missing level as 1. An `extraInfo` that
    // can't be parsed mustn't stop the contest.
    contest(
        R"([{"nickname": "小鹿慢跑", "dressVal": 900, "dressLv": 9, "skinId": 212, "extraInfo": "{\"pendant_id\":3001}"},
                {"nickname": "刺猬抱抱", "dressVal": 1800, "dressLv": 18, "skinId": 225, "extraInfo": "{broken"},
                {"nickname": "树懒快跑", "dressVal": 300, "skinId": 99999, "extraInfo": ""}, {"nickname": "a"}, {"nickname": "b"},
                {"nickname": "c"}, {"nickname": "d", "dressVal": -5}])");
    driver.wait(4);
    EXPECT_EQ(driver.text("rows"),
              "刺猬抱抱 装扮值 1800 18 小鹿慢跑 装扮值 900 9 树懒快跑 装扮值 300 1 "
              "4 a 装扮值 0 1 5 b 装扮值 0 1 6 c 装扮值 0 1");
    EXPECT_EQ(root->find("rows")->children().size(), 6u);
    driver.wait(2.5);
    EXPECT_EQ(driver.text("contest/txt_nickname"), "刺猬抱抱");
    EXPECT_EQ(endEvents, 0);
    driver.wait(3);
    EXPECT_EQ(endEvents, 1);
    EXPECT_FALSE(hasNode("contest"));

    // Without players the end is reported right away, or the arena would go on waiting for it.
    contest("[]");
    driver.wait(0.2);
    EXPECT_EQ(endEvents, 1);

    contest(R"([{"nickname": "a"}])");
    driver.wait(1);
    Events::dispatch("dbpRankStop");  // the player has returned to the running match
    // That makes 10 seconds in all, longer than the 9.5 after which the full contest was over. A
    // stopped contest goes away without reporting its end.
    driver.wait(9);
    EXPECT_EQ(endEvents, 0);
    EXPECT_FALSE(hasNode("contest"));
}

TEST(DressServer, ReportsTheRiseThroughEachNewSkinOnce) {
    LocalServer server({});
    Json& account = server.account("1");
    account.ensure("user").set("dress_val", 1270);
    Call call{server, "", 0, 0, "1", account, {}};
    EXPECT_FALSE(reward(call, {.gold = 1}).has("dressInfo"));
    // The skin comes three times, twice here and once as a prop, but counts only once. The reply
    // to the reward also covers what was given before it.
    giveSkin(account, 14);
    giveSkin(account, 14);
    const Json rise = reward(call, {.props = {{14, 1}}})["dressInfo"];
    EXPECT_EQ(rise["add_dress"], dressValueOf(14));
    EXPECT_EQ(rise["dress_val"], 1270 + dressValueOf(14));
    EXPECT_EQ(rise["ori_dress_lv"], 12);
    EXPECT_EQ(rise["dress_lv"], 13);
    EXPECT_LT(rise["now_rank"].integer(), rise["ori_rank"].integer());
    EXPECT_EQ(rise["near_rank"][0]["accid"], "1");
    EXPECT_FALSE(reward(call, {.gold = 1}).has("dressInfo"));
}

// The game learns of each rise from the next reply whose `dressInfo` it reads.
TEST(DressServer, KeepsARiseThatTheGameHasNotReadYet) {
    using Request = std::pair<const char*, Json>;
    // Each list runs on a server of its own. The replies to these requests must not use up the
    // rise.
    const std::vector<Request> kCases[] = {
        {{"refresh_hall", {}}},  // grants a frame and avatars
        {{"fight_start", {}}, {"settleWJ", {{"len", 500}, {"kill", 1}, {"rank", 1}}}},
        {{"more_model_start", {{"model", "baping"}}}, {"more_model_settle", {{"isWin", 0}, {"gameTime", 60}}}},
        {{"readNameReward", {}}},
    };
    for (const std::vector<Request>& requests : kCases) {
        ServerHost host;
        LocalServer server(host.options());
        Json& account = server.account("a");
        const int64_t before = account["user"]["dress_val"].integer();
        account.ensure("history").set("days", 7);
        account.ensure("identity").set("reward", true);
        giveSkin(account, 14);
        for (const auto& [link, params] : requests) {
            EXPECT_EQ(callLink(server, link, params)["code"], 0) << link;
            host.now += 60'000;
        }
        Call call{server, "", 0, 0, "a", server.account("a"), {}};
        // The gold adds no dress value itself. Its reply must carry the whole sum of the skin and
        // whatever the requests granted, with nothing lost or counted twice.
        EXPECT_EQ(reward(call, {.gold = 1})["dressInfo"]["add_dress"],
                  call.account["user"]["dress_val"].integer() - before)
            << requests.back().first;
    }
}

TEST(DressServer, ReportsAFrameThatTheEndOfASeasonGrants) {
    ServerHost host;
    LocalServer server(host.options());
    Json& account = server.account("a");
    const int64_t before = account["user"]["dress_val"].integer();
    account.set("rank", {{"stars", 30}, {"season", 1}});
    const Json rise = callLink(server, "receive_season_reward")["data"]["dressInfo"];
    EXPECT_GT(rise["add_dress"].integer(), 0);
    EXPECT_EQ(rise["dress_val"].integer(), before + rise["add_dress"].integer());
}

namespace {
struct DressInHall : LoggedIn {};
}  // namespace

TEST_F(DressInHall, IsUpToDateAfterTheNextReward) {
    const auto valueOnServer = [this] { return account()["user"]["dress_val"].number(); };
    playAll({"account history.days 60", "account sign.day 0"});
    HallPanel::current()->refushHall();  // grants frames and avatars
    driver.wait(1);
    // If the game already knew the value, the comparison at the end would prove nothing, so the
    // test stops here.
    ASSERT_LT(PD::user.dressVal, valueOnServer());
    playAll({"open SignPanel", "tap selectLayou", "tap btn_reward", "wait 1"});
    EXPECT_EQ(PD::user.dressVal, valueOnServer());
}

TEST_F(DressInHall, IsUpToDateIfTheWindowOfAnExchangeHasClosed) {
    // The reply is held back for a second, so the window can be removed while the request is still
    // under way.
    playAll({"account bag.45006 300", "open LuckHousePanel", "wait 1", "tap Button_exchange", "wait 1",
             "delay divination_exchange 1", "tap prize_2/Button_hc"});
    const double before = PD::user.dressVal;
    MainScene::root()->find("LHExchangePanel")->remove();
    driver.wait(2);
    // The rise shows that the exchange went through; equality alone would also hold if nothing had
    // been exchanged.
    EXPECT_GT(PD::user.dressVal, before);
    EXPECT_EQ(PD::user.dressVal, account()["user"]["dress_val"].number());
}
