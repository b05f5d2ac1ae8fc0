// Tests the skin house: making skins, putting them on and improving them, and what the server stores.
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "server/Economy.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/User.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/toast.h"

namespace {
// Skin ids. The pieces of a skin lie in the bag under its id plus 1000: 1011 belongs to the tiger,
// 1008 to the fox.
constexpr int kFox = 8, kTiger = 11;

// Most tests prepare the server's account, open the house at one of its tabs, and then compare the
// screen with the account. The tabs are 1 for skins, 2 for effects, 3 for evolving, 4 for pendants
// and 5 for themed skins. The game holds its own copy of the worn skin, gold and diamonds, so a
// test that changes these in the account often sets them in PD as well.
class SkinHouse : public LoggedIn {
protected:
    // Opens the first tab at the tiger, which a new account doesn't own.
    void open() {
        EXPECT_EQ(play(R"(open SkinShop {"tab": 1, "skinId": 11})"), "");
        driver.wait(1);
    }
    // Sends the request without the screen. The same request makes a skin that the player lacks
    // and evolves one that he owns. The callback writes to a local variable, so the reply has to
    // arrive within the second waited; without a reply the result is false.
    bool upgrade(int skin) {
        bool done = false;
        Machine::requestMsg("skinUpgrade", {{"skinId", skin}}, [&](const Reply& reply) { done = reply.ok(); });
        driver.wait(1);
        return done;
    }
};
}  // namespace

TEST_F(SkinHouse, PutsOnASkinAndAKillEffect) {
    // The effect is added before the house opens, so that the second tab offers it for use.
    change([](Json& account) { account.ensure("skins").ensure("owned").push(2003); });
    open();
    EXPECT_EQ(driver.text("skinName"), "元气小虎");
    EXPECT_FALSE(driver.shown("wear"));
    EXPECT_EQ(play("drag skin_3/tap 112 0"), "");  // two places at once
    driver.wait(1);
    EXPECT_EQ(driver.text("skinName"), "栗子小狐");
    tap("wear");
    driver.wait(1);
    EXPECT_EQ(PD::user.skinID, kFox);
    // The game's own value has changed above; this shows that the server has stored the choice
    // too.
    EXPECT_EQ(account()["skins"]["worn"], Json(kFox));
    EXPECT_TRUE(driver.shown("inBattle"));
    tap("tab_2");
    driver.wait(1);
    // The effects page previews the winner in the skin that was just put on, hence the pictures of
    // skin 8.
    expectMatch("winner", "fight_skin_8_4.png * fight_skin_8_1.png fair/shades ", picturesIn(driver.node("winner")));
    tap("EffectsPage/cell_2/btn_use");
    driver.wait(1);
    EXPECT_EQ(PD::user.fightSkin, 2003);
}

TEST_F(SkinHouse, MakesAndEvolvesASkinWithItsPieces) {
    // The tiger has quality 4. This sets the price in pieces, and below it also the factor for the
    // gold.
    const int64_t pieces = Economy::ofQuality("price.pieces", 4), each = Economy::amount("evolve.pieces");
    auto hold = [&](int64_t held) { change([&](Json& account) { account.ensure("bag").set("1011", held); }); };
    // One piece too few: the server must refuse and must not add the skin.
    hold(pieces - 1);
    EXPECT_FALSE(upgrade(kTiger));
    EXPECT_FALSE(account()["skins"]["owned"].contains(kTiger));
    // Enough to make the skin and then evolve it exactly once. The last request must therefore
    // fail for lack of pieces.
    hold(pieces + each);
    EXPECT_TRUE(upgrade(kTiger));
    EXPECT_TRUE(account()["skins"]["owned"].contains(kTiger));
    EXPECT_EQ(account()["skins"]["levels"]["11"].integer(), 0);
    const int64_t gold = account()["wallet"]["gold"].integer();
    EXPECT_TRUE(upgrade(kTiger));
    // The first evolution leads from 0 straight to 2, since a skin that was never evolved counts
    // as level 1.
    EXPECT_EQ(account()["skins"]["levels"]["11"].integer(), 2);
    EXPECT_EQ(account()["bag"]["1011"].integer(), 0);
    EXPECT_EQ(account()["wallet"]["gold"].integer(), gold - Economy::amount("evolve.gold") * 4);
    EXPECT_FALSE(upgrade(kTiger));
}

TEST_F(SkinHouse, AddsASetBonusOnceItIsActivated) {
    open();
    // The sums stay hidden while no bonus is active.
    EXPECT_FALSE(driver.shown("sums"));
    tap("activate");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("activate"));
    EXPECT_EQ(driver.text("totals"), "初始长度 +10");
    tap("help");
    driver.wait(1);
    // The totals add up the bonuses by kind, while the help lists where each comes from. With one
    // active set, both show the same 10.
    EXPECT_EQ(driver.text("sources"), "森林派对 +10");
}

TEST_F(SkinHouse, PaysTheGoldBonusOfSetsAfterAMatch) {
    // Plays one match on the server and returns the gold it paid. If no reply comes within the
    // second after settling, the result is 0.
    auto goldFor = [&](int64_t length) {
        int64_t gold = 0;
        // The answer isn't needed, but the server must know of the match before it is settled.
        Machine::requestMsg("fight_start", {}, [](const Reply&) {});
        driver.wait(25);  // until the match is long enough for this length
        Machine::requestMsg("settleWJ", {{"len", length}, {"kill", 1}, {"rank", 1}},
                            [&](const Reply& reply) { gold = reply.data()["cur_reward"]["nggold"].integer(); });
        driver.wait(1);
        return gold;
    };
    const int64_t basePay = goldFor(4000);
    change([](Json& account) {  // the fifth and the sixth theme add 3 % each
        account.ensure("skins").set("owned", Json::list({1, 205, 206, 207, 209, 210, 211, 212}));
        // The owned skins alone aren't enough for the bonus: the steps record which bonuses of
        // each theme were activated.
        account.ensure("skins").ensure("steps").set("5", Json::list({3})).set("6", Json::list({4}));
    });
    // If the first match paid nothing, the comparison below would hold for a second match without
    // pay as well.
    EXPECT_GT(basePay, 0);
    // Two bonuses of 3 % make 6 %. The limit of 5 % leaves room for rounding, yet a single bonus
    // falls short: with a base of 1000, both give 1060, one gives 1030, and 1050 is required.
    EXPECT_GE(goldFor(4001), basePay + basePay * 5 / 100);
}

