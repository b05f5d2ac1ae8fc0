// The skin house as a player uses it: turning, making, putting on, and what each leaves at the server.
#include "server/Economy.h"
#include "src/app/Player/Shop.h"
#include "src/app/Tools/Machine.h"
#include "tests/logged_in.h"

namespace {
constexpr int kFox = 8, kTiger = 11;

class SkinHouse : public LoggedIn {
protected:
    void open() {
        EXPECT_EQ(play(R"(open SkinShop {"tab": 1})"), "");
        driver.wait(1);
    }
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << driver.why(); }
    Json account() {
        Json found;
        house.server([&](LocalServer& server) { found = server.account(PD::user.accid); });
        return found;
    }
    void change(const std::function<void(Json&)>& how) {
        house.server([&](LocalServer& server) { how(server.account(PD::user.accid)); });
    }
    bool upgrade(int skin) {
        bool done = false;
        Machine::requestMsg("skinUpgrade", {{"skinId", skin}},
                            [&](const Reply& reply) { done = reply.ok(); });
        driver.wait(1);
        return done;
    }
};
}  // namespace

TEST_F(SkinHouse, ASkinThatIsPutOnIsWornEverywhere) {
    open();
    EXPECT_EQ(driver.text("skinName"), "元气小虎");
    EXPECT_FALSE(driver.shown("wear"));
    EXPECT_EQ(play("drag skin_3/tap 112 0"), "");  // two places at once
    driver.wait(1);
    EXPECT_EQ(driver.text("skinName"), "栗子小狐");
    tap("wear");
    driver.wait(1);
    EXPECT_EQ(PD::user.skinID, kFox);
    EXPECT_EQ(account()["skins"]["worn"], Json(kFox));
    EXPECT_TRUE(driver.shown("inBattle"));
}

TEST_F(SkinHouse, ASkinIsMadeOfItsPiecesAndThenEvolvesByThem) {
    const int64_t pieces = Economy::ofQuality("price.pieces", 4), each = Economy::amount("evolve.pieces");
    auto hold = [&](int64_t held) { change([&](Json& account) { account.put("bag").set("1011", held); }); };
    hold(pieces - 1);
    EXPECT_FALSE(upgrade(kTiger));
    EXPECT_FALSE(account()["skins"]["owned"].holds(kTiger));
    hold(pieces + each);
    EXPECT_TRUE(upgrade(kTiger));
    EXPECT_TRUE(account()["skins"]["owned"].holds(kTiger));
    EXPECT_EQ(account()["skins"]["levels"]["11"].integer(), 0);
    const int64_t gold = account()["wallet"]["gold"].integer();
    EXPECT_TRUE(upgrade(kTiger));
    EXPECT_EQ(account()["skins"]["levels"]["11"].integer(), 2);
    EXPECT_EQ(account()["bag"]["1011"].integer(), 0);
    EXPECT_EQ(account()["wallet"]["gold"].integer(), gold - Economy::amount("evolve.gold") * 4);
    EXPECT_FALSE(upgrade(kTiger));
}

TEST_F(SkinHouse, AReachedStepCountsOnceItIsActivated) {
    open();
    EXPECT_FALSE(driver.shown("sums"));
    tap("activate");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("activate"));
    EXPECT_EQ(driver.text("totals"), "初始长度 +10");
    tap("help");
    driver.wait(1);
    EXPECT_EQ(driver.text("sources"), "森林派对 +10");
}

TEST_F(SkinHouse, WithoutSkinsThereIsNothingToTap) {
    PD::skinThemeData = {};
    EXPECT_EQ(play(R"(reply skinThemeList {"code":5,"message":"稍后再试"})"), "");
    open();
    for (const char* button : {"wear", "make", "get", "activate"}) EXPECT_FALSE(driver.shown(button)) << button;
}
