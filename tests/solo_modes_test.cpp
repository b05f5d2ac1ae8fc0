// Plays whole solo matches. Even if replies are late, lost or repeated, the game must end up with the money and items
// that the server has in its account.
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "harness.h"
#include "native/arena/ArenaView.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/player/User.h"
#include "src/screens/fight/FightPanel.h"
#include "src/screens/four/FourPlayer.h"
#include "tests/disk.h"

namespace {
// Lines of a play script: first from the hall into the match, then in the match.
struct Scenario {
    const char* name;
    std::vector<std::string> startLines, matchLines;
};
// googletest finds this by argument-dependent lookup and prints the name when a scenario fails,
// instead of dumping the bytes of the struct.
void PrintTo(const Scenario& scenario, std::ostream* out) { *out << scenario.name; }

constexpr const char* kOfferTrialSkin = "account history.matches 6";  // offers a skin on trial before the match
const std::vector<std::string> kMelee{kOfferTrialSkin, "tap modeDld",         "wait 2",
                                      "tap 220,400",   "wait for btn_use 20", "tap btn_close"};
const std::vector<std::string> kPipe{kOfferTrialSkin, "tap modeMore",        "wait 1",
                                     "tap btn_pipe",  "wait for btn_use 20", "tap btn_close"};
// No trial offer is set up here. Besides the scenarios, UnansweredReports plays this as the match
// that follows the one under test, whichever that was.
const std::vector<std::string> kSurvival{"tap modeMore", "wait 1", "tap btn_survival"};

// The lists above are copied in while the program starts, so they must stay defined before this
// table. The waits are chosen around the scripted faults: in MeleeClaimTappedTwice, the reply to
// the claim is held back for 3 seconds, the second tap falls into that gap, and `wait 6` outlasts
// it. In MeleeSettledLate, `wait 20` outlasts a delay of 14.5 seconds.
const Scenario kScenarios[] = {
    {"MeleeClaimTappedTwice",
     kMelee,
     {"native auto", "wait 10", "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}",
      "wait for btn_double 20", "wait 2", "delay big_fight_adSettle 3", "tap btn_double", "try tap btn_double",
      "wait 6", "expect text rewardPanel3 *x600*x2 *"}},
    {"MeleeSettlementFailsOnce",
     kMelee,
     {"native auto", "wait 10", "fail big_fight_settle", "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}",
      "wait 4", "clear", "wait for btn_double 20"}},
    {"MeleeSettledLate",
     kMelee,
     {"native auto", "wait 10", "delay big_fight_settle 14.5",
      "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}", "wait 20", "expect no LoadPanel/tip", "clear",
      "wait 12", "expect text list x300", "tap btn_double", "wait 3"}},
    {"MeleeLost",
     kMelee,
     {"native finish {\"success\":false,\"kill\":3}", "wait for btn_again2 20", "expect no btn_double"}},
    {"MeleeWonAfterTheDailyLimit",
     kMelee,
     {"account melee.taken 10", "native auto", "wait 10",
      "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}", "wait for btn_again2 20", "wait 3",
      "expect text text_tip 今日奖励次数已达上限", "expect no btn_double"}},
    {"PipeClaimedAndLeft",
     kPipe,
     {"native finish {\"success\":true,\"area\":100}", "wait for btn_lucky 20", "delay more_model_adSettle 2",
      "tap btn_lucky", "wait 1.5", "tap btn_close", "wait 6"}},
    {"PipeRevivalAnsweredTooLate",
     kPipe,
     {"native auto", "wait 33", "native die", "wait for btn_card 20", "delay more_model_resurrection 16",
      "tap btn_card", "wait 50", "clear", "native finish {\"success\":false,\"area\":3}", "wait 8"}},
    {"SurvivalRevivedByCardAndAd",
     kSurvival,
     {"native auto", "native die", "wait for btn_card 20", "wait 0.5", "tap btn_card", "try tap btn_card", "wait 3",
      "expect no FuhuoPanel", "native die", "wait for btn_free 20", "wait 0.5", "tap btn_free", "wait 3",
      "expect no FuhuoPanel", "native finish {\"score\":900}", "wait 8"}},
    {"PipeClaimReplyLost",
     kPipe,
     {"native finish {\"success\":true,\"area\":100}", "wait for btn_lucky 20", "lose more_model_adSettle",
      "tap btn_lucky", "wait 40", "clear", "sent", "fail AD", "tap btn_lucky", "wait 5", "expect no btn_lucky",
      "expect sent more_model_adSettle"}},
    {"SurvivalRecorded",
     kSurvival,
     {"tap btn_film", "wait for filming", "native finish {\"score\":900}", "wait for btn_record 20", "wait 1",
      "tap btn_record", "expect sent phone stopRecordScreen", "expect sent phone saveRecordScreen", "wait 2",
      "tap btn_again", "expect no btn_again", "wait for btn_film 20", "expect no filming"}},
    {"EndlessRevivedByCardAfterTheFreeRevivals",
     {"tap modeWj"},
     {"native die", "wait for btn_free 20", "wait 0.5", "expect no btn_card", "tap btn_free", "wait 3", "native die",
      "wait for btn_free 20", "wait 0.5", "expect no btn_card", "tap btn_free", "wait 3", "native die",
      "wait for btn_card 20", "wait 0.5", "tap btn_card", "wait 3", "expect no FuhuoPanel",
      "expect sent fight_resurrection"}},
    {"EndlessPlayedAgain",
     {"tap modeWj"},
     {"native finish {\"len\":900}", "wait for btn_again 20", "wait 3", "sent", "tap btn_again", "expect no btn_again",
      "wait for btn_leave 20", "expect sent fight_start", "native finish {\"len\":900}", "wait for btn_close 20",
      "wait 3", "tap btn_close", "wait 5", "expect state hall"}},
    {"PipeStartedAfterAFailure",
     {"tap modeMore", "wait 1", "fail more_model_start", "tap btn_pipe", "wait 1", "clear", "tap btn_pipe"},
     {"native finish {\"area\":40}", "wait for btn_again 20", "wait 3", "tap btn_again", "expect no btn_again",
      "wait for btn_leave 20", "expect text ArenaView/time *%"}},
    {"SurvivalEscAsksBeforeLeaving",
     kSurvival,
     {"key back", "wait 1", "expect text DialogPanel 离开这局吗？*离开 继续", "key space", "key back", "wait 1",
      "expect no DialogPanel", "expect state fight"}},
    {"SurvivalNotEndedByKeys",
     kSurvival,
     {"native die", "wait for text_skip 20", "wait 1", "key space", "key back", "wait 1", "tap text_skip",
      "wait for btn_close 20", "wait 1", "key back", "wait 1", "expect no FinishPanel4"}},
    {"SurvivalSettledLate",
     kSurvival,
     {"native auto", "wait 10", "delay settleSC 4", "native finish {\"score\":900}", "wait 9", "tap btn_double",
      "wait 4"}},
    {"SurvivalWithoutReward",
     kSurvival,
     {"native finish {\"score\":0}", "wait 4", "expect no btn_double", "tap btn_close"}},
};

class SoloModes : public testing::TestWithParam<Scenario>, protected PlayedGame {};
}  // namespace