TEST_F(SkinHouse, HidesItsButtonsIfNoSkinsWereLoaded) {
    // The login may have loaded the themes already, so they are dropped here. Otherwise the
    // refused request would go unnoticed.
    PD::skinThemeData = {};
    EXPECT_EQ(play(R"(reply skinThemeList {"code":5,"message":"稍后再试"})"), "");
    open();
    for (const char* button : {"wear", "make", "get", "activate"}) EXPECT_FALSE(driver.shown(button)) << button;
}

TEST_F(SkinHouse, OpensTheTabThatImprovesTheWornSkin) {
    change([](Json& account) { account.ensure("skins").ensure("owned").push(501); });
    // The fox is an ordinary skin and evolves on the third tab. Skin 501 is a themed one and
    // improves on the tab with the petals.
    for (auto [worn, nodeOfTab] : {std::pair{kFox, "evolve"}, {501, "petals"}}) {
        // The game and the server must agree on the worn skin, so it is set in both.
        PD::setSkinID(worn);
        change([worn = worn](Json& account) { account.ensure("skins").set("worn", worn); });
        tap("btn_change_skin");
        driver.wait(1);
        EXPECT_TRUE(driver.shown(nodeOfTab)) << worn;
        tap("btn_close");
        driver.wait(1);
    }
}

TEST_F(SkinHouse, KeepsTheEvolveTabClosedIfThereIsOnlyTheDefaultSkin) {
    // Only the default skin 1 is left, and it doesn't count as one that can evolve.
    change([](Json& account) { account.ensure("skins").set("owned", Json::list({1})).set("worn", 1); });
    open();
    tap("tab_3");
    EXPECT_EQ(driver.text("TipPanel"), "还没有可以进化的皮肤");
    // The tap brings only the message: the first tab stays open, and nothing of the evolve tab
    // shows.
    EXPECT_TRUE(driver.shown("carousel"));
    EXPECT_FALSE(driver.shown("developBtn"));
    driver.wait(0.5);
    // The refused tab must not block the others.
    tap("tab_2");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("EffectsPage/list"));
}

// A guide shows the player how to put on his first skin. It appears once, and only on the tab where he can do that.
TEST_F(SkinHouse, GuidesThePlayerToHisFirstSkin) {
    // The guide is due, and the fox is the skin it should point at.
    PD::setFuncState(PD::funcEnums::ActSkinHouse, PD::funcLockStateEnums::Guide);
    PD::lockShinId = kFox;
    EXPECT_EQ(play(R"(open SkinShop {"tab": 2})"), "");
    driver.wait(2);
    // The second tab has no skin to put on, so the guide has to hold back here without being used
    // up.
    EXPECT_FALSE(driver.shown("GameGuidePanel"));
    tap("tab_1");
    driver.wait(1);
    // The house opened without a skin id, so it is the guide that moves the carousel to the fox.
    EXPECT_EQ(driver.text("skinName"), "栗子小狐");
    EXPECT_EQ(play("expect text GameGuidePanel 点这里，*穿上你的新皮肤！*"), "");
    // Showing the guide is what ends it, whether or not the player follows it.
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::ActSkinHouse), PD::funcLockStateEnums::End);
}

// While the guide dims the screen, it shows a bright copy of the skin. When it has closed, the skin itself is visible
// again.
TEST_F(SkinHouse, ShowsTheSkinBrightlyDuringTheGuide) {
    // Counts the carousel cells whose own skin is hidden. The guide hides exactly one, the skin it
    // copies, so that it isn't drawn twice.
    const auto hiddenSkins = [&] {
        return std::ranges::count_if(driver.node("carousel")->children(),
                                     [](const Ref<Node>& cell) { return !cell->find("skin")->visible(); });
    };
    // The three ways in which the guide can go: a tap beside its button, removal by other code,
    // and a tap on the button. Each must bring the hidden skin back.
    for (const std::string ending : {"elsewhere", "removed", "wear"}) {
        SCOPED_TRACE(ending);
        // The state must be set again in each round, because showing the guide ends it.
        PD::setFuncState(PD::funcEnums::ActSkinHouse, PD::funcLockStateEnums::Guide);
        PD::lockShinId = kFox;
        EXPECT_EQ(play(R"(open SkinShop {"tab": 1})"), "");
        // An assertion, since the next lines use the guide's nodes without checking them.
        ASSERT_TRUE(driver.waitFor("GameGuidePanel/wear"));
        EXPECT_EQ(hiddenSkins(), 1);
        EXPECT_FALSE(driver.node("GameGuidePanel/lit")->children().empty());
        if (ending == "elsewhere") driver.tapAt({1290, 400});
        else if (ending == "removed") driver.node("GameGuidePanel")->remove();
        else tap("GameGuidePanel/wear");
        driver.wait(0.5);
        EXPECT_FALSE(driver.shown("GameGuidePanel"));
        EXPECT_EQ(hiddenSkins(), 0);
        tap("SkinShop/btn_close");
        driver.wait(1);
    }
}

