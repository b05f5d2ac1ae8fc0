// Tests the revive offers of all modes, and the question whether to spend diamonds.

#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/Revive.h"
#include "src/parts/bag/Bag.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/fight/UseDiamondNotice.h"
#include "tests/harness.h"

namespace {
// Fixture for tests that play the offers like a user. Steps given to play and playAll open panels,
// tap buttons and wait, driver reads what is on screen, and app scripts the server's replies and
// gives back the messages sent. The player data lives in globals under PD, so each test sets the
// values it depends on before it opens a panel. The constructor runs anew before every test.
class ReviveOffers : public ScreenTest {
protected:
    ReviveOffers() {
        PD::user.accid = "me";
        // This is the record that the length in FuhuoPanel3 is measured against: a length of 380
        // gives "120 longer".
        PD::user.topScoreInDJ = 500;
    }
    // Returns the start of the line by which the game tells the arena about a revival.
    static std::string revivalCommand() { return "native " + std::to_string(NativeCommand::updateEndlessFuhuoAdd); }
};
}  // namespace

// Some offers also say how much a revival keeps.
TEST_F(ReviveOffers, CompareTheMatchWithTheRecordOrTheGoal) {
    PD::user.topScoreInSC = 1000;
    // The numbers come from the distance to a mark. FuhuoPanel3 shows 500 - 380 = 120, and at 501
    // it praises a new record instead. FuhuoPanel4 uses the other record: 1000 - 800 = 200.
    // FuhuoPanel8 counts towards 100 percent, so an area of 90 leaves 10.
    for (const auto& [offer, text] :
         {std::pair{R"(FuhuoPanel3 {"reviveCount": 3, "len": 380})", "*再长 120 *"},
          {R"(FuhuoPanel3 {"reviveCount": 3, "len": 501})", "*超过最高纪录啦*"},
          {R"(FuhuoPanel4 {"score": 800, "hitTime": 3, "kept": 80})", "*复活后3秒内不怕火球，长度保留80% *再长 200 *"},
          {R"(FuhuoPanel8 {"reviveCount": 3, "area": 90})", "*只差 10% 就赢了*"},
          {R"(FuhuoPanel11 {"killName": "阿呆", "lenName": "1吨", "len": 1000000, "rank": 7})",
           "*阿呆 *第 7 名 *1吨 *40% *85%*"}}) {
        // Takes the characters before the first space, so "FuhuoPanel3 {...}" yields
        // "FuhuoPanel3", the name under which the text is looked up.
        const std::string panel(offer, std::string(offer).find(' '));
        EXPECT_EQ(play(std::string("open ") + offer), "");
        EXPECT_EQ(play("expect text " + panel + " " + text), "");
        root->removeChildren();
    }
}

TEST_F(ReviveOffers, CloseAfterTheCountdownOrIfThePlayerDeclines) {
    // The number is the length of the countdown in seconds. Each offer is checked half a second
    // before and half a second after it, for example at 9.5 and 10.5 seconds.
    for (const auto& [offer, seconds] :
         {std::pair{R"(FuhuoPanel3 {"reviveCount": 3, "len": 380})", 10}, {R"(FuhuoPanel4 {"score": 800})", 6}}) {
        const std::string open = std::string("open ") + offer, panel(offer, std::string(offer).find(' '));
        EXPECT_EQ(play(open), "");
        driver.wait(seconds - 0.5);
        EXPECT_TRUE(driver.shown(panel));
        driver.wait(1);
        EXPECT_FALSE(driver.shown(panel));
        EXPECT_EQ(play(open), "");
        // Stays far below the countdown, so only the tap can have closed the panel.
        driver.wait(0.4);
        playAll({"tap text_skip", ("expect no " + panel).c_str()});
    }
}

