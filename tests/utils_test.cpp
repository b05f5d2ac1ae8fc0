// Small tools of the screens: texts, paths, countdowns, buttons that show whether they can be pressed.
#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/io/FileUtils.h"
#include "src/base/texts/TextUtils.h"
#include "src/parts/widgets/ButtonEx.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/NodePool.h"
#include "src/player/User.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

using testing::ElementsAre;

TEST(TextUtils, ShapesTexts) {
    using namespace TextUtils;
    struct Case {
        std::string got, wanted;
    };
    const std::vector<Case> cases{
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
    };
    for (size_t i = 0; i < cases.size(); ++i) EXPECT_EQ(cases[i].got, cases[i].wanted) << "case " << i;
    EXPECT_THAT(getCharArray("a小\xF0\x9F\x98\x80\xE5\x80"), ElementsAre("a", "小", "😀", "\xE5\x80"));
    EXPECT_TRUE(checkChinese("小蛇"));
    EXPECT_FALSE(checkChinese("小1"));
}

TEST(FileUtils, KnowsPaths) {
    struct Case {
        const char *path, *plain, *base, *folder;
    };
    for (const Case& c :
         {Case{"a/b/c.txt", "a/b/c", "c", "a/b/"}, Case{"c.tar.gz", "c.tar", "c.tar", ""},
          Case{"a.b/c", "a", "c", "a.b/"}, Case{"a/b", "a/b", "b", "a/b"}, Case{"/x.txt", "/x", "x", "/"},
          Case{"a/../", "a/.", "", "a/"}, Case{"a/./", "a/", "", "a/"}, Case{"", "", "", ""}}) {
        EXPECT_EQ(FileUtils::removeFileSuffix(c.path), c.plain);
        EXPECT_EQ(FileUtils::getFileBaseName(c.path), c.base);
        EXPECT_EQ(FileUtils::getFileDirectory(c.path), c.folder);
    }
}

TEST(FileUtils, ListsWhatLiesBelowAFolder) {
    OwnFolder own;
    const std::string top = own.path;
    for (const char* folder : {"s_1", "odd."}) Files::makeFolder(top + folder);
    Files::write(top + "x.png", "old old");
    Files::write(top + "s_1/y.png", "");
    Files::write(top + "odd./z.png", "");
    EXPECT_THAT(FileUtils::listFilesRecursively(top),
                testing::UnorderedElementsAre(top + "x.png", top + "s_1/y.png", top + "odd./"));
    EXPECT_THAT(FileUtils::listFilesRecursively(top + "none"), testing::IsEmpty());
    EXPECT_TRUE(FileUtils::replaceFileString(top + "x.png", "old", "new"));
    EXPECT_EQ(Files::read(top + "x.png"), "new new");
    EXPECT_FALSE(FileUtils::replaceFileString(top + "none", "old", "new"));
    Files::write(top + "a.atlas", "\nskin_1.png\nsize: 4,4\n b+2.png\n.png");
    EXPECT_THAT(FileUtils::parseAtlasPngFiles(top + "a.atlas"), ElementsAre("skin_1.png", "b+2.png"));
}

namespace {
class Utils : public OnStage {
protected:
    std::vector<std::string> told;
};
}  // namespace

TEST_F(Utils, ACountdownStepsAndEnds) {
    auto start = [&](double total, double interval) {
        return SchedulerUtils::newCountdown(
            {.totalTime = total,
             .interval = interval,
             .stepFun = [&](double, double remain,
                            const std::string&) { told.push_back(std::to_string(remain).substr(0, 3)); },
             .stepOverFun = [&](const std::string& key) { told.push_back("over " + key); },
             .key = "k"});
    };
    EXPECT_EQ(start(0, 0), 0);
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("over k"));
    EXPECT_THROW(start(3, 5), std::invalid_argument);
    start(3, 1);
    ticks(200);
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("1.9", "0.9", "over k"));
    SchedulerUtils::unschedule(start(1, 0));
    ticks(100);
    EXPECT_TRUE(told.empty());
}

