// Tests the way from the hall into a match and back.
#include "engine/draw/Texture.h"
#include "engine/io/Http.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "harness.h"
#include "native/arena/ArenaView.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/FightLog.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Revive.h"
#include "src/features/modes/SceneTransition.h"
#include "src/features/phone/NativeBridge.h"
#include "src/parts/bag/Bag.h"
#include "src/player/Events.h"
#include "src/player/Honor.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/fight/FightPanel.h"
#include "src/screens/fight/FightStart.h"
#include "src/screens/fight/MatchLog.h"
#include "src/screens/skip/Preload.h"

namespace {
// Each test begins in a freshly opened hall with an empty list of sent lines, so its checks see
// only what the test itself has caused.
class Match : public testing::Test, protected PlayedGame {
protected:
    Match() {
        start();
        // A constructor can't use the ASSERT macros, because they return from the function. If the
        // hall doesn't open, the test still runs after this failure.
        EXPECT_TRUE(reach("hall"));
        app.sent();
    }
    // Only starts the loading. The mode has to be set first, because the loading screen chooses
    // its picture by it. Tests that need the match itself wait for it with reach("fight").
    void enter(FightMode mode) {
        PM.fightMode = mode;
        MainScene::gotoScene(MainScene::skip);
    }
    // Stands in for the arena: it reports a fixed result, no matter how the match is really going.
    void finish() { onNativeEvent(TM::NativeEventKey::showFinish, R"({"len":9000,"kill":4,"rank":3,"gameTime":60})"); }
    // Joins the lines sent since the last call and removes them from the app. A test that checks
    // the same lines more than once must therefore keep the returned text, and a bare call
    // discards everything sent so far.
    std::string sent() {
        std::string all;
        for (const std::string& line : app.sent()) all += line + "\n";
        return all;
    }
};
const std::string kEnterFight = "native " + std::to_string(NativeCommand::enterFight);

bool has(const std::string& text, const std::string& part) { return text.find(part) != text.npos; }
}  // namespace

TEST_F(Match, ReportsTheStartAndEndOfAnEndlessMatch) {
    PM.gameLeftOrRight = 0;
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    const std::string log = sent();
    EXPECT_TRUE(has(log, "game " + std::to_string(Messages::BattleStartSingle)));
    EXPECT_TRUE(has(log, "link fight_resurrection_popup"));
    EXPECT_TRUE(has(log, kEnterFight + " {\"fightModel\":3"));
    EXPECT_TRUE(PM.forceNoShowNet);
    // Leaves without a result from the arena. The end of the match still has to be reported, and
    // both the mode and the flag must be reset.
    MainScene::gotoScene(MainScene::hall);
    EXPECT_TRUE(has(sent(), "game " + std::to_string(Messages::BattleSettleSingle)));
    EXPECT_EQ(PM.fightMode, fightMode_no);
    EXPECT_FALSE(PM.forceNoShowNet);
}

TEST_F(Match, SendsThePlayerAndTheirBonusesToTheArena) {
    // The numbers all differ, so a value that ends up in the wrong field is noticed.
    PD::user.pendantID = 7;
    PD::user.fightSkin = 8;
    PD::gameHelmetNum = 2;
    PD::gameFireBallNum = 3;
    PD::gameBombNum = 4;
    PD::gameSkinAdd = Json::list({{{"id", 2}, {"val", 500}}});
    PD::gameThemeAdd = Json::list({{{"id", 2}, {"val", 300}}});
    PD::gamePotentialAdd = Json::list({{{"id", 1}, {"val", 5}}});
    // The three modes with revivals each read their own object. All get the same numbers, so the
    // loop at the end can expect 3 and 1 for each of them.
    for (PD::ReviveCost* cost : {&PD::endlessFuhuoData, &PD::bigFightFuhuoData, &PD::bapingFuhuoData})
        cost->data = {{"times", 3}, {"vip_video_times", 1}};
    PD::endlessTodayBestData = {{"len", 5000}};
    // Each mode looks at its own record to see who is a beginner.
    PD::user.topScoreInDJ = 9000;
    PD::user.topScoreInSC = 250;
    // With 9000 the player is no beginner in one mode, and with 250 still a beginner in the other.
    // Swapped records would turn both answers around.
    EXPECT_EQ(fightStartFields(fightMode_dj, false)["beginner"], 0);
    EXPECT_EQ(fightStartFields(fightMode_survival, false)["beginner"], 1);
    EXPECT_EQ(fightStartFields(fightMode_dj, false)["toadyBest"]["len"], 5000);
    EXPECT_GT(fightStartFields(fightMode_team, false)["tiers"].size(), 20);
    // Only the id and the stars are given. The name of the rank has to be found by the id.
    PD::setDevourRankData({{"id", 30107}, {"star", 2}});
    const Json hole = fightStartFields(fightMode_devour, false);
    EXPECT_EQ(Json::list({hole["rankStar"], hole["rankName"], hole["nick"], hole["headUrl"]}),
              Json::list({2, "青蛇Ⅲ", PD::user.nick, PD::user.headUrl}));
    EXPECT_EQ(fightStartFields(fightMode_team, false)["rankId"], PD::getRankId());
    PD::gameTryOutSkinId = 16;  // worn only in matches without other players
    // Only the first entry names its type, and the others take it over. The skin on trial is 16.
    // The last two modes have other players, so they must send the player's own skin.
    for (const auto& [mode, skin] : {std::pair(fightMode_dj, int64_t(16)),
                                     {fightMode_melee, 16},
                                     {fightMode_baping, 16},
                                     {fightMode_team, PD::user.skinID},
                                     {fightMode_devour, PD::user.skinID}})
        EXPECT_EQ(fightStartFields(mode, false)["skinID"], skin) << int(mode);
    PD::gameTryOutSkinId.reset();
    for (const int side : {0, 1}) {
        PM.gameLeftOrRight = side;
        for (const FightMode mode : {fightMode_dj, fightMode_team, fightMode_devour})
            EXPECT_EQ(fightStartFields(mode, false)["gameLeftOrRight"], side);
    }
    for (const FightMode mode : {fightMode_dj, fightMode_survival, fightMode_melee, fightMode_baping}) {
        SCOPED_TRACE(int(mode));
        const Json start = fightStartFields(mode, false);
        EXPECT_EQ(start["nick"], PD::user.nick);
        EXPECT_EQ(start["pendantID"], 7);
        EXPECT_EQ(start["fightSkin"], 8);
        // Survival is checked for its three item counts. The other three modes are checked for
        // their revivals and bonuses instead.
        if (mode == fightMode_survival) {
            EXPECT_EQ(Json::list({start["helmetNum"], start["fireBallNum"], start["bombNum"]}), Json::list({2, 3, 4}));
            continue;
        }
        EXPECT_EQ(Json::list({start["fuhuoTimes"], start["vipAddFuhuoTimes"]}), Json::list({3, 1}));
        EXPECT_EQ(Json::list({start["gameSkinAdd"], start["gameThemeAdd"], start["gamePotentialAdd"]}),
                  Json::list({PD::gameSkinAdd, PD::gameThemeAdd, PD::gamePotentialAdd}));
    }
}