// If the hall's guide has led the player here, or if he has won his first skin since, the house begins with that skin,
// once. Otherwise, it opens the tab where the worn skin evolves.
TEST_F(SkinHouse, BeginsWithTheFirstSkinOnce) {
    using Lock = PD::funcLockStateEnums;
    // The player wears 13 and owns two more skins besides the default one, so the house has a
    // choice to make.
    constexpr int kOlder = 17, kNew = 205, kWorn = 13;
    change([](Json& account) { account.ensure("skins").set("owned", Json::list({1, kWorn, kOlder, kNew})); });
    // Lets the game load the owned skins that were just changed on the server.
    PD::requestSkinDatas();
    struct Case {
        int lock;
        int64_t won;  // 0: none, or forgotten in a restart
        bool beginsWithSkin;
    };
    // The house begins with the skin if the hall's guide is still open, in the state Guide or
    // FirstIn, or if a won skin is remembered. With neither, it goes to the evolve tab.
    for (const Case& testCase :
         {Case{Lock::Guide, kNew, true}, Case{Lock::FirstIn, 0, true}, Case{Lock::End, kNew, true},
          Case{Lock::End, 0, false}, Case{Lock::Locked, 0, false}}) {
        SCOPED_TRACE(testing::Message() << testCase.lock << " " << testCase.won);
        // An earlier case may have put the new skin on, so both sides return to the old one.
        change([](Json& account) { account.ensure("skins").set("worn", kWorn); });
        PD::setSkinID(kWorn);
        PD::setFuncState(PD::funcEnums::ActSkinHouse, testCase.lock);
        PD::lockShinId = testCase.won;
        driver.wait(2);  // the hall shows its guide
        tap("btn_change_skin");
        driver.wait(1);
        EXPECT_EQ(driver.shown("carousel"), testCase.beginsWithSkin);
        EXPECT_EQ(driver.shown("GameGuidePanel"), testCase.beginsWithSkin);
        if (testCase.beginsWithSkin) {
            tap("GameGuidePanel/wear");
            driver.wait(1);
            // This also holds for the case without a remembered skin: the house then has to pick
            // 205 by itself and not 17, the other one that isn't worn.
            EXPECT_EQ(account()["skins"]["worn"], Json(kNew));
        }
        tap("SkinShop/btn_close");
        driver.wait(1);
        tap("btn_change_skin");
        driver.wait(1);
        // Whatever the first visit showed, the second one goes to the evolve tab.
        EXPECT_TRUE(driver.shown("developBtn"));
        tap("SkinShop/btn_close");
        driver.wait(1);
    }
    // The guide isn't repeated if the player leaves without putting the skin on.
    PD::lockShinId = kOlder;
    // The first visit starts with the skin and is left without putting it on. That alone must use
    // up the memory of it, so the second visit no longer shows the carousel.
    for (bool isFirstVisit : {true, false}) {
        tap("btn_change_skin");
        // Short on purpose: the player leaves at once, and the visit must count all the same.
        driver.wait(0.3);
        EXPECT_EQ(driver.shown("carousel"), isFirstVisit);
        tap("SkinShop/btn_close");
        driver.wait(1);
    }
}

// The player wins his first skin and puts it on in the same visit. The next visit has nothing to show.
TEST_F(SkinHouse, ShowsNoGuideIfTheFirstSkinIsWorn) {
    // The game remembers the won skin, but the player puts it on with the ordinary button and not
    // through the guide. This has to clear the memory as well.
    PD::lockShinId = kFox;
    EXPECT_EQ(play(R"(open SkinShop {"tab": 1, "skinId": 8})"), "");
    driver.wait(1);
    tap("wear");
    driver.wait(1);
    tap("btn_close");
    driver.wait(1);
    tap("btn_change_skin");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("developBtn"));
}

// If the player makes his first skin in the house, the guide waits until he has closed the panel that presents it.
TEST_F(SkinHouse, ShowsANewSkinBeforeItsGuide) {
    // Exactly the pieces for the tiger, so that the button for making it works once.
    change([](Json& account) { account.ensure("bag").set("1011", Economy::ofQuality("price.pieces", 4)); });
    PD::setFuncState(PD::funcEnums::ActSkinHouse, PD::funcLockStateEnums::Guide);
    PD::lockShinId = kTiger;
    EXPECT_EQ(play(R"(open SkinShop {"tab": 1})"), "");
    driver.wait(1);
    tap("make");
    driver.wait(3);
    // Three seconds are ample for the guide to open. It must still wait, because the panel with
    // the new skin covers the button it points at.
    EXPECT_FALSE(driver.shown("GameGuidePanel"));
    tap("GetSkinPanel/sureBtn");
    ASSERT_TRUE(driver.waitFor("GameGuidePanel/wear"));
    // The panel that usually follows a new item must not come up together with the guide.
    EXPECT_FALSE(driver.shown("UpDressPanel"));
}

TEST_F(SkinHouse, KeepsTheChosenSkinOfASmallSetInTheMiddle) {
    // Pieces for skin 213, the first of this set.
    change([](Json& account) { account.ensure("bag").set("1213", 10); });
    // The house opens at another skin of the set, so that the choice of the first one below is a
    // real move.
    EXPECT_EQ(play(R"(open SkinShop {"tab": 1, "skinId": 216})"), "");
    driver.wait(1);
    EXPECT_EQ(driver.text("skinName"), "胡桃将军");
    tap("skin_0/tap");
    driver.wait(1);
    tap("make");
    driver.wait(1);
    EXPECT_TRUE(account()["skins"]["owned"].contains(213));
    // Making the skin loads the list again. The carousel must stay at the chosen skin and not fall
    // back to the one the house was opened with.
    EXPECT_EQ(driver.text("skinName"), "泡澡小鸭");
}

TEST_F(SkinHouse, ShowsADotIfAThemedSkinIsAffordable) {
    const struct {
        int step, stepStones, awakeningStones, gold;
        // At step 5, the next step costs 7 step stones and 5000 gold; at step 6, it costs 3
        // awakening stones and 30000 gold. Each row without a dot lacks just one stone or one
        // coin. The spare 9 of the other kind show that the wrong stones don't count.
        bool hasDot;
    } cases[] = {{5, 7, 0, 5000, true},  {5, 6, 9, 5000, false},  {5, 7, 9, 4999, false},
                 {6, 0, 3, 30000, true}, {6, 9, 2, 30000, false}, {6, 9, 3, 29999, false}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testing::Message() << testCase.step << " " << testCase.stepStones << " "
                                        << testCase.awakeningStones << " " << testCase.gold);
        change([&](Json& account) {
            account.ensure("skins").set("owned", Json::list({1, 501})).ensure("forms").set("501", testCase.step);
            account.ensure("bag").set("45023", testCase.stepStones).set("45024", testCase.awakeningStones);
            account.ensure("wallet").set("gold", testCase.gold);
        });
        // The dot also depends on the gold that the game itself holds, so it must match the
        // account.
        PD::setCoin(testCase.gold);
        EXPECT_EQ(play(R"(open SkinShop {"tab": 5})"), "");
        driver.wait(1);
        EXPECT_EQ(driver.shown("ThemedPage/cell_0/redPoint"), testCase.hasDot);
        // The dot of the tab repeats that of the skin, so the player finds it from any other tab.
        EXPECT_EQ(driver.shown("tab_5/dot"), testCase.hasDot);
        tap("SkinShop/btn_close");
        driver.wait(0.5);
    }
}

