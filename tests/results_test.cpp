// Tests the results screens of all modes.

#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/player/Events.h"
#include "src/player/Honor.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "tests/harness.h"
#include "tests/looks.h"

namespace {
using Sounds = std::vector<std::string>;

// Runs the results screens as a player would see them. A test scripts the server's replies, opens
// a screen by name with the match's result as JSON, lets the driver's time pass and taps on. It
// then compares texts, pictures, the lines that the app has sent and the player's balance in
// PD::user. Lines from app.sent() are handed out once, so the order of reading them matters, and
// the tests call it just before a step to drop older lines. A test that opens several screens
// closes each with root->removeChildren(). PM, PD and the local data lie outside the fixture,
// which is why some tests put them back at their end.
class Results : public ScreenTest {
protected:
    // The screens find the player's own row by the accid "me", so the results in these tests use
    // it too. The record of 500 is what the lengths 900 and 300 in the first test are measured
    // against.
    Results() {
        PM.isPlayEffect = true;
        PD::user.accid = "me";
        PD::user.topScoreInDJ = 500;
    }
    // Opens a results screen for some seconds, and returns the sounds that were played.
    Sounds soundsOf(const std::string& panel, const Json& finish, double seconds) {
        // Drops what was sent before, so that newSounds() below returns only the sounds of this
        // screen.
        app.sent();
        EXPECT_EQ(play("open " + panel + " " + finish.dump()), "");
        driver.wait(seconds);
        // The screen is closed before the sounds are read, and two more seconds pass. A sound that
        // was still due when the screen closed would show up in the list if it were played after
        // all.
        root->removeChildren();
        driver.wait(2);
        return newSounds();
    }
    Sounds newSounds() {  // since the last call
        Sounds sounds;
        // A line consists of "native", the command's number and the file. With the prefix cut off,
        // "sound/chuxian.mp3" is listed as "chuxian.mp3".
        const std::string prefix = "native " + std::to_string(NativeCommand::playAudio) + " sound/";
        for (const std::string& line : app.sent()) {
            if (line.starts_with(prefix)) sounds.push_back(line.substr(prefix.size()));
        }
        return sounds;
    }
    // The teams are listed by place, so the first argument is the winner. Each team has a single
    // player of length 9, and the third is there only to fill the list.
    static Json teamResult(const char* first, const char* second) {
        auto team = [](const char* accid) { return Json::list({{{"accid", accid}, {"length", 9}}}); };
        return {{"matchList", Json::list({team(first), team(second), team("AI")})}};
    }
    // This mode has no teams: the data is one flat list of players, again with the winner first.
    static Json blackHoleResult(const char* first, const char* second) {
        return {{"data", Json::list({{{"accid", first}}, {{"accid", second}}})}};
    }
};
}  // namespace

