// What the helper library makes of times, numbers, texts and places.
#include <gtest/gtest.h>

#include "on_stage.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/Events.h"

namespace {
// Calls the helpers in AM with fixed input and compares the results with the exact texts or
// numbers that are expected. Helpers that return a text are mostly listed in tables of pairs,
// which check() goes through. Those that work with nodes, settings or files run on a stage, in the
// Library fixture. The constant is 90061 seconds, one each of day, hour, minute and second, so a
// result shows which units a format keeps.
constexpr double kDayAndAll = 86400 + 3600 + 60 + 1;

// The helper has already run when a pair is built, so a table makes all of its calls before the
// first comparison.
struct Case {
    std::string seen, expected;
};
void check(const std::vector<Case>& cases) {
    for (const Case& c : cases) EXPECT_EQ(c.seen, c.expected);
}
}  // namespace

TEST(LibraryText, TimesReadAsTheirScreensNeedThem) {
    // The formats differ in what they drop. For 90061 seconds, fmTime2 loses the day and shows 01
    // hour, while fmTime3 counts on to 25 hours. For 7260 seconds, timeLeft names only the largest
    // unit, while seasonTimeLeft adds the minute.
    check({{AM::fmTime(3600 + 125), "02:05"},
           {AM::fmTime(-1), "00:00"},
           {AM::fmTime2(kDayAndAll), "01:01:01"},
           {AM::fmTime2(-1), "00:00:00"},
           {AM::fmTime3(kDayAndAll), "25:01:01"},
           {AM::fromatHHMMSS(59, true), "00:59"},
           {AM::fromatHHMMSS(3600, true), "01:00:00"},
           {AM::fromatHHMMSS(-1), "-"},
           {AM::fromatDDHHMMSS(kDayAndAll), "1天1时1分"},
           {AM::fromatDDHHMMSS(kDayAndAll, true), "1天"},
           {AM::fromatDDHHMMSS(kDayAndAll, false, 1), "1时1分"},
           {AM::fromatDDHHMMSS(kDayAndAll, false, 2), "1天1时"},
           {AM::fromatDDHHMMSS(45), "45秒"},
           {AM::timeLeft(kDayAndAll), "1天1小时"},
           {AM::timeLeft(7260), "2小时"},
           {AM::timeLeft(125), "2分钟"},
           {AM::timeLeft(59), "59秒"},
           {AM::seasonTimeLeft(kDayAndAll), "1天1小时"},
           {AM::seasonTimeLeft(7260), "2小时1分钟"},
           {AM::seasonTimeLeft(125), "02:05"},
           {AM::eventTimeLeft(kDayAndAll), "剩余时间 1天1小时1分"},
           {AM::eventTimeLeft(0), "活动已结束"}});
}

TEST(LibraryText, NumbersAreShortenedAndRounded) {
    // By default 1.55 rounds to 1.6, and down gives 1.5. In binary, 1.15 * 100 and 4.35 * 100 come
    // out just below 115 and 435, so a bare truncation would lose a hundredth. Likewise, rounding
    // 1.1 up must not give 1.2.
    check({{AM::formatValue(123456), "12.3万"},
           {AM::formatValue(9999), "9999"},
           {AM::formatValue(123456789), "1.2亿"},
           {AM::formatValue(123456, {.sign = "亿"}), "123456"},
           {AM::formatValue(15500, {.type = AM::Rounding::down}), "1.5万"},
           {AM::formatValue(15500), "1.6万"},
           {AM::formatValue(115000000, {.digit = 2, .type = AM::Rounding::down}), "1.15亿"},
           {AM::formatValue(11000, {.type = AM::Rounding::up}), "1.1万"},
           {AM::formatTwoPoint(4.35), "4.35"},
           {AM::formatTwoPoint(1.239), "1.23"},
           {AM::formatTwoPoint(0.5, 1), "0.50"},
           {AM::fmWeight(500), "500.00克"},
           {AM::fmWeight(2.5e6), "2.50吨"}});
    // Halves are rounded away from zero, so the negative value mirrors the positive one.
    EXPECT_DOUBLE_EQ(AM::roundOff(2.345), 2.35);
    EXPECT_DOUBLE_EQ(AM::roundOff(-2.345), -2.35);
}

TEST(LibraryText, SplitsAndFills) {
    // Empty parts at the start and in the middle are kept, but a separator at the end adds none.
    EXPECT_EQ(AM::splitStr("a,,b,"), (std::vector<std::string>{"a", "", "b"}));
    EXPECT_EQ(AM::splitStr(",a"), (std::vector<std::string>{"", "a"}));
    EXPECT_TRUE(AM::splitStr("").empty());
    // A part that is no number becomes an empty optional, so the parts after it keep their index.
    EXPECT_EQ(AM::splitStrI("1,x,3"), (std::vector<std::optional<double>>{1, {}, 3}));
    // An inserted "%d" is not filled in again, and a placeholder without a value becomes empty. In
    // a pattern, % makes the parenthesis after it literal.
    check({{AM::formatText("买%d次 %s%%", {10, "%d"}), "买10次 %d%"},
           {AM::formatText("%s and %s", {"one"}), "one and "},
           {AM::removePattern("糖果小蛇(皮肤)", "%(皮肤%)"), "糖果小蛇"}});
}

