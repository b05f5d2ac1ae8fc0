// Tests how the game notices a new day on the server's clock, and how open screens react.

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
    int newDays = 0;

    NewDay() {
        Events::listen(MainScene::root(), TM::NEW_DAY, [this](const Event&) { ++newDays; });
    }
    ~NewDay() override { PD::startDayTracking({}); }  // the default time zone, for tests without a login
    int newDaysWithin(double seconds) {
        newDays = 0;
        driver.wait(seconds);
        return newDays;
    }
};

// Games ask the server for the new day at different moments within this time after midnight.
constexpr double kSpreadSeconds = 30;
}  // namespace

TEST_F(NewDay, BeginsAtTheServersMidnight) {
    Clock::setZone(60);
    ASSERT_EQ(play("clock \"2026-12-21 12:00:00\""), "");
    driver.wait(kSpreadSeconds);
    ASSERT_EQ(play("clock \"2026-12-21 16:59:55\""), "");
    EXPECT_EQ(newDaysWithin(5), 0);
    EXPECT_EQ(PD::gameTime().day, 22);
    EXPECT_EQ(newDaysWithin(kSpreadSeconds), 1);
    EXPECT_TRUE(app.takeSent("refresh_hall"));
    ASSERT_EQ(play("clock \"2026-12-21 23:59:55\""), "");  // midnight on the device is no new day
    EXPECT_EQ(newDaysWithin(kSpreadSeconds), 0);
    PD::startDayTracking("0");  // a server in London
    ASSERT_EQ(play("clock \"2026-12-22 00:59:55\""), "");
    EXPECT_EQ(newDaysWithin(kSpreadSeconds), 1);
}

TEST_F(NewDay, IsNoticedAfterTheBackgroundAndAfterAReconnect) {
    ASSERT_EQ(play("clock \"2026-12-22 23:00:00\""), "");
    driver.wait(kSpreadSeconds);
    newDays = 0;
    driver.background(600);
    EXPECT_EQ(newDays, 0);
    driver.background(3600);
    EXPECT_EQ(newDays, 1);
    disconnect(Channel::game);
    EXPECT_EQ(newDaysWithin(5), 1);
    driver.wait(100);
    disconnect(Channel::game);
    EXPECT_EQ(newDaysWithin(5), 0);
}

namespace {
// Collects all texts of a window. Replaces running times, which change by themselves.
void collectTexts(const Node& node, const std::string& name, std::multiset<std::string>& texts) {
    static const std::regex kRunningTime(R"(\d+:\d\d(:\d\d)?|\d+秒|\d+分|\d+天前)");
    if (!node.visible()) return;
    const auto* text = dynamic_cast<const Text*>(&node);
    if (text && !text->text().empty()) texts.insert(name + ": " + std::regex_replace(text->text(), kRunningTime, "-"));
    for (const auto& child : node.children()) collectTexts(*child, child->name().empty() ? name : child->name(), texts);
}

// Uses what is free or limited each day, so that yesterday's numbers differ from today's.
void useUpTheDay() {
    constexpr int kMaxPerDay = 5;  // of any of these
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
    for (int i = 0; i < kMaxPerDay; ++i)
        for (const auto& [link, params] : daily) Machine::requestMsg(link, params, {}, {.withAnimi = false});
}
}  // namespace