TEST_P(SoloModes, GameAndServerAgreeAtTheEnd) {
    // SurvivalRecorded films its match with `btn_film` and expects calls to the phone, so the
    // phone is told before the start that it can record.
    app.phone().options().canRecordScreen = true;
    start();
    ASSERT_TRUE(reach("hall"));
    for (const std::string& line : GetParam().startLines) playAll({line.c_str()});
    // `btn_leave` is there during a match, so this is the border between the two lists. A scenario
    // whose first list doesn't reach the match shows up here, and not at some later tap.
    playAll({"wait for btn_leave 20", "wait 1"});
    for (const std::string& line : GetParam().matchLines) playAll({line.c_str()});
    driver.wait(3);
    EXPECT_EQ(app.game.check(), "");
}
INSTANTIATE_TEST_SUITE_P(Scenarios, SoloModes, testing::ValuesIn(kScenarios),
                         [](const auto& info) { return info.param.name; });

// --- The server doesn't answer the reports of a match until the player is in the next match

struct SoloMatch {
    const char* name;
    std::vector<std::string> startLines;
    // The order of the links matters. ReportsAtClosing expects the first one to be sent when the
    // game closes, and UnsentResults counts the last one: for Melee, these are
    // big_fight_settleInfo and big_fight_settle. The other matches have a single link, which
    // serves as both.
    const char *finish, *reportLinks;  // the arena's result, and the links that report it, with a space between them
    // Looks at the first character of `finish`, which must therefore not be null. A classic stage
    // has no arena result, so its text is empty, and UnsentResults opens the success panel instead
    // of sending `native finish`.
    bool isClassic() const { return !*finish; }
};
void PrintTo(const SoloMatch& match, std::ostream* out) { *out << match.name; }

