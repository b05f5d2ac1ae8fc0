// Tests how times, numbers and texts are formatted for the player.
#include <gmock/gmock.h>

#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TextUtils.h"
#include "src/base/texts/TimeLeft.h"

namespace {
// The sum is 90061 seconds, with a one in each unit, so the expected texts show which units a
// function drops or merges: fmTime2 leaves the day out and gives 01:01:01, while fmTime3 turns it
// into 24 hours and gives 25:01:01.
constexpr double kOneOfEach = 86400 + 3600 + 60 + 1;  // a day, an hour, a minute and a second

struct Case {
    std::string actual, expected;
};
// EXPECT_EQ lets the loop go on after a mismatch, so one run reports all wrong cases. A failure
// points at this loop and not at the case, which has to be found by the two printed texts.
void expectAll(const std::vector<Case>& cases) {
    for (const Case& c : cases) EXPECT_EQ(c.actual, c.expected);
}
}  // namespace

TEST(Texts, FormatsTimes) {
    // fmTime drops whole hours: 3725 seconds become 02:05. The flag of fromatHHMMSS hides the
    // hours while they are zero. The last argument of fromatDDHHMMSS leaves out the days if it is
    // 1 and the minutes if it is 2. At 7260 seconds, timeLeft shows just the hours, but
    // seasonTimeLeft shows the minute, too.
    expectAll({{AM::fmTime(3600 + 125), "02:05"},
               {AM::fmTime(-1), "00:00"},
               {AM::fmTime2(kOneOfEach), "01:01:01"},
               {AM::fmTime2(-1), "00:00:00"},
               {AM::fmTime3(kOneOfEach), "25:01:01"},
               {AM::fromatHHMMSS(59, true), "00:59"},
               {AM::fromatHHMMSS(3600, true), "01:00:00"},
               {AM::fromatHHMMSS(-1), "-"},
               {AM::fromatDDHHMMSS(kOneOfEach), "1天1时1分"},
               {AM::fromatDDHHMMSS(kOneOfEach, true), "1天"},
               {AM::fromatDDHHMMSS(kOneOfEach, false, 1), "1时1分"},
               {AM::fromatDDHHMMSS(kOneOfEach, false, 2), "1天1时"},
               {AM::fromatDDHHMMSS(45), "45秒"},
               {AM::timeLeft(kOneOfEach), "1天1小时"},
               {AM::timeLeft(7260), "2小时"},
               {AM::timeLeft(125), "2分钟"},
               {AM::timeLeft(59), "59秒"},
               {AM::seasonTimeLeft(kOneOfEach), "1天1小时"},
               {AM::seasonTimeLeft(7260), "2小时1分钟"},
               {AM::seasonTimeLeft(125), "02:05"},
               {AM::eventTimeLeft(kOneOfEach), "剩余时间 1天1小时1分"},
               {AM::eventTimeLeft(0), "活动已结束"}});
}