TEST_F(SkinHouse, EvolvesASkinOrSaysWhatIsMissing) {
    constexpr int kShake = 2;
    // The gold for one evolution grows with the quality of the skin.
    const int64_t pieces = Economy::amount("evolve.pieces"), gold = Economy::amount("evolve.gold") * qualityOf(kShake);
    const struct {
        int64_t pieces, gold;
        const char* tip;
        // The rows miss one piece, then one coin, then nothing. Each expects its own message, and
        // only the last expects a dot.
        bool canEvolve = false;
    } cases[] = {{pieces - 1, gold, "草莓奶昔碎片不足，无法进化"},
                 {pieces, gold - 1, LG::coinbuzu},
                 {pieces, gold, "草莓奶昔进化到2级", true}};
    PD::setSkinID(kShake);
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.tip);
        change([&](Json& account) {
            // The default skin is put at level 10, the highest. Otherwise it might be able to
            // evolve too and light the dot in the wrong cases.
            account.ensure("skins")
                .set("owned", Json::list({1, kShake}))
                .set("worn", kShake)
                .ensure("levels")
                .set("1", 10);
            account.ensure("bag").set("1002", testCase.pieces);
            account.ensure("wallet").set("gold", testCase.gold);
        });
        PD::setCoin(double(testCase.gold));
        EXPECT_EQ(play(R"(open SkinShop {"tab": 3})"), "");
        driver.wait(1);
        EXPECT_EQ(driver.shown("EvolvePage/redPoint"), testCase.canEvolve);
        EXPECT_EQ(driver.shown("tab_3/dot"), testCase.canEvolve);
        tap("developBtn");
        driver.wait(0.5);
        EXPECT_EQ(driver.text("TipPanel"), testCase.tip);
        while (!Panels::layer()->children().empty()) Panels::layer()->children().back()->remove();
        // Lets the message fade, so that the next case can't read the old one.
        driver.wait(3);
    }
}

TEST_F(SkinHouse, OpensAPetalAfterThePopupsHaveClosed) {
    change([](Json& account) {
        account.ensure("skins").ensure("owned").push(501);
        // Enough stones for the next step of skin 501.
        account.ensure("bag").set("45023", 20);
    });
    EXPECT_EQ(play(R"(open SkinShop {"tab": 5})"), "");
    driver.wait(1);
    // The size of an open petal, measured before anything moves. The animation must return to
    // exactly this value.
    const double openScale = driver.node("petal_1")->scaleX();
    tap("btn_act");
    EXPECT_TRUE(driver.waitFor("UpDressPanel"));
    // A petal that gets smaller marks the start of its animation. Nothing was tapped to close the
    // popups, so they must have gone by themselves at this point.
    EXPECT_TRUE(driver.waitUntil([&] { return driver.node("petal_1")->scaleX() < openScale; }));
    for (const char* popup : {"UpDressPanel", "UpLevel", "UpRank"}) EXPECT_FALSE(driver.shown(popup)) << popup;
    driver.wait(1);
    EXPECT_EQ(driver.node("petal_1")->scaleX(), openScale);
}

TEST_F(SkinHouse, AsksBeforeDiscardingABetterAttribute) {
    // The fox needs stones in the bag, or a new attribute can't be requested at all.
    change([](Json& account) {
        account.ensure("skins").set("worn", kFox);
        account.ensure("bag").set("45025", 9);
    });
    PD::setSkinID(kFox);
    // The reply offers attribute 402 with 500 against the present 101 with 6. The value of 500 is
    // shown as +5%, so the page divides it by 100 here.
    const std::string better =
        R"(reply upgradeEntry {"code":0,"data":{"id":101,"picture":6,"upgradeId":402,"upgradePicture":500}})";
    tap("btn_change_skin");
    driver.wait(1);
    tap("xlbtn");
    // Nothing has been offered yet, so there is nothing to refuse or accept.
    EXPECT_FALSE(driver.shown("goRefreshBtn"));
    EXPECT_FALSE(driver.shown("changeBtn"));
    EXPECT_EQ(play(better), "");
    tap("refreshBtn");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("upImg"));
    EXPECT_FALSE(driver.shown("downImg"));
    // While an offer is open, the plain refresh button gives way to two others: one discards the
    // offer, the other accepts it.
    EXPECT_FALSE(driver.shown("refreshBtn"));
    EXPECT_EQ(driver.text("newVal"), "+5%");
    // Empties the record of sent lines, so that the loop below sees only what the next tap causes.
    app.sent();
    tap("goRefreshBtn");
    driver.wait(1);
    EXPECT_EQ(play("expect text DialogPanel *你确定要这样做吗*"), "");
    // The question alone must not send the request, as its reply would replace the better
    // attribute.
    for (const std::string& line : app.sent()) EXPECT_EQ(line.find("upgradeEntry"), std::string::npos);
    tap("Button_confirm");  // takes the better attribute
    EXPECT_TRUE(app.takeSent("*replaceEntry*\"skinId\":8*"));
}

TEST_F(SkinHouse, OffersStonesForThreeAdsADayAndInTheShop) {
    playAll({"open AttributeAcquire", "wait 0.5"});
    // The remaining number falls from 3 to 1, and each round watches one ad and confirms the
    // reward.
    for (const char* tip : {"今日剩余3次", "今日剩余2次", "今日剩余1次"}) {
        EXPECT_EQ(driver.text("comNum"), tip);
        tap("comBtn");
        ASSERT_TRUE(driver.waitFor("sureBtn"));
        driver.wait(0.5);
        tap("sureBtn");
        driver.wait(1);
    }
    // The three ads above are dropped from the record. The check for an ad below then covers the
    // fourth tap only.
    app.sent();
    // The fourth tap gets a message instead of an ad. The second button with this name leads to
    // the shop and has no such limit.
    playAll({"tap comBtn", "expect text TipPanel 次数已用完", "wait 0.5", "tap comBtn#2", "wait for revivePanel"});
    EXPECT_FALSE(app.takeSent("phone AD"));
    playAll({"tap btn_cancel", "wait 0.5", "tap AttributeAcquire/btn_close", "wait 0.5"});
    PD::setSkinID(kFox);
    // With this configuration a tap on the number of stones must go straight to the shop, without
    // the panel that offers the ad.
    playAll({R"(reply holeConf {"code": 0, "data": {"type": "3"}})",  // the shop is the only source
             "account skins.worn 8", R"(open SkinShop {"tab": 3})", "wait 1", "tap xlbtn", "tap txtNum",
             "wait for revivePanel", "expect no AttributeAcquire", "expect no ActCenterPanel"});
}

