// Tests the skins that the game offers on trial before a match.
#include "engine/io/Storage.h"
#include "engine/text/Text.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/TrialSkin.h"
#include "tests/logged_in.h"
#include "tests/looks.h"

namespace {
class TrialSkinOffer : public LoggedIn {
protected:
    TrialSkinOffer() {
        change([](Json& account) {  // the next match has an offer
            account.ensure("history").set("matches", 6);
        });
    }
    // A failed ASSERT leaves just this method, and the test goes on. The wait of a second matters,
    // because the change button ignores a tap that comes right after the window has opened.
    void open() {
        Hall::enterEndlessGame();
        ASSERT_TRUE(driver.waitFor("EndlessSkinSYPanel/btn_use"));
        driver.wait(1);
    }
    // Returns the texts on the three reels.
    std::string reelTexts() {
        std::string result;
        // The first child of each place is its reel. Cells out of sight are skipped, and each name
        // is followed by a space, so the expected texts end with one.
        for (const char* reelParent : {"place_1", "place_2", "place_3"}) {
            Node* reel = Panels::layer()->find(reelParent)->children()[0];
            for (const Ref<Node>& cell : reel->children())
                if (cell->visible()) result += cell->find<Text>("name")->text() + " ";
        }
        return result;
    }
};

// Offers skin 16 with a single attribute, so the third reel stops at "空潜能". The first change is
// priced at 100 coins.
constexpr const char* kOffer = R"(reply endlessSkinShiyong {"code":0,"data":{"matchId":"m1","trialSkinId":"16",
    "skinIds":["10","16","13"],"attrs":["1","2","3"],"attrIds":[2],"refreshGold":100,"skinLv":3}})";
// Charges 100 coins and sets the next price to 5 diamonds, which the button shows with another
// picture. The skin id is a number here and a string in the offer, and both forms have to work.
constexpr const char* kOther = R"(reply refreshQianNeng {"code":0,"data":{"costGold":100,"refreshGold":0,
    "refreshDiamonds":5,"trialSkinId":13,"attrIds":[3,1],"trialAdd":[{"id":1}]}})";
}  // namespace

TEST_F(TrialSkinOffer, TakesAPaidChangeIntoTheMatch) {
    playAll({kOffer, kOther});
    open();
    EXPECT_EQ(reelTexts(), "击杀吸收 小火龙 空潜能 ");
    EXPECT_EQ(driver.text("btn_change/text"), "100换一换");
    EXPECT_EQ(picturesIn(driver.node("btn_change/line")), "hall/money_1.png ");
    const double coins = PD::user.coin;
    tap("btn_change");
    driver.wait(1);
    EXPECT_EQ(PD::user.coin, coins - 100);
    EXPECT_FALSE(driver.shown("EndlessSkinSYPanel/btn_close"));
    // Together with the second above, this is 5.8 seconds after the tap. One more second, and all
    // reels have stopped.
    driver.wait(4.8);  // two reels have stopped, the third is still turning
    tap("btn_use");
    EXPECT_EQ(driver.text("TipPanel"), "请等待转动结束");
    driver.wait(1);
    EXPECT_EQ(reelTexts(), "加速 彩虹独角 吸收范围 ");
    EXPECT_EQ(driver.text("btn_change/text"), "5换一换");
    EXPECT_EQ(picturesIn(driver.node("btn_change/line")), "hall/money_2.png ");
    EXPECT_EQ(play("expect text EndlessSkinSYPanel *移动速度+10%*吸收范围+20%*"), "");
    // Drops what was sent so far, so that the checks below see just the messages that follow the
    // tap on "use".
    app.sent();
    tap("btn_use");
    ASSERT_TRUE(reach("skip"));
    // These are the attributes from the paid change, [3, 1], not the [2] of the first offer. The
    // skin below is likewise 13 and not 16.
    EXPECT_TRUE(app.takeSent("1200501 click 3,1"));
    EXPECT_TRUE(app.takeSent("1200501 click 11"));
    EXPECT_TRUE(app.takeSent("fight_start*\"is_trial\":1"));
    EXPECT_EQ(PD::gameTryOutSkinId, 13);
    EXPECT_EQ(PD::gamePotentialAdd.size(), 2u);
}

// The refusal also names a cost of 100. It must not be charged, because the code isn't 0, and the
// reels keep the first offer.
TEST_F(TrialSkinOffer, ARefusedChangeCostsNothing) {
    playAll({kOffer, R"(reply refreshQianNeng {"code":7,"message":"请稍后","data":{"costGold":100}})"});
    open();
    const double coins = PD::user.coin;
    tap("btn_change");
    driver.wait(0.5);
    EXPECT_EQ(driver.text("TipPanel"), "请稍后");
    EXPECT_EQ(PD::user.coin, coins);
    EXPECT_EQ(reelTexts(), "击杀吸收 小火龙 空潜能 ");

    PD::setCoin(99);  // too little for a change, so the game sends no request
    driver.wait(2);
    // Drops the request of the refused change, which would otherwise be found by the last check.
    app.sent();
    tap("btn_change");
    driver.wait(0.2);
    EXPECT_EQ(driver.text("TipPanel"), LG::coinbuzu);
    EXPECT_FALSE(app.takeSent("refreshQianNeng"));
}