TEST_F(Utils, ATextCountsDown) {
    constexpr int64_t kHour = 3600, kDay = 24 * kHour;
    struct Case {
        int64_t left;
        CountDownPara para;
        const char *now, *aSecondLater;
    };
    for (const Case& c :
         {Case{125, {}, "02:05", "02:04"}, Case{kHour, {}, "01:00:00", "59:59"},
          Case{9 * kDay, {}, "216:00:00", "215:59:59"}, Case{125, {.strFormat = "(%s)"}, "(02:05)", "(02:04)"},
          Case{10, {.showWithNumber = true}, "10", "9"}, Case{125, {.formatType = 2}, "2分5秒", "2分4秒"},
          Case{kDay + kHour + 60, {.formatType = 2}, "1天1时", "1天1时"},
          Case{kDay + kHour + 60, {.formatType = 1}, "1时1分", "1时0分"}, Case{125, {.formatType = 3}, "2分", "2分"},
          Case{125, {.formatType = 2, .notSimple = true}, "00:02:05", "00:02:04"},
          Case{-5, {.formatType = 2}, "0秒", "0秒"}}) {
        auto* text = root->add<Text>();
        startCountDown(text, PD::getServerTime() / 1000 + c.left, c.para);
        ticks(2);
        EXPECT_EQ(text->text(), c.now);
        ticks(60);
        EXPECT_EQ(text->text(), c.aSecondLater);
        text->remove();
    }
    std::vector<Text*> crowd;
    for (int i = 0; i < 100; ++i) {
        crowd.push_back(root->add<Text>());
        startCountDown(crowd.back(), PD::getServerTime() / 1000 + 125);
    }
    ticks(62);
    for (const Text* text : crowd) EXPECT_EQ(text->text(), "02:04");
}

TEST_F(Utils, ACountdownOfATextEndsOnceOrIsReplaced) {
    auto* text = root->add<Text>();
    auto start = [&](const char* name, int seconds) {
        startCountDown(text, PD::getServerTime() / 1000 + seconds,
                       {.callback = [this, name] { told.push_back(name); }});
    };
    start("replaced", 0);
    start("first", 2);
    ticks(300);
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("first"));
    start("replaced", 0);
    start("over", -5);
    ticks(300);
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("over"));
    start("stopped", 2);
    ticks(10);
    stopCountDown(text);
    ticks(300);
    start("gone", 2);
    text->remove();
    ticks(300);
    EXPECT_TRUE(told.empty());
}

TEST_F(Utils, AButtonShowsOnItsTextsThatItIsOff) {
    constexpr Color kRed{255, 0, 0}, kBlue{0, 0, 255}, kWhite{255, 255, 255}, kGrey{130, 130, 130};
    auto* button = root->add<Button>();
    auto* plain = button->add<Text>("a", 20, kRed);
    auto* outlined = button->add<Text>("b", 20, kRed);
    outlined->setOutline(kBlue, 3);
    auto* icon = button->add<Node>();
    ButtonEx::setEnabledEx(button, false);
    EXPECT_EQ(plain->style().color, kWhite);
    EXPECT_EQ(plain->style().outlineWidth, 0);
    EXPECT_EQ(outlined->style().outline, kGrey);
    EXPECT_EQ(outlined->style().outlineWidth, 3);
    EXPECT_TRUE(icon->grey());
    ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(outlined->style().outline, kBlue);
    EXPECT_FALSE(icon->grey());

    plain->setColor(kBlue);
    ButtonEx::setEnabledEx(button, false), ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(plain->style().color, kRed);  // as it was at first
    plain->setColor(kBlue);
    ButtonEx::saveTextOldState(button);
    ButtonEx::setEnabledEx(button, false), ButtonEx::setEnabledEx(button, true);
    EXPECT_EQ(plain->style().color, kBlue);
}

TEST_F(Utils, AButtonTakesTapsAsLongAsAnyOfItIsInItsListsView) {
    Node* list = root->add<Node>();
    list->setAnchor({0, 0});
    list->setPosition({0, 100});
    list->setSize({300, 400});
    Node* button = list->add<Node>();
    button->setAnchor({0, 0});
    button->setSize({100, 50});
    for (const auto& [at, taken] : {std::pair{-60, false}, {-40, true}, {200, true}, {390, true}, {410, false}}) {
        button->setY(at);
        EXPECT_EQ(AM::checkBtnCanClick(list, button), taken) << at;
    }
}

TEST_F(Utils, APoolHandsOutTheFirstNodeAtRest) {
    Node *pool = NodePool::create(root), *second = NodePool::create(root);
    EXPECT_NE(pool->name(), second->name());
    Node *a = root->add<Node>(), *b = root->add<Node>();
    a->run(Act::moveBy(1, {10, 0}));
    NodePool::put(pool, a), NodePool::put(pool, b);
    EXPECT_FALSE(a->visibleInTree());
    EXPECT_EQ(NodePool::get(pool, root), a);
    EXPECT_FALSE(a->hasActions());
    EXPECT_EQ(NodePool::size(pool), 1u);
    NodePool::clear(pool);
    EXPECT_FALSE(b->isValid());
    EXPECT_EQ(NodePool::get(second, root), nullptr);
}