// The page keeps its old list, and its buttons still work.
TEST_F(SkinHouse, KeepsTheOldListIfLoadingFails) {
    change([](Json& account) { account.ensure("skins").ensure("owned").push(501); });
    EXPECT_EQ(play(R"(open SkinShop {"tab": 5})"), "");
    driver.wait(1);
    // The first visit fills the list. The title is kept to notice later that the page has moved
    // on.
    const std::string first = driver.text("title");
    tap("tab_1");
    driver.wait(1);
    // Set only after the first load, so that the page has an old list to keep when it loads again.
    EXPECT_EQ(play("fail ni_theme"), "");
    tap("tab_5");
    driver.wait(1);
    tap("btn_next");
    driver.wait(0.5);
    // The next button can only change the title if the old list is still there.
    EXPECT_NE(driver.text("title"), first);
}

// A worn pendant on loan comes off when it expires. The game also tells the game server.
TEST_F(SkinHouse, TakesOffAnExpiredPendant) {
    change([](Json& account) {
        account.ensure("skins").ensure("owned").push(3001);
        // The end of a loan is stored in milliseconds since 1970, so 1 is long past.
        account.ensure("skins").ensure("until").set("3001", 1);
    });
    // The game still believes that the pendant is worn. Opening the tab must correct this.
    PD::setPendantID(3001);
    EXPECT_EQ(play(R"(open SkinShop {"tab": 4})"), "");
    driver.wait(1);
    EXPECT_EQ(PD::user.pendantID, 0);
    EXPECT_EQ(play(R"(expect sent game*pendant_id*:0}*)"), "");
}

TEST_F(SkinHouse, ScrollsToTheTopAfterAPendantWasMade) {
    // Pieces for the pendant that is made below.
    change([](Json& account) { account.ensure("bag").set("3512", 60); });
    EXPECT_EQ(play(R"(open SkinShop {"tab": 4})"), "");
    driver.wait(2);
    TableView* list = nullptr;
    // Climbs from a cell to the list that contains it. The cell need not be a direct child, so
    // each parent is tried until one is a list or the root is passed.
    for (Node* node = driver.node("PendantsPage/cell_0"); node && !list; node = node->parent())
        list = dynamic_cast<TableView*>(node);
    ASSERT_TRUE(list);
    // The cell to tap lies far down, and the test needs a position other than the top for its last
    // check.
    list->setPercent({0, 100});
    tap("PendantsPage/cell_11/btn_make");
    driver.wait(1);
    EXPECT_EQ(list->percent().y, 0);
}

TEST_F(SkinHouse, ShowsThePutOnPendantAfterALostReply) {
    // The server receives the request to put on a pendant, but its reply is lost. The final clear
    // ends the disturbance, so that the game can find out the true state afterwards.
    for (const char* line : {"account skins.owned [1,2,3001,3002]", R"(open SkinShop {"tab": 4})", "wait 1",
                             "lose set_pendant", "tap btn_use", "wait 1", "clear"})
        EXPECT_EQ(play(line), "");
    // After one second the game has no answer yet and must not claim success.
    EXPECT_FALSE(driver.shown("btn_worn"));
    // By now the game must have noticed the loss and asked again, without another tap.
    driver.wait(4);
    EXPECT_TRUE(driver.shown("btn_worn"));
}

TEST_F(SkinHouse, WearsAndUnlocksAThemedSkinOnLoan) {
    change([](Json& account) {
        account.ensure("skins").ensure("owned").push(504);
        // In milliseconds, 4e12 lies in the year 2096, so the loan can't expire during the test.
        account.ensure("skins").ensure("until").set("504", int64_t(4e12));
        account.ensure("bag").set("1504", 60);
    });
    // Sends one request and returns the whole reply, including its code. The answer is captured by
    // reference, so it has to arrive during the wait.
    auto request = [this](const char* link, Json params) {
        Json answer;
        Machine::requestMsg(link, std::move(params), [&](const Reply& reply) { answer = reply.json; });
        driver.wait(1);
        return answer;
    };
    EXPECT_EQ(request("set_ni_skin", {{"skinId", 504}})["code"], 0);
    EXPECT_NE(request("set_ni_skin", {{"skinId", 505}})["code"], 0);  // the player hasn't reached this form yet
    // The 60 pieces turn the loan into property. The skin stays at the form it was lent in and
    // doesn't advance to 505.
    EXPECT_EQ(request("ni_skin_upgrade", {{"skinId", 504}})["data"]["niThemeAttr"]["current"]["id"], 504);
    // An end of 0 means that the skin no longer expires.
    EXPECT_EQ(account()["skins"]["until"]["504"], 0);
    EXPECT_EQ(account()["bag"]["1504"], 0);
}

TEST_F(SkinHouse, EndsALoanWhileTheAppIsInTheBackground) {
    change([](Json& account) {
        account.ensure("skins").ensure("owned").push(kFox);
        account.ensure("skins").ensure("until").set(std::to_string(kFox),
                                                    PD::getServerTime() + int64_t(3 * 3600 * 1000));
    });
    EXPECT_EQ(play(R"(open SkinShop {"tab": 1, "skinId": 8})"), "");
    driver.wait(2);
    EXPECT_EQ(driver.text("time"), "剩余3小时");
    // 7300 seconds pass in the background. Of the 10800 a little under 3500 are left, about 58.3
    // minutes, and the display rounds up to 59.
    EXPECT_EQ(play("background 7300"), "");
    driver.wait(2);
    EXPECT_EQ(driver.text("time"), "剩余59分钟");
    // Another 3600 seconds exceed what is left, so the loan ends while the game isn't running.
    EXPECT_EQ(play("background 3600"), "");
    driver.wait(3);
    // The skin stays in view, but its time and the button to wear it are gone, as for a skin the
    // player doesn't own.
    EXPECT_EQ(driver.text("skinName"), "栗子小狐");
    EXPECT_FALSE(driver.shown("time"));
    EXPECT_FALSE(driver.shown("wear"));
}