TEST(LibraryText, NamesAreCutToAWidthAndFiltered) {
    // The default width is 12. A Chinese character takes 2, so six of them fit, and a seventh is
    // replaced by dots. Twelve lower-case letters fit as well, but a W takes 2. A width of -1
    // means no limit.
    check({{AM::fmtStrByte("一二三四五六七"), "一二三四五六..."},
           {AM::fmtStrByte("一二三四五六七", 12, true), "一二三四五六"},
           {AM::fmtStrByte("一二三四五六七", -1), "一二三四五六七"},
           {AM::fmtStrByte("abcdefghijkl"), "abcdefghijkl"},
           {AM::fmtStrByte("abcdefghijkl\n"), "abcdefghijkl..."},
           {AM::fmtStrByte("  a\"b\\c"), "abc"},
           {AM::fmtStrByte("WWWWWWWWWWWW"), "WWWWWW..."},
           {AM::fmtStrByte("SNAKEMASTER"), "SNAKEMAS..."},
           {AM::fmtStrByte("wangxiaoming"), "wangxiaoming"},
           {AM::fmtStrByte("一二三四五a六"), "一二三四五a..."},
           {AM::fmtStrByte("hi😀"), "hi"},
           {AM::fmtStrByte("hi😀", 12, false, TM::STRING_FORMAT_TYPE_CHAR | TM::STRING_FORMAT_TYPE_EMOJI), "hi😀"},
           {AM::fmtStrByte("“一”—…☺"), "“一”—…"},
           {AM::fmtStrByte("一\xE4\xBA"), "一"}});  // the last character was cut off
    const int classes = TM::STRING_FORMAT_TYPE_CN | TM::STRING_FORMAT_TYPE_EMOJI;
    AM::LogicStr runs = AM::getFormatLogicStr("一😀二", classes);
    ASSERT_EQ(runs.runs.size(), 3u);
    EXPECT_TRUE(runs.runs[1].emoji);
    // The wide comma counts 2 towards the width and 1 as a character.
    EXPECT_EQ(AM::utf8len("，a", true), 3);
    EXPECT_EQ(AM::getStrCount("，a"), 2);
}

using Library = OnStage;

TEST_F(Library, RowsSkipTheHiddenAndGrowTheirHost) {
    Node* host = root->add<Node>();
    host->setSize({100, 20});
    for (double width : {40.0, 60.0, 30.0}) {
        Node* child = host->add<Node>();
        child->setName("c" + std::to_string(int(width)));
        child->setSize({width, 10});
    }
    // The hidden child must count neither towards the width nor as a gap: 40 + 10 + 30 = 80 leaves
    // 10 on each side, which puts the centre of c40 at 10 + 20 = 30.
    host->child("c60")->setVisible(false);
    AM::sortChildren(host, {.gap = 10});
    EXPECT_EQ(host->child("c40")->x(), 30);  // 80 wide in 100: from 10 on
    EXPECT_EQ(host->child("c30")->x(), 75);
    AM::sortChildren(host, {.anchor = 2});
    EXPECT_EQ(host->child("c40")->x() + 20, 100);
    // 40 + 30 + 60 = 130 is more than the 100 of the host, so the host grows.
    AM::sortChildren(host, {.padding = 60});
    EXPECT_EQ(host->width(), 130);
}

TEST_F(Library, AnglesCountAsIfYPointedDown) {
    EXPECT_EQ(AM::getRAngle(-30), 330);
    EXPECT_EQ(AM::getRAngle(720), 0);
    EXPECT_EQ(AM::getPointAngle({0, 0}, {0, 5}), -90);
    EXPECT_EQ(AM::getPointAngle({0, 0}, {0, -5}), 90);
    // The angle and the distance between two points, applied to the first, must lead back to the
    // second.
    Vec2 back = AM::getPointMove({3, 4}, AM::getPointAngle({3, 4}, {-7, 9}), AM::getLineSize({3, 4}, {-7, 9}), true);
    EXPECT_EQ(back, (Vec2{-7, 9}));
}

TEST_F(Library, SettingsAreTextsAndDaysAreStamped) {
    AM::saveLocalData("library_test", 3);
    EXPECT_EQ(AM::getLocalData("library_test"), "3");
    EXPECT_EQ(AM::getLocalData("library_test_never", 5), "5");
    // Returns whether the stamp is of today, along with today's stamp, which is what a caller
    // stores for the next time.
    auto [same, today] = AM::isSameDay("0_0_0");
    EXPECT_FALSE(same);
    EXPECT_TRUE(AM::isSameDay(today).first);
}

TEST_F(Library, TextsStayBelowTheirFolder) {
    SET::SHOW_LOG = false;  // its lines ask the phone for the time
    EXPECT_TRUE(AM::writeStringToFile("你好", "library_test", "a.txt"));
    EXPECT_EQ(AM::readStringFromFile("library_test/", "a.txt"), "你好");
    EXPECT_EQ(AM::readStringFromFile("library_test", "none.txt"), "");
    // In turn: a folder above the root, a file name that climbs out, an absolute folder and an
    // empty name.
    for (auto [folder, file] :
         {std::pair{"../up", "a"}, {"library_test", "../a"}, {"/etc", "a"}, {"library_test", ""}}) {
        EXPECT_FALSE(AM::writeStringToFile("x", folder, file)) << folder << file;
    }
    AM::removeDirs("library_test/");
    // The setting is shared by the whole program, so it is put back for the tests that follow.
    SET::SHOW_LOG = true;
}