// A VIP has more revivals by ad. The second revival brings the same bonus to all players.
TEST_F(ReviveOffers, ShowBonusAndPriceOfTheNextRevival) {
    // The rows of addition_attribute are picked by the revivals already used. With 2 of 3 left,
    // one is used, so row 1 applies: 10, 500 and 5. The middle value is in hundredths of a
    // percent, which makes 500 show as 5%.
    PD::endlessFuhuoData.data = Json::parse(R"({"times": 3, "video_times": 2, "vip_video_times": 4, "spend": 20,
                                                "addition_attribute": [[0, 0, 0], [10, 500, 5], [30, 900, 7]]})");
    PM.advOpen = true;
    PD::user.noAdTime = 0;
    // The reply has to be scripted before BD::init, which loads the bag.
    app.script("backpack", {.body = {{"code", 0}, {"data", Json::list()}}});
    BD::init();  // the player has no revive cards
    for (const bool vip : {false, true}) {
        PD::user.isVip = vip;
        EXPECT_EQ(play(std::string("open FuhuoPanel3 ") + (vip ? R"({"reviveCount": 6})" : R"({"reviveCount": 2})")),
                  "");
        playAll({"expect text FuhuoPanel3 *吸收范围+10 击杀吸收+5% 加速+5 *",
                 vip ? "expect text text_count (0/6)" : "expect text text_count (0/2)"});
        root->removeChildren();
    }
    PD::user.isVip = false;
    // With no revivals left, paying is not possible either, and the button leads to the ad-free
    // offer.
    playAll({R"(open FuhuoPanel3 {"reviveCount": 0})", "wait 0.5", "tap btn_pay", "wait for VipFreeAdPanel"});
    root->removeChildren();
    app.sent();
    // The panel closes even when the ad fails, so its absence proves nothing about a revival. That
    // is why the sent messages are checked too.
    playAll({R"(open FuhuoPanel3 {"reviveCount": 2})", "wait 0.5", "fail AD", "tap btn_free", "wait 3", "clear",
             "expect no FuhuoPanel3"});
    EXPECT_FALSE(app.takeSent(revivalCommand())) << "revived, although the ad failed";
    PD::user.surviveReviveDiamond = 10;
    app.script("survive_resurrection", {.body = {{"code", 0}, {"data", {{"spend", 10}, {"nextSpend", 35}}}}});
    // The order matters: 10 is the price set above, and 35 is the nextSpend from the reply to the
    // first payment.
    for (const char* price : {"10", "35"}) {
        playAll({R"(open FuhuoPanel4 {"score": 9})", "wait 0.5"});
        EXPECT_EQ(driver.text("text_diamond"), price);
        playAll({"tap btn_pay", "try tap btn_confirm", "wait 1", "expect no FuhuoPanel4"});
    }
}

// Without revivals, each button opens the shop with the ad-free time, except the yellow one of a VIP.
TEST_F(ReviveOffers, SayWhenTheFreeRevivalsAreUsedUp) {
    for (PD::ReviveCost* cost : {&PD::endlessFuhuoData, &PD::bigFightFuhuoData, &PD::bapingFuhuoData})
        cost->data = {{"times", 3}, {"video_times", 2}, {"vip_video_times", 4}, {"spend", 20}};
    PM.advOpen = true;
    PD::user.noAdTime = 0;
    for (const char* panel : {"FuhuoPanel3", "FuhuoPanel6", "FuhuoPanel8"}) {
        // Only a player without VIP and with nothing left sees the other label and no ad icon. A
        // VIP keeps both even at zero.
        for (const auto& [isVip, left, words] :
             {std::tuple{false, 1, "免费复活"}, {false, 0, "特权复活"}, {true, 1, "免费复活"}, {true, 0, "免费复活"}}) {
            SCOPED_TRACE(std::string(panel) + (isVip ? ", VIP, " : ", ") + words);
            PD::user.isVip = isVip;
            const bool sellsVip = !isVip && left == 0;
            const std::string open = std::string("open ") + panel + " " + Json{{"reviveCount", left}}.dump();
            playAll({open.c_str(), "wait 1.5"});
            EXPECT_EQ(driver.text("text_free"), words);
            EXPECT_EQ(driver.shown("btn_free/img_ad"), !sellsVip);
            // The remaining steps are about used-up revivals, so cases with one left stop here.
            if (left > 0) {
                root->removeChildren();
                continue;
            }
            playAll({"tap btn_free", "expect text TipPanel 本局免费复活次数已用完", "wait 3"});
            EXPECT_EQ(driver.shown("VipFreeAdPanel"), sellsVip);
            root->removeChildren();
            driver.wait(1);
            playAll({open.c_str(), "wait 0.5", "try tap btn_pay", "try tap btn_card",
                     "expect text TipPanel 本局免费复活次数已用完", "wait for VipFreeAdPanel"});
            // The flag is set before the event, so that whatever handles it already finds a VIP.
            // The offer still on screen has to change its label and icon without being reopened.
            PD::user.isVip = true;
            Events::dispatch("vipBought");
            EXPECT_EQ(driver.text("text_free"), "免费复活");
            EXPECT_TRUE(root->find("btn_free/img_ad")->visible());
            root->removeChildren();
        }
    }
    PD::user.isVip = false;
}