TEST_F(Results, PlaySoundsForVictoriesAndRecords) {
    // The seconds are how long the screen stays open before soundsOf() closes it.
    struct Case {
        const char* panel;
        Json finish;
        Sounds sounds;
        double seconds = 3;
    };
    // The lists are compared whole and in order, so an additional sound fails as well as a missing
    // one. In FinishPanel3 the length 900 beats the record of 500 and 300 doesn't, hence one
    // milestone sound and none. The own player's place decides in the first two modes: "me" in
    // second place gets no winner's sound.
    for (const Case& c : {Case{"FinishPanel", teamResult("me", "AI"), {"fight/first.mp3"}},
                          {"FinishPanel", teamResult("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel11", blackHoleResult("me", "AI"), {"chuxian.mp3", "fight/first.mp3"}},
                          // closed before the winner's sound
                          {"FinishPanel11", blackHoleResult("me", "AI"), {"chuxian.mp3"}, 0.4},
                          {"FinishPanel11", blackHoleResult("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel3", {{"len", 900}}, {"arena/milestone.mp3"}},
                          {"FinishPanel3", {{"len", 300}}, {}},
                          {"FinishPanel8", {{"success", true}, {"area", 100}}, {"dld/dld_win.mp3"}},
                          {"FinishPanel8", {{"area", 40}}, {}}})
        EXPECT_EQ(soundsOf(c.panel, c.finish, c.seconds), c.sounds) << c.panel << c.finish.dump() << c.seconds;
}

TEST_F(Results, TeamMatchShowsTheNewTierAndAllPlayers) {
    // The result puts the player in the second of the two tiers defined here, so the screen has to
    // show that tier's name and not the first one's.
    const int newTier = PD::kFirstTier + 1;
    PD::setHonor(Json::list({{{"id", PD::kFirstTier}, {"name", "海螺"}, {"icon", 101}},
                             {{"id", newTier}, {"name", "珍珠"}, {"icon", 102}}}));
    // Makes one team from nicknames. The name 小明 gets the accid "me" and is thereby the own
    // player; for the others the name is also the accid.
    auto team = [newTier](std::initializer_list<const char*> names) {
        Json players = Json::list();
        // The loop variable is a std::string and not a const char*, because == on two pointers
        // would compare addresses instead of the text.
        for (const std::string name : names)
            players.push({{"accid", name == "小明" ? "me" : name},
                          {"nickname", name},
                          {"length", 9},
                          {"selfRank", {{"id", newTier}, {"star", 1}}}});
        return players;
    };
    // The own team is second, and the teams have one, two and three players, so each list can be
    // told from the others.
    const Json teams = Json::list({team({"阿一"}), team({"小明", "阿二"}), team({"阿三", "阿四", "阿五"})});
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", teams}}.dump()), "");
    EXPECT_EQ(play("expect text text_dw 珍珠"), "");
    // Two taps lead past the first two pages to the one with the list. The waits give each page
    // time to accept the next tap.
    playAll({"tap touch", "wait 1", "tap touch", "wait 1"});
    const auto players = [this] { return driver.text("list"); };
    // Without a tap on a team button, the list starts with the player's own team, although it came
    // second.
    EXPECT_THAT(players(), testing::AllOf(testing::HasSubstr("小明"), testing::HasSubstr("阿二")));
    // The own team's button comes last, when another team is on show. Tapped first, it would prove
    // nothing, as its list is already there.
    for (const auto& [button, player] : {std::pair("team_3", "阿五"), {"team_1", "阿一"}, {"team_2", "阿二"}}) {
        tap(button);
        driver.wait(0.5);
        EXPECT_THAT(players(), testing::HasSubstr(player)) << button;
    }
}

TEST_F(Results, TeamMatchShowsWonAndLostStars) {
    // A single tier with five stars gives the five slots, star_1 to star_5, that the loop below
    // looks at.
    PD::setHonor(Json::list({{{"id", PD::kFirstTier}, {"name", "海螺"}, {"icon", 101}, {"star", 5}}}));
    constexpr int kStarsBefore = 3;
    AM::saveLocalData("GRANDING_STAR", kStarsBefore);
    // A star won, no change and a star lost: from 3 stars the match leads to 4, 3 and 2.
    for (const int change : {1, 0, -1}) {
        SCOPED_TRACE(change);
        const Json own{{"accid", "me"},
                       {"starChange", change},
                       {"selfRank", {{"id", PD::kFirstTier}, {"star", kStarsBefore + change}}}};
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
        driver.wait(2);
        // With 3 stars before the match, slots 1 to 3 have star2.png after a win or no change, but
        // only 1 and 2 after a loss. The star that changes has a child node: slot 4 for the won
        // star, slot 3 for the lost one. Without a change, no slot has a child.
        for (int slot = 1; slot <= 5; ++slot) {
            const Image* star = dynamic_cast<Image*>(driver.node("star_" + std::to_string(slot)));
            // The cast gives null if the node is missing or isn't an Image. ASSERT ends the test
            // then, since the next lines use the pointer.
            ASSERT_TRUE(star);
            EXPECT_EQ(star->picture().ends_with("star2.png"), slot <= kStarsBefore + std::min(0, change)) << slot;
            EXPECT_EQ(star->children().empty(), slot != kStarsBefore + std::max(0, change) || change == 0) << slot;
        }
        root->removeChildren();
        EXPECT_EQ(PD::user.star, kStarsBefore + change) << "the hall shows the stars from before the match";
    }
    // King tiers, the highest ones, only show the number of stars. This also holds if the player has just reached one.
    constexpr int kFirstKingTier = 30125;
    // Gives an empty text while the number is hidden, so that one comparison covers both what is
    // shown and whether it is shown.
    const auto starCount = [this] { return driver.shown("king") ? driver.text("king") : ""; };
    // The player stays in a king tier, reaches one, and drops out of one. The last value is the
    // text expected after the change, and it is empty where ordinary stars must appear instead.
    for (const auto& [before, after, number] : {std::tuple{kFirstKingTier, kFirstKingTier, "x4"},
                                                {kFirstKingTier - 1, kFirstKingTier, "x4"},
                                                {kFirstKingTier, kFirstKingTier - 1, ""}}) {
        AM::saveLocalData("GRANDING_RANKID", before);
        // All three rounds report 4 stars and a change of 1, so only the tiers before and after
        // differ.
        const Json own{{"accid", "me"}, {"starChange", 1}, {"selfRank", {{"id", after}, {"star", kStarsBefore + 1}}}};
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
        // Right after opening, the screen still shows the state before the match: "x3" if that was
        // a king tier, otherwise no number. The new state follows within the 1.5 seconds below.
        EXPECT_EQ(starCount(), before == kFirstKingTier ? "x3" : "");
        driver.wait(1.5);
        EXPECT_EQ(starCount(), number);
        // *number is the first character of the expected text, which is zero for an empty one. So
        // the slots are shown exactly when the number isn't.
        EXPECT_EQ(driver.shown("star_1"), !*number);
        root->removeChildren();
        EXPECT_EQ(PD::user.rankId, after);
    }
    // Replaces the king tier and the 3 stars that this test has saved, as local data isn't tied to
    // the fixture object.
    AM::saveLocalData("GRANDING_RANKID", PD::kFirstTier);
    AM::saveLocalData("GRANDING_STAR", 1);
}

// Each mode reports the match, and shows and credits its reward. After an ad, the player can claim a larger one. A
// VIP's length or score counts for more.
TEST_F(Results, CreditTheRewardOfTheMatchAndOfTheClaim) {
    PM.advOpen = true;
    // With a count of 0 the guide for the first endless match would open over the results, as
    // FirstEndlessMatchLeadsToTheClaim shows.
    PD::user.endlessPlayCount = 3;
    // The values are hundredths of a percent. Type 1 adds 5% to the length, so 900 is reported as
    // 945. Type 2 adds 10% to the score, so 479 becomes 526.9 and is cut to 526.
    PD::VIPConfigInfo = Json::parse(
        R"({"lv": 1, "config": [{"lv": 1, "privilege": [{"type": 1, "value": 500}, {"type": 2, "value": 1000}]}]})");
    // The links are the requests for the settlement and for the claim, and the texts are patterns
    // in which * stands for anything. The coins and diamonds are the gain over the whole case,
    // settlement and claim together.
    struct Case {
        const char *screen, *finish, *settleLink, *report, *settlement, *claimLink, *claimReply;
        const char *resultText, *button, *popupText, *popupButton, *textAfterClaim;
        double coins, diamonds;
    };
    // The modes differ in what the claim's reply means. In FinishPanel3 and FinishPanel8 it holds
    // the total: 120 coins, then a reply of 240, end at +240. In FinishPanel4 and FinishPanel6 it
    // comes on top: 119 + 119 = 238, 40 + 90 = 130 and 300 + 300 = 600. The lucky prize of the
    // third case shows 4 diamonds times a rate of 5, which is 20.
    for (const Case& c :
         {Case{
              "FinishPanel3", R"({"len": 900, "kill": 7, "rank": 4})", "settleWJ",
              R"("addedLen":945,"len":900,"rank":4,"kill":7,*)",
              R"({"cur_reward": {"nggold": 120, "diamonds": 3}, "luck_reward_dia": 4,
                   "family_rewards": {"nofamily_reward": "64:20", "joined_reward": "64:50"}})",
              "endlessSettleCurReward",
              R"({"nggold": 240, "diamonds": 6, "familyRewards": {"prop": "64:50"}, "familyProps": [{"userNum": 50}]})",
              "*长度 945 击杀 7 *x120 x3 x20 双倍领取 💎x8 *家族币 x50*", "btn_double",
              "rewardPanel 钻石 x6 金币 x240 家族币 x50 *", "btn_qr", "*x240 x6 x20 金币已翻倍领取 再来一局*", 240, 6},
          {"FinishPanel4", R"({"score": 479, "kill": 3, "serviveTime": 95})", "settleSC",
           R"("addedScore":526,"score":479,"time":95,"kill":3,*)", R"({"cur_reward": {"gold": 119, "diamonds": 1}})",
           "surviveSettleCurReward", R"({"gold": 119, "diamonds": 1})", "*526 击杀 3 *x119 双倍领取 💎1 *", "btn_double",
           "rewardPanel3 x238 金币 x1 钻石 *", "sureBtn", "*x238 x1 奖励已翻倍领取 再来一局*", 238, 1},
          {"FinishPanel3", R"({"len": 800})", "settleWJ", R"("len":800*)",
           R"({"cur_reward": {"nggold": 30, "diamonds": 2}, "layout_type": 2, "luck_reward": true, "luck_reward_dia": 4,
               "luck_reward_rate": 5})",
           "endlessSettleCurReward", R"({"nggold": 70, "diamonds": 22})", "*x30 x2 *💎x20*", "btn_lucky",
           "rewardPanel 钻石 x22 金币 x70 *", "btn_qr", "*x70 x22 金币已翻倍领取 *", 70, 22},
          {"FinishPanel4", R"({"score": 800})", "settleSC", R"("score":800*)",
           R"({"cur_reward": {"gold": 40}, "layout_type": 2, "luck_reward": true,
               "luck_reward_info": {"gold": 90, "diamonds": 7}})",
           "surviveSettleCurReward", R"({"gold": 90, "diamonds": 7})", "*x40 *x7 x90*", "btn_lucky",
           "rewardPanel3 x130 金币 x7 钻石 *", "sureBtn", "*x130 x7 奖励已翻倍领取 *", 130, 7},
          {"FinishPanel6",
           R"({"success": true, "kill": 12, "gameTime": 71, "difficulty": 1, "roomId": 44, "firstName": "阿呆"})",
           "big_fight_settle", R"("gear":1,"score":12,"roomId":44,"gameTime":71,*)",
           R"({"gold": 300, "diamonds": 4, "gameTime": 68})", "big_fight_adSettle", R"({"gold": 300, "diamonds": 4})",
           "击杀 12 用时 01:08 *x300 金币 x4 钻石*", "btn_double", "rewardPanel3 x600*x4*", "sureBtn",
           "*x600 金币 x4 钻石*", 600, 8},
          {"FinishPanel8", R"({"area": 85, "kill": 3, "len": 640, "gameTime": 84})", "more_model_settle",
           R"("len":640,"kill":3,"isWin":0,"gameTime":84,*)",
           R"({"gold": 55, "diamonds": 2, "gameTime": 83, "extraDiamond": 6})", "more_model_adSettle",
           R"({"gold": 110, "diamonds": 8})", "差一点就成功了 85% 击杀 3 用时 00:01:23 *x55 x2 双倍领取 💎+6 *",
           "btn_lucky", "rewardPanel3 x110 金币 x8 钻石 *", "sureBtn", "*x110 x8 已领取 再来一局*", 110, 8}}) {
        SCOPED_TRACE(c.screen);
        // Taken before the screen opens, because the settlement already changes the balance.
        const double coins = PD::user.coin, diamonds = PD::user.diamond;
        // Wraps the data in a reply with code 0, which stands for success.
        auto scriptReply = [&](const char* link, const char* data) {
            app.script(link, {.body = {{"code", 0}, {"data", Json::parse(data)}}});
        };
        auto expectText = [&](const std::string& text) { EXPECT_EQ(play("expect text " + text), ""); };
        // Keeps the last state between calls, which is why the lambda is mutable. app.sent()
        // returns only new lines, so a call that finds no settle_hideFeedAd must still answer with
        // what was sent earlier.
        auto isFeedAdHidden = [&, hidden = false]() mutable {  // the ad beside the results would cover the popup
            for (const std::string& line : app.sent())
                if (line.starts_with("phone settle_hideFeedAd")) hidden = line.find("true") != std::string::npos;
            return hidden;
        };
        // The melee screen has no ad beside its results, so nothing is hidden when its popup
        // opens.
        const bool hasFeedAd = std::string(c.screen) != "FinishPanel6";
        scriptReply(c.settleLink, c.settlement);
        scriptReply(c.claimLink, c.claimReply);
        app.sent();
        EXPECT_EQ(play(std::string("open ") + c.screen + " " + c.finish), "");
        driver.wait(4);
        EXPECT_EQ(play(std::string("expect sent ") + c.settleLink + "*" + c.report), "");
        // Where both sides give a time, the settlement's is shown: the melee reports 71 seconds
        // but shows 01:08 for the server's 68, and FinishPanel8 shows 83 seconds instead of 84.
        expectText(std::string(c.screen) + " " + c.resultText);
        // The settlement's coins are already included here, so any difference after the failed ad
        // would come from the claim.
        const double coinsBeforeClaim = PD::user.coin;
        // Only the first ad fails. That tap must neither send the claim nor change the coins, and
        // the button must stay usable, since the second tap on it gets the reward.
        app.script("AD", {.action = ServerScript::Action::fail, .times = 1});
        tap(c.button);
        driver.wait(1.5);
        EXPECT_EQ(PD::user.coin, coinsBeforeClaim);
        EXPECT_FALSE(app.takeSent(std::string("link ") + c.claimLink));
        tap(c.button);
        driver.wait(1.5);
        expectText(c.popupText);
        EXPECT_EQ(play(std::string("expect sent ") + c.claimLink), "");
        // This must come after the check for the claim's request, because isFeedAdHidden() takes
        // all lines sent so far.
        EXPECT_EQ(isFeedAdHidden(), hasFeedAd);
        tap(c.popupButton);
        driver.wait(0.5);
        EXPECT_FALSE(isFeedAdHidden());
        expectText(std::string(c.screen) + " " + c.textAfterClaim);
        // The claim can be made only once, so its button is gone after the popup.
        EXPECT_FALSE(driver.shown(c.button));
        // Compared with the balance from before the match, so a reward credited twice, or a total
        // added on top of the settlement, is noticed.
        EXPECT_EQ(PD::user.coin, coins + c.coins);
        EXPECT_EQ(PD::user.diamond, diamonds + c.diamonds);
        root->removeChildren();
    }
    // Without this, the bonus would stay in PD and raise the lengths and scores reported
    // afterwards.
    PD::VIPConfigInfo = {};
}