// Three suites run through this table. kClassic isn't in it, because two of them need a match in
// the arena; UnsentResults appends it for itself.
const SoloMatch kSoloMatches[] = {
    {"Endless", {"tap modeWj"}, R"({"len":900,"kill":2,"rank":3,"gameTime":30})", "settleWJ"},
    {"Survival", kSurvival, R"({"score":900,"kill":2,"serviveTime":30})", "settleSC"},
    {"Melee", kMelee, R"({"success":true,"kill":10,"gameTime":30,"difficulty":0})",
     "big_fight_settleInfo big_fight_settle"},
    {"Domination",
     {"tap modeMore", "wait 1", "tap btn_domination"},
     R"({"success":false,"area":40,"kill":2,"gameTime":30})",
     "more_model_settle"},
    {"Pipe", kPipe, R"({"success":false,"area":40,"kill":2,"gameTime":30})", "more_model_settle"},
};

struct SoloMatchReports : testing::Test, protected PlayedGame {
    void playLines(const std::vector<std::string>& lines) {
        for (const std::string& line : lines) playAll({line.c_str()});
    }
    int64_t matches() { return account()["history"]["matches"].integer(); }
};

struct UnansweredReports : SoloMatchReports,
                           testing::WithParamInterface<std::tuple<SoloMatch, ServerScript::Action>> {};