// After a skin was made, its pieces are gone, and the same button would evolve it next. So a second tap must not send
// another request, even if the new list fails to load.
TEST_F(SkinHouse, MakesASkinOnlyOnce) {
    // Skin 504 costs 60 pieces, so with 900 the server could accept a second request. The game
    // itself has to prevent it.
    change([](Json& account) { account.ensure("bag").set("1011", 900).set("1504", 900); });
    open();
    // Each row names the tab, its button, and the request that loads the list again afterwards.
    for (auto [tab, button, link] : {std::tuple{"tab_1", "make", "skinThemeList"}, {"tab_5", "btn_act", "ni_theme"}}) {
        tap(tab);
        driver.wait(1);
        if (std::string_view(tab) == "tab_5") tap("cell_1");
        driver.wait(1);
        // The list can't be renewed after the skin was made, so the page still shows the old state
        // with the old button.
        EXPECT_EQ(play("fail " + std::string(link)), "");
        app.sent();
        tap(button);
        driver.wait(3);
        // Whether a panel appears depends on the tab, so these taps may fail and their results are
        // ignored.
        play("try tap sureBtn");
        driver.wait(0.5);
        for (const char* popup : {"UpDressPanel", "UpLevel", "UpRank"}) {
            play("try tap " + std::string(popup) + "/touch");
            driver.wait(0.5);
        }
        play("try tap " + std::string(button));
        driver.wait(1);
        int requests = 0;
        // The two tabs use different requests for making a skin. The search minds upper and lower
        // case, so neither name is found inside the other.
        for (const std::string& line : app.sent())
            requests += line.find("skinUpgrade") != line.npos || line.find("ni_skin_upgrade") != line.npos;
        EXPECT_EQ(requests, 1) << tab;
        play("clear");
    }
}

TEST_F(SkinHouse, OpensFromTheDressPanelOfTheProfile) {
    EXPECT_EQ(play("open UserInfoPanel"), "");
    driver.wait(2);
    tap("HomePage/dress");
    driver.wait(1);
    tap("pendantWay/upBtn");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("btn_view"));
    // The way into the house must close the profile, or it would lie over the house.
    EXPECT_FALSE(driver.shown("UserInfoPanel"));
}

TEST_F(SkinHouse, SaysThatTheHighestLevelIsReached) {
    // Each value is set to the end of its scale: level 10 for the fox, form 18 for skin 501, and
    // large sums for the dress and VIP levels. The pages must then say so and offer no button for
    // a next level that doesn't exist.
    playAll({"account skins.owned [1,8,501]",
             "account skins.levels.8 10",
             "account skins.forms.501 18",
             "account skins.worn 8",
             "account user.dress_val 1000000",
             "account recharge.total 500000",
             R"(open SkinShop {"tab": 3})",
             "wait 1",
             "tap EvolvePage/cell_1",
             "expect text EvolvePage *10级 当前属性 * 已进化到最高级",
             "expect no developBtn",
             "tap tab_5",
             "expect text ThemedPage 月兔仙子·满月 * 当前属性 * 已达最高品质",
             "expect no btn_act",
             "wait 0.5",
             "tap ThemedPage/dressBtn",
             "expect text FashionPanel 300级 已达最高等级 *",
             "wait 0.5",
             "tap getJLBtn",
             "expect text FashionAward 300级 * 已达最高等级 *",
             "wait 0.5",
             "tap FashionAward/btn_close",
             "open VipPrivilegePanel",
             "expect text VipPrivilegePanel *已满级 已经是最高等级啦 *"});
}

TEST_F(SkinHouse, ShowsAThemesChestUntilItIsOpened) {
    change([](Json& account) { account.ensure("skins").set("owned", Json::list({1, 2})); });
    open();
    // Two skins are picked in the chest before it is confirmed. What it gave is then presented in
    // two panels, one after the other, and only when both are closed is the chest looked for
    // again.
    playAll({"tap SkinsPage/chest", "wait 0.5", "tap cell3/addBtn", "wait 0.5", "tap cell2/addBtn", "wait 0.5",
             "tap SkinSelectedChestPanel/btnOk", "wait 2", "tap GetSkinPanel/sureBtn", "wait 1",
             "tap GridPanel/sureBtn", "wait 1", "expect no SkinsPage/chest"});
}

TEST_F(SkinHouse, FoldsTheWheelOfThemes) {
    open();
    // The house is open already, so its display has to follow the change by itself.
    PD::setDiamond(77);  // as after a purchase
    EXPECT_EQ(driver.text("SkinShop/diamond/num"), "77");
    for (bool isFolded : {true, false}) {
        tap("fold");
        driver.wait(0.5);
        // When the wheel is folded, its themes must not take taps. After the second tap on the
        // fold button they do again.
        EXPECT_EQ(driver.tap("theme_1/tap"), !isFolded);
        driver.wait(1);
        // In the folded round the tap missed, so the tiger is still shown. In the other the house
        // has changed to a skin of the tapped theme.
        EXPECT_EQ(driver.text("skinName") == "元气小虎", isFolded);
    }
}