TEST_F(Results, SayWhyThereIsNoReward) {
    const char *limit = "今日奖励次数已达上限", *tooLittle = "再长一点，就有奖励啦";
    // Two reasons in two modes. The replies with no_reward also carry an amount, 9 diamonds or 9
    // gold, to show that the flag wins over it. An amount of 0 without the flag leads to the other
    // text.
    for (const auto& [panel, link, reward, reason] :
         {std::tuple{"FinishPanel3", "settleWJ", R"({"no_reward": true, "diamonds": 9})", limit},
          {"FinishPanel3", "settleWJ", R"({"nggold": 0})", tooLittle},
          {"FinishPanel4", "settleSC", R"({"no_reward": true, "gold": 9})", limit},
          {"FinishPanel4", "settleSC", R"({"gold": 0})", tooLittle}}) {
        SCOPED_TRACE(std::string(panel) + reward);
        const double diamonds = PD::user.diamond;
        app.script(link, {.body = {{"code", 0}, {"data", {{"cur_reward", Json::parse(reward)}}}}});
        EXPECT_EQ(play(std::string("open ") + panel + R"( {"len": 9, "score": 9})"), "");
        driver.wait(2);
        EXPECT_EQ(play(std::string("expect text text_status ") + reason), "");
        EXPECT_EQ(PD::user.diamond, diamonds);
        EXPECT_FALSE(driver.shown("btn_double"));
        root->removeChildren();
    }
    // Melee: refused with a toast, refused silently, the daily limit is reached, or the match was lost. The game
    // doesn't report it again.
    for (const auto& [code, toastText, reason] :
         {std::tuple{-1001, "成绩不对", ""}, {-1002, "", ""}, {-6008, "", limit}, {0, "", "热身完毕，再来一局！"}}) {
        SCOPED_TRACE(code);
        app.script("big_fight_settle", {.body = {{"code", code}, {"message", "成绩不对"}}});
        app.sent();
        EXPECT_EQ(play("open FinishPanel6 " + Json{{"success", code != 0}, {"kill", 9}}.dump()), "");
        driver.wait(3);
        // The toast is read after three seconds and the reason on the screen only after six.
        EXPECT_EQ(driver.text("TipPanel"), toastText);
        driver.wait(3);
        EXPECT_EQ(driver.text("text_tip"), reason);
        EXPECT_TRUE(driver.shown("btn_again2"));
        EXPECT_FALSE(driver.shown("btn_double"));
        // The stamp follows the match and not the reward: a won match whose reward is refused
        // still has the winner's stamp.
        expectMatch("stamp", code != 0 ? "*_gxgg.png *" : "*_cgsb.png *", picturesIn(driver.node("stamp")));
        // Each comparison adds 0 or 1. A won match must give exactly one request in the six
        // seconds, even if it was refused, and a lost one none.
        int requests = 0;
        for (const std::string& line : app.sent()) requests += line.starts_with("link big_fight_settle ");
        EXPECT_EQ(requests, code != 0);
        root->removeChildren();
    }
}