TEST_F(Match, PausesWhileAskingWhetherToLeave) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    // Counts the steps of the simulation, which stand still during a pause while the test's own
    // time goes on.
    const auto ticks = [] { return Stage::scene()->find<ArenaView>("ArenaView")->match().world().ticks(); };
    playAll({"wait 1", "tap btn_leave", "wait 0.5"});
    // Read half a second after the tap, so steps that still ran while the dialog opened don't
    // matter.
    const int64_t pausedAt = ticks();
    driver.wait(1);
    EXPECT_EQ(ticks(), pausedAt);
    playAll({"tap Button_confirm", "wait 0.5"});
    EXPECT_EQ(ticks(), pausedAt) << "the match continues only when the player steers";
    playAll({"key up 0.5"});
    EXPECT_GT(ticks(), pausedAt);
    EXPECT_EQ(app.state(), "fight");
}

TEST_F(Match, ShowsTheRuleOfEachMode) {
    for (const auto& [mode, variant, picture] : {std::tuple{fightMode_dj, 0, "imgbg"},
                                                 {fightMode_melee, 0, "imgbg_6"},
                                                 {fightMode_baping, BapingMode::domination, "imgbg_8"},
                                                 {fightMode_baping, BapingMode::pipe, "imgbg_pipe"}}) {
        // Only the last two rows depend on this variant, which decides between their two pictures.
        // It must be set before the loading screen opens.
        PM.baping_mode = variant;
        enter(mode);
        // Looks for all four pictures, so a second one left visible is noticed, too. There is no
        // wait, so the right one must be there as soon as the screen opens.
        for (const std::string other : {"imgbg", "imgbg_6", "imgbg_8", "imgbg_pipe"})
            EXPECT_EQ(driver.shown("SkipPanel/" + other), other == picture) << picture;
        MainScene::gotoScene(MainScene::hall);
    }
}

// The loading screen shows the mode's rule for a moment. A tap ends it earlier.
TEST_F(Match, RuleStaysUntilReadOrTapped) {
    // Without a tap, the match comes after 1.2 to 1.5 seconds, and with a tap in less than 0.9.
    // The second tap is there because it must not start the match twice.
    for (int taps : {0, 1, 2}) {
        SCOPED_TRACE(taps);
        enter(fightMode_dj);
        const uint64_t startTick = Clock::ticks();
        for (int i = 0; i < taps; ++i) driver.tapAt(Stage::centre());
        ASSERT_TRUE(reach("fight"));
        const double seconds = double(Clock::ticks() - startTick) / Clock::kTicksPerSecond;
        EXPECT_GE(seconds, taps ? 0 : 1.2);
        EXPECT_LT(seconds, taps ? 0.9 : 1.5);
        // Gives a second start the time to show up. Each takeSent removes one matching line, so
        // the second call succeeds only if the arena was entered twice.
        driver.wait(2);
        EXPECT_TRUE(app.takeSent(kEnterFight));
        EXPECT_FALSE(app.takeSent(kEnterFight));
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
    }
}

// The game tries again and again to load the match, and to log in. The player can leave at any time.
TEST_F(Match, LoadingCanBeLeftIfNoServerAnswers) {
    // Returning true without ever calling the reply function accepts each request and leaves it
    // unanswered.
    Http::setRoute([](const HttpRequest&, const std::function<void(HttpReply)>&) { return true; });
    // Drops the answers to all message numbers from HeartBeat up to the one before LoginInChat.
    // This has to be in place before the connection is cut, so that the login after it meets only
    // silence.
    for (int id = Messages::HeartBeat; id < Messages::LoginInChat; ++id)
        app.script("#" + std::to_string(id), {.action = ServerScript::Action::drop});
    app.runOnServer([](LocalServer& server) { server.disconnectAll(Channel::game); });
    enter(fightMode_dj);
    driver.wait(15.5);
    // Accepts each offer to connect again for 45 seconds. These attempts must not bring up the
    // loading overlay, because the player couldn't reach the button to leave.
    for (int second = 0; second < 45; ++second) {
        ASSERT_FALSE(driver.shown("LoadPanel")) << "covers the dialog after " << second << " s";
        if (driver.shown("btn_connect")) driver.tap("btn_connect");
        driver.wait(1);
    }
    EXPECT_TRUE(driver.tap("DialogPanel/Button_cancel")) << driver.why();
    EXPECT_TRUE(reach("hall"));
}

