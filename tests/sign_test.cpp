// The daily sign-in: what it shows of the week, the three ways to claim, and what becomes of a claim that goes wrong.

#include "engine/widgets/Widgets.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "src/player/HallState.h"
#include "src/screens/sign/SignDataMg.h"
#include "tests/asked_server.h"
#include "tests/logged_in.h"

namespace {
class SignTest : public LoggedIn {
protected:
    SignTest() {
        change([](Json& account) { account.set("sign", {{"day", 0}, {"days", 0}, {"claimed", 0}}); });
    }

    void open(const char* para = "") {
        EXPECT_EQ(play(std::string("open SignPanel ") + para), "");
        driver.wait(1);
    }
    void week(int status, int multiple, const std::string& days) {
        EXPECT_EQ(play(R"(reply sign_index {"code":0,"data":{"status":1,"today_status":)" + std::to_string(status) +
                       R"(,"reward_multiple":)" + std::to_string(multiple) + R"(,"sign":[)" + days + "]}}"),
                  "");
    }
    static std::string day(int today, int status, int video, const std::string& rewards) {
        return R"({"today":)" + std::to_string(today) + R"(,"status":)" + std::to_string(status) + R"(,"video":)" +
               std::to_string(video) + R"(,"reward":[)" + rewards + "]}";
    }
    static std::string coins(int amount) { return R"({"type":1,"val":)" + std::to_string(amount) + "}"; }
    Node* panel() { return Panels::layer()->child("SignPanel"); }
    bool shown(const char* name) {
        Node* found = panel() ? panel()->find(name).get() : nullptr;
        return found && found->visibleInTree();
    }
    void tap(const char* name) { EXPECT_TRUE(driver.tap(name)) << driver.why(); }
    const double prize = double(Economy::goods("sign.week.0").gold);
    std::string amount(int day) { return driver.text("node_" + std::to_string(day) + "/prop_num"); }
    double serverGold() { return account()["wallet"]["gold"].number(); }
};

TEST_F(SignTest, ADayIsClaimedPlainlyAndThenForAnAdvert) {
    const double before = PD::user.coin;
    open();
    EXPECT_TRUE(shown("btn_reward_double"));
    tap("selectLayou");
    tap("btn_reward");
    driver.wait(2);
    EXPECT_EQ(PD::user.coin, before + prize);
    tap("sureBtn");
    driver.wait(0.5);
    EXPECT_TRUE(shown("btn_reward_again"));
    EXPECT_FALSE(SignDataMg::open());
    EXPECT_TRUE(SignDataMg::hasRedDot());  // the advert's half is there

    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    tap("btn_reward_again");
    driver.wait(2);
    EXPECT_TRUE(house.takeSent("1400002 click 911"));
    EXPECT_EQ(PD::user.coin, before + 2 * prize);
    EXPECT_EQ(PD::user.coin, serverGold());
    tap("sureBtn");
    driver.wait(0.5);
    EXPECT_TRUE(shown("btn_tomorrow"));
    EXPECT_FALSE(SignDataMg::hasRedDot());
    tap("btn_tomorrow");
    EXPECT_FALSE(panel());
}

TEST_F(SignTest, OneClaimAtATimeAndItIsBookedWhenTheWindowHasGone) {
    const double before = PD::user.coin;
    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    EXPECT_EQ(play("delay sign_reward 3"), "");
    open();
    tap("btn_reward_double");
    driver.wait(1);
    EXPECT_FALSE(panel()->find("claims")->enabled());  // the tick and the plain claim, too
    panel()->remove();
    driver.wait(4);
    EXPECT_EQ(PD::user.coin, before + 2 * prize);
    EXPECT_EQ(PD::user.coin, serverGold());
    EXPECT_FALSE(driver.shown("rewardPanel3"));
    EXPECT_FALSE(SignDataMg::hasRedDot());  // the hall knows
}

TEST_F(SignTest, WithoutTheAdvertNothingIsClaimedAndTheButtonLivesOn) {
    EXPECT_EQ(play(R"(reply AD {"result":1,"message":"没有广告"})"), "");
    open();
    tap("btn_reward_double");
    driver.wait(0.7);
    EXPECT_EQ(driver.text("TipPanel"), "没有广告");
    EXPECT_FALSE(house.takeSent("sign_reward"));

    EXPECT_EQ(play(R"(reply AD {"result":0,"message":""})"), "");
    EXPECT_EQ(play("fail sign_reward"), "");
    const double before = PD::user.coin;
    tap("btn_reward_double");
    driver.wait(1);
    EXPECT_TRUE(house.takeSent("sign_reward"));
    EXPECT_EQ(PD::user.coin, before);
    EXPECT_TRUE(shown("btn_reward_double"));
    EXPECT_TRUE(panel()->find("claims")->enabled());
}

// The server has granted it, and its answer came too late for the phone.
TEST_F(SignTest, WhatWasGrantedWithoutAnAnswerIsNotOfferedAgain) {
    EXPECT_EQ(play(R"(reply AD {"result":1,"message":"没有广告"})"), "");
    open();
    tap("selectLayou");
    EXPECT_EQ(play("delay sign_reward 20"), "");
    const double before = PD::user.coin;
    tap("btn_reward");
    EXPECT_TRUE(driver.waitUntil([&] { return PD::user.coin > before && !shown("btn_reward"); }, 30));
    EXPECT_TRUE(driver.waitUntil([&] { return house.game.check() == ""; }, 5)) << house.game.check();
}

TEST_F(SignTest, TheTickCountsTodaysAmountUpAndDown) {
    week(0, 2, day(0, 1, 1, coins(3)) + "," + day(1, 0, 1, coins(5)) + "," + day(0, 0, 1, coins(7)));
    open();
    EXPECT_EQ(amount(2), "x10");
    for (const auto& [flower, plate] : {std::pair{"node_1", "sign/blue_bg.png"}, {"node_2", "sign/yellow_bg.png"}})
        EXPECT_EQ(panel()->find(flower)->find<Image>("bg")->picture(), plate);  // today's shines
    EXPECT_TRUE(shown("node_1/img_yilingqu"));                                  // without the advert, and all the same
    EXPECT_FALSE(shown("node_1/img_yiguoqi"));
    tap("selectLayou");
    driver.wait(1);
    EXPECT_EQ(amount(2), "x5");
    EXPECT_TRUE(shown("btn_reward"));
    tap("selectLayou");
    driver.wait(0.1);
    EXPECT_NE(amount(2), "x10");
    driver.wait(0.4);
    EXPECT_EQ(amount(2), "x10");
    EXPECT_EQ(amount(3), "x7");

    // New data in the middle of the counting: the cells are others by then.
    tap("selectLayou");
    SignDataMg::initSignData(SignDataMg::signData);
    driver.wait(1);
    EXPECT_EQ(amount(2), "x5");
}

TEST_F(SignTest, AWindowThatOpensByItselfStaysOnlyForAReason) {
    week(2, 2, day(1, 2, 1, coins(5)));
    SignDataMg::requestData();
    driver.wait(0.5);
    open(R"({"isPop":true})");
    EXPECT_FALSE(panel());

    // Unseen, it would keep all other windows from opening.
    SignDataMg::signData = {};
    EXPECT_EQ(play("fail sign_index"), "");
    open(R"({"isPop":true})");
    EXPECT_FALSE(panel());

    // Opened by the player, it can be left without any data.
    open();
    tap("btn_close");
    EXPECT_FALSE(panel());
}

// The week's end holds what is not for sale; who has the effect by then sees gold in its place.
struct SignedWeek : SignTest {
    void claims(int days, const std::string& sixth, const char* brings, const char* stamp, bool had = false) {
        change([=](Json& account) {
            account.set("sign", {{"day", 0}, {"days", days}, {"claimed", 0}});
            if (days > 5) giveSkin(account, 2002);
            if (had) giveSkin(account, 9);
        });
        open();
        std::string week = "每日签到 ";
        for (int day = 0; day < 5; ++day) {
            const Goods prize = Economy::goods("sign.week." + std::to_string(day));
            week += "x" + std::to_string(prize.gold + prize.diamonds) + " 第" + std::to_string(day + 1) + "天 ";
        }
        EXPECT_EQ(driver.text("SignPanel"), week + sixth + "第6天 第7天 · 惊喜大奖 立即领取");
        EXPECT_TRUE(shown("node_5/img_yilingqu"));
        EXPECT_FALSE(shown(stamp));
        tap("btn_reward");
        EXPECT_TRUE(house.takeSent("1400002 click " + std::to_string(11 + days)));
        driver.wait(1.2);
        EXPECT_TRUE(driver.text("rewardPanel3").starts_with(brings)) << driver.text("rewardPanel3");
        driver.wait(1);
        EXPECT_TRUE(shown(stamp));
    }
};
TEST_F(SignedWeek, TheSixthDayBringsAnEffect) { claims(5, "", "x1 爱心泡泡 确定", "node_6/img_yilingqu"); }
TEST_F(SignedWeek, TheLastDayBringsASkin) { claims(6, "x2000 ", "x1 抹茶兔兔 确定", "day_7/img_yilingqu"); }
TEST_F(SignedWeek, WhoHasThatSkinGetsItsPieces) {
    claims(6, "x2000 ", "已拥有 x1 抹茶兔兔 转为抹茶兔兔碎片×10 确定", "day_7/img_yilingqu", true);
}

// The sixth day of the first week brings a kill effect, or gold to who has it.
struct SignedSixTimes : AskedServer {
    static constexpr int kEffect = 2002, kGold = 1, kEffectComes = 4;
    static constexpr int kPlain = 0, kAgain = 1, kMultiple = 2;