// Not every channel has a button for more games, or an ad beside the results. The ad must fit on the screen.
TEST_F(Results, ShowWhatTheChannelOffers) {
    for (const char* panel : {"FinishPanel3", "FinishPanel4"}) {
        for (const std::string channel : {"oppo", "vivo", "tiktok"}) {
            SCOPED_TRACE(panel + channel);
            // The package name tells the screen which channel it runs on.
            PM.phoneType = Parameters::package(channel);
            app.sent();
            EXPECT_EQ(play(std::string("open ") + panel + R"( {"len": 900, "score": 900})"), "");
            driver.wait(3);
            EXPECT_EQ(driver.shown("btn_morefun"), channel == "oppo");
            // Stays empty if no ad was requested, which is what the check of exists() relies on.
            // If there were several requests, the last one would count.
            Json ad;
            const std::string_view prefix = "phone settle_feedAD ";
            for (const std::string& line : app.sent())
                if (line.starts_with(prefix)) ad = Json::parse(line.substr(prefix.size()));
            EXPECT_EQ(ad.exists(), channel != "tiktok");
            // Position and size are fractions of the screen. A start of 0.6 with a size of 0.4
            // just fits, and anything larger would stick out.
            for (const auto& [from, size] : {std::pair("fx", "fw"), {"fy", "fh"}}) {
                EXPECT_GE(ad[from].number(), 0);
                EXPECT_LE(ad[from].number() + ad[size].number(), 1);
            }
            if (channel == "oppo") {
                tap("btn_morefun");
                EXPECT_TRUE(app.takeSent("phone jumpLeisure"));
            }
            root->removeChildren();
            // Closing the screen must remove the ad, but only on the channels where one was
            // placed.
            EXPECT_EQ(app.takeSent("phone settle_removeFeedAd"), channel != "tiktok") << "the ad would cover the hall";
        }
    }
}