// A picture of the old screen covers the new one for a moment. Touches go through it, except while the hall only leads
// to the next match.
TEST_F(Match, OldScreenFadesInTime) {
    // Observes the picture without keeping it alive. It expires once the last owner has let go of
    // it, which shows that the transition has ended and freed its memory.
    std::weak_ptr<Texture> texture;
    auto startTransition = [&] {
        // This reference ends with the lambda, so the test itself doesn't keep the texture alive.
        const FrameRef shown = Atlas::put(Pixels(600, 600), Stage::size());
        texture = shown->texture;
        SceneTransition::start(shown);
        driver.wait(0.1);
        app.engine().drawFrame();
    };
    // Taps a place on the screen instead of naming the button, so whatever lies above the button
    // can catch the touch.
    auto tapBag = [&] { driver.tapAt(driver.node("btn_bag")->worldPoint({30, 30})); };
    driver.wait(1);
    PM.fightMode = fightMode_devour;  // as the mode's lobby leaves it
    startTransition();
    tapBag();
    EXPECT_TRUE(driver.waitFor("backPackPanel", 0.2));
    driver.wait(0.2);
    app.engine().drawFrame();
    // This is at most half a second after the start: 0.1 in startTransition, up to 0.2 until the
    // bag opens, and 0.2 after that.
    EXPECT_TRUE(texture.expired());
    PM.fightMode = fightMode_team;  // the hall has opened the screen for the next match
    startTransition();
    driver.wait(0.4);
    app.engine().drawFrame();
    EXPECT_TRUE(texture.expired());
    playAll({"key back"});

    for (const bool taps : {false, true}) {  // the player has chosen to play again, and the server is slow
        SCOPED_TRACE(taps);
        // The first round ends in a match, and the second one continues from there.
        if (!taps) enter(fightMode_dj);
        ASSERT_TRUE(reach("fight"));
        playAll({"delay getIdentifyInfo 2"});
        // Keeps the mode on the way back, so the hall leads on to another match instead of staying
        // open.
        PM.clearFightMode = false;
        MainScene::gotoScene(MainScene::hall);
        startTransition();
        if (taps) tapBag();
        driver.wait(1.7);
        app.engine().drawFrame();
        // The picture is 1.8 seconds old, and the reply takes 2 seconds. Until then, the picture
        // has to hide the hall that the player only passes through.
        EXPECT_FALSE(texture.expired());
        ASSERT_TRUE(reach("skip"));
        // The tap hit the place of the bag button, but the covering picture must have kept it from
        // the hall.
        EXPECT_FALSE(driver.node("backPackPanel"));
        // Without a tap, the rule stays for at least 1.2 seconds, so 0.9 isn't enough to reach the
        // match. The tap made on the old picture counts as a tap on the rule.
        EXPECT_EQ(reach("fight", 0.9), taps);  // a player who taps doesn't have to read the rule
        ASSERT_TRUE(reach("fight"));
    }
    playAll({"delay getIdentifyInfo 9"});
    PM.clearFightMode = false;
    MainScene::gotoScene(MainScene::hall);
    startTransition();
    // The picture is now 4.3 seconds old, and the reply needs 9. There has to be a limit, or a
    // slow server would leave the player in front of a still picture.
    driver.wait(4.2);
    app.engine().drawFrame();
    EXPECT_TRUE(texture.expired());  // although the reply is still pending

    playAll({"clear"});
    ASSERT_TRUE(reach("fight"));

    // The hall appears when its content is complete, or after some time.
    for (const char* delay : {"delay refresh_hall 0.9", "delay refresh_hall 9"}) {
        SCOPED_TRACE(delay);
        // The first round continues in the match from above. The second one begins in the hall and
        // has to enter a match first.
        if (app.state() != "fight") enter(fightMode_dj);
        ASSERT_TRUE(reach("fight"));
        playAll({delay});
        PM.clearFightMode = true;
        MainScene::gotoScene(MainScene::hall);
        startTransition();
        // After 0.7 seconds, neither reply has come, so the picture must still be there in both
        // rounds.
        driver.wait(0.6);
        app.engine().drawFrame();
        EXPECT_FALSE(texture.expired());
        // After 1.9 seconds, the picture is gone for different reasons: in the first round the
        // reply came after 0.9 seconds, and in the second the time limit has passed.
        driver.wait(1.2);
        app.engine().drawFrame();
        EXPECT_TRUE(texture.expired());
    }
}

// When the connection is back, the game reports the match. From then on, the server treats the player as busy, and pays
// for the match at its end.
TEST_F(Match, MatchStartedOfflineCounts) {
    const int64_t before = account()["history"]["matches"].integer();
    // All three fail, so the server knows nothing of the match when it starts.
    playAll({"fail survival_start", "fail survival_resurrection_popup", "fail #1040"});
    enter(fightMode_survival);
    ASSERT_TRUE(reach("fight"));
    // The failures end before the connection is dropped, so the report that follows the new
    // connection can succeed. The computer steers meanwhile.
    playAll({"native auto", "wait 5", "clear", "drop game", "wait 20"});
    EXPECT_EQ(account()["playsAlone"], true);
    playAll({"native finish", "wait 5"});
    EXPECT_EQ(account()["history"]["matches"], before + 1);
}

TEST_F(Match, RepeatsFailedRequestsWhileLoading) {
    playAll({"fail fight_resurrection_popup"});
    enter(fightMode_dj);
    driver.wait(7);
    // Seven seconds must be enough for at least three attempts. Each matching line adds one,
    // because true counts as 1.
    int requests = 0;
    for (const std::string& line : app.sent()) requests += has(line, "link fight_resurrection_popup");
    EXPECT_GE(requests, 3);
    playAll({"clear", "reply fight_resurrection_popup {\"code\":0,\"data\":{\"times\":3}}"});
    EXPECT_TRUE(reach("fight"));
}