TEST(Texts, ShortensAndRoundsNumbers) {
    // 123456 is 12.3456万 and shows one decimal. With the sign 亿 it is too small for the unit and
    // stays whole. 15500 lies halfway, so Rounding::down gives 1.5万 and the default 1.6万. The
    // values 1.15 and 4.35 have no exact binary form and are stored slightly too low, so plain
    // cutting would show 1.14 and 4.34.
    expectAll({{AM::formatValue(123456), "12.3万"},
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
    // Halves are rounded away from zero on both sides. Adding a half and taking the floor would
    // turn -2.345 into -2.34.
    EXPECT_DOUBLE_EQ(AM::roundOff(2.345), 2.35);
    EXPECT_DOUBLE_EQ(AM::roundOff(-2.345), -2.35);
}

TEST(Texts, SplitsTextsAndFillsPlaceholders) {
    // An empty part at the start or in the middle is kept, but the one after a last comma is
    // dropped, so this text gives three parts and not four.
    EXPECT_EQ(AM::splitStr("a,,b,"), (std::vector<std::string>{"a", "", "b"}));
    EXPECT_EQ(AM::splitStr(",a"), (std::vector<std::string>{"", "a"}));
    EXPECT_TRUE(AM::splitStr("").empty());
    // A part that is no number leaves an empty optional in its place, so the later numbers keep
    // their positions.
    EXPECT_EQ(AM::splitStrI("1,x,3"), (std::vector<std::optional<double>>{1, {}, 3}));
    // An inserted value is not searched for placeholders again: the argument "%d" appears as it
    // is. A placeholder without an argument becomes empty. In the pattern, the percent signs make
    // the brackets plain characters.
    expectAll({{AM::formatText("买%d次 %s%%", {10, "%d"}), "买10次 %d%"},
               {AM::formatText("%s and %s", {"one"}), "one and "},
               {AM::removePattern("糖果小蛇(皮肤)", "%(皮肤%)"), "糖果小蛇"}});
}

TEST(Texts, FiltersNamesAndCutsThemToAWidth) {
    // A Chinese character is two columns wide and a small letter one, so twelve columns hold
    // 一二三四五a (eleven) but not the next character, which would make thirteen. A capital W takes as
    // much room as a Chinese character. A negative width means no limit. Emoji are dropped unless
    // the type flags allow them.
    expectAll({{AM::fmtStrByte("一二三四五六七"), "一二三四五六..."},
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
               {AM::fmtStrByte("一\xE4\xBA"), "一"}});  // the last character is incomplete
    const int chineseAndEmoji = TM::STRING_FORMAT_TYPE_CN | TM::STRING_FORMAT_TYPE_EMOJI;
    const AM::LogicStr result = AM::getFormatLogicStr("一😀二", chineseAndEmoji);
    // The kind of character changes twice, which makes three runs. The assertion stops the test
    // before runs[1] is read from a shorter list.
    ASSERT_EQ(result.runs.size(), 3u);
    EXPECT_TRUE(result.runs[1].emoji);
    // With the flag, the full-width comma counts two and the letter one. getStrCount counts both
    // as one, however many bytes they have.
    EXPECT_EQ(AM::utf8len("，a", true), 3);
    EXPECT_EQ(AM::getStrCount("，a"), 2);
}

TEST(TextUtils, FormatsAndFiltersTexts) {
    using namespace TextUtils;
    // getAmountText leaves numbers below a million whole unless its second argument sets a lower
    // limit. getFixLenString adds two spaces for each missing character and spreads them evenly:
    // "abcd" at width 7 gets six spaces, two in each of its three gaps. At width 6 the four spaces
    // can't be shared by three gaps and go into the middle.
    expectAll({
        {getAmountText(999'999), "999999"},
        {getAmountText(-5), "-5"},
        {getAmountText(1'000'000), "100万"},
        {getAmountText(12'345'678), "1234万"},
        {getAmountText(999'989'999), "99998万"},
        {getAmountText(999'990'000), "10亿"},
        {getAmountText(10'000, 10'000), "1万"},
        {insertSpace("皮肤"), "皮 肤"},
        {insertSpace("皮"), "皮"},
        {removeSpace(" a b "), "ab"},
        {getFixLenString("蛇"), "蛇"},
        {getFixLenString("小蛇"), "小    蛇"},
        {getFixLenString("小金蛇"), "小 金 蛇"},
        {getFixLenString("abcd", 7), "a  b  c  d"},
        {getFixLenString("abcd", 6), "ab    cd"},
        {getFixLenString("abcde", 6), "ab c de"},
        {getFixLenString("abcde", 7), "a b c d e"},
        {getFixLenString("abcde", 8), "abcde"},
        {getFixLenString("小蛇", 3, FixType::LEFT), "  小蛇"},
        {getFixLenString("小蛇", 3, FixType::RIGHT), "小蛇  "},
        {getFixLenString(""), ""},
        {joinWithBr("小金蛇"), "小\n金\n蛇"},
        {joinWithBr("第5天", true), " 5\n第\n天"},
        {joinWithBr("小蛇", true), "\n小\n蛇"},
        {getNumberPrefix("第12天"), "第"},
        {spliteFirstChar("小蛇").second, "蛇"},
        {getShortName("小小小小蛇"), "小小小小蛇"},
        {getShortName("小小小小金蛇"), "小小小小..."},
        {getShortNameEx("abc", 2), "ab..."},
        {autoAddLineToName("abcdefgh"), "abcd\nefgh\n"},
        {showStar("小a"), "**"},
        {filterInput("a1 小蛇😀.,Z"), "a1小蛇Z"},
        {filterInputAndNumber("a1 小.ā"), "a小.ā"},
        {chooseTxt("#她|他#赢了#一|两#次#", 2), "他赢了两次#"},
        {chooseTxt("#她|他#赢了", 1), "她赢了"},
        {chooseTxt("#a|b|c# 1#2", 1), "#a|b|c# 1#2"},
        {getKeyValueString({{"b", "x y"}, {"a", 1}}), "a=1&b=x%20y"},
        {getKeyValueString_no_encode({{"b", "x y"}}), "b=x y"},
        {encodeList({"a", "b"}), "{\"a\",\"b\"}"},
        {encodeList({}), "{}"},
        {formatJsonStr("{1,2}"), "{\n1,\n2\n}"},
        {returnNothingIfNil(false), "无"},
        {returnNothingIfNil(0), "0"},
    });
    // The last two bytes begin a character of three bytes. They stay together as one element, so
    // no input is lost and nothing is read past the end.
    EXPECT_THAT(getCharArray("a小\xF0\x9F\x98\x80\xE5\x80"), testing::ElementsAre("a", "小", "😀", "\xE5\x80"));
    EXPECT_TRUE(checkChinese("小蛇"));
    // One digit among Chinese characters is enough for a no.
    EXPECT_FALSE(checkChinese("小1"));
}