TEST_F(Results, MeleeShowsKillStreaksLongestFirst) {
    // The position in the list is the kind of streak and the value is how often it happened. Read
    // from the end, this gives 3 times at position 7, once at 3 and twice at 1. Zeros are left
    // out, and so is the 4 at position 0.
    playAll({R"(open FinishPanel6 {"kill": 9, "sustain": [4, 2, 0, 1, 0, 0, 0, 3]})", "wait 4",
             "expect text streaks 3次 1次 2次"});
    // The pictures must be in the same order as the counts, otherwise a streak would stand beside
    // the wrong number.
    expectMatch("streaks", "*js_cs.png *js_sis.png *js_ersha.png ", picturesIn(driver.node("streaks")));
}

TEST_F(Results, MeleeHasRoomForAllKindsOfKillStreaks) {
    constexpr double kWidth = 104, kHeight = 52;  // of the picture that names a streak
    // One of each kind from position 1 to 7 is the fullest row there can be.
    playAll({R"(open FinishPanel6 {"kill": 9, "sustain": [0, 1, 1, 1, 1, 1, 1, 1]})", "wait 4"});
    const Node* row = driver.node("streaks");
    std::vector<Vec2> positions;
    for (const auto& streak : row->children()) {
        const Node* word = streak->child("word");
        // Other children of the row have no word and are passed over. The count at the end makes
        // sure that this doesn't hide a missing streak.
        if (!word) continue;
        // The word's centre goes through world coordinates into those of the row, so that the
        // place and scale of the nodes in between are included.
        const Vec2 position = row->localPoint(word->worldPoint({word->width() / 2, word->height() / 2}));
        // The distance from the row's middle plus half the picture must not exceed half the row,
        // which keeps both edges inside.
        EXPECT_LE(std::abs(position.x - row->width() / 2) + kWidth / 2, row->width() / 2) << positions.size();
        EXPECT_LE(std::abs(position.y - row->height() / 2) + kHeight / 2, row->height() / 2) << positions.size();
        // Two pictures of the same size are clear of each other if their centres are a full width
        // or a full height apart. 110 to the side is enough, while 60 to the side and 40 up would
        // overlap.
        for (const Vec2 other : positions)
            EXPECT_TRUE(std::abs(position.x - other.x) >= kWidth || std::abs(position.y - other.y) >= kHeight)
                << positions.size();
        positions.push_back(position);
    }
    EXPECT_EQ(positions.size(), 7u);
}

TEST_F(Results, EndlessMatchOffersAFamilyOnlyIfThePlayerHasNone) {
    for (const bool joined : {false, true}) {
        // The reply has no reward at all, only the family part, and the screen must cope with
        // that.
        app.script("settleWJ", {.body = {{"code", 0}, {"data", {{"family_rewards", {{"joined", joined}}}}}}});
        playAll({R"(open FinishPanel3 {"len": 900})", "wait 2"});
        EXPECT_EQ(driver.shown("btn_join"), !joined);
        EXPECT_EQ(driver.shown("text_joined"), joined);
        root->removeChildren();
    }
}

TEST_F(Results, DominationOffersNoClaimAfterTheDailyLimit) {
    // The reply isn't a success, yet its message and data are used: the message becomes the tip,
    // and 61 seconds are shown as 00:01:01.
    app.script("more_model_settle",
               {.body = {{"code", ReplyCode::matchNotPaid}, {"message", "明天再来"}, {"data", {{"gameTime", 61}}}}});
    playAll({R"(open FinishPanel8 {"area": 40})", "expect text text_tip 明天再来",
             "expect text text_time 用时 00:01:01", "expect no btn_lucky", "wait for btn_again2"});
}

// The three pages show the team's place, the best players, and each player's share of the team's length.
TEST_F(Results, TeamMatchShowsWhatEachPlayerHasDone) {
    PD::user.rankId = PD::kFirstTier;
    // The level in the list comes from here and is matched by index: 小明 has index 4 and so level
    // 31, 阿二 has index 5 and level 32.
    PD::userList = Json::parse(R"([{"index": 4, "dressLv": 31}, {"index": 5, "dressLv": 32}])");
    for (const bool won : {true, false}) {
        Json teams = Json::list();
        // The team's length is 60 + 20 = 80, which makes the shares 75% and 25%.
        const Json own =
            Json::parse(R"([{"accid": "me", "nickname": "小明", "length": 60, "kill": 2, "index": 4, "selfIsMvp": true},
                                         {"accid": "9", "nickname": "阿二", "length": 20, "kill": 1, "index": 5}])");
        const Json other = Json::parse(R"([{"accid": "8", "nickname": "阿三", "length": 9}])");
        // The order of the teams is the order of the places, so the own team is pushed first if it
        // won and second if it lost.
        for (const bool isOwnTeam : {won, !won}) teams.push(isOwnTeam ? own : other);
        // Only two players are listed as the best, so the podium must leave the third place empty.
        const Json best = Json::list({own[0], own[1]});
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", teams}, {"topThree", best}, {"duration", 125}}.dump()),
                  "");
        // The steps follow the pages: place and stars, then the podium after the first tap, then
        // the list after the second. The duration of 125 seconds appears as 02:05.
        playAll({won ? "expect text text_place *第1名" : "expect text text_place *第2名",
                 won ? "expect text text_star 胜利！段位加1颗星" : "expect text text_star 下一局，目标第一名！",
                 "wait 1", "tap touch", "expect text place_1 *小明*60*2*", "expect text place_2 *阿二*20*1*",
                 "expect no place_3", "wait 1", "tap touch", "wait 0.5", "expect text text_time *02:05*",
                 "expect text cell_0 1 *小明*60*2 75.00%*", "expect text cell_1 2 *阿二*20*1 25.00%*",
                 "expect text cell_0/levelText 31", "expect text cell_1/levelText 32", "wait for cell_0/mvp",
                 "expect no cell_1/mvp"});
        root->removeChildren();
    }
}