// Doesn't use open(), because its wait would hide the case: the first tap comes as soon as the
// button is there. The second tap, a second later, shows that the button does work.
TEST_F(TrialSkinOffer, DoubleTapThatOpensTheWindowPaysForNothing) {
    Hall::enterEndlessGame();
    ASSERT_TRUE(driver.waitFor("EndlessSkinSYPanel/btn_change"));
    tap("btn_change");
    driver.wait(1);
    EXPECT_FALSE(app.takeSent("refreshQianNeng"));
    tap("btn_change");
    driver.wait(0.1);
    EXPECT_TRUE(app.takeSent("refreshQianNeng"));
}

// The player can begin the match while the paid change is still loading. The price is still charged, once.
TEST_F(TrialSkinOffer, DoesNotMakeThePlayerWaitForAChange) {
    playAll({"delay refreshQianNeng 8"});
    open();
    const double coins = PD::user.coin;
    tap("btn_change");
    driver.wait(0.5);
    tap("btn_use");  // does nothing while the change is loading
    EXPECT_FALSE(app.takeSent("phone AD"));
    // Closing the window begins the match without the trial, hence "is_trial" 0, although the
    // change has been ordered.
    tap("EndlessSkinSYPanel/btn_close");
    ASSERT_TRUE(reach("skip"));
    EXPECT_TRUE(app.takeSent("fight_start*\"is_trial\":0"));
    EXPECT_FALSE(PD::gameTryOutSkinId);
    // Outlasts the delay of 8, so the reply arrives during the match. The coins are then compared
    // with those before the tap, which would also reveal a second charge.
    driver.wait(10);
    EXPECT_EQ(PD::user.coin, coins - 100);
}

TEST_F(TrialSkinOffer, WaitsForASlowReplyAndPlaysWithoutOne) {
    playAll({kOffer, "delay endlessSkinShiyong 8"});
    Hall::enterEndlessGame();
    driver.wait(3);
    EXPECT_TRUE(driver.shown("LoadPanel/tip"));
    ASSERT_TRUE(driver.waitFor("EndlessSkinSYPanel/btn_use"));

    // The flag is stored per account. The tests in this file that enter survival clear it first.
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    // Ends the delay and the prepared offer, then lets the requests of both modes fail. A failure,
    // unlike a refusal by the server, must not keep the player from the match.
    playAll({"clear", "fail endlessSkinShiyong", "fail surviveSkinShiyong"});
    for (auto [enter, start] : {std::pair{&Hall::enterEndlessGame, "fight_start*\"is_trial\":0"},
                                {&Hall::enterSurviveGame, "survival_start*\"is_trial\":0"}}) {
        // Leaves the hall and comes back, because the trial window is still open in the first
        // round and the match of the first round is running in the second.
        MainScene::gotoScene(MainScene::skip);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        enter();
        ASSERT_TRUE(reach("skip", 5));
        EXPECT_TRUE(app.takeSent(start));
        EXPECT_NE(driver.text("TipPanel"), "");
    }
}

// Here the server does answer, but says no. The game then begins no match and shows the message,
// and the same mode can be entered again as soon as the server agrees.
TEST_F(TrialSkinOffer, StaysInTheHallAfterARefusalAndCanTryAgain) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    for (auto [enter, refusal] :
         {std::pair{&Hall::enterEndlessGame, R"(reply endlessSkinShiyong {"code":7,"message":"请稍后"})"},
          {&Hall::enterSurviveGame, R"(reply surviveSkinShiyong {"code":7,"message":"请稍后"})"}}) {
        playAll({refusal});
        enter();
        driver.wait(1);
        EXPECT_EQ(driver.text("TipPanel"), "请稍后");
        EXPECT_EQ(MainScene::status, MainScene::hall);
        playAll({"clear"});
        enter();
        EXPECT_TRUE(driver.waitFor("btn_use"));
        driver.wait(1);
        tap("btn_close");
        ASSERT_TRUE(reach("skip"));
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
    }
}

// An ad that ends with result 1 gives no trial, but the window stays usable: "use" asks for
// another ad, and closing it begins a match without the trial.
TEST_F(TrialSkinOffer, CanTryAgainAfterAnUnfinishedAd) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    playAll({kOffer, R"(reply AD {"result":1,"message":"看完才有奖励"})"});
    for (auto [enter, start] : {std::pair{&Hall::enterEndlessGame, "fight_start*\"is_trial\":0"},
                                {&Hall::enterSurviveGame, "survival_start*\"is_trial\":0"}}) {
        enter();
        ASSERT_TRUE(driver.waitFor("btn_use"));
        driver.wait(1);
        tap("btn_use");
        driver.wait(0.7);
        EXPECT_EQ(driver.text("TipPanel"), "看完才有奖励");
        // Drops the request for the first ad, so the check below can only find that of the second.
        app.sent();
        tap("btn_use");
        driver.wait(0.7);
        EXPECT_TRUE(app.takeSent("phone AD"));
        tap("btn_close");
        ASSERT_TRUE(reach("skip"));
        EXPECT_TRUE(app.takeSent(start));
        EXPECT_FALSE(PD::gameTryOutSkinId);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
    }
}

