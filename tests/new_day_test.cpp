// A new day, by the server's clock: who hears of it, and when.

#include <regex>
#include <set>

#include "engine/Engine.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "server/Calendar.h"
#include "server/Money.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/disk.h"
#include "tests/logged_in.h"

namespace {
struct NewDay : LoggedIn {
    int told = 0;

    NewDay() {
        Events::listen(MainScene::root(), TM::NEW_DAY, [this](const Event&) { ++told; });
    }
    ~NewDay() override { PD::startDayTracking({}); }  // as at home, for those who don't log in
    int heardIn(double seconds) {
        told = 0;
        driver.wait(seconds);
        return told;
    }
};

constexpr double kAll = 30;  // seconds after midnight in which every game asks
}  // namespace

TEST_F(NewDay, BeginsAtTheServersMidnightWhereverThePlayerIs) {
    Clock::setZone(60);
    ASSERT_EQ(play("clock \"2026-12-21 12:00:00\""), "");
    driver.wait(kAll);
    ASSERT_EQ(play("clock \"2026-12-21 16:59:55\""), "");
    EXPECT_EQ(heardIn(5), 0);
    EXPECT_EQ(PD::gameTime().day, 22);
    EXPECT_EQ(heardIn(kAll), 1);
    EXPECT_TRUE(house.takeSent("refresh_hall"));
    ASSERT_EQ(play("clock \"2026-12-21 23:59:55\""), "");  // the device's own is nobody's
    EXPECT_EQ(heardIn(kAll), 0);
    PD::startDayTracking("0");  // a server in London
    ASSERT_EQ(play("clock \"2026-12-22 00:59:55\""), "");
    EXPECT_EQ(heardIn(kAll), 1);
}

TEST_F(NewDay, ReachesWhoComesBackAndWhoHadNoLine) {
    ASSERT_EQ(play("clock \"2026-12-22 23:00:00\""), "");
    driver.wait(kAll);
    told = 0;
    driver.background(600);
    EXPECT_EQ(told, 0);
    driver.background(3600);
    EXPECT_EQ(told, 1);
    drop(Channel::game);
    EXPECT_EQ(heardIn(5), 1);
    driver.wait(100);
    drop(Channel::game);
    EXPECT_EQ(heardIn(5), 0);
}

namespace {
// All that the window says, without clocks that run.
void read(const Node& node, const std::string& place, std::multiset<std::string>& words) {
    static const std::regex kRuns(R"(\d+:\d\d(:\d\d)?|\d+秒|\d+分|\d+天前)");
    if (!node.visible()) return;
    const auto* text = dynamic_cast<const Text*>(&node);
    if (text && !text->text().empty()) words.insert(place + ": " + std::regex_replace(text->text(), kRuns, "-"));
    for (const auto& child : node.children()) read(*child, child->name().empty() ? place : child->name(), words);
}

// What is free or limited each day, so that yesterday's numbers are others.
void useUpTheDay() {
    constexpr int kMost = 5;  // of each, a day
    const std::pair<const char*, Json> daily[] = {{"vip_daily_reward", {}},
                                                  {"edenParkSeek", {{"type", 1}, {"isVideo", 0}}},
                                                  {"manghe_choujiang", {{"themeId", 1}, {"type", 1}, {"lotType", 2}}},
                                                  {"manghe_freeGold", {}},
                                                  {"seeAdExchange", {}},
                                                  {"classic_buy_power", {{"chapter", 1}}},
                                                  {"refresh_goods", {}},
                                                  {"newYear_dailyFree", {}},
                                                  {"ni_skin_lottery_free_coin", {}},
                                                  {"divination_draw", {{"isVideo", 0}, {"divinationId", 0}}}};
    for (int i = 0; i < kMost; ++i)
        for (const auto& [link, params] : daily)
            Machine::requestMsg(link, params, {}, {.withAnimi = false, .callerReloads = true});
}
}  // namespace