// The server doesn't answer, or refuses each request.
TEST_F(Match, OffersToLeaveIfLoadingFails) {
    // The first failure leaves the request open for longer than the test runs, and the second
    // answers it with an error at once. Both must end in the same dialog.
    for (const char* failure : {"delay fight_resurrection_popup 600", "fail fight_resurrection_popup"}) {
        SCOPED_TRACE(failure);
        playAll({failure});
        PD::user.newPlayer = true;  // the hall sends new players into their first match
        enter(fightMode_dj);
        EXPECT_TRUE(driver.waitFor("Button_cancel", 20)) << driver.why();
        EXPECT_TRUE(driver.tap("Button_cancel")) << driver.why();
        EXPECT_TRUE(reach("hall"));
        // Gives the hall time to send the new player into a match again, which it must not do
        // after the player has just left one.
        driver.wait(2);
        EXPECT_EQ(app.state(), "hall");  // not in the match again
        playAll({"clear"});
    }
}

TEST_F(Match, LateReplyStartsTheMatchAfterAll) {
    // The dialog opens within 16 seconds, so a reply after 17 arrives while it is on the screen.
    playAll({"delay fight_resurrection_popup 17"});
    enter(fightMode_dj);
    ASSERT_TRUE(driver.waitFor("Button_cancel", 16)) << driver.why();
    playAll({"delay fight_resurrection_popup 0"});
    ASSERT_TRUE(reach("fight"));
    // Nobody has tapped the dialog. It has to disappear by itself when the match starts.
    EXPECT_FALSE(driver.waitFor("Button_cancel", 0.2));
}

// If the server never starts the match of a room, the player can continue to wait, or return to the hall, which doesn't
// lead back to the room.
TEST_F(Match, RoomThatNeverStartsCanBeLeft) {
    PD::setRoomID(7);
    PD::user.mode = 1;
    // The empty reply accepts the request but doesn't lead to a match, so the room stays silent.
    playAll({"reply #2001 {}"});
    enter(fightMode_team);
    // Each choice to continue must bring the same dialog back within 20 seconds. Only the third
    // answer leaves.
    for (const char* choice : {"Button_confirm", "Button_confirm", "Button_cancel"}) {
        ASSERT_TRUE(driver.waitFor(choice, 20)) << driver.why();
        EXPECT_TRUE(driver.tap(choice)) << driver.why();
    }
    driver.wait(2);
    EXPECT_EQ(app.state(), "hall");
}

TEST_F(Match, MatchWithASilentServerCanBeLeft) {
    // Starts with the buttons of the hall instead of enter(), so the mode's own way into the match
    // is covered as well. The number after "wait for" is the longest time to wait, in seconds. The
    // first dialog is confirmed, and the second is cancelled.
    playAll({"fail #9201", "tap modeZd", "wait 2", "tap btn_start", "wait for SkipPanel_1 20",
             "wait for Button_confirm 30", "tap Button_confirm", "wait 1", "wait for Button_cancel 20",
             "tap Button_cancel", "wait 2"});
    EXPECT_EQ(app.state(), "hall");
}

TEST_F(Match, ShowsResultsOnceAndClosesTheRevivalOffer) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    FightPanel* fight = FightPanel::current();
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    driver.wait(1);
    ASSERT_NE(fight->child("FuhuoPanel"), nullptr);
    // The arena repeats its offer while the first one is still open. The result that follows has
    // to close it, whichever of the two calls created it.
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    finish();
    finish();
    driver.wait(2);
    EXPECT_EQ(fight->child("FuhuoPanel"), nullptr);
    int results = 0;
    // Counts all children of this name, because a lookup by name couldn't tell one panel from two.
    for (const auto& child : fight->children()) results += child->name() == "FinishPanel3";
    EXPECT_EQ(results, 1);
}

TEST_F(Match, MusicOfTheResultsPlaysUntilTheHallHasOpened) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    EXPECT_EQ(Sound::currentMusic(), "sound/bgfight.mp3");
    finish();
    driver.wait(2);
    EXPECT_EQ(Sound::currentMusic(), "sound/music/rest.mp3");
    MainScene::gotoScene(MainScene::hall);
    // Changing the scene doesn't switch the music at once. The hall does that when it has opened,
    // within the next tenth of a second.
    EXPECT_EQ(Sound::currentMusic(), "sound/music/rest.mp3");
    driver.wait(0.1);
    EXPECT_EQ(Sound::currentMusic(), "sound/bg.mp3");
}

TEST_F(Match, ServersPopupsWaitForTheirScreen) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    const std::string acknowledged = "game " + std::to_string(Messages::POPUP_ACK);
    // The results belong to scene 2, so only the popup with id 7 may appear after the match. The
    // one with id 6 has to go on waiting for scene 1.
    playAll({R"(push 1114 {"sceneId": 1, "moduleId": 9003, "id": 6, "popupUniqId": "h"})",
             R"(push 1114 {"sceneId": 2, "moduleId": 9003, "id": 7, "popupUniqId": "r"})"});
    driver.wait(1);
    // An acknowledgement during the match would mean that a popup had covered it.
    EXPECT_FALSE(has(sent(), acknowledged));
    finish();
    driver.wait(2);
    const std::string log = sent();
    EXPECT_TRUE(has(log, acknowledged + " {\"id\":7"));
    EXPECT_FALSE(has(log, acknowledged + " {\"id\":6"));
}