// The rounds build on each other, because totalAddData keeps the sum between offers. It is emptied
// before and after the test so that no bonus leaks in or out.
TEST_F(ReviveOffers, AddUpTheBonusesOfAllRevivals) {
    PD::endlessFuhuoData.data = Json::parse(
        R"({"times": 3, "video_times": 3, "spend": 20, "addition_attribute": [[0, 0, 0], [10, 500, 5], [30, 900, 7]]})");
    PD::endlessFuhuoData.totalAddData = {};
    PM.advOpen = true;
    PD::user.noAdTime = 0;
    // Each offer shows the next bonus and, apart from it, what was gained before. The command sent
    // carries the new sum: 10 + 30 = 40, 500 + 900 = 1400 and 5 + 7 = 12.
    for (const auto& [left, text, bonuses] :
         {std::tuple{3, "*免费复活 (0/3) *", "[0,0,0]"},
          {2, "复活加成 *吸收范围+10 击杀吸收+5% 加速+5 *", "[10,500,5]"},
          {1, "复活加成 *吸收范围+30 击杀吸收+9% 加速+7 *已获得加成 *+10 *+5% *+5 *", "[40,1400,12]"}}) {
        EXPECT_EQ(play("open FuhuoPanel3 " + Json{{"reviveCount", left}}.dump()), "");
        driver.wait(0.5);
        EXPECT_EQ(play(std::string("expect text FuhuoPanel3 ") + text), "");
        playAll({"tap btn_free", "wait 1", "expect no FuhuoPanel3"});
        EXPECT_TRUE(app.takeSent(revivalCommand() + " {\"fuhuoAttr\":" + bonuses + ",\"fuhuoType\":0}"));
    }
    PD::endlessFuhuoData.totalAddData = {};
}

// The player can switch the question off for the rest of the day.
TEST_F(ReviveOffers, AskBeforeDiamondsAreSpent) {
    int paid = 0;
    // The callback stands for the payment. It runs after the player confirms, or without a
    // question once that is switched off.
    const auto pay = [&] {
        AM::showUseDiamondNotice(20, [&] { ++paid; });
        driver.wait(0.5);
    };
    // The second date repeats all steps, which pass only if the choice of the day before no longer
    // counts.
    for (const char* day : {"clock \"2026-12-24 12:00:00\"", "clock \"2026-12-25 12:00:00\""}) {
        paid = 0;
        playAll({day});
        pay();
        playAll({"expect text UseDiamondNotice *20*", "tap UseDiamondNotice/CheckBox", "tap btn_confirm", "wait 0.5"});
        EXPECT_EQ(paid, 1);
        pay();
        // The first tap on the box left the question on, so it appeared again here. This second
        // tap switches it off, and the third payment goes through unasked.
        playAll({"tap UseDiamondNotice/CheckBox", "tap btn_confirm", "wait 0.5"});
        EXPECT_EQ(paid, 2);
        pay();
        EXPECT_FALSE(driver.shown("UseDiamondNotice"));
        EXPECT_EQ(paid, 3);
    }
}

// If the player has too few diamonds, the shop opens. Any other refusal ends the match.
TEST_F(ReviveOffers, HandleRefusedPayments) {
    PD::endlessFuhuoData.data = Json::parse(R"({"times": 3, "video_times": 2, "vip_video_times": 4, "spend": 20})");
    PD::user.noAdTime = 0;
    app.script("backpack", {.body = {{"code", 0}, {"data", Json::list()}}});
    BD::init();
    int ended = 0;
    Events::listen(root, TM::UPDATE_FINISH, [&](const Event&) { ++ended; });
    // The lack of diamonds has to come first: ended is never set back, so it must still be 0 in
    // that round and 1 after the other refusal.
    for (const bool lacksDiamonds : {true, false}) {
        app.script("fight_resurrection",
                   {.body = {{"code", lacksDiamonds ? ReplyCode::moneyMissing : 5}, {"message", "不行"}}});
        playAll({R"(open FuhuoPanel3 {"reviveCount": 2})", "wait 0.5", "tap btn_pay"});
        // The result of the tap is ignored, so a missing question does not fail the test.
        driver.tap("btn_confirm");  // the question whether to spend diamonds, unless it is switched off
        playAll({"expect text TipPanel 不行", "wait 1"});
        EXPECT_EQ(driver.shown("ShopPanel"), lacksDiamonds);
        EXPECT_EQ(driver.shown("FuhuoPanel3"), lacksDiamonds);
        EXPECT_EQ(ended, !lacksDiamonds);
        root->removeChildren();
    }
    // If the price arrives late, the panel shows it then.
    PD::user.surviveReviveDiamond.reset();
    // The price arrives after one second. The check after half a second therefore finds no price,
    // and the later step finds 25.
    app.script("survival_resurrection_popup",
               {.action = ServerScript::Action::delay, .body = {{"code", 0}, {"data", {{"spend", 25}}}}, .seconds = 1});
    // Switches the question back on for this account, because the steps below read the price from
    // it.
    AM::saveLocalData("Skip_Use_Diamond_Notice_" + PD::user.accid, 0);
    playAll({R"(open FuhuoPanel4 {"score": 9})", "wait 0.5"});
    EXPECT_EQ(driver.text("text_diamond"), "");
    playAll({"expect text text_diamond 25", "tap btn_pay", "expect text UseDiamondNotice *25*"});
    root->removeChildren();
    driver.wait(0.1);
    PD::user.surviveReviveDiamond.reset();

    PD::user.isVip = true;  // a VIP must use the free revivals first
    playAll(
        {R"(open FuhuoPanel3 {"reviveCount": 3})", "wait 0.5", "tap btn_pay", "expect text TipPanel 请使用免费复活"});
    PD::user.isVip = false;
}