TEST_F(SkinHouse, OpensTheShopsAndForgetsTheTriedOnSkin) {
    // One diamond less than the effect below costs, so that its button leads to the shop.
    PD::setDiamond(79);
    // Kept in a variable because the list below holds only a pointer to its text.
    const std::string tooLittle = toast(LG::coinbuzu);
    // Follows the player through the shops first: each display of a currency and each purchase he
    // can't afford opens the fitting one. The last part picks another theme for the pendants. A
    // change to the effects and back keeps that theme, but a visit to the first tab brings back
    // the one shown at the start.
    playAll({"account skins.owned [1,2,212]",
             "account wallet.diamonds 79",
             "account user.dress_val 90000",
             "account skins.worn 212",
             R"(open SkinShop {"tab": 2})",
             "wait 1",
             "tap SkinShop/coin",
             "wait for ActCenterPanel",
             "wait 0.5",
             "tap ActCenterPanel/closeBtn",
             "wait 0.5",
             "tap SkinShop/diamond",
             "wait for ShopPanel",
             "wait 0.5",
             "tap ShopPanel/close",
             "wait 0.5",
             "tap EffectsPage/cell_1/btn_buy",  // costs 80 diamonds
             "wait for ShopPanel",
             "wait 0.5",
             "tap ShopPanel/close",
             "wait 0.5",
             "tap tab_4",
             "wait 1",
             "tap PendantsPage/cell_0/btn_buy",  // costs gold
             "wait for btn_qr",
             "expect sums",
             "tap btn_qr",
             "wait 1",
             "tap UpDress/touch",
             "wait 0.5",
             "tap PendantsPage/cell_2/btn_buy",
             tooLittle.c_str(),
             "wait for ActCenterPanel",
             "wait 0.5",
             "tap ActCenterPanel/closeBtn",
             "wait 0.5",
             "expect text btn_theme/name 四季来信",
             "tap btn_theme",
             "tap themeRow#4",
             "expect text btn_theme/name 夜市小吃",
             "tap tab_2",
             "wait 0.5",
             "tap tab_4",
             "wait 0.5",
             "expect text btn_theme/name 夜市小吃",
             "tap tab_1",
             "wait 0.5",
             "tap tab_4",
             "expect text btn_theme/name 四季来信"});
}

TEST_F(SkinHouse, ShowsHowLongLoansLast) {
    // Skin 510 and pendant 3006 end at the same moment, but the pages word it differently: the
    // themed page rounds up to 4 days, and the pendants page shows 3 days and 6 hours. Pendant
    // 3009 has less than an hour left and shows minutes. With 60 pieces, the loan of 510 can be
    // turned into property, which removes its time.
    playAll({"account skins.owned [1,510,3006,3009]",
             "account skins.until {\"510\": 1766681200000, \"3006\": 1766681200000, \"3009\": 1766401185000}",
             "account bag.1510 60",
             "account user.dress_val 90000",
             R"(open SkinShop {"tab": 5})",
             "wait 1",
             "tap ThemedPage/cell_3",
             "expect text ThemedPage 灵鹿星君·晨星 👗 +500 剩余4天 出战 * 灵鹿星君 体验 * 60 /60 解锁",
             "expect no ThemedPage/cell_3/lacks",
             "tap costs/tap",
             "expect text awardDetail 灵鹿星君碎片 *",
             "wait 0.5",
             "tap awardDetail/touch",
             "wait 0.5",
             "tap btn_road_1",
             "wait for PassPortPanel",
             "wait 0.5",
             "tap PassPortPanel/btn_close",
             "wait 0.5",
             "tap btn_act",
             "expect text TipPanel 解锁成功",
             "wait 1",
             "tap sureBtn",
             "wait 0.5",
             "tap UpDress/touch",
             "expect text ThemedPage *距觉醒 5次*",
             "expect no ThemedPage/cell_3/validTime",
             "tap tab_4",
             "expect text PendantsPage *清凉风铃 +60 3天6小时 佩戴 * 小福袋 +100 19分钟 佩戴*"});
}

TEST_F(SkinHouse, AddsRecastAttributesToAMatch) {
    change([](Json& account) {
        // Gives the fox a recast attribute with the value 45 in its first slot, as the server
        // would store it.
        account.ensure("skins").set("worn", kFox).ensure("holes").ensure("8").set("1", {{"id", 401}, {"picture", 45}});
    });
    Json offer;
    Machine::requestMsg("endlessSkinShiyong", {}, [&](const Reply& reply) { offer = reply.data()["skinAdd"]; });
    driver.wait(1);
    // The value must exceed 45, so that the recast attribute alone wouldn't pass: it has to be
    // added to the skin's other bonus.
    EXPECT_GT(offer[0]["val"].integer(), 45) << offer.dump();
}

TEST_F(SkinHouse, ShowsWhenTheFamilysBonusExpires) {
    // The data are set in the game directly, without the server. The end time is in seconds here,
    // unlike the milliseconds of the skins on loan.
    PD::tatolAddData = {
        {"list", Json::list({{{"additionId", 1},
                              {"totalAdd", 15},
                              {"suitList", Json::list({{{"name", "家族"},
                                                        {"addition", 15},
                                                        {"isNi", 2},
                                                        {"endTime", PD::getServerTime_Sec() + 7200}}})}}})}};
    Panels::open("TotalBonuses");
    driver.wait(1);
    // About one of the 7200 seconds has passed, so the display, which rounds down, shows 1 hour
    // and 59 minutes.
    EXPECT_EQ(driver.text("TotalBonuses"), "初始长度+15 家族 +15 家族 +15 (1小时59分钟后失效) 收藏加成");
    // More than the two hours of the bonus. The open panel must notice this when the game returns.
    EXPECT_EQ(play("background 7300"), "");
    driver.wait(2);
    EXPECT_EQ(driver.text("TotalBonuses/familyTime"), "已失效");
}