// The game shows the same sums as the server has, whatever the player taps and however late the replies are.
TEST_F(Match, EachRewardIsCreditedOnce) {
    PD::user.endlessPlayCount = 3;
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    const double before = PD::user.coin;
    playAll({"native auto", "wait 30"});
    finish();
    ASSERT_TRUE(driver.waitFor("btn_close", 10)) << driver.why();
    const double coinsAfterMatch = PD::user.coin;
    EXPECT_GT(coinsAfterMatch, before);
    playAll({"tap LengthRewardPanel/btn_close", "delay endlessSettleCurReward 2"});  // covers the results
    // The four taps take 1.2 seconds, and the reply takes 2. So all of them fall into the time in
    // which the first claim is still open, and only that one may be sent.
    for (int i = 0; i < 4; ++i) {
        driver.tap("btn_double");
        driver.wait(0.3);
    }
    MainScene::gotoScene(MainScene::hall);  // before the reply
    // The reply arrives when the panel that asked for it is gone. The coins have to be credited
    // nevertheless.
    driver.wait(4);
    int claims = 0;
    for (const std::string& line : app.sent()) claims += has(line, "link endlessSettleCurReward");
    EXPECT_EQ(claims, 1);
    EXPECT_GT(PD::user.coin, coinsAfterMatch);
    // Comparing with the server's wallet finds rewards that were credited twice as well as those
    // that were lost.
    EXPECT_EQ(PD::user.coin, account()["wallet"]["gold"].number());
    EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
}

// The server executes the request, but the game doesn't wait long enough for the reply.
TEST_F(Match, ShowsPaymentsWhoseReplyIsTooLate) {
    constexpr double kTooLate = 20;
    auto hasSameSums = [&] { return app.game.check() == ""; };
    PD::user.endlessPlayCount = 3;
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    change([](Json& account) {
        account.set("bag", Json::object());
        account.set("timedItems", Json::list());
    });
    // With 0 stored here, the game asks before it spends diamonds, and the test confirms that
    // question below.
    AM::saveLocalData("Skip_Use_Diamond_Notice_" + PD::user.accid, 0);
    BD::rquestBackPackData();  // so there are no revive cards
    driver.wait(0.5);
    PD::user.noAdTime = 0;
    const double diamonds = PD::user.diamond;
    // Only the first request is late. A repeated one is answered normally, and the server must
    // recognize it instead of charging again.
    app.script("fight_resurrection", {.action = ServerScript::Action::delay, .seconds = kTooLate, .times = 1});
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    ASSERT_TRUE(driver.waitFor("btn_pay", 5)) << driver.why();
    playAll({"tap btn_pay", "tap btn_confirm"});
    // The offer must close before the late reply could arrive, so the game can't simply have
    // waited for it.
    EXPECT_TRUE(driver.waitUntil([&] { return !FightPanel::current()->child("FuhuoPanel"); }, kTooLate));
    EXPECT_TRUE(has(sent(), "\"fuhuoType\":1"));  // the match continues
    EXPECT_TRUE(driver.waitUntil(hasSameSums, 5)) << app.game.check();
    EXPECT_EQ(PD::user.diamond, diamonds - 10);  // charged only once

    finish();
    ASSERT_TRUE(driver.waitFor("btn_close", 10)) << driver.why();
    playAll({"tap LengthRewardPanel/btn_close"});
    // The same again for a reward: the server credits it, but its first reply comes too late.
    app.script("endlessSettleCurReward", {.action = ServerScript::Action::delay, .seconds = kTooLate, .times = 1});
    const double coinsBefore = PD::user.coin;
    EXPECT_TRUE(driver.tap("btn_double")) << driver.why();
    driver.wait(kTooLate);
    EXPECT_GT(PD::user.coin, coinsBefore);
    EXPECT_EQ(app.game.check(), "");
}

// The back key closes one window after the other, the results last.
TEST_F(Match, BackKeyClosesTheResults) {
    PD::user.endlessPlayCount = 3;
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    playAll({"native auto", "wait 30"});
    finish();
    ASSERT_TRUE(driver.waitFor("btn_close", 10)) << driver.why();
    playAll({"tap LengthRewardPanel/btn_close", "wait 1", "tap btn_double", "wait for btn_qr"});
    // These presses come too soon after the window has opened. They don't delay the next one.
    for (int i = 0; i < 2; ++i) playAll({"key back", "wait 0.3"});
    // The windows are listed from front to back. Each pass checks that the front one is open,
    // closes it, and makes sure that the extra press neither closes the next one nor opens a
    // dialog.
    for (const char* window : {"btn_qr", "LengthRewardPanel", "FinishPanel3"}) {
        EXPECT_TRUE(driver.shown(window)) << window;
        playAll({"key back", "expect no DialogPanel", "key back", "wait 1"});  // the second press comes too soon
        EXPECT_FALSE(driver.shown(window)) << window;
    }
    EXPECT_EQ(app.state(), "hall");
}

TEST_F(Match, ResultsThatCannotBeSentCanBeLeft) {
    playAll({"fail settleWJ"});
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    finish();
    ASSERT_TRUE(driver.waitFor("btn_again_nonet", 20)) << driver.why();
    int requests = 0;
    for (const std::string& line : app.sent()) requests += has(line, "link settleWJ");
    // The game gives up after six requests, and only then offers to try again by hand.
    EXPECT_EQ(requests, 6);
    playAll({"expect text text_status 网络异常，成绩上传失败"});
    EXPECT_TRUE(driver.tap("btn_close")) << driver.why();
    EXPECT_TRUE(reach("hall"));
}

TEST_F(Match, ShowsResultsEvenIfTheirAdNeverEnds) {
    // With both set to 1, an ad is due after this very match.
    PD::endlessSettle_AD.interval = PD::endlessSettle_AD.daily_limit = 1;
    // The phone never reports the end of the ad.
    app.script("settle_QPAD", {.action = ServerScript::Action::drop});
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    finish();
    driver.wait(5);
    EXPECT_TRUE(has(sent(), "phone settle_QPAD"));
    // After five seconds the results still wait for the ad. They must appear within the next
    // twenty, although no answer comes.
    EXPECT_FALSE(driver.shown("text_len"));
    EXPECT_TRUE(driver.waitFor("btn_close", 20)) << driver.why();
}