// Plays a match whose reports go unanswered, returns to the hall and starts a Survival match.
// During that one the server answers again, and the repeated reports must get through without the
// player noticing. The match has to be counted once in both cases: if the server handled the
// reports but its replies were lost, and if the reports didn't reach it.
TEST_P(UnansweredReports, AreRepeatedDuringTheNextMatch) {
    const auto& [match, failure] = GetParam();
    start();
    ASSERT_TRUE(reach("hall"));
    playLines(match.startLines);
    playLines({"wait for btn_leave 20", "native auto", "wait 30"});
    PD::enterSurverGuideState = 0;  // a tutorial match would lead straight to the next one
    const int64_t before = matches(), gold = account()["wallet"]["gold"].integer();
    // The failure is set for each link separately. Melee reports with two links, and if one were
    // left out, that report would be answered at once.
    std::istringstream reportLinks(match.reportLinks);
    for (std::string link; reportLinks >> link;) app.script(link, {.action = failure});
    playLines(
        {std::string("native finish ") + match.finish, "wait 30", "tap btn_close", "wait 3", "try tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    // Two counts are right at this point: with `lose`, the server may have counted the match
    // already, while with `drop` it hasn't heard of it.
    EXPECT_GE(before + 1, matches());

    playLines(kSurvival);
    // `clear` ends the scripted failures 5 seconds into the new match, so the reports can't be
    // answered before this match is running.
    playLines({"wait for btn_leave 20", "native auto", "wait 5", "clear"});
    // 80 steps of 0.25 seconds make 20 seconds. A single look at the end would miss a message that
    // opens and closes again in between.
    for (int i = 0; i < 80; ++i) {  // nothing may disturb the player during the next match
        driver.wait(0.25);
        EXPECT_FALSE(driver.shown("TipPanel") || driver.shown("LoadPanel/tip"));
    }
    // The Survival match is still running and not counted yet, so the extra match is the reported
    // one. An increase of 2 would mean that a repeated report was counted again.
    EXPECT_EQ(matches(), before + 1);
    EXPECT_GT(account()["wallet"]["gold"].integer(), gold);
    EXPECT_EQ(app.game.check(), "");
    if (match.name == std::string("Melee")) {
        EXPECT_EQ(account()["melee"]["won"], 1);
    }

    playLines({"native finish {\"score\":300,\"serviveTime\":20}", "wait for btn_close 20", "wait 3", "tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    driver.wait(3);
    EXPECT_EQ(matches(), before + 2);
    EXPECT_EQ(app.game.check(), "");
}
INSTANTIATE_TEST_SUITE_P(Matches, UnansweredReports,
                         testing::Combine(testing::ValuesIn(kSoloMatches),
                                          testing::Values(ServerScript::Action::lose, ServerScript::Action::drop)),
                         [](const auto& info) {
                             return std::get<0>(info.param).name +
                                    std::string(std::get<1>(info.param) == ServerScript::Action::lose ? "Lost"
                                                                                                      : "Dropped");
                         });

// --- The player closes the game during a match. Only requests that are sent before that reach the server.

struct ReportsAtClosing : SoloMatchReports,
                          testing::WithParamInterface<std::tuple<SoloMatch, std::vector<std::string>>> {};

TEST_P(ReportsAtClosing, SettleTheRunningMatch) {
    const auto& [match, moment] = GetParam();
    start();
    ASSERT_TRUE(reach("hall"));
    playLines(match.startLines);
    playLines({"wait for btn_leave 20", "native auto", "wait 40"});
    const int64_t before = matches();
    playLines(moment);
    // Forgets the requests recorded so far, including those caused by `moment`. What takeSent()
    // finds below was therefore sent while the game closed.
    app.sent();
    app.engine().quit();
    app.engine().run();
    // Takes the first link. Melee's `big_fight_settleInfo big_fight_settle` is cut at the space;
    // for `settleWJ`, find() returns npos, and substr() then keeps the whole text.
    const std::string link = match.reportLinks;
    EXPECT_TRUE(app.takeSent("link " + link.substr(0, link.find(' ')))) << "not sent before the game closed";
    Loop::enterForeground();  // lets the server handle the request
    app.engine().tick(60);
    EXPECT_EQ(matches(), before + 1);
}
INSTANTIATE_TEST_SUITE_P(Matches, ReportsAtClosing,
                         testing::Combine(testing::ValuesIn(kSoloMatches),
                                          testing::Values(std::vector<std::string>{"wait 1"},
                                                          std::vector<std::string>{"tap btn_leave", "wait 1"},
                                                          std::vector<std::string>{"native die",
                                                                                   "wait for FuhuoPanel 20"})),
                         [](const auto& info) {
                             // The first line of a moment tells the three apart. A moment that
                             // begins with anything else is named AskedToLeave, so a fourth one
                             // needs its own case here, or two tests would get the same name.
                             const std::string& last = std::get<1>(info.param).front();
                             return std::get<0>(info.param).name + std::string(last == "wait 1"       ? "Running"
                                                                               : last == "native die" ? "Dead"
                                                                                                      : "AskedToLeave");
                         });

// A decided match is settled once, as a win, whatever interrupts its ending before the results open.
TEST_F(SoloMatchReports, AreSentOnceIfTheEndingIsInterrupted) {
    start();
    // The moments share one game, and `quit` ends its loop, so it has to stay the last one. The
    // others lead back to the hall, where the next round begins.
    for (const std::vector<std::string>& moment : std::vector<std::vector<std::string>>{{"wait 0.7", "tap 700,500"},
                                                                                        {"tap btn_leave"},
                                                                                        {"key back"},
                                                                                        {"background 20"},
                                                                                        {"drop game"},
                                                                                        {"quit"}}) {
        SCOPED_TRACE(moment.back());
        ASSERT_TRUE(reach("hall"));
        playLines(kMelee);
        playLines({"wait for btn_leave 20", "native auto", "wait 30"});
        const int64_t before = matches(), gold = account()["wallet"]["gold"].integer();
        // The win is made inside the arena and not with `native finish`, because the test needs
        // the phase between the decision and the results. The reference belongs to the open scene,
        // so it must not be used after `moment` has been played.
        arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        match.localField()->snakeOf(match.localField()->players().front()).kills = match.field().killsToWin();
        app.engine().tick(2);
        ASSERT_EQ(match.phase(), arena::Match::Phase::ending);
        app.sent();
        if (moment.front() == "quit") {
            app.engine().quit();
            app.engine().run();
            // ReportsAtClosing asks for Melee's first link, big_fight_settleInfo. Here the match
            // is already decided, so the settlement itself must go out before the game ends.
            EXPECT_TRUE(app.takeSent("link big_fight_settle")) << "not sent before the game closed";
            Loop::enterForeground();  // lets the server handle the request
            app.engine().tick(60);
        } else {
            playLines(moment);
            playLines({"wait for btn_again 20", "wait 3", "tap btn_close"});
            ASSERT_TRUE(reach("hall"));
        }
        EXPECT_EQ(matches(), before + 1);
        EXPECT_GT(account()["wallet"]["gold"].integer(), gold);
    }
}

TEST_F(SoloMatchReports, AreRepeatedAfterANewLogin) {
    start();
    ASSERT_TRUE(reach("hall"));
    playLines({"tap modeWj", "wait for btn_leave 20", "native auto", "wait 30"});
    const int64_t before = matches();
    app.script("settleWJ", {.action = ServerScript::Action::fail});
    playLines({R"(native finish {"len":900,"kill":2,"rank":3,"gameTime":30})", "wait 10", "tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    AM::loginAgain();
    // The old hall may still be open when loginAgain() returns. Without this wait, reach("hall")
    // could succeed at once, before the new login has begun.
    ASSERT_TRUE(driver.waitUntil([&] { return app.state() != "hall"; }, 10));
    playLines({"try tap btn_start"});
    ASSERT_TRUE(reach("hall"));
    // The failure is still in force, so the new login alone can't have settled the match. The
    // increase after `clear` must therefore come from a repeated report.
    EXPECT_EQ(matches(), before);
    playLines({"clear", "wait 10"});
    EXPECT_EQ(matches(), before + 1);
    EXPECT_EQ(app.game.check(), "");
}

// The login comes before the first report, or between two attempts.
TEST_F(SoloMatchReports, AreSentEvenIfANewLoginClosesTheResults) {
    start();
    int64_t expected = matches();
    for (const char* moment : {"wait 0.05", "wait 2"}) {
        ASSERT_TRUE(reach("hall"));
        playLines({"tap modeWj", "wait for btn_leave 20", "native auto", "wait 30"});
        app.script("settleWJ", {.action = ServerScript::Action::fail});
        playLines({R"(native finish {"len":900,"kill":2,"rank":3,"gameTime":30})", "wait for FinishPanel3 20", moment});
        AM::loginAgain();
        ASSERT_TRUE(driver.waitUntil([&] { return app.state() != "fight"; }, 10));
        playLines({"try tap btn_start"});
        ASSERT_TRUE(reach("hall"));
        playLines({"clear", "wait 10"});
        // The expected count is carried over between the rounds, so a report from the first round
        // that is counted again later would spoil the second.
        EXPECT_EQ(matches(), ++expected) << moment;
        EXPECT_EQ(app.game.check(), "");
    }
}

// --- The server doesn't answer the reports of a match, and the player closes the game. In the second case, the reports
// don't reach the server at all, and the game is killed before it can save anything more.

// The game on one device. Its files stay there between the visits to the servers.
struct UnsentResults : testing::Test, testing::WithParamInterface<std::tuple<SoloMatch, bool>> {
    // Runs the game once, from its start to the end of `play`. The PlayedGame is local, so it is
    // gone before the next visit opens the same files. `server` names the file with the account,
    // so home.db and friend.db act as two servers for one device.
    void visit(const char* server, const std::function<void(PlayedGame& game)>& play) {
        constexpr double kSecondsBetweenVisits = 600;
        // Counts up before the first use: the first visit begins 600 seconds after the default
        // time, the second 1200 seconds after it.
        startTime += kSecondsBetweenVisits;
        PlayedGame game(
            {.engine = {.writablePath = device.path, .startTime = startTime}, .accountFile = device.path + server});
        game.start();
        ASSERT_TRUE(game.reach("hall"));
        play(game);
    }
    // Returns how many results the game sends after the login.
    int resultsSentIn(PlayedGame& game) {
        game.driver.wait(10);
        int results = 0;
        // The space after the link matters: without it, `link big_fight_settle` would also match
        // the requests to big_fight_settleInfo.
        for (const std::string& line : game.app.sent()) results += line.starts_with("link " + link + " ");
        EXPECT_EQ(game.app.game.check(), "");
        return results;
    }
    // Returns what the server has paid and counted.
    static Json countedIn(PlayedGame& game) {
        const Json account = game.account();
        return {{"gold", account["wallet"]["gold"]},
                {"matches", account["history"]["matches"]},
                {"stages", account["classic"]["stages"]}};
    }

    WritableTempFolder device;
    double startTime = EngineOptions().startTime;
    // `link` is the last one in the list. If there is no space, rfind() gives npos, and adding 1
    // wraps it round to 0, so the whole text stays. `reportLinks` has to be declared before
    // `link`, since members are initialised in that order.
    const std::string reportLinks = std::get<0>(GetParam()).reportLinks,
                      link = reportLinks.substr(reportLinks.rfind(' ') + 1);
};

TEST_P(UnsentResults, AreCountedOnceByTheirOwnServer) {
    const auto& [match, isKilled] = GetParam();
    const std::string settingsFile = device.path + "settings.json";
    std::string settings;
    Json before, after;
    visit("home.db", [&](PlayedGame& game) {
        for (const std::string& line : match.startLines) game.playAll({line.c_str()});
        if (!match.isClassic()) game.playAll({"wait for btn_leave 20", "native auto"});
        game.driver.wait(30);
        before = countedIn(game);
        std::istringstream links(reportLinks);
        for (std::string reportLink; links >> reportLink;)
            game.app.script(reportLink, {.action = isKilled ? ServerScript::Action::drop : ServerScript::Action::lose});
        if (match.isClassic()) {
            FourPlayer::run.score = FourPlayer::stage.passCondition;
            game.playAll({"open FourSuccessPanel"});
        } else {
            game.playAll({(std::string("native finish ") + match.finish).c_str()});
        }
        game.driver.wait(4);
        settings = Files::read(settingsFile).value_or("");
        if (isKilled) return;
        game.app.engine().quit();
        game.app.engine().run();
    });
    // Ending the visit may have saved more than a killed game could. Writing the earlier copy back
    // undoes that, so the next visit finds the settings as they were 4 seconds after the result.
    if (isKilled) Files::write(settingsFile, settings);
    visit("friend.db", [&](PlayedGame& game) {
        const Json atLogin = countedIn(game);
        EXPECT_EQ(resultsSentIn(game), 0);
        EXPECT_EQ(countedIn(game), atLogin);
    });
    visit("home.db", [&](PlayedGame& game) {
        // With `lose`, the home server has already handled this result and now gets it a second
        // time; the comparisons below show that it still counts once.
        EXPECT_EQ(resultsSentIn(game), 1);
        after = countedIn(game);
    });
    EXPECT_GT(after["gold"].integer(), before["gold"].integer());
    // The bool adds 1 or 0: an arena match raises the count by one, a classic stage leaves it
    // alone. The next line expects the reverse for the stages, which change after a classic stage
    // and stay equal otherwise.
    EXPECT_EQ(after["matches"].integer(), before["matches"].integer() + !match.isClassic());
    EXPECT_EQ(after["stages"] == before["stages"], !match.isClassic());
    visit("home.db", [&](PlayedGame& game) {
        EXPECT_EQ(resultsSentIn(game), 0);
        EXPECT_EQ(countedIn(game), after);
    });
}
const SoloMatch kClassic{
    "Classic",
    {"open Classic", "wait 1", "tap btn_next", "wait 0.5", "tap btn_next", "wait 1.5", "tap btn_ok", "wait 1",
     "tap stage_1/touch", "wait 1", "tap btn_start", "wait for btn_click", "tap btn_click"},
    "",
    "classic_stage_reward"};
INSTANTIATE_TEST_SUITE_P(Matches, UnsentResults,
                         testing::Combine(testing::ValuesIn([] {
                                              std::vector<SoloMatch> matches(std::begin(kSoloMatches),
                                                                             std::end(kSoloMatches));
                                              matches.push_back(kClassic);
                                              return matches;
                                          }()),
                                          testing::Bool()),
                         [](const auto& info) {
                             return std::get<0>(info.param).name +
                                    std::string(std::get<1>(info.param) ? "Killed" : "Closed");
                         });

class Revivals : public SoloMatchReports {};

TEST_F(Revivals, ChargeThePriceThatWasShown) {
    start();
    playAll({"account bag {\"45001\":1}", "account timedItems []"});  // one revive card
    ASSERT_TRUE(reach("hall"));
    playLines(kPipe);
    playAll({"wait for btn_leave 20", "native auto", "wait 33", "native die", "wait for btn_card", "wait 0.5",
             "tap btn_card", "wait 2"});
    // The single card is spent on the first revival, so these two have to be paid for. The price
    // is read again before each payment, as it may differ from the last one.
    for (int payment = 0; payment < 2; ++payment) {
        playAll({"native die", "wait for btn_pay", "wait 0.5"});
        const double before = PD::user.diamond, price = Json(driver.text("text_diamond")).number();
        playAll({"tap btn_pay", "wait 1.5", "try tap btn_confirm", "wait 2", "expect no FuhuoPanel"});
        // A price of 0 would let the comparison below hold even if nothing were charged.
        EXPECT_GT(price, 0);
        EXPECT_EQ(PD::user.diamond, before - price);
    }
}

// The offer opens a moment after the death. Whether the revival needs an ad depends on the time of the death.
TEST_F(Revivals, NeedNoAdUpToTheLastFreeSecond) {
    start();
    ASSERT_TRUE(reach("hall"));
    for (const bool isTooLate : {false, true}) {
        playLines({"tap modeWj", "wait for btn_leave 20", "native auto"});
        // `isTooLate` counts as 0 or 1. If noAdTime were 30, the first round would wait for the
        // time 30 seconds after fightTime1, and the second round for 31 seconds after it.
        const int64_t deathTime = FightPanel::current()->fightTime1 + int64_t(PD::user.noAdTime) + isTooLate;
        ASSERT_TRUE(driver.waitUntil([=] { return Clock::seconds() == deathTime; }, 40));
        // The death comes 0.8 seconds into the chosen second, so the panel opens in the next one.
        // A game that went by the time of the opening would ask for an ad in the first round
        // already.
        playLines({"wait 0.8", "native die", "wait for FuhuoPanel 3", "wait 0.5"});
        EXPECT_EQ(driver.shown("img_ad"), isTooLate);
        playLines({"tap text_skip", "wait for btn_close 20", "tap btn_close"});
        ASSERT_TRUE(reach("hall"));
    }
}