// Skin 5 isn't among the offered ids, and the attributes come as an object instead of a list. The
// window says so and hides the change button, but can still be closed to begin the match.
TEST_F(TrialSkinOffer, ReportsAnOfferThatIsOnNoReel) {
    playAll({R"(reply endlessSkinShiyong {"code":0,"data":{"trialSkinId":5,"skinIds":[],"attrs":{}}})"});
    open();
    EXPECT_EQ(driver.text("TipPanel"), "没有找到皮肤5");
    EXPECT_FALSE(driver.shown("btn_change"));
    tap("EndlessSkinSYPanel/btn_close");
    EXPECT_TRUE(reach("skip"));
}

TEST_F(TrialSkinOffer, BeginsSurvivalOnlyOnce) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    // The delay leaves time in which a second request could slip out. The first check takes the
    // one request away, so the next would find just a repeated one.
    playAll({"delay survival_start 2"});
    Hall::enterSurviveGame();
    ASSERT_TRUE(driver.waitFor("SurviveSkinSYPanel/btn_use"));
    driver.wait(1);
    tap("btn_use");
    ASSERT_TRUE(reach("skip"));
    EXPECT_TRUE(app.takeSent("survival_start*\"is_trial\":1"));
    EXPECT_FALSE(app.takeSent("survival_start"));
    EXPECT_EQ(PD::gameHelmetNum, 1);
    EXPECT_TRUE(PD::gameTryOutSkinId);
}

// During a login, the account isn't known yet, and the game keeps the trial for the last player.
TEST_F(TrialSkinOffer, KeepsATrialOnlyForItsPlayer) {
    const std::string me = PD::user.accid;
    TrialSkin::saveTrial("fight", {{"trialSkinId", 5}});
    // The order matters. The id of a new User stands for the time before the login and leaves the
    // trial alone. Asking as another player discards it for good, so even its owner doesn't get it
    // back in the last step.
    for (const auto& [accid, isKept] : {std::pair{User().accid, true}, {me, true}, {"another", false}, {me, false}}) {
        PD::user.accid = accid;
        EXPECT_EQ(TrialSkin::savedTrial("fight").exists(), isKept) << accid;
    }
}

// If the request that begins the match gets lost, the player needn't watch a second ad.
TEST_F(TrialSkinOffer, KeepsATrialUntilAMatchHasBegunWithIt) {
    Storage::setFlag("firstSuvival_" + PD::user.accid, false);
    const struct {
        const char *link, *mode, *lines;  // the last tap begins a match
    } cases[] = {{"fight_start", "fight", "tap modeWj"},
                 {"big_fight_roomId", "bigFight", "tap modeDld; wait 2; tap 220,400"},
                 {"baping_fight_activityInfo", "pipeline", "tap modeMore; wait 1; tap btn_pipe"},
                 {"survival_start", "survival", "tap modeMore; wait 1; tap btn_survival"}};
    for (const auto& [link, mode, lines] : cases) {
        SCOPED_TRACE(link);
        // Sets the count back in each round, because the match of the round before may have
        // changed it and the offer depends on it.
        change([](Json& account) { account.ensure("history").set("matches", 6); });
        // Plays the steps one by one, split at the semicolons, because a prefix such as "try" has
        // to stand before each of them.
        const auto begin = [&, lines = std::string(lines)](const std::string& prefix) {
            std::istringstream remaining(lines);
            for (std::string line; std::getline(remaining >> std::ws, line, ';');) EXPECT_EQ(play(prefix + line), "");
        };
        play("try tap VipFreeAdPanel/Button_close");  // opens by itself after an ad
        begin("");
        ASSERT_TRUE(driver.waitFor("btn_use"));
        driver.wait(1);
        // The ad is watched and the trial saved, but the request that begins the match is lost.
        // The modes differ in this request, so each case names its own.
        play(std::string("lose ") + link);
        tap("btn_use");
        driver.wait(4);
        EXPECT_TRUE(app.takeSent("phone AD"));
        play("clear");
        EXPECT_TRUE(TrialSkin::savedTrial(mode).exists());
        // Depending on the mode, the trial window may still be open after the loss. If it isn't,
        // the player goes through the menus again.
        if (driver.shown("btn_use")) tap("btn_use");
        else begin("try ");  // "try", because a window of the first attempt may still be open
        ASSERT_TRUE(reach("fight"));
        // The request for the first ad was taken above, so this one would be a second ad.
        EXPECT_FALSE(app.takeSent("phone AD"));
        EXPECT_TRUE(PD::gameTryOutSkinId);
        // The match has begun with the trial, which is now used up.
        EXPECT_FALSE(TrialSkin::savedTrial(mode).exists());
        MainScene::gotoScene(MainScene::hall);
        driver.wait(3);
    }
}