// Checks each way to pay for a revival, and the command that the arena receives.
TEST_F(Match, RevivalsCostTheServersPrice) {
    AM::saveLocalData("Skip_Use_Diamond_Notice_" + PD::user.accid, 0);
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    change([](Json& account) {
        account.set("bag", Json::object());
        account.set("timedItems", Json::list());
    });
    BD::rquestBackPackData();  // so there are no revive cards
    driver.wait(0.5);
    PD::user.noAdTime = 0;
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    ASSERT_TRUE(driver.waitFor("btn_pay", 5)) << driver.why();
    const double before = PD::user.diamond;
    // The player may take any time to decide whether to spend diamonds.
    playAll({"native auto", "tap btn_pay", "wait 12", "tap UseDiamondNotice/btn_cancel", "wait 1.5",
             "wait for FuhuoPanel", "tap btn_pay", "tap btn_confirm", "wait 1"});
    // The cancelled attempt costs nothing, and the confirmed one costs 10. Its question stayed
    // open for 12 seconds, longer than the offer's countdown of ten, so the countdown must not end
    // the match meanwhile.
    EXPECT_EQ(PD::user.diamond, before - 10);
    // The type tells the arena how the revival was paid for: 0 is an ad, 1 diamonds, 2 a card and
    // 3 the VIP status. Type 4 is the free revival in a team.
    EXPECT_TRUE(has(sent(), "native " + std::to_string(NativeCommand::updateEndlessFuhuoAdd) +
                                " {\"fuhuoAttr\":[0,0,0],\"fuhuoType\":1}"));
    EXPECT_FALSE(FightPanel::current()->child("FuhuoPanel"));

    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":2,"len":500})");
    ASSERT_TRUE(driver.waitFor("btn_free", 5)) << driver.why();
    PD::user.seeAdFreeTime = 60;  // seconds after an ad in which no other ad is needed
    // The second revival costs 20 diamonds instead of 10. The ad lasts 12 seconds, again longer
    // than the countdown.
    playAll({"expect text btn_pay 20*", "wait for btn_free/img_ad", "delay AD 12", "tap btn_free", "wait 13", "clear",
             "expect no FuhuoPanel"});
    EXPECT_TRUE(has(sent(), "\"fuhuoType\":0")) << "an ad may last longer than the offer";
    EXPECT_EQ(FightPanel::current()->adFuhuoTimes, 1);

    // The match has no more ads, so the button offers to buy days without ads.
    const int adsWatched = std::exchange(FightPanel::current()->adFuhuoTimes, 2);
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":1,"len":500})");
    playAll({"wait for btn_free", "wait 0.5", "tap btn_free", "wait for VipFreeAdPanel", "wait 12",
             "tap VipFreeAdPanel/Button_close", "wait for FuhuoPanel"});
    // The line of the earlier ad was already taken by the check above, so any such line here would
    // be a new ad.
    EXPECT_FALSE(has(sent(), "phone AD"));
    // Removes the offer by hand, so the last part begins with a fresh one and a full countdown.
    FightPanel::current()->child("FuhuoPanel")->remove();
    FightPanel::current()->adFuhuoTimes = adsWatched;

    // Without a tap, the offer counts down from ten, and then the match is over.
    int finished = 0;
    Events::listen(MainScene::root(), TM::UPDATE_FINISH, [&](const Event&) { ++finished; });
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":1,"len":500})");
    playAll({"wait for btn_free", "expect no btn_free/img_ad"});
    // After about 8.5 seconds, the ten aren't over yet. Three seconds later they are, and the end
    // must be announced exactly once.
    driver.wait(8.5);
    EXPECT_EQ(finished, 0);
    driver.wait(3);
    EXPECT_EQ(finished, 1);
}

// Each difficulty has its own number of kills.
TEST_F(Match, MeleeHasTheTargetOfItsDifficulty) {
    // The second button stands for difficulty 1, because the difficulties count from zero. Its
    // target is 25 kills.
    playAll({"account melee.won 1", "account history.matches 6", "open ScuffleDifficultyPanel", "wait 1", "tap go#2",
             "wait for btn_use 20", "tap btn_close"});
    ASSERT_TRUE(reach("skip"));
    const Json start = fightStartFields(fightMode_melee, false);
    EXPECT_EQ(Json::list({start["difficulty"], start["winTarget"]}), Json::list({1, 25}));
}

// The server may list the difficulties in any order.
TEST_F(Match, RefusedMeleeCanBeStartedAgain) {
    // The reply lists gear 1 before gear 0, but the panel must show them in its own order. The
    // first start is refused with a message. After that, the button has to work again, which the
    // second tap checks.
    playAll({R"(reply big_fight_activityInfo {"code":0,"data":{"rewardNum":12,"activityInfo":[)"
             R"({"gear":1,"unlock":true},{"gear":0,"unlock":true}]}})",
             R"(reply big_fight_roomId {"code":5,"message":"房间已满"})", "open ScuffleDifficultyPanel", "wait 1",
             "expect text ScuffleDifficultyPanel *啪!*砰!*还可以获得 0 次奖励", "tap go",
             "expect text TipPanel 房间已满", "wait 1", "clear", "tap go"});
    EXPECT_TRUE(reach("skip", 5));
}

TEST_F(Match, UsesExpiringReviveCardsFirst) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    change([](Json& account) {
        // The player owns one lasting card and one that expires in an hour. The limit is in
        // seconds, so the milliseconds of the clock are divided by 1000 before 3600 is added.
        account.ensure("bag").set(std::to_string(TM::ID_REVIVECARD), 1);
        account.set(
            "timedItems",
            Json::list({Json{{"id", TM::ID_TIMED_REVIVECARD}, {"num", 1}, {"limit", Clock::millis() / 1000 + 3600}}}));
    });
    BD::rquestBackPackData();
    driver.wait(0.5);
    PD::user.noAdTime = 0;
    PD::setReviveCard(1);
    // The number of lasting cards that remain after each revival. The first one uses the expiring
    // card, so 1 is left, and only the second brings it down to 0.
    for (const int left : {1, 0}) {
        onNativeEvent(TM::NativeEventKey::showFuHuo, Json{{"reviveCount", left + 2}, {"len", 500}}.dump());
        ASSERT_TRUE(driver.waitFor("btn_card", 5)) << driver.why();
        playAll({"tap btn_card", "wait 1.5"});
        EXPECT_EQ(PD::packet.reviveCard, left);
        EXPECT_EQ(BD::GetBackpackCountByItemId(TM::ID_REVIVECARD), left);
    }
}