// Players who have earned titles show them. Strangers have a button to follow them.
TEST_F(Results, RoomMatchesShowAvatarsAndSnakes) {
    Files::makeFolder(Files::writablePath() + "head/");
    Json players = Json::list();
    // Three kinds of players: the own one, a stranger and an AI. Each has another skin, so that a
    // snake in the wrong place is noticed.
    for (const auto& [accid, skin] : {std::pair("me", 2), {"9", 3}, {"AI", 9}})
        players.push({{"accid", accid},
                      {"nickname", accid},
                      {"length", 9},
                      {"index", skin},
                      {"skinId", skin},
                      {"headUrl", "http://127.0.0.1:7000/portrait/3.png"}});
    // Only the own player has titles. The numbers 1 and 3 correspond to the pictures 4001 and 4003
    // that are expected in the list.
    players.item(0).set("endShowMessages", Json::list({1, 3}));
    PD::userList = players;
    const auto expectPicture = [this](const char* place, const std::string& picture) {
        EXPECT_THAT(picturesIn(driver.node(place)), testing::HasSubstr(picture)) << place;
    };
    // Checks the podium and then taps on to the list, so the checks of the rows must come after
    // it. Both modes use it for the same three players.
    const auto checkPodium = [&] {
        driver.wait(1);
        for (const auto& [place, snake] :
             {std::pair("place_1", "fight_skin_2_"), {"place_2", "fight_skin_3_"}, {"place_3", "fight_skin_9_"}}) {
            expectPicture(place, snake);
            EXPECT_TRUE(driver.node(std::string(place) + "/head/touxiangkuang")) << "the avatar has no frame";
            EXPECT_THAT(picturesIn(driver.node(place)), testing::Not(testing::HasSubstr("hall/head_yuan")));
        }
        tap("touch");
        driver.wait(1);
    };
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({players})}, {"topThree", players}}.dump()), "");
    driver.wait(1);
    expectPicture("img_place", "js3_rank_1.png");
    tap("touch");
    checkPodium();
    expectPicture("cell_0", "podium/row-own");
    expectPicture("cell_0/titles", "rych1_4001.png rych1_4003.png");
    // Neither the player's own row nor the AI's has the button to follow.
    for (const auto& [cell, isStranger] : {std::pair("cell_0", false), {"cell_1", true}, {"cell_2", false}}) {
        EXPECT_EQ(driver.shown(std::string(cell) + "/btn_follow"), isStranger) << cell;
        EXPECT_THAT(picturesIn(driver.node(cell)), testing::Not(testing::HasSubstr("hall/head_yuan")));
    }
    root->removeChildren();
    // The second screen reuses the players, now with a star for the best player and a new season
    // for the own one. These lead to the mvp mark and the season's picture checked below.
    players.item(0).set("mvpStar", 1).set("newSeason", {{"rankId", 30107}});
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", players}}.dump()), "");
    checkPodium();
    expectPicture("season/img_dw", "dw_10003.png");
    expectPicture("cell_0", "sated/row-own hall/rank_1.png");
    EXPECT_TRUE(driver.shown("cell_0/mvp"));
    EXPECT_FALSE(driver.shown("cell_1/mvp"));
    // The last screen shows the user's own avatar, so it needs the address that the results took
    // from the list.
    PD::user.headUrl = players[0]["headUrl"].text();
    playAll({"open SuccessBapingPanel", "wait 0.5"});
    expectPicture("SuccessBapingPanel/head", "avatar 3");
}

// The list is scrolled to the player's own row.
TEST_F(Results, BlackHoleShowsHowTheStarsAddUp) {
    // Nine players come before the own one, who is therefore tenth and outside the top three. The
    // weight of 9000 is shown as 9.00 kilograms.
    Json rows = Json::list();
    for (int place = 1; place <= 9; ++place)
        rows.push({{"accid", std::to_string(place)}, {"nickname", "小红"}, {"weight", 9000}, {"addStar", 5}});
    // The 7 stars are the sum of all parts: 1 for the dress and 2 for the best player leave 4 for
    // the place. The screen has to work out that 4, as it isn't in the data.
    rows.push(Json::parse(R"({"accid": "me", "nickname": "小明", "weight": 700, "kill": 2, "addStar": 7, "dressStar": 1,
                              "mvpStar": 2, "newSeason": {"rankId": 30107, "star": 2}, "gameTime": "03:59"})"));
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", rows}}.dump()), "");
    // The last row is cell_9, as cells count from 0 while places count from 1.
    playAll({"expect text place_1 小红 体重 9.00千克", "wait 1", "tap touch", "wait 0.5", "expect text text_place *10*",
             "expect text text_time *03:59", "expect text score_1 *+7", "expect text score_2 *10*+4",
             "expect text score_3 *+1", "expect text score_4 *+2", "expect text text_star 2/*",
             "expect text cell_9 10 *小明*700*2 7"});
}

TEST_F(Results, SayWhyAnAbsentPlayerGetsNothing) {
    // Without a penalty there is nothing to reduce, so the button must be missing at the end.
    PD::devourPenalty = 0;
    // Has both a length and a weight, because the same player is used for the team mode and for
    // the black hole mode.
    const Json own{{"accid", "me"}, {"length", 9}, {"weight", 9}, {"unpaid", true}};
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
    playAll({"expect text text_star 大半局你都不在*", "wait 1", "tap touch", "wait 1", "tap touch",
             "expect text text_prize 大半局你都不在*"});
    root->removeChildren();
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", Json::list({own})}}.dump()), "");
    playAll({"wait 1", "tap touch", "expect text text_prize 大半局你都不在*", "expect no btn_reduce"});
}

