// Tests the daily sign-in: its window, the ways to claim, failed claims, and the server's rewards.

#include "engine/widgets/Widgets.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "src/player/HallState.h"
#include "src/screens/sign/SignDataMg.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"

namespace {
// Every test here starts logged in, with an account that has no sign-in claims. The helpers drive
// the window through play commands or taps, and the checks compare three things: what the window
// shows, the gold the game holds in PD::user, and the gold the server has stored. A test that
// needs another week either changes the account or replaces the server's reply with setWeek, in
// both cases before the window opens.
class SignTest : public LoggedIn {
protected:
    SignTest() {
        // The field days counts the claims made so far: 0 offers the first day's reward, and 5
        // would offer the sixth.
        change([](Json& account) { account.set("sign", {{"day", 0}, {"days", 0}, {"claimed", 0}}); });
    }

    // para is the JSON object with the window's parameters. It goes straight behind the space in
    // the command, so the default opens the window without any.
    void open(const char* para = "") {
        EXPECT_EQ(play(std::string("open SignPanel ") + para), "");
        driver.wait(1);
    }
    // Replaces the server's answer to sign_index. The argument days is the inside of the JSON
    // array, so several day() strings are joined with commas and no brackets. A status of 0 leaves
    // today's claim open, and 2 leaves nothing to claim.
    void setWeek(int status, int multiple, const std::string& days) {
        EXPECT_EQ(play(R"(reply sign_index {"code":0,"data":{"status":1,"today_status":)" + std::to_string(status) +
                       R"(,"reward_multiple":)" + std::to_string(multiple) + R"(,"sign":[)" + days + "]}}"),
                  "");
    }
    // Builds one entry of the week. Only the entry with today set to 1 is multiplied by the check
    // box; a status of 1 gives a past day its claimed stamp.
    static std::string day(int today, int status, int video, const std::string& rewards) {
        return R"({"today":)" + std::to_string(today) + R"(,"status":)" + std::to_string(status) + R"(,"video":)" +
               std::to_string(video) + R"(,"reward":[)" + rewards + "]}";
    }
    static std::string coins(int amount) { return R"({"type":1,"val":)" + std::to_string(amount) + "}"; }
    // Null once the window has closed, which is how the tests check for closing. Dereference it
    // only where the window must be open.
    Node* panel() { return Panels::layer()->child("SignPanel"); }
    // Gives false for a closed window, a missing node and a hidden node or parent alike. So a
    // negative check doesn't prove that the node exists.
    bool shown(const char* name) {
        Node* found = panel() ? panel()->find(name).get() : nullptr;
        return found && found->visibleInTree();
    }
    void tap(const char* name) { EXPECT_TRUE(driver.tap(name)) << driver.why(); }
    // The first day's gold is read from the economy table, so a new price there doesn't break
    // these tests.
    const double dailyGold = double(Economy::goods("sign.week.0").gold);
    // The cells count from 1: amount(2) reads node_2, the second day.
    std::string amount(int day) { return driver.text("node_" + std::to_string(day) + "/prop_num"); }
    double serverGold() { return account()["wallet"]["gold"].number(); }
};

TEST_F(SignTest, ClaimsTheRewardAndThenTheRestForAnAd) {
    const double before = PD::user.coin;
    open();
    EXPECT_TRUE(shown("btn_reward_double"));
    // The check box is on when the window opens. This tap turns it off, which swaps the ad claim
    // for the plain one.
    tap("selectLayou");
    tap("btn_reward");
    driver.wait(2);
    EXPECT_EQ(PD::user.coin, before + dailyGold);
    tap("sureBtn");
    driver.wait(0.5);
    EXPECT_TRUE(shown("btn_reward_again"));
    EXPECT_FALSE(SignDataMg::isTodayUnclaimed());
    EXPECT_TRUE(SignDataMg::hasRedDot());  // the ad bonus is left

    // The ad is only prepared now, because the plain claim above has to work without one. A result
    // of 0 means that it was watched.
    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    tap("btn_reward_again");
    driver.wait(2);
    EXPECT_TRUE(app.takeSent("1400002 click 911"));
    // Claiming in two steps must pay as much as one claim with the ad: the daily amount twice.
    EXPECT_EQ(PD::user.coin, before + 2 * dailyGold);
    EXPECT_EQ(PD::user.coin, serverGold());
    tap("sureBtn");
    driver.wait(0.5);
    EXPECT_TRUE(shown("btn_tomorrow"));
    EXPECT_FALSE(SignDataMg::hasRedDot());
    tap("btn_tomorrow");
    EXPECT_FALSE(panel());
}

TEST_F(SignTest, CreditsAClaimAfterTheWindowHasClosed) {
    const double before = PD::user.coin;
    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    EXPECT_EQ(play("delay sign_reward 3"), "");
    open();
    tap("btn_reward_double");
    driver.wait(1);
    EXPECT_FALSE(panel()->find("claims")->enabled());  // also the check box and the plain claim
    panel()->remove();
    // The reply is due 3 seconds after the request. 1 second passed before the window was removed,
    // so 4 more are enough for it to arrive.
    driver.wait(4);
    EXPECT_EQ(PD::user.coin, before + 2 * dailyGold);
    EXPECT_EQ(PD::user.coin, serverGold());
    // Without its window, the claim is credited silently: no reward panel may appear over the
    // hall.
    EXPECT_FALSE(driver.shown("rewardPanel3"));
    EXPECT_FALSE(SignDataMg::hasRedDot());  // the hall has the new data
}

// Fails at two points in turn: first the ad, then the server's request. Neither may cost the
// player his claim.
TEST_F(SignTest, CanClaimAgainAfterAFailure) {
    EXPECT_EQ(play(R"(reply AD {"result":1,"message":"没有广告"})"), "");
    open();
    tap("btn_reward_double");
    driver.wait(0.7);
    EXPECT_EQ(driver.text("TipPanel"), "没有广告");
    // Without a watched ad, the claim must not even reach the server.
    EXPECT_FALSE(app.takeSent("sign_reward"));

    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    // Now the ad succeeds, so this time the request is sent and fails there.
    EXPECT_EQ(play("fail sign_reward"), "");
    const double before = PD::user.coin;
    tap("btn_reward_double");
    driver.wait(1);
    EXPECT_TRUE(app.takeSent("sign_reward"));
    EXPECT_EQ(PD::user.coin, before);
    EXPECT_TRUE(shown("btn_reward_double"));
    // The controls are disabled while a claim runs, so the failure has to enable them again.
    EXPECT_TRUE(panel()->find("claims")->enabled());
}

// The server grants the reward, but its reply comes too late for the game.
TEST_F(SignTest, CreditsAClaimWithoutAReply) {
    EXPECT_EQ(play(R"(reply AD {"result":1,"message":"没有广告"})"), "");
    open();
    tap("selectLayou");
    EXPECT_EQ(play("delay sign_reward 20"), "");
    const double before = PD::user.coin;
    tap("btn_reward");
    // Both conditions must hold at once: the gold has arrived, and the plain claim is no longer
    // offered.
    EXPECT_TRUE(driver.waitUntil([&] { return PD::user.coin > before && !shown("btn_reward"); }, 30));
    EXPECT_TRUE(driver.waitUntil([&] { return app.game.check() == ""; }, 5)) << app.game.check();
}

TEST_F(SignTest, TheCheckBoxMultipliesTodaysAmount) {
    // Today is the second day, with 5 coins and a multiple of 2: the checked box shows 5 * 2 = 10,
    // the unchecked one 5. The third day stays at 7 throughout.
    setWeek(0, 2, day(0, 1, 1, coins(3)) + "," + day(1, 0, 1, coins(5)) + "," + day(0, 0, 1, coins(7)));
    open();
    EXPECT_EQ(amount(2), "x10");
    for (const auto& [cell, background] : {std::pair{"node_1", "sign/blue_bg.png"}, {"node_2", "sign/yellow_bg.png"}})
        EXPECT_EQ(panel()->find(cell)->find<Image>("bg")->picture(), background);  // only today's is yellow
    EXPECT_TRUE(shown("node_1/img_yilingqu"));                                     // claimed without the ad bonus
    EXPECT_FALSE(shown("node_1/img_yiguoqi"));
    tap("selectLayou");
    driver.wait(1);
    EXPECT_EQ(amount(2), "x5");
    EXPECT_TRUE(shown("btn_reward"));
    tap("selectLayou");
    driver.wait(0.1);
    // The amount counts up from 5 instead of jumping, so after 0.1 seconds it hasn't reached 10
    // yet. After 0.5 seconds it has.
    EXPECT_NE(amount(2), "x10");
    driver.wait(0.4);
    EXPECT_EQ(amount(2), "x10");
    EXPECT_EQ(amount(3), "x7");

    // New data arrive while the amounts are counting. They replace the cells.
    tap("selectLayou");
    // Setting the same data again is enough to rebuild the cells in the middle of the count. The
    // new cell must still end at the unchecked amount.
    SignDataMg::initSignData(SignDataMg::signData);
    driver.wait(1);
    EXPECT_EQ(amount(2), "x5");
}

TEST_F(SignTest, ClosesIfItOpenedByItselfWithoutReason) {
    // Today is fully claimed, so a window that opened by itself has nothing to offer.
    setWeek(2, 2, day(1, 2, 1, coins(5)));
    SignDataMg::requestData();
    driver.wait(0.5);
    open(R"({"isPop":true})");
    EXPECT_FALSE(panel());

    // A hidden window would keep all others from opening.
    SignDataMg::signData = {};
    // With the old data dropped and loading refused, the window can't know whether there is a
    // reason to stay. It must close then too.
    EXPECT_EQ(play("fail sign_index"), "");
    open(R"({"isPop":true})");
    EXPECT_FALSE(panel());

    // Opened by the player, it can be left without any data.
    open();
    tap("btn_close");
    EXPECT_FALSE(panel());
}

// The last two days bring rewards that can't be bought. The list shows gold instead of an effect that the player owns.
struct SignWeek : SignTest {
    // Claims the day after the given number of claimed days: 5 claims the sixth, 6 the seventh. It
    // compares the window's whole text, then checks that the stamp appears only after the claim.
    // sixthReward is the text before the sixth day's label, empty while the effect itself is
    // offered.
    void claimDay(int days, const std::string& sixthReward, const char* rewardText, const char* stampNode,
                  bool ownsSkin = false) {
        change([=](Json& account) {
            account.set("sign", {{"day", 0}, {"days", days}, {"claimed", 0}});
            // Whoever has passed the sixth day has received effect 2002 there.
            if (days > 5) giveSkin(account, 2002);
            // Skin 9 is the last day's prize. Owning it turns the prize into pieces.
            if (ownsSkin) giveSkin(account, 9);
        });
        open();
        std::string text = "每日签到 ";
        for (int day = 0; day < 5; ++day) {
            const Goods reward = Economy::goods("sign.week." + std::to_string(day));
            // The sum yields the one amount shown, as long as a day pays either gold or diamonds.
            // The third day, for instance, pays 20 diamonds and no gold.
            text += "x" + std::to_string(reward.gold + reward.diamonds) + " 第" + std::to_string(day + 1) + "天 ";
        }
        EXPECT_EQ(driver.text("SignPanel"), text + sixthReward + "第6天 第7天 · 惊喜大奖 立即领取");
        EXPECT_TRUE(shown("node_5/img_yilingqu"));
        EXPECT_FALSE(shown(stampNode));
        tap("btn_reward");
        EXPECT_TRUE(app.takeSent("1400002 click " + std::to_string(11 + days)));
        driver.wait(1.2);
        EXPECT_TRUE(driver.text("rewardPanel3").starts_with(rewardText)) << driver.text("rewardPanel3");
        driver.wait(1);
        EXPECT_TRUE(shown(stampNode));
    }
};

TEST_F(SignWeek, TheSixthDayBringsAnEffect) { claimDay(5, "", "x1 爱心泡泡 确定", "node_6/img_yilingqu"); }
TEST_F(SignWeek, TheLastDayBringsASkin) { claimDay(6, "x2000 ", "x1 抹茶兔兔 确定", "day_7/img_yilingqu"); }
TEST_F(SignWeek, TheLastDayBringsPiecesOfAnOwnedSkin) {
    claimDay(6, "x2000 ", "已拥有 x1 抹茶兔兔 转为抹茶兔兔碎片×10 确定", "day_7/img_yilingqu", true);
}

// Tests the server. The sixth day of the first week brings a kill effect, or gold to a player who owns it.
struct SignServer : ServerFixture {
    static constexpr int kEffect = 2002, kGoldType = 1, kEffectType = 4;
    // The values of signt: the plain claim, the ad bonus after it, and both in one claim.
    static constexpr int kPlain = 0, kAgain = 1, kMultiple = 2;