// Only one payment runs at a time, even if no loading overlay blocks the buttons.
TEST_F(Match, PaysForARevivalOnce) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    PD::user.noAdTime = 0;
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    ASSERT_TRUE(driver.waitFor("btn_card", 5)) << driver.why();
    EXPECT_FALSE(driver.tap("btn_card")) << "taps don't count while the offer fades in";
    driver.wait(0.3);
    // Keeps the loading overlay away. It would otherwise catch the later taps, and the test would
    // prove nothing.
    PM.forceNoShowNet = true;
    playAll({"delay fight_resurrection 8"});
    sent();
    // The four taps take six seconds, and the reply takes eight. While the card is being paid, a
    // second card, an ad and giving up must all be ignored.
    for (const char* button : {"btn_card", "btn_card", "btn_free", "text_skip"}) {
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(1.5);
    }
    driver.wait(4);
    const std::string log = sent();
    const size_t first = log.find("link fight_resurrection");
    ASSERT_NE(first, log.npos);
    // Searches behind the first match, so any further payment request is found.
    EXPECT_EQ(log.find("link fight_resurrection", first + 1), log.npos);
    EXPECT_FALSE(has(log, "phone AD"));
    EXPECT_TRUE(has(log, "\"fuhuoType\":2"));
    EXPECT_FALSE(driver.shown("btn_close"));  // the match continues
}

// The server can't say whether the player is still a VIP. The offer stays open, so the match isn't lost.
TEST_F(Match, RevivalOfferStaysIfTheVipCheckFails) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    PD::user.isVip = true;
    PD::user.noAdTime = 0;
    onNativeEvent(TM::NativeEventKey::showFuHuo, R"({"reviveCount":3,"len":500})");
    ASSERT_TRUE(driver.waitFor("btn_free", 5)) << driver.why();
    // The offer stays open for 30 seconds after the failed check, three times its usual countdown.
    // When the server answers again, the same button revives the player as a VIP.
    playAll({"fail center_vip_info", "tap btn_free", "wait 1", "wait for TipPanel", "wait 30", "wait for FuhuoPanel",
             R"(reply center_vip_info {"code":0,"data":{"vip_surplus_time":-1}})", "tap btn_free", "wait 1",
             "expect no FuhuoPanel", "expect sent native 12018*\"fuhuoType\":3"});
}

// Below the dialog, the arena still runs and reports its lost connection.
TEST_F(Match, HidesConnectionTipsAfterALoginElsewhere) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    // The first tip appears as usual. Then the dialog about the other login opens, and the same
    // tip must stay hidden in the second round.
    for (const bool shown : {true, false}) {
        onNativeEvent(TM::NativeEventKey::showTip, "网络不太给力");
        driver.wait(0.5);
        EXPECT_EQ(Stage::scene()->find("TipPanel") != nullptr, shown);
        // Lets the first tip disappear, so the second round can't find it by mistake.
        driver.wait(3);
        if (shown) playAll({R"(push 3 {"code": -2, "info": "账号在其他地方登录"})", "wait for DialogPanel"});
    }
}

TEST_F(Match, ReturnsToTheHallAfterAnInvalidResult) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    // This isn't valid JSON, so there are no results to show. The player must not be stuck in a
    // finished match.
    onNativeEvent(TM::NativeEventKey::showFinish, "{broken");
    EXPECT_TRUE(reach("hall"));
}

TEST_F(Match, RepeatsAFailedMatchLogUntilItSucceeds) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    PM.configId = "c1";
    playAll({"reply game_log {\"status\":1}"});
    onNativeEvent(TM::NativeEventKey::gameLog, R"({"status":"1","skinid":1})");
    driver.wait(1);
    // The log belongs to the earlier match. When it is repeated, it has to carry the id from that
    // time, not the current one.
    PM.configId = "other";
    playAll({"clear", "reply game_log {\"status\":0}"});
    MainScene::gotoScene(MainScene::hall);
    // Discards the first, refused attempt, so the checks below see only a repetition.
    sent();
    driver.wait(4);
    const std::string log = sent();
    EXPECT_TRUE(has(log, "link game_log")) << log;
    EXPECT_TRUE(has(log, "\"configId\":\"c1\"")) << log;
    // Status 0 means success, so the log must not be sent a third time.
    driver.wait(8);
    EXPECT_FALSE(has(sent(), "link game_log"));
}

TEST_F(Match, NewLoginDoesNotRepeatAMatchLog) {
    enter(fightMode_dj);
    ASSERT_TRUE(reach("fight"));
    playAll({"delay game_log 3"});
    onNativeEvent(TM::NativeEventKey::gameLog, R"({"status":"1","skinid":1})");
    // The log's reply is still on its way when the login changes. Neither the reply nor the new
    // start of the log may lead to a second request.
    ++PD::loginNumber;
    FightLog::init();
    driver.wait(8);
    const std::string log = sent();
    const size_t first = log.find("link game_log");
    EXPECT_NE(first, std::string::npos) << log;
    EXPECT_EQ(log.find("link game_log", first + 1), std::string::npos) << log;
    onNativeEvent(TM::NativeEventKey::gameLog, R"({"status":"1","skinid":2})");  // the next log is sent as usual
    driver.wait(1);
    EXPECT_TRUE(has(sent(), "link game_log"));
}