// The penalty is for leaving an earlier match.
TEST_F(Results, BlackHoleReducesThePenaltyAfterAnAd) {
    PD::devourPenalty = 1;
    app.script("seeAdRunPunishment", {.body = {{"code", 0}}});
    EXPECT_EQ(play(R"(open FinishPanel11 {"data": [{"accid": "me", "weight": 9}]})"), "");
    playAll({"wait 1", "tap touch", "wait 1"});
    // The first ad fails: no request goes out and the button stays for another try. After the
    // second, the request is sent and the button disappears.
    for (const bool seen : {false, true}) {
        if (!seen) app.script("AD", {.action = ServerScript::Action::fail, .times = 1});
        tap("btn_reduce");
        driver.wait(1);
        EXPECT_EQ(app.takeSent("link seeAdRunPunishment"), seen);
        EXPECT_EQ(driver.shown("btn_reduce"), !seen);
    }
}

// There is no ad for new players, after a short match, too soon after the last ad, or above the daily limit.
TEST_F(Results, ComeAfterAnAdOnlyIfItIsDue) {
    // Opens and closes one result and tells whether it asked for the full ad. Every call counts as
    // a match for the interval, so the order of the checks below matters.
    const auto showsAd = [this](const char* finish) {
        app.sent();
        EXPECT_EQ(play(std::string("open FinishPanel3 ") + finish), "");
        driver.wait(0.3);
        root->removeChildren();
        return app.takeSent("phone settle_QPAD");
    };
    // Stores the old values for the end of the test and sets a new player with two matches, one
    // fewer than new_no_ad requires.
    const PD::NoviceParam novice = std::exchange(PD::endlessSettle_NoviceParam, {.isNew = 1, .totalPlay = 2});
    PD::endlessSettle_AD.time = 60;
    PD::endlessSettle_AD.interval = 2;
    PD::endlessSettle_AD.daily_limit = 2;
    PD::endlessSettle_AD.new_no_ad = 3;
    // A number well above the interval of 2, so that the interval can't be the reason for a
    // missing ad in the first checks.
    AM::saveLocalData("settleAd_interval", 9);
    EXPECT_FALSE(showsAd(R"({"gameTime": 61})"));
    // From here on the player has enough matches. Each of the next two checks then has just one
    // reason against the ad: 59 seconds are less than 60, and the switch is on.
    PD::endlessSettle_NoviceParam.totalPlay = 3;
    EXPECT_FALSE(showsAd(R"({"gameTime": 59})"));
    PM.specialAdvSkip = true;  // the server has switched these ads off for the player
    EXPECT_FALSE(showsAd(R"({"gameTime": 61})"));
    PM.specialAdvSkip = false;
    // A fixed day makes sure that the daily count doesn't start again in the middle of the loop.
    playAll({"clock \"2026-12-27 12:00:00\""});
    // With an interval of 2, every second match has an ad. The fourth is too soon, and the fifth
    // would be due again but meets the daily limit of 2.
    for (const bool due : {true, false, true, false, false}) EXPECT_EQ(showsAd(R"({"gameTime": 61})"), due);
    playAll({"clock \"2026-12-28 12:00:00\""});
    // Two matches without an ad have passed, so the interval is met, and the new day clears the
    // count.
    EXPECT_TRUE(showsAd(R"({"gameTime": 61})")) << "on the next day";
    // Puts the settings back, so that later endless matches don't bring up this ad.
    PD::endlessSettle_AD = {};
    PD::endlessSettle_NoviceParam = novice;
}

// After a new record, the snake's head is above the record's flag, with a crown. If the record is far beyond the ruler,
// the ruler looks torn off.
TEST_F(Results, EndlessMatchIsComparedWithTheRecord) {
    // The text is the one expected at the ruler's mark_1, and it depends on the length but not on
    // the record. The lengths lie below, close to and far above the two records; 590 beats 585 by
    // only 5.
    for (const auto& [length, scale] : {std::pair(170, "50"), {400, "150"}, {480, "150"}, {590, "200"}, {900, "300"}}) {
        for (const int record : {500, 585}) {
            SCOPED_TRACE(std::to_string(length) + " after " + std::to_string(record));
            PD::user.topScoreInDJ = record;
            EXPECT_EQ(play("open FinishPanel3 " + Json{{"len", length}}.dump()), "");
            driver.wait(2.5);
            EXPECT_EQ(driver.text("mark_1"), scale);
            EXPECT_EQ(driver.text("best"), std::to_string(record));
            const double head = driver.node("rays")->y(), flag = driver.node("best")->y();
            // Holds for close values too: at 590 against 585 the head must still be visibly higher
            // than the flag.
            EXPECT_EQ(head > flag, length > record);
            EXPECT_EQ(driver.shown("crown"), length > record);
            EXPECT_EQ(driver.shown("ribbon"), length > record);
            // Of these lengths only 170 is torn: twice 170 is 340, which is less than both
            // records, while twice 400 is 800.
            EXPECT_EQ(driver.shown("torn"), record > 2 * length);
            // Half the height above the centre is the top edge. It must stay below 750 at the
            // largest length as well.
            for (const char* name : {"best", "crown"})
                EXPECT_LT(driver.node(name)->y() + driver.node(name)->height() / 2, 750) << name;
            root->removeChildren();
        }
    }
}