// Each window is left open over midnight. Then it must show the same as a window that is opened on the new day.
TEST_F(NewDay, OpenWindowsShowTheNewDaysNumbers) {
    // These are no windows, or are opened by another window or the end of a season, or depend on other players.
    const std::set<std::string> excluded{"Arena",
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
    // Texts that change by themselves: rotating names, growing gold, and the date of the mail that is read.
    const std::regex changingTexts(
        "LimitedSkinLotteryPanel: Text_name.*|PigSkipPanel: money_count.*|MailPanel: date.*");
    Node* windows = MainScene::panel(MainScene::hall)->child("popPanel");
    auto clear = [&] {
        for (int i = 0; i < 3; ++i) {
            windows->removeChildren();
            driver.wait(0.3);
        }
    };
    auto textsOfWindow = [&] {
        std::multiset<std::string> texts;
        if (!windows->children().empty()) collectTexts(*windows->children().front(), "", texts);
        return texts;
    };
    ASSERT_EQ(play("account allEvents true"), "");
    ASSERT_EQ(play("account wallet.diamonds 1000000"), "");
    change([](Json& account) { addVip(account, Clock::millis(), -1); });
    PD::setVipTime(-1);
    for (const std::string& name : Panels::names()) {
        if (excluded.contains(name) || name.starts_with("Skip") || name.starts_with("Finish")) continue;
        while (PD::gameTime().day > 27 || gameDay(Clock::millis()) % 60 == 59) Clock::advance(86400);
        const int64_t intoDay = (PD::getServerTime_Sec() + 8 * 3600) % 86400;
        Clock::advance(double(86400 - intoDay - 15));
        driver.wait(1);
        useUpTheDay();
        driver.wait(1);
        clear();
        Random::seed(1);
        if (!play("open " + name).empty()) continue;
        driver.wait(kSpreadSeconds + 15);
        const auto textsAfterMidnight = textsOfWindow();
        EXPECT_LE(windows->children().size(), 1u) << name;
        if (textsAfterMidnight.empty()) continue;  // the window has closed by itself
        clear();
        Random::seed(1);
        play("open " + name);
        driver.wait(3);
        for (const std::string& text : textsOfWindow())
            EXPECT_TRUE(textsAfterMidnight.contains(text) || std::regex_match(name + ": " + text, changingTexts))
                << name << ": " << text;
        clear();
        ASSERT_EQ(app.state(), "hall") << name;
    }
}

// If a claim is refused, the screen is out of date. If it isn't answered, the screen may be.
TEST_F(NewDay, ReloadsAfterAFailedClaim) {
    struct Screen : BaseGame {
        using BaseGame::onOutdated;
    };
    int loads = 0;
    bool isDrawing = true;
    MainScene::root()->add<Screen>()->onOutdated([&] { ++loads; }, [&] { return isDrawing; });
    auto claim = [&](bool callerReloads = false) {
        Machine::claim(nullptr, "vip_daily_reward", {}, {.callerReloads = callerReloads});
    };
    app.script("vip_daily_reward", {.body = {{"code", 1}, {"message", "今天的礼包已经领过啦"}}});
    claim();
    driver.wait(2);
    EXPECT_EQ(loads, 0);
    isDrawing = false;
    driver.wait(2);
    EXPECT_EQ(loads, 1);
    claim(true);  // a caller that reloads does it alone
    driver.wait(2);
    EXPECT_EQ(loads, 1);
    app.script("vip_daily_reward", {.action = ServerScript::Action::drop});
    claim();
    driver.wait(60);
    EXPECT_EQ(loads, 2);
    app.script("vip_daily_reward", {.body = {{"code", 0}, {"data", Json::object()}}});
    claim();
    driver.wait(2);
    EXPECT_EQ(loads, 2);
}

TEST_F(NewDay, CountdownsContinueInTheBackground) {
    ASSERT_EQ(play("account allEvents true"), "");
    for (const char* panel : {"LuckyXunbaoPanel", "LimitedSkinLotteryPanel"}) {
        Panels::open(panel);
        driver.wait(1);
        const std::string before = driver.text("Text_leftTime");
        driver.background(7200);
        driver.wait(1);
        const std::string after = driver.text("Text_leftTime");
        EXPECT_NE(after, before);
        driver.node(panel)->remove();
        driver.wait(0.5);
        Panels::open(panel);
        driver.wait(1);
        EXPECT_EQ(driver.text("Text_leftTime"), after);
        driver.node(panel)->remove();
    }
    HallPanel::current()->showOneYuanTime(PD::deadlineIn(7200));
    driver.background(3600);
    driver.wait(1);
    EXPECT_TRUE(driver.text("btn_oneYuan/timeText").starts_with("00:59:")) << driver.text("btn_oneYuan/timeText");
}

TEST(Engine, ReportsTheComputersSleepAsTimeAway) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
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
