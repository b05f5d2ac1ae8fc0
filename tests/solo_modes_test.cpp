// The matches that are played alone: whatever answer is late, lost or doubled, the player has what the server says.
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "harness.h"
#include "native/arena/ArenaView.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/player/User.h"
#include "src/screens/fight/FightPanel.h"

namespace {
struct Road {
    const char* name;
    std::vector<std::string> way, ends;  // into the match; from its results on
};
void PrintTo(const Road& road, std::ostream* out) { *out << road.name; }

constexpr const char* kWithOffer = "account history.matches 6";  // of a skin on trial, before the match
const std::vector<std::string> kMelee{kWithOffer,    "tap modeDld",         "wait 2",
                                      "tap 220,400", "wait for btn_use 20", "tap btn_close"};
const std::vector<std::string> kPipe{kWithOffer,     "tap modeMore",        "wait 1",
                                     "tap btn_pipe", "wait for btn_use 20", "tap btn_close"};
const std::vector<std::string> kSurvival{"tap modeMore", "wait 1", "tap btn_survival"};

const Road kRoads[] = {
    {"MeleeWonTwiceTapped",
     kMelee,
     {"native auto", "wait 10", "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}",
      "wait for btn_double 20", "wait 2", "delay big_fight_adSettle 3", "tap btn_double", "try tap btn_double",
      "wait 6", "expect text rewardPanel3 *x600*x2 *"}},
    {"MeleeWonTheFirstAnswerLost",
     kMelee,
     {"native auto", "wait 10", "fail big_fight_settle", "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}",
      "wait 4", "clear", "wait for btn_double 20"}},
    {"MeleeWonSettledLate",
     kMelee,
     {"native auto", "wait 10", "delay big_fight_settle 14.5",
      "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}", "wait 20", "expect no LoadPanel/tip", "clear",
      "wait 12", "expect text list x300", "tap btn_double", "wait 3"}},
    {"MeleeLost",
     kMelee,
     {"native finish {\"success\":false,\"kill\":3}", "wait for btn_again2 20", "expect no btn_double"}},
    {"MeleeWonWhenTheDayHasPaid",
     kMelee,
     {"account melee.taken 10", "native auto", "wait 10",
      "native finish {\"success\":true,\"kill\":10,\"gameTime\":71}", "wait for btn_again2 20", "wait 3",
      "expect text text_tip 今日奖励次数已达上限", "expect no btn_double"}},
    {"PipeClaimedAndLeft",
     kPipe,
     {"native finish {\"success\":true,\"area\":100}", "wait for btn_lucky 20", "delay more_model_adSettle 2",
      "tap btn_lucky", "wait 1.5", "tap btn_close", "wait 6"}},
    {"PipeRevivedWithoutAnAnswer",
     kPipe,
     {"native auto", "wait 33", "native die", "wait for btn_card 20", "delay more_model_resurrection 16",
      "tap btn_card", "wait 50", "clear", "native finish {\"success\":false,\"area\":3}", "wait 8"}},
    {"SurvivalRevivedByEveryMeans",
     kSurvival,
     {"native auto", "native die", "wait for btn_card 20", "wait 0.5", "tap btn_card", "try tap btn_card", "wait 3",
      "expect no FuhuoPanel", "native die", "wait for btn_free 20", "wait 0.5", "tap btn_free", "wait 3",
      "expect no FuhuoPanel", "native finish {\"score\":900}", "wait 8"}},
    {"PipeClaimedWhenNobodyAnswered",
     kPipe,
     {"native finish {\"success\":true,\"area\":100}", "wait for btn_lucky 20", "lose more_model_adSettle",
      "tap btn_lucky", "wait 40", "clear", "sent", "fail AD", "tap btn_lucky", "wait 5", "expect no btn_lucky",
      "expect sent more_model_adSettle"}},
    {"SurvivalFilmed",
     kSurvival,
     {"tap btn_film", "wait for filming", "native finish {\"score\":900}", "wait for btn_record 20", "wait 1",
      "tap btn_record", "expect sent phone stopRecordScreen", "expect sent phone saveRecordScreen", "wait 2",
      "tap btn_again", "expect no btn_again", "wait for btn_film 20", "expect no filming"}},
    {"EndlessRevivedByCardWhenNoFreeRevivalIsLeft",
     {"tap modeWj"},
     {"native die", "wait for btn_free 20", "wait 0.5", "expect no btn_card", "tap btn_free", "wait 3", "native die",
      "wait for btn_free 20", "wait 0.5", "expect no btn_card", "tap btn_free", "wait 3", "native die",
      "wait for btn_card 20", "wait 0.5", "tap btn_card", "wait 3", "expect no FuhuoPanel",
      "expect sent fight_resurrection"}},
    {"EndlessAgain",
     {"tap modeWj"},
     {"native finish {\"len\":900}", "wait for btn_again 20", "wait 3", "sent", "tap btn_again", "expect no btn_again",
      "wait for btn_leave 20", "expect sent fight_start", "native finish {\"len\":900}", "wait for btn_close 20",
      "wait 3", "tap btn_close", "wait 5", "expect state hall"}},
    {"PipeAfterARefusalAndAgain",
     {"tap modeMore", "wait 1", "fail more_model_start", "tap btn_pipe", "wait 1", "clear", "tap btn_pipe"},
     {"native finish {\"area\":40}", "wait for btn_again 20", "wait 3", "tap btn_again", "expect no btn_again",
      "wait for btn_leave 20", "expect text ArenaView/time *%"}},
    {"SurvivalAlmostLeftByEsc",
     kSurvival,
     {"key back", "wait 1", "expect text DialogPanel 离开这局吗？*离开 继续", "key space", "key back", "wait 1",
      "expect no DialogPanel", "expect state fight"}},
    {"SurvivalGivenUpByNoKey",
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

class SoloModes : public testing::TestWithParam<Road>, protected PlayedGame {};
}  // namespace

TEST_P(SoloModes, ThePlayerHasWhatTheServerSays) {
    house.phone().options().canRecordScreen = true;
    start();
    ASSERT_TRUE(reach("hall"));
    for (const std::string& line : GetParam().way) playAll({line.c_str()});
    playAll({"wait for btn_leave 20", "wait 1"});
    for (const std::string& line : GetParam().ends) playAll({line.c_str()});
    driver.wait(3);
    EXPECT_EQ(house.game.check(), "");
}
INSTANTIATE_TEST_SUITE_P(Roads, SoloModes, testing::ValuesIn(kRoads), [](const auto& road) { return road.param.name; });

// --- The line is away as a match ends, and stays so until the next one has begun

struct Unheard {
    const char* name;
    std::vector<std::string> way;
    const char *finish, *links;
};
void PrintTo(const Unheard& match, std::ostream* out) { *out << match.name; }

const Unheard kUnheard[] = {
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

struct UnheardMatch : testing::Test, protected PlayedGame {
    void playLines(const std::vector<std::string>& lines) {
        for (const std::string& line : lines) playAll({line.c_str()});
    }
    int64_t matches() { return account()["history"]["matches"].integer(); }
};

struct UnheardMatches : UnheardMatch, testing::WithParamInterface<std::tuple<Unheard, ServerScript::Action>> {};

TEST_P(UnheardMatches, AreBookedOnceTheyAreHeardWhereverThePlayerIs) {
    const auto& [match, trouble] = GetParam();
    start();
    ASSERT_TRUE(reach("hall"));
    playLines(match.way);
    playLines({"wait for btn_leave 20", "native auto", "wait 30"});
    PD::enterSurverGuideState = 0;  // else the first survival match leads into the next one
    const int64_t before = matches(), gold = account()["wallet"]["gold"].integer();
    std::istringstream links(match.links);
    for (std::string link; links >> link;) house.script(link, {.action = trouble});
    playLines(
        {std::string("native finish ") + match.finish, "wait 30", "tap btn_close", "wait 3", "try tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    EXPECT_GE(before + 1, matches());

    playLines(kSurvival);
    playLines({"wait for btn_leave 20", "native auto", "wait 5", "clear"});
    for (int i = 0; i < 80; ++i) {  // nobody is disturbed in the next match
        driver.wait(0.25);
        EXPECT_FALSE(driver.shown("TipPanel") || driver.shown("LoadPanel/tip"));
    }
    EXPECT_EQ(matches(), before + 1);
    EXPECT_GT(account()["wallet"]["gold"].integer(), gold);
    EXPECT_EQ(house.game.check(), "");
    if (match.name == std::string("Melee")) {
        EXPECT_EQ(account()["melee"]["won"], 1);
    }

    playLines({"native finish {\"score\":300,\"serviveTime\":20}", "wait for btn_close 20", "wait 3", "tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    driver.wait(3);
    EXPECT_EQ(matches(), before + 2);
    EXPECT_EQ(house.game.check(), "");
}
INSTANTIATE_TEST_SUITE_P(Roads, UnheardMatches,
                         testing::Combine(testing::ValuesIn(kUnheard),
                                          testing::Values(ServerScript::Action::lose, ServerScript::Action::drop)),
                         [](const auto& info) {
                             return std::get<0>(info.param).name +
                                    std::string(std::get<1>(info.param) == ServerScript::Action::lose ? "Lost"
                                                                                                      : "Dropped");
                         });

// --- The window is closed. What has not left by then never will.

struct ClosedMatches : UnheardMatch, testing::WithParamInterface<std::tuple<Unheard, std::vector<std::string>>> {};

TEST_P(ClosedMatches, CountAsFarAsTheyWent) {
    const auto& [match, moment] = GetParam();
    start();
    ASSERT_TRUE(reach("hall"));
    playLines(match.way);
    playLines({"wait for btn_leave 20", "native auto", "wait 40"});
    const int64_t before = matches();
    playLines(moment);
    house.sent();
    house.engine().quit();
    house.engine().run();
    const std::string link = match.links;
    EXPECT_TRUE(house.takeSent("link " + link.substr(0, link.find(' ')))) << "too late";
    Loop::enterForeground();  // the line's other end
    house.engine().tick(60);
    EXPECT_EQ(matches(), before + 1);
}
INSTANTIATE_TEST_SUITE_P(Roads, ClosedMatches,
                         testing::Combine(testing::ValuesIn(kUnheard),
                                          testing::Values(std::vector<std::string>{"wait 1"},
                                                          std::vector<std::string>{"tap btn_leave", "wait 1"},
                                                          std::vector<std::string>{"native die",
                                                                                   "wait for FuhuoPanel 20"})),
                         [](const auto& info) {
                             const std::string& last = std::get<1>(info.param).front();
                             return std::get<0>(info.param).name + std::string(last == "wait 1"       ? "Running"
                                                                               : last == "native die" ? "Fallen"
                                                                                                      : "Asked");
                         });

// A match that is decided is booked once, and paid as a won one, whatever happens before its results are there.
TEST_F(UnheardMatch, IsPaidOnceThoughItsLastMomentIsDisturbed) {
    start();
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
        arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        match.localField()->snakeOf(match.localField()->players().front()).kills = match.field().killsToWin();
        house.engine().tick(2);
        ASSERT_EQ(match.phase(), arena::Match::Phase::ending);
        house.sent();
        if (moment.front() == "quit") {
            house.engine().quit();
            house.engine().run();
            EXPECT_TRUE(house.takeSent("link big_fight_settle")) << "too late";
            Loop::enterForeground();  // the line's other end
            house.engine().tick(60);
        } else {
            playLines(moment);
            playLines({"wait for btn_again 20", "wait 3", "tap btn_close"});
            ASSERT_TRUE(reach("hall"));
        }
        EXPECT_EQ(matches(), before + 1);
        EXPECT_GT(account()["wallet"]["gold"].integer(), gold);
    }
}

// The offer comes a moment after the fall, which costs nobody the time in which one comes back without an advert.
TEST_F(UnheardMatch, IsGoneOnWithForFreeUpToTheLastSecondOfThat) {
    start();
    ASSERT_TRUE(reach("hall"));
    for (const bool late : {false, true}) {
        playLines({"tap modeWj", "wait for btn_leave 20", "native auto"});
        const int64_t last = FightPanel::current()->fightTime1 + int64_t(PD::user.noAdTime) + late;
        ASSERT_TRUE(driver.waitUntil([=] { return Clock::seconds() == last; }, 40));
        playLines({"wait 0.8", "native die", "wait for FuhuoPanel 3", "wait 0.5"});
        EXPECT_EQ(driver.shown("img_ad"), late);
        playLines({"tap text_skip", "wait for btn_close 20", "tap btn_close"});
        ASSERT_TRUE(reach("hall"));
    }
}

// Also when the player has logged in anew meanwhile.
TEST_F(UnheardMatch, IsBookedAfterANewLogin) {
    start();
    ASSERT_TRUE(reach("hall"));
    playLines({"tap modeWj", "wait for btn_leave 20", "native auto", "wait 30"});
    const int64_t before = matches();
    house.script("settleWJ", {.action = ServerScript::Action::fail});
    playLines({R"(native finish {"len":900,"kill":2,"rank":3,"gameTime":30})", "wait 10", "tap btn_close"});
    ASSERT_TRUE(reach("hall"));
    AM::loginAgain();
    ASSERT_TRUE(driver.waitUntil([&] { return house.state() != "hall"; }, 10));
    playLines({"try tap btn_start"});
    ASSERT_TRUE(reach("hall"));
    EXPECT_EQ(matches(), before);
    playLines({"clear", "wait 10"});
    EXPECT_EQ(matches(), before + 1);
    EXPECT_EQ(house.game.check(), "");
}

// ... before there were results to report it, or between two tries.
TEST_F(UnheardMatch, IsBookedWhenANewLoginEndsItsResults) {
    start();
    int64_t booked = matches();
    for (const char* moment : {"wait 0.05", "wait 2"}) {
        ASSERT_TRUE(reach("hall"));
        playLines({"tap modeWj", "wait for btn_leave 20", "native auto", "wait 30"});
        house.script("settleWJ", {.action = ServerScript::Action::fail});
        playLines({R"(native finish {"len":900,"kill":2,"rank":3,"gameTime":30})", "wait for FinishPanel3 20", moment});
        AM::loginAgain();
        ASSERT_TRUE(driver.waitUntil([&] { return house.state() != "fight"; }, 10));
        playLines({"try tap btn_start"});
        ASSERT_TRUE(reach("hall"));
        playLines({"clear", "wait 10"});
        EXPECT_EQ(matches(), ++booked) << moment;
        EXPECT_EQ(house.game.check(), "");
    }
}

class Revivals : public testing::Test, protected PlayedGame {};

TEST_F(Revivals, WhatIsChargedIsThePriceThatWasShown) {
    start();
    playAll({"account bag {\"45001\":1}", "account timedItems []"});
    ASSERT_TRUE(reach("hall"));
    for (const std::string& line : kPipe) playAll({line.c_str()});
    playAll({"wait for btn_leave 20", "native auto", "wait 33", "native die", "wait for btn_card", "wait 0.5",
             "tap btn_card", "wait 2"});
    for (int time = 0; time < 2; ++time) {
        playAll({"native die", "wait for btn_pay", "wait 0.5"});
        const double before = PD::user.diamond, price = Json(driver.text("text_diamond")).number();
        playAll({"tap btn_pay", "wait 1.5", "try tap btn_confirm", "wait 2", "expect no FuhuoPanel"});
        EXPECT_GT(price, 0);
        EXPECT_EQ(PD::user.diamond, before - price);
    }
}

class SoloResults : public ScreenTest {};

TEST_F(SoloResults, ALuckyPrizeCanBeClaimedWhereNothingIsDoubled) {
    PM.advOpen = true;
    playAll({R"(reply settleSC {"code":0,"data":{"cur_reward":{"gold":5,"video":0},"luck_reward":true}})",
             R"(open FinishPanel4 {"score":9})", "wait 3"});
    EXPECT_TRUE(driver.shown("btn_lucky"));
    EXPECT_FALSE(driver.shown("btn_double"));
}