    void begin(bool had, Json sign) {
        server.deleteAccount("100001");
        ask("userInfo");
        if (had) giveSkin(account(), kEffect);
        account().set("sign", std::move(sign));
    }
    bool claim(int way) { return ask("sign_reward", {{"signt", way}})["code"] == 0; }
    int64_t shown() { return ask("sign_index")["data"]["sign"][5]["reward"][0]["type"].integer(); }
};

TEST_F(SignedSixTimes, WhoHasItsEffectGetsTheGoldForAnAdvertToo) {
    const Json before{{"day", 0}, {"days", 5}, {"claimed", 0}};
    struct {
        bool had;
        std::vector<int> ways;
        int64_t gold, shown;
    } cases[] = {
        {true, {kPlain, kAgain}, 4000, kGold}, {true, {kMultiple}, 4000, kGold}, {false, {kPlain}, 0, kEffectComes}};
    for (const auto& one : cases) {
        begin(one.had, before);
        const int64_t gold = wallet("gold");
        for (int way : one.ways) EXPECT_TRUE(claim(way));
        for (int way : {kPlain, kAgain, kMultiple}) EXPECT_FALSE(claim(way));
        EXPECT_EQ(wallet("gold"), gold + one.gold);
        EXPECT_TRUE(account()["skins"]["owned"].contains(kEffect));
        EXPECT_EQ(shown(), one.shown);
        now += kDay;
        EXPECT_EQ(shown(), one.shown);
    }
}

TEST_F(SignedSixTimes, AnAdvertDoublesDiamondsAsItDoublesGold) {
    for (const auto& ways : {std::vector{kPlain, kAgain}, {kMultiple}}) {
        begin(false, {{"day", 0}, {"days", 2}, {"claimed", 0}});
        const int64_t gold = wallet("gold"), diamonds = wallet("diamonds");
        for (int way : ways) EXPECT_TRUE(claim(way));
        EXPECT_EQ(wallet("diamonds"), diamonds + 2 * 20);
        EXPECT_EQ(wallet("gold"), gold);
    }
}

// What an older server wrote down today: that the day was claimed, once or wholly.
TEST_F(SignedSixTimes, AnOlderRecordOfTodayIsNotPaidAgain) {
    for (int claimed : {1, 2}) {
        begin(true, {{"day", gameDay(now)}, {"days", 6}, {"claimed", claimed}, {"week", {{"5", claimed}}}});
        const int64_t gold = wallet("gold");
        EXPECT_FALSE(claim(kPlain));
        EXPECT_FALSE(claim(kMultiple));
        EXPECT_EQ(claim(kAgain), claimed == 1);  // the advert's half, which was owed
        EXPECT_FALSE(claim(kAgain));
        EXPECT_EQ(wallet("gold"), gold + (claimed == 1 ? 2000 : 0));
    }
}

TEST_F(SignTest, GarbageIsSurvived) {
    for (const char* data : {R"("no")", "false", R"({"sign":[{"today":1},7,null]})",
                             R"({"sign":[{"today":"1","reward":[{"type":4,"val":-1}]}],"reward_multiple":-3})"}) {
        EXPECT_EQ(play(std::string(R"(reply sign_index {"code":0,"data":)") + data + "}"), "");
        open();
        tap("btn_close");
    }
}
}  // namespace
