// The skin house as a player uses it: turning, buying, putting on, and what each leaves at the server.
#include "server/Economy.h"
#include "src/app/Player/Shop.h"
#include "src/app/Tools/Machine.h"
#include "tests/logged_in.h"

namespace {
constexpr int kRabbit = 9, kFox = 8, kTiger = 11;

class SkinHouse : public LoggedIn {
protected:
    void open() {
        tap("btn_change_skin");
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
    bool unlock(int skin, bool pay) {
        bool done = false;
        Machine::requestMsg("skinUpgrade", {{"skinId", skin}, {"pay", pay}},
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

TEST_F(SkinHouse, ASkinCostsItsPiecesOrItsPriceOnce) {
    const int64_t price = Economy::ofQuality("price.skin", 3), pieces = Economy::ofQuality("price.pieces", 4);
    change([&](Json& account) { account.put("wallet").set("diamonds", price - 1); });
    EXPECT_FALSE(unlock(kRabbit, true));
    EXPECT_FALSE(unlock(kTiger, true));  // too rare to be sold
    EXPECT_FALSE(account()["skins"]["owned"].holds(kRabbit));
    change([&](Json& account) {
        account.put("wallet").set("diamonds", price + 1);
        account.put("bag").set("1011", pieces + 2);
    });
    for (int skin : {kRabbit, kTiger}) {
        EXPECT_TRUE(unlock(skin, skin == kRabbit));
        EXPECT_FALSE(unlock(skin, skin == kRabbit));
        EXPECT_TRUE(account()["skins"]["owned"].holds(skin));
    }
    EXPECT_EQ(account()["wallet"]["diamonds"].integer(), 1);
    EXPECT_EQ(account()["bag"]["1011"].integer(), 2);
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
    for (const char* button : {"wear", "make", "buy", "get", "activate"}) EXPECT_FALSE(driver.shown(button)) << button;
}