TEST_F(Match, WritesTextsAndRecordsToTheFileLog) {
    const bool before = std::exchange(SET::saveLogToFile, true);
    sent();
    FightLog::recordFileLog("plain");
    FightLog::recordFileLog({{"tip", "values"}, {"isArray", true}, {"in", {{"a", "x"}, {"b", 2}}}});
    FightLog::recordFileLog({{"tip", "fields"}, {"a", "x"}, {"in", {{"b", 2}}}});
    // The setting is shared with other tests, so it gets its old value back as soon as the lines
    // are written.
    SET::saveLogToFile = before;
    const std::string lines = sent();
    // With isArray, the values follow the tip on one line without their names. Otherwise each
    // field gets its own line, and each level one more tab: six before a, seven before b.
    for (const char* line : {"plain", "values : x 2 ", "fields : {", "\t\t\t\t\t\ta = \"x\"", "\t\t\t\t\t\t\tb = 2"}) {
        EXPECT_TRUE(has(lines, line)) << line << lines;
    }
}

TEST_F(Match, PreloadsEachSkinOnce) {
    // No match is needed here, because both functions read the mode directly.
    PM.fightMode = fightMode_survival;
    auto names = animationsToPreload({.skins = {2, 2, 1}, .speedField = "speedAnimiPathWhite", .animations = {"x"}});
    ASSERT_GE(names.size(), 2u);
    EXPECT_EQ(names[1], "x");
    // Equal names have to be neighbours for adjacent_find. The check of the second name comes
    // before, because sorting changes the order.
    std::sort(names.begin(), names.end());
    EXPECT_EQ(std::adjacent_find(names.begin(), names.end()), names.end());
    auto sheets = sheetsToPreload({});
    EXPECT_EQ(std::count(sheets.begin(), sheets.end(), "fight/survival_prop"), 1);
    EXPECT_EQ(std::count(sheets.begin(), sheets.end(), "fight/kill_tip"), 0);
}

TEST_F(Match, ReportsPlayersWithoutAValidSkin) {
    // A number in quotes is accepted, so "16" becomes 16. The object isn't a skin, so it is left
    // out and reported.
    EXPECT_EQ(roomSkins(Json::parse(R"([{"skinId":5},{"skinId":{"a":1}},{"skinId":"16"}])")),
              (std::vector<int64_t>{5, 16}));
    // The report isn't sent at once. It is missing after two seconds and must be there after four.
    driver.wait(2);
    EXPECT_FALSE(has(sent(), "errorlog"));
    driver.wait(2);
    EXPECT_TRUE(has(sent(), "errorlog"));
}

// On a touch screen, both thumbs may rest on the screen while a window covers the match.
TEST_F(Match, RestingThumbSteersOnceItMoves) {
    enum Finger { leftThumb = 1, rightThumb };
    constexpr Vec2 kStick{200, 200}, kBoost{1196, 142};
    // What to do before the window opens and how to close it. An empty text means there is nothing
    // to do; the last window closes by itself.
    const struct {
        FightMode mode;
        const char *setup, *window, *answer;
    } windows[] = {{fightMode_dj, "native die", "FuhuoPanel", "tap btn_card"},
                   {fightMode_dj, "native die", "FuhuoPanel", "tap btn_free"},  // after an ad
                   {fightMode_devour, "", "dbpRank", ""}};
    for (const auto& [mode, setup, window, answer] : windows) {
        SCOPED_TRACE(window);
        enter(mode);
        ASSERT_TRUE(reach("fight"));
        if (*setup) playAll({setup});
        ASSERT_TRUE(driver.waitFor(window)) << driver.why();
        driver.wait(0.5);
        // Both touches begin while the window is open, so the match never sees them begin on its
        // own controls.
        driver.touch(kStick, TouchPhase::began, leftThumb);
        driver.touch(kBoost, TouchPhase::began, rightThumb);
        if (*answer) playAll({answer});
        const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        // The window may be gone before the snake moves, so this also waits until the match is
        // being played. The time includes an ad.
        ASSERT_TRUE(driver.waitUntil([&] { return !driver.shown(window) && match.playedSeconds() > 0; }, 30));

        driver.wait(0.3);
        const double heading = match.player().heading;
        driver.wait(0.3);
        // While the computer steers, the heading may change without any touch.
        EXPECT_TRUE(match.player().heading == heading || match.isSteeredByComputer())
            << "the thumbs only rest on the screen";
        EXPECT_FALSE(match.player().boosting);
        // A new direction two radians away from the present one, so the snake can't already be
        // heading there by chance.
        const double wanted = arena::wrapAngle(match.player().heading + 2);
        // The thumb first moves by 1 and then by 60. From its resting place it becomes the stick,
        // and the pull gives the direction.
        for (const double pull : {1, 60}) {
            driver.touch(kStick + arena::unitVector(wanted) * pull, TouchPhase::moved, leftThumb);
            driver.wait(0.1);
        }
        // Unlike the left thumb, the right one gains nothing by moving. A touch that began under
        // the window must not start the boost.
        driver.touch(kBoost + Vec2{20, 0}, TouchPhase::moved, rightThumb);
        driver.wait(1);
        EXPECT_LT(std::abs(arena::wrapAngle(match.player().heading - wanted)), 0.1);
        EXPECT_FALSE(match.player().boosting);
        // Lifts both fingers, so the next round doesn't begin with old touches.
        for (const Finger finger : {leftThumb, rightThumb}) driver.touch(kStick, TouchPhase::ended, finger);
        MainScene::gotoScene(MainScene::hall);
    }
}

TEST_F(Match, TapRevivesASnakeOfATeam) {
    // A tap anywhere is enough, and nothing is paid. The arena receives type 4 without bonuses,
    // and the game server is told as well.
    playAll({R"(open FuhuoPanel1 {"isOwn": false, "killName": "阿呆", "len": 320})", "expect text row_killer *阿呆*",
             "tap 200,200", "expect no FuhuoPanel1", R"(expect sent native 12018 {"fuhuoAttr":{},"fuhuoType":4})",
             R"(expect sent game 1042 {"type":1})"});
}