// Each window is left open over midnight, and then says the same as one that is opened on the new day.
TEST_F(NewDay, EveryWindowShowsTodaysNumbersAndNoOtherOpens) {
    // No windows, what another window or a season's end opens, and what lives on other people's doings.
    const std::set<std::string> others{"Arena",
                                       "Classic",
                                       "Gallery",
                                       "PigPanel",
                                       "TXZAward",
                                       "MatchSettle",
                                       "ApplyFamilyPanel",
                                       "BroadcastPanel",
                                       "ChatPanel",
                                       "DevourMatchingPanel",
                                       "FamilyZdyRankPanel",
                                       "GiftHistoryPanel",
                                       "GroupPanel",
                                       "GuardRecrdPanel",
                                       "RankPanel",
                                       "UserInfoPanel",
                                       "PushUserMesPanel",
                                       "VistorRecrdPanel"};
    // What takes turns, gold that comes in, and the letter that was being read.
    const std::regex moves("LimitedSkinLotteryPanel: Text_name.*|PigSkipPanel: money_count.*|MailPanel: date.*");
    Node* windows = MainScene::panel(MainScene::hall)->child("popPanel");
    auto clear = [&] {
        for (int i = 0; i < 3; ++i) windows->removeChildren(), driver.wait(0.3);
    };
    auto words = [&] {
        std::multiset<std::string> all;
        if (!windows->children().empty()) read(*windows->children().front(), "", all);
        return all;
    };
    ASSERT_EQ(play("account allEvents true"), "");
    ASSERT_EQ(play("account wallet.diamonds 1000000"), "");
    change([](Json& account) { addVip(account, Clock::millis(), -1); });
    PD::setVipTime(-1);
    for (const std::string& name : Panels::names()) {
        if (others.contains(name) || name.starts_with("Skip") || name.starts_with("Finish")) continue;
        while (PD::gameTime().day > 27 || gameDay(Clock::millis()) % 60 == 59) Clock::advance(86400);
        const int64_t intoDay = (PD::getServerTime_Sec() + 8 * 3600) % 86400;
        Clock::advance(double(86400 - intoDay - 15));
        driver.wait(1);
        useUpTheDay();
        driver.wait(1);
        clear();
        Random::seed(1);
        if (!play("open " + name).empty()) continue;
        driver.wait(kAll + 15);
        const auto open = words();
        EXPECT_LE(windows->children().size(), 1u) << name;
        if (open.empty()) continue;  // it has gone by itself
        clear();
        Random::seed(1);
        play("open " + name);
        driver.wait(3);
        for (const std::string& word : words())
            EXPECT_TRUE(open.contains(word) || std::regex_match(name + ": " + word, moves)) << name << ": " << word;
        clear();
        ASSERT_EQ(house.state(), "hall") << name;
    }
}

// A refusal says that the screen is out of date; so may silence.
TEST_F(NewDay, WhatIsShownIsLoadedAgainWhenAClaimFailsButNotWhileADrawRuns) {
    struct Screen : BaseGame {
        using BaseGame::onOutdated;
    };
    int loads = 0;
    bool draws = true;
    MainScene::root()->add<Screen>()->onOutdated([&] { ++loads; }, [&] { return draws; });
    auto claim = [&](bool asksAfresh = false) {
        Machine::requestMsg("vip_daily_reward", {}, [](const Reply&) {},
                            {.changesAccount = true, .callerReloads = asksAfresh});
    };
    house.script("vip_daily_reward", {.body = {{"code", 1}, {"message", "今天的礼包已经领过啦"}}});
    claim();
    driver.wait(2);
    EXPECT_EQ(loads, 0);
    draws = false;
    driver.wait(2);
    EXPECT_EQ(loads, 1);
    claim(true);  // whoever asks so does it alone
    driver.wait(2);
    EXPECT_EQ(loads, 1);
    house.script("vip_daily_reward", {.action = ServerScript::Action::drop});
    claim();
    driver.wait(60);
    EXPECT_EQ(loads, 2);
    house.script("vip_daily_reward", {.body = {{"code", 0}, {"data", Json::object()}}});
    claim();
    driver.wait(2);
    EXPECT_EQ(loads, 2);
}

TEST_F(NewDay, TimesRunOnWhileTheAppIsAway) {
    ASSERT_EQ(play("account allEvents true"), "");
    for (const char* draw : {"LuckyXunbaoPanel", "LimitedSkinLotteryPanel"}) {
        Panels::open(draw);
        driver.wait(1);
        const std::string before = driver.text("Text_leftTime");
        driver.background(7200);
        driver.wait(1);
        const std::string after = driver.text("Text_leftTime");
        EXPECT_NE(after, before);
        driver.node(draw)->remove();
        driver.wait(0.5);
        Panels::open(draw);
        driver.wait(1);
        EXPECT_EQ(driver.text("Text_leftTime"), after);
        driver.node(draw)->remove();
    }
    HallPanel::current()->showOneYuanTime(PD::deadlineIn(7200));
    driver.background(3600);
    driver.wait(1);
    EXPECT_TRUE(driver.text("btn_oneYuan/timeText").starts_with("00:59:")) << driver.text("btn_oneYuan/timeText");
}

TEST(Engine, AMachineThatSleptWasAway) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto scene = make<Node>();
    Stage::run(scene);
    std::vector<double> away;
    Events::listen(scene, "APP_ENTER_FOREGROUND_EVENT",
                   [&](const Event& event) { away.push_back(event.value.number()); });
    for (const uint64_t first = Clock::ticks(); Clock::ticks() == first;) engine.runFrame();
    EXPECT_TRUE(away.empty());
    Clock::advance(3600);
    engine.runFrame();
    engine.runFrame();
    ASSERT_EQ(away.size(), 1u);
    EXPECT_NEAR(away[0], 3600, 1);
}