    // Starts over with a new account, so that no claim or purse is left from the case before. The
    // sign record is set last, on the account that userInfo has made.
    void begin(bool ownsEffect, Json sign) {
        server.deleteAccount("100001");
        ask("userInfo");
        if (ownsEffect) giveSkin(account(), kEffect);
        account().set("sign", std::move(sign));
    }
    bool claim(int signt) { return ask("sign_reward", {{"signt", signt}})["code"] == 0; }
    // Index 5 is the sixth day. Its first reward tells whether the effect or gold is offered.
    int64_t offeredType() { return ask("sign_index")["data"]["sign"][5]["reward"][0]["type"].integer(); }
};

TEST_F(SignServer, ReplacesAnOwnedEffectByGoldThatAnAdDoubles) {
    const Json sixthDay{{"day", 0}, {"days", 5}, {"claimed", 0}};
    struct {
        bool ownsEffect;
        std::vector<int> claims;
        int64_t gold, offeredType;
    } cases[] = {{true, {kPlain, kAgain}, 4000, kGoldType},
                 {true, {kMultiple}, 4000, kGoldType},
                 {false, {kPlain}, 0, kEffectType}};
    for (const auto& test : cases) {
        begin(test.ownsEffect, sixthDay);
        const int64_t gold = wallet("gold");
        for (int signt : test.claims) EXPECT_TRUE(claim(signt));
        // Once the day is used up, each kind of claim is refused. In the last case this includes
        // the ad bonus, since an effect can't be doubled.
        for (int signt : {kPlain, kAgain, kMultiple}) EXPECT_FALSE(claim(signt));
        EXPECT_EQ(wallet("gold"), gold + test.gold);
        EXPECT_TRUE(account()["skins"]["owned"].contains(kEffect));
        // In the last case the player owns the effect by now. The list must still show what he was
        // given and not switch to gold, today or tomorrow.
        EXPECT_EQ(offeredType(), test.offeredType);
        now += kDay;
        EXPECT_EQ(offeredType(), test.offeredType);
    }
}

// The third day pays 20 diamonds. Both ways to claim must give 40 and leave the gold alone.
TEST_F(SignServer, AnAdDoublesDiamonds) {
    for (const auto& claims : {std::vector{kPlain, kAgain}, {kMultiple}}) {
        begin(false, {{"day", 0}, {"days", 2}, {"claimed", 0}});
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        for (int signt : claims) EXPECT_TRUE(claim(signt));
        EXPECT_EQ(wallet("diamonds"), diamonds + 2 * 20);
        EXPECT_EQ(wallet("gold"), gold);
    }
}

// An older server has recorded that today was claimed, once or with the ad bonus.
TEST_F(SignServer, DoesNotPayAgainForARecordOfAnOlderServer) {
    for (int claimed : {1, 2}) {
        // Six days are claimed, the sixth of them today, which the week stores under its index 5.
        // The player owns the effect, so a remaining bonus is worth 2000 gold.
        begin(true, {{"day", gameDay(now)}, {"days", 6}, {"claimed", claimed}, {"week", {{"5", claimed}}}});
        const int64_t gold = wallet("gold");
        EXPECT_FALSE(claim(kPlain));
        EXPECT_FALSE(claim(kMultiple));
        EXPECT_EQ(claim(kAgain), claimed == 1);  // only the ad bonus was left
        EXPECT_FALSE(claim(kAgain));
        EXPECT_EQ(wallet("gold"), gold + (claimed == 1 ? 2000 : 0));
    }
}

// The replies have the wrong type, incomplete entries, or text and negative numbers where counts
// belong. The window must open with each and still react to its close button.
TEST_F(SignTest, SurvivesInvalidReplies) {
    for (const char* data : {R"("no")", "false", R"({"sign":[{"today":1},7,null]})",
                             R"({"sign":[{"today":"1","reward":[{"type":4,"val":-1}]}],"reward_multiple":-3})"}) {
        EXPECT_EQ(play(std::string(R"(reply sign_index {"code":0,"data":)") + data + "}"), "");
        open();
        tap("btn_close");
    }
}
}  // namespace