// After all themes, each one shows its next skin. The player's own skin is left out.
TEST_F(Results, EndlessMatchShowsAnotherSkinThemeEachTime) {
    // Set by each call of themeAfter(), besides the theme that it returns.
    std::string skin;
    auto themeAfter = [&](int matches) {
        // The number of matches selects the theme, so setting it replaces playing that many.
        PD::user.endlessPlayCount = matches;
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        driver.wait(0.5);
        const std::string theme = driver.text("text_theme");
        skin = picturesIn(driver.node("seat_1"));
        root->removeChildren();
        return theme;
    };
    std::set<std::string> themes;
    // Ten counts in a row must give ten different themes; a repeated one would make the set
    // smaller.
    for (int matches = 0; matches < 10; ++matches) themes.insert(themeAfter(matches));
    EXPECT_EQ(themes.size(), 10u);
    EXPECT_EQ(themeAfter(12), "皮肤屋 · 星际漫游");
    // A negative count is treated like 0 and must not reach outside the list of themes.
    EXPECT_EQ(themeAfter(-1), themeAfter(0));
    for (const int worn : {2, 1}) {
        PD::user.skinID = worn;
        std::set<std::string> skins;
        std::string allSkins;
        for (int round = 0; round < 3; ++round) {
            // Counts of 1, 11 and 21 lead to the same theme, because there are ten of them, but to
            // another skin each time.
            EXPECT_EQ(themeAfter(1 + 10 * round), "皮肤屋 · 甜品小镇");
            EXPECT_TRUE(skins.insert(skin).second);
            allSkins += skin;
        }
        // Skin 1 belongs to this theme. It must turn up in the three rounds while the player wears
        // skin 2, and must be missing while the player wears it.
        EXPECT_EQ(allSkins.find("fight_skin_1_") == std::string::npos, worn == 1);
    }
}

// Two windows open over the results after the server's reply. If they cover the climbing snake, it climbs again after
// the last one.
TEST_F(Results, EndlessMatchShowsANewRecordOnceDespiteOtherWindows) {
    // These two parts of the reply open the two windows, the second one when the first is closed.
    const Json settled{{"lengthAct", {{"status", 1}, {"loginDays", 1}, {"rewards", Json::list()}}},
                       {"snake_feed_reward", {{"len", 900}, {"rewards", Json::list({{{"id", 6}, {"num", 1}}})}}}};
    PD::user.endlessPlayCount = 3;
    // An immediate reply covers the snake while it climbs. One after three seconds finds it at the
    // top, so the record has been shown already and nothing may be repeated.
    for (const bool late : {false, true}) {
        SCOPED_TRACE(late);
        // Removes the reply of the round before, which would otherwise still be there for the same
        // request.
        app.clearScripts();
        app.script("settleWJ", {.body = {{"code", 0}, {"data", settled}}, .seconds = late ? 3.0 : 0});
        app.sent();
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("LengthRewardPanel", 5));
        driver.wait(2);
        tap("LengthRewardPanel/btn_close");
        ASSERT_TRUE(driver.waitFor("MysteryRewardPanel", 1));
        driver.wait(2);
        const Sounds milestone{"arena/milestone.mp3"};
        // Leaves out sounds from outside arena/, such as those a window may play. As newSounds()
        // empties the list, the second call covers only what came after the first.
        auto milestoneSounds = [this] {
            Sounds sounds = newSounds();
            std::erase_if(sounds, [](const std::string& sound) { return !sound.starts_with("arena/"); });
            return sounds;
        };
        EXPECT_EQ(milestoneSounds(), late ? milestone : Sounds{});
        EXPECT_EQ(root->find("crown")->visible(), late);
        tap("MysteryRewardPanel/btn_close");
        driver.wait(0.2);
        // Read shortly after the last window has closed. If the snake climbs again, the number is
        // different three seconds later; if it had finished, it stays the same.
        const std::string lengthText = driver.text("text_len");
        driver.wait(3);
        EXPECT_EQ(driver.text("text_len") == lengthText, late);
        EXPECT_TRUE(driver.shown("crown"));
        // The reverse of the check above: each round has the milestone sound exactly once, either
        // before the windows or after them.
        EXPECT_EQ(milestoneSounds(), late ? Sounds{} : milestone);
        root->removeChildren();
    }
}

// Only the claim can be tapped. The guide darkens the screen a moment later, so that the player sees the result first.
TEST_F(Results, FirstEndlessMatchLeadsToTheClaim) {
    PD::user.endlessPlayCount = 0;
    PM.advOpen = true;
    app.script("endlessSettleCurReward", {.body = {{"code", 0}, {"data", {{"nggold", 200}, {"diamonds", 2}}}}});
    // The opacity is also the switch for luck_reward, so the first round leads to btn_double
    // before the screen darkens and the second to btn_lucky after it.
    for (const auto& [seconds, opacity, claim] : {std::tuple{0.5, 0, "btn_double"}, {3.0, 255, "btn_lucky"}}) {
        SCOPED_TRACE(claim);
        const double coins = PD::user.coin;
        const Json reward{{"nggold", 100}, {"diamonds", 1}};
        app.script("settleWJ",
                   {.body = {{"code", 0}, {"data", {{"cur_reward", reward}, {"luck_reward", opacity > 0}}}}});
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("GameGuidePanel", 5));
        driver.wait(seconds);
        EXPECT_EQ(root->find("GameGuidePanel")->opacity(), opacity);
        // driver.tap() returns false for a button that can't be reached, and here the guide lies
        // over both, even while it is still transparent.
        for (const char* name : {"btn_close", "btn_again"}) EXPECT_FALSE(driver.tap(name)) << name;
        app.sent();
        tap(std::string("GameGuidePanel/") + claim);
        driver.wait(1);
        EXPECT_FALSE(hasNode("GameGuidePanel"));
        EXPECT_TRUE(driver.shown("btn_qr"));
        // The reply's 200 is the total. The settlement's 100 is part of it, so 300 would be wrong.
        EXPECT_EQ(PD::user.coin, coins + 200);
        // The ads are open, but the first claim is given without one.
        EXPECT_FALSE(app.takeSent("phone AD*"));
        root->removeChildren();
    }
}

TEST_F(Results, SurvivalMatchOffersALuckyPrizeWithoutADoubleReward) {
    PM.advOpen = true;
    // The reward has video set to 0. Although ads are open, there must be no offer to double it,
    // while the lucky prize is independent of that.
    playAll({R"(reply settleSC {"code":0,"data":{"cur_reward":{"gold":5,"video":0},"luck_reward":true}})",
             R"(open FinishPanel4 {"score":9})", "wait 3"});
    EXPECT_TRUE(driver.shown("btn_lucky"));
    EXPECT_FALSE(driver.shown("btn_double"));
}