// If a request fails, the player can read the reason.
TEST_F(SkinHouse, ShowsWhyARequestHasFailed) {
    // The account holds enough skins, pieces and stones for the buttons in the table to be usable.
    // If one were missing, the game would stop before it sent the request that should fail.
    playAll({"account skins.owned [1,2,8,9,501,2003,3001]", "account vip.until -1", "account bag.1504 60",
             "account skins.worn 8", "account bag.45023 20", "account bag.1002 50", "account bag.1008 50",
             "account bag.45025 9", "account bag.45019 2",
             "account skins.holes {\"8\": {\"1\": {\"id\": 101, \"picture\": 6, \"upgradeId\": 102, "
             "\"upgradePicture\": 5}}}"});
    // The game's own copies must match the account, since the pages decide by them which buttons
    // to show.
    PD::setSkinID(kFox);
    PD::setVipTime(-1);
    AM::getSoulSnakeData();
    driver.wait(1);
    // Each row names the request that fails and the commands that cause it, separated by
    // semicolons. A command must not contain a semicolon itself.
    const std::pair<const char*, const char*> cases[] = {
        {"kill_list", R"(open SkinShop {"tab": 2})"},
        {"set_skin", R"(open SkinShop {"tab": 2}; tap EffectsPage/btn_use)"},
        {"kill_obtain", R"(open SkinShop {"tab": 2}; tap EffectsPage/cell_1/btn_buy)"},
        {"fight_list", R"(open SkinShop {"tab": 3})"},
        {"skinUpgrade", R"(open SkinShop {"tab": 3}; tap developBtn)"},
        {"upgradeEntry", R"(open SkinShop {"tab": 3}; tap xlbtn; tap goRefreshBtn)"},
        {"replaceEntry", R"(open SkinShop {"tab": 3}; tap xlbtn; tap changeBtn)"},
        {"pendant_list", R"(open SkinShop {"tab": 4})"},
        {"set_pendant", R"(open SkinShop {"tab": 4}; tap PendantsPage/btn_use)"},
        {"pendant_obtain", R"(open SkinShop {"tab": 4}; tap PendantsPage/cell_1/btn_buy)"},
        {"ni_theme_upgrade", R"(open SkinShop {"tab": 5}; tap btn_act)"},
        {"set_ni_skin", R"(open SkinShop {"tab": 5}; tap ThemedPage/setplayBtn)"},
        {"activation", R"(open SkinShop {"tab": 1, "skinId": 8}; tap activate)"},
        {"ni_skin_upgrade", R"(open SkinShop {"tab": 5}; tap ThemedPage/cell_1; tap btn_act)"},
        {"checkMailBoxSkinTheme", R"(open SkinShop {"tab": 1, "skinId": 11})"},
        {"colorful_exchange", "open ShopColorCashPanel; tap ShopColorCashPanel/bg/btn_dh"},
        {"openBox", "open CommonChestPanel {\"chest\": 44101}; tap cell2/addBtn; tap btnOk"},
        {"holeConf", "open AttributeAcquire"},
        {"fashionMain", "open FashionPanel"},
        {"dress_up_reward", "open FashionPanel; tap getJLBtn; tap getJLBtn2"},
        {"snake_feed_feed", "open SoulSnakePanel; tap btn_feed"},
        {"vip_daily_reward", "open VipFreeAdPanel; tap Button_get"},
        {"yi_yuan_index", "open oneYuanRecharge"},
        {"new_user_bag", "open NewPeopleRewardPanel"},
        {"first_rechange", "open FirstRechange"},
        {"mall_list", "open FirstRechange"},
        {"gift_bag_preview", "open ExchangeCodeInput; type TextField_1 x; tap Button_confirm"},
    };
    for (const auto& [link, lines] : cases) {
        SCOPED_TRACE(link);
        // The name of the request is part of the error message. So the message on the screen
        // proves which request it came from.
        EXPECT_EQ(play(std::string("reply ") + link + R"( {"code": 5, "message": "没有)" + link + "\"}"), "");
        std::istringstream commands{std::string(lines)};
        // Splits the commands at the semicolons and skips the space behind each: "open A; tap B"
        // becomes "open A" and "tap B".
        for (std::string line; std::getline(commands >> std::ws, line, ';');) {
            EXPECT_EQ(play(line), "");
            driver.wait(0.7);
        }
        EXPECT_EQ(driver.text("TipPanel"), std::string("没有") + link);
        // Ends the prepared failure, so that it can't disturb the next row.
        EXPECT_EQ(play("clear"), "");
        while (!Panels::layer()->children().empty()) Panels::layer()->children().back()->remove();
        driver.wait(3);  // until the toast has gone
    }
}

TEST_F(SkinHouse, MovesListsAwayFromTheNotch) {
    // Opens the two tabs in turn and returns the left edge of each list in screen coordinates. A
    // list that isn't found gives -1.
    auto listPositions = [this] {
        std::vector<double> positions;
        for (auto [tab, list] : {std::pair{3, "EvolvePage/list"}, {4, "PendantsPage/list"}}) {
            play("open SkinShop {\"tab\": " + std::to_string(tab) + "}");
            driver.wait(1);
            Node* node = driver.node(list);
            positions.push_back(node ? node->worldPoint({0, 0}).x : -1);
            tap("btn_close");
            driver.wait(1);
        }
        return positions;
    };
    const Rect safeArea = Stage::safeArea();
    const std::vector<double> before = listPositions();
    // Cuts 60 off the left side. The width shrinks by the same amount, so the right edge stays
    // where it was.
    Stage::setSafeArea({60, 0, safeArea.width - 60, safeArea.height});
    const std::vector<double> after = listPositions();
    // The stage is shared, so its area is restored before the checks and before the next test.
    Stage::setSafeArea(safeArea);
    // The two pages react differently: the evolve list moves by only 20 of the 60, the pendants
    // list by all of them.
    EXPECT_EQ(after[0] - before[0], 20);
    EXPECT_EQ(after[1] - before[1], 60);
}

// If the new price hasn't been loaded, a tap loads it first. So the player never pays more than he sees.
TEST_F(SkinHouse, NeverChargesMoreThanTheShownPrice) {
    change([](Json& account) {
        // Pieces and gold suffice for all evolutions here, so a level that doesn't rise has only
        // the missing price as its cause.
        account.ensure("bag").set("1008", 90);
        account.ensure("wallet").set("gold", 90000);
        account.ensure("skins").set("worn", kFox);
    });
    PD::setSkinID(kFox);
    PD::setCoin(90000);
    EXPECT_EQ(play(R"(open SkinShop {"tab": 3})"), "");
    driver.wait(1);
    // The first evolution still knows its price, as the page was loaded. Only the new price after
    // it can't be fetched.
    EXPECT_EQ(play("fail fight_list"), "");
    tap("developBtn");
    driver.wait(1);
    EXPECT_EQ(play("clear"), "");
    // This tap merely loads the price. The level must still be 2 afterwards, although the player
    // could pay.
    tap("developBtn");
    driver.wait(1);
    EXPECT_EQ(account()["skins"]["levels"]["8"], 2);
    // The new price is on the screen now, so this tap evolves the skin to level 3.
    tap("developBtn");
    driver.wait(1);
    EXPECT_EQ(account()["skins"]["levels"]["8"], 3);
    // After the failed load too, the gold shown must be what the server has left.
    EXPECT_EQ(PD::user.coin, account()["wallet"]["gold"].number());
}
