// Tests the reward popups: in which order they show the rewards, and when they call back.
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
using Rows = std::vector<RewardRow>;

RewardRow row(std::initializer_list<Json> columns) { return Json::list(columns); }
// Gives separate rows of 5 coins each. The layout tests need a number of cells, and the amounts
// don't matter to them.
Rows coins(int count) { return Rows(size_t(count), row({TM::HEART_COIN, 5})); }

// show() and showGrid() open a popup and record its callback in popupsAtCallback, one number per
// call. So "" means no call yet, "0" one call with no popup open, and "1" one call while a popup
// was still open. One string thus checks both how often the callback ran and when.
class RewardPopups : public ScreenTest {
protected:
    // These ids match the tables filled in the constructor. The debris 1003 belongs to skin 3, and
    // killSkin is found in deathEnergy instead of the items.
    enum Id { skin = 3, otherSkin = 7, killSkin = 2005, pendant = 3005, debris = 1003, chest = 44001 };

    RewardPopups() {
        PM.isPlayEffect = true;
        // The gaps in this table are used by the tests: skin 7 has neither theme nor quality, some
        // items have no icon, and the id 123456 is missing altogether. Filling a gap changes which
        // panels open and which frames are shown.
        GD::items.fill(Json::parse(R"json({
            "3": {"itemName": "熊猫(皮肤)", "itemTpye": 2, "quality": 4, "theme": 1}, "7": {"itemName": "鲸歌", "itemTpye": 2},
            "4": {"itemName": "钻石", "itemTpye": 1, "quality": 4, "icon": "hall/money_2"}, "6": {"itemName": "金币", "quality": 3, "icon": "hall/money_1"},
            "1003": {"itemName": "熊猫碎片", "itemTpye": 4, "skin": 3}, "44001": {"itemName": "宝箱", "itemTpye": 10, "quality": 5},
            "44101": {"itemName": "自选宝箱", "itemTpye": 27, "pram": "4,5;6,5"},
            "3005": {"itemName": "蝴蝶结(挂件)", "itemTpye": 15, "icon": "kit/icon-gift"}})json"));
        GD::deathEnergy.fill(Json::parse(R"({"2005": {"icon": "3,4", "name": "烟花"}})"));
    }

    // Replaces any callback in para with the recording one. To test another callback, use a
    // button's callback or call RewardMg directly.
    void show(Rows rows, RewardPara para = {}) {
        // Must come before showReward(), which may call back before it returns, for example if
        // there is nothing to show.
        popupsAtCallback.clear();
        para.callback = [this] { popupsAtCallback += std::to_string(popups()); };
        RewardMg::showReward(std::move(rows), std::move(para));
        driver.wait(0.3);
    }
    void showGrid(Rows rows, RewardPara para = {}) {
        para.frame = RewardMg::grid;
        show(std::move(rows), std::move(para));
    }
    // Counts the direct children of the root. The recording callback calls it too, so it sees the
    // state at that very moment, before any later clean-up.
    int popups() {  // without the loading overlay and toasts
        const auto& children = root->children();
        return int(std::count_if(children.begin(), children.end(), [](const Ref<Node>& n) {
            return n->name() != "LoadPanel" && n->name() != "TipPanel";
        }));
    }
    // Needs an open grid popup: the result of find() is used without a check. The scroll view must
    // stay the first child of "itemPanel".
    ScrollView* grid() { return dynamic_cast<ScrollView*>(root->find("itemPanel")->children().front().get()); }
    // Works on a copy of the child list, so removing the snakes from it leaves the scene as it is.
    // The snakes are recognised by their negative drawing order.
    static std::vector<Ref<Node>> prizes(ScrollView* list) {  // without the snake behind them
        std::vector<Ref<Node>> nodes = list->content()->children();
        std::erase_if(nodes, [](const Ref<Node>& node) { return node->order() < 0; });
        return nodes;
    }
    std::vector<Ref<Node>> cells() { return prizes(grid()); }

    std::string popupsAtCallback;  // number of open popups at each callback
};

// The kill skin and the pendant each get a panel of their own, and a tap leads on to the next. The
// diamonds and coins share one last panel, and the callback waits for that one.
TEST_F(RewardPopups, ShowsSkinsOneByOneThenTheMoney) {
    show({row({TM::SKILL_SKIN_TYPE, killSkin}), row({TM::PENDANT_TYPE, pendant}), row({TM::HEART_DIAMOND, 50}),
          row({TM::HEART_COIN, 1200})});
    EXPECT_EQ(driver.text("name_bg"), "烟花");
    tap("btn_qr");
    // The table says "蝴蝶结(挂件)"; the panel leaves out the part in brackets.
    EXPECT_EQ(driver.text("name_bg"), "蝴蝶结");
    tap("btn_qr");
    EXPECT_TRUE(hasNode("rewardPanel"));
    EXPECT_EQ(driver.text("sv"), "钻石 x50 金币 x1200");
    EXPECT_EQ(popupsAtCallback, "");
    // show() waits for the first panel to open. The later money panel needs the same time before
    // its button can be tapped.
    driver.wait(0.3);
    tap("btn_qr");
    EXPECT_EQ(popupsAtCallback, "0");  // after the panel has closed
}

// With nothing to show, the callback must still run, or a caller that continues in it would be
// stuck. Amounts of zero and an empty list are both tested.
TEST_F(RewardPopups, CallsBackWithoutMoneyToShow) {
    show({row({TM::HEART_COIN, 0}), row({TM::HEART_DIAMOND, 0})});
    EXPECT_EQ(popupsAtCallback, "0");
    // The two rows name the same skin, but each gets its own panel. It takes two taps to reach the
    // callback.
    show({row({TM::SKILL_SKIN_TYPE, killSkin, 5}), row({TM::SKILL_SKIN_TYPE, killSkin})});
    tap("btn_qr");
    EXPECT_EQ(popupsAtCallback, "");
    tap("btn_qr");
    EXPECT_EQ(popupsAtCallback, "1");  // before the last panel is removed
    EXPECT_EQ(popups(), 0);
    show({});
    EXPECT_EQ(popupsAtCallback, "0");
}

TEST_F(RewardPopups, CentresTheMoney) {
    // Neighbouring cells are 220 apart, so the first one stands (count - 1) * 110 to the left of
    // the middle: 0 for one cell, 110 for two, 220 for three.
    for (auto [count, first] : {std::pair{1, 0}, {2, -110}, {3, -220}}) {
        show(coins(count));
        auto list = root->find<ScrollView>("sv");
        const auto shown = prizes(list);
        ASSERT_EQ(int(shown.size()), count);
        EXPECT_EQ(shown.front()->x(), list->width() / 2 + first);
        driver.wait(0.5);
        EXPECT_GT(shown.front()->scaleX(), 0);  // the cells have turned over
        // Otherwise find("sv") could return the list of the previous count.
        MainScene::closeWindows();
    }
}

// The offer depends on the mode and on the family part of the settlement data. "4:10" is item 4,
// the diamonds, ten times, which the popup shows as "x10".
TEST_F(RewardPopups, OffersToJoinAFamilyAfterAnEndlessMatch) {
    PM.fightMode = fightMode_dj;
    RewardPara para;
    para.settleData = Json::parse(R"({"family_rewards": {"joined": false, "joined_reward": "4:10"}})");
    show(coins(1), para);
    EXPECT_EQ(driver.text("prizeNum"), "x10");
    EXPECT_EQ(driver.text("text_desc"), (*GD::Language[10041])["desc"].text());
    PD::setFuncState(PD::funcEnums::FAMILY, PD::funcLockStateEnums::Locked, {.tip = "再玩几局"});
    tap("btnJoin");  // families are still locked, so the popup calls back at once
    EXPECT_EQ(driver.text("TipPanel"), "再玩几局");
    EXPECT_EQ(popupsAtCallback, "0");
    // Families are unlocked now, so the flag "joined" is what hides the button in the second
    // popup.
    PD::setFuncState(PD::funcEnums::FAMILY, PD::funcLockStateEnums::End);
    para.settleData = Json::parse(R"({"family_rewards": {"joined": true, "joined_reward": "4:10"}})");
    show(coins(1), para);
    EXPECT_FALSE(driver.shown("btnJoin"));
}

// --- The grid

TEST_F(RewardPopups, GridOmitsEmptyRows) {
    // The coins and the chest have the amount 0, and the grid leaves out the pendant as well. With
    // no cell left it opens no popup.
    showGrid({row({TM::HEART_COIN, 0}), row({TM::PENDANT_TYPE, pendant}), row({TM::PROP_TYPE, chest, 0})});
    EXPECT_EQ(popups(), 0);
    EXPECT_EQ(popupsAtCallback, "");
    // The callback isn't called, so the caller must check the result.
    EXPECT_FALSE(RewardMg::showReward({row({TM::HEART_COIN, 0})}, {.frame = RewardMg::grid}));
}

// Up to 10 cells, a line holds five, from -400 to 400 in steps of 200. From 11 cells on it holds
// six, from -500 to 500. So the 6th of 6 cells starts a second line at -400, the 11th of 11 is
// fifth in its line at -500 + 4 * 200 = 300, and the 13th of 13 starts a third line at -500.
TEST_F(RewardPopups, GridArrangesItsCellsInLines) {
    // firstX and lastX are distances from the middle of the list, so they don't depend on its
    // width.
    struct Case {
        int count, firstX, lastX, lines;
    };
    for (auto [count, firstX, lastX, lines] : {Case{1, 0, 0, 1},
                                               {3, -200, 200, 1},
                                               {6, -400, -400, 2},
                                               {10, -400, 400, 2},
                                               {11, -500, 300, 2},
                                               {13, -500, -500, 3}}) {
        SCOPED_TRACE(count);
        showGrid(coins(count));
        // The cells appear one by one, 0.2 seconds apart.
        driver.wait(count * 0.2);
        ASSERT_EQ(int(cells().size()), count);
        // Two lines fill the visible height, so one line is half of it.
        const double middle = grid()->innerSize().width / 2, line = grid()->height() / 2;
        EXPECT_EQ(cells().front()->x() - middle, firstX);
        EXPECT_EQ(cells().back()->x() - middle, lastX);
        // y grows upwards, so the first line has the greatest y.
        EXPECT_EQ(cells().front()->y() - cells().back()->y(), (lines - 1) * line);
        // A single line still gets the height of two, so the content is never lower than the view.
        EXPECT_EQ(grid()->innerSize().height, std::max(lines, 2) * line);
        EXPECT_NEAR(grid()->offset().y, 0, 1e-6);  // the newest line is in view
        // The list rests on the newest line before it scrolls back, and the wait grows with the
        // number of lines: 0.5 + 3 * 0.5 + 0.1 = 2.1 seconds for three.
        driver.wait(0.5 + lines * 0.5 + 0.1);
        // Offset 0 shows the bottom of the content. Three lines are one more than fit, so the top
        // is in view at -1 * line. One or two lines need no scrolling and stay at 0.
        EXPECT_NEAR(grid()->offset().y, std::min(0, 2 - lines) * line, 1e-6);  // then the first line is in view
        MainScene::closeWindows();
    }
}

// The counts from 1 to 12 cover both line widths, five and six cells, with the last line ending at
// every possible place.
TEST_F(RewardPopups, KeepsTheSnakesHeadOnTheScreen) {
    constexpr double kHeadRadius = 92;
    for (int count = 1; count <= 12; ++count) {
        SCOPED_TRACE(count);
        showGrid(coins(count));
        driver.wait(count * 0.2 + 0.3);
        // Each find overwrites the one before, so the last snake in drawing order of the children
        // remains. The snakes are two levels below the content, hence the two loops.
        SnakeLine* snake = nullptr;  // the snake of the last line
        for (const Ref<Node>& node : grid()->content()->children()) {
            for (const Ref<Node>& part : node->children())
                if (auto* line = dynamic_cast<SnakeLine*>(part.get())) snake = line;
        }
        ASSERT_TRUE(snake);
        // The head's position is relative to the snake. It must be converted to the stage before
        // it can be compared with the right edge.
        EXPECT_LE(snake->worldPoint(snake->head()->position()).x, Stage::size().width - kHeadRadius);
        MainScene::closeWindows();
    }
}

// Looks at the state which the constructor leaves behind, since that is what the first frame would
// show. A trail at full length would flash up before the first tick could shorten it.
TEST_F(RewardPopups, SnakeBeginsWithAShortTrail) {
    auto snake = make<RewardSnake>(PrizeLine{.first = {500, 300}, .right = 1334});  // no tick has passed
    Image* trail = nullptr;
    for (const Ref<Node>& part : snake->children())
        if (auto* image = dynamic_cast<Image*>(part.get())) trail = image;
    ASSERT_TRUE(trail);
    EXPECT_LT(trail->scaleX(), 0.5);
}

TEST_F(RewardPopups, AddsCellsOneByOneWhileThePanelIsOpen) {
    // The skin is the twelfth row, so its cell would be the last to appear.
    Rows rows = coins(11);
    rows.push_back(row({TM::SKIN_TYPE, skin}));
    showGrid(rows);
    EXPECT_EQ(cells().size(), 1u);
    driver.wait(0.2);
    EXPECT_EQ(cells().size(), 2u);
    EXPECT_FALSE(driver.shown("sureBtn"));
    // The button comes about 1.1 seconds after opening, long before twelve cells at 0.2 seconds
    // each are there. The player can thus close the popup while cells are still missing.
    driver.wait(0.6);
    tap("sureBtn");
    EXPECT_EQ(popupsAtCallback, "0");
    // Longer than the missing cells would have needed. A timer that outlived the popup would ask
    // for the skin's theme in this time.
    driver.wait(5);
    EXPECT_FALSE(app.takeSent("skinThemeInfo"));  // no panel for a skin whose cell has not appeared
}

// Both buttons close the popup, but the second one replaces the normal callback instead of adding
// to it. A caller that must continue in either case has to provide both.
TEST_F(RewardPopups, SecondButtonCallsOnlyItsOwnCallback) {
    bool isTapped = false;
    showGrid(coins(1), {.addBtnData = RewardPara::Button{"再来一次", [&] { isTapped = true; }}});
    driver.wait(1);
    EXPECT_EQ(driver.text("addBtn"), "再来一次");
    EXPECT_EQ(root->find("addBtn")->x() - root->find("sureBtn")->x(), 400);
    tap("addBtn");
    EXPECT_TRUE(isTapped);
    EXPECT_EQ(popupsAtCallback, "");
    EXPECT_EQ(popups(), 0);
}

TEST_F(RewardPopups, OpensAChestAtOnce) {
    EXPECT_EQ(play(R"(reply openBox {"code":0,"data":{"gold":70}})"), "");
    // The amount of diamonds equals the id of the chest. Code that searched the rows for this
    // number without looking at their type would take the diamonds for a chest.
    const Rows rows{row({TM::PROP_TYPE, chest, 2}), row({TM::HEART_DIAMOND, chest})};
    PD::setCoin(100);
    showGrid(rows, {.addBtnData = RewardPara::Button{"", {}}});
    driver.wait(1);
    // A chest brings its own button, which takes the place of both others, even if the caller
    // asked for a second one.
    EXPECT_FALSE(driver.shown("sureBtn") || driver.shown("addBtn"));
    tap("openBtn");
    EXPECT_TRUE(app.takeSent(R"(openBox*"box_id":44001,"num":2)"));
    // The callback waits for the server's reply, because the content of the chest is to be shown
    // first.
    EXPECT_EQ(popupsAtCallback, "");
    driver.wait(1);
    EXPECT_EQ(popupsAtCallback, "1");  // the popup with the content of the chest is open
    // 100 coins before and 70 from the chest. The second run below adds another 70, which gives
    // 240.
    EXPECT_EQ(PD::user.coin, 170);
    MainScene::closeWindows();

    // If the player has left for a match, the content is only credited.
    showGrid(rows);
    driver.wait(1);
    tap("openBtn");
    // Set after the tap but before the reply arrives, so the reply finds the player in a match.
    MainScene::status = MainScene::fight;
    driver.wait(1);
    EXPECT_EQ(PD::user.coin, 240);
    EXPECT_EQ(popupsAtCallback, "");
    EXPECT_EQ(popups(), 0);
}

// A refused chest has no content to show, but the caller still gets its one callback, with no
// popup left open.
TEST_F(RewardPopups, CallsBackIfTheChestDoesNotOpen) {
    EXPECT_EQ(play(R"(reply openBox {"code":5,"message":"宝箱卡住了"})"), "");
    showGrid({row({TM::PROP_TYPE, chest, 2})});
    driver.wait(1);
    tap("openBtn");
    driver.wait(1);
    EXPECT_EQ(popupsAtCallback, "0");
}

TEST_F(RewardPopups, AsksForTheContentOfAChoiceChest) {
    constexpr int kChoiceChest = 44101;
    // Puts two of the chests into the bag in the form of a server update, to match the row that is
    // shown next.
    BD::ResponsesUpdteItem({{"items", Json::list({Json{{"itemId", kChoiceChest}, {"itemNum", 2}}})}});
    showGrid({row({TM::PROP_TYPE, kChoiceChest, 2})});
    driver.wait(1);
    tap("openBtn");
    ASSERT_TRUE(driver.waitFor("CommonChestPanel"));
    // Nothing may be sent before the player has chosen, since the request opens the chest.
    EXPECT_FALSE(app.takeSent("openBox"));
    tap("cell1/addBtn");
    tap("btnOk");
    EXPECT_TRUE(app.takeSent("openBox*44101"));
    driver.wait(1);
    // Checks just that the callback came, not how many popups were open then.
    EXPECT_NE(popupsAtCallback, "");
}

TEST_F(RewardPopups, CellsDescribeTheirItems) {
    // In the debris rows the fourth column says whether the player owns the skin, and the last two
    // are the fragments held and needed: 3 of 10 gives 30 percent. The fourth column of the gold
    // row names the item that the gold replaces. The id of the last row is in no table, and the
    // grid must cope with it.
    showGrid({row({TM::DEBRIS_TYPE, debris, 5, 0, 3, 10}), row({TM::DEBRIS_TYPE, debris, 5, 1, 3, 10}),
              row({TM::SKIN_TYPE, otherSkin, 0}), row({TM::COMMON_TYPE, TM::ID_GOLD, 500, pendant}),
              row({TM::PROP_TYPE, 123456, 1})});
    // By now all five cells are there, but the progress bar is still hidden. It appears within the
    // next 0.6 seconds.
    driver.wait(0.9);
    const auto shown = cells();
    Bar* progress = nullptr;
    for (const Ref<Node>& part : shown[0]->children().back()->parent()->children()) {
        for (const Ref<Node>& inner : part->children())
            if (auto* bar = dynamic_cast<Bar*>(inner.get())) progress = bar;
    }
    ASSERT_TRUE(progress);
    EXPECT_EQ(progress->percent(), 30);
    EXPECT_FALSE(progress->visibleInTree());
    driver.wait(0.6);
    EXPECT_TRUE(progress->visibleInTree());
    EXPECT_EQ(shown[0]->find<Text>("num")->text(), "x5");
    EXPECT_TRUE(shown[0]->find("quality")->visible());
    // a skin that the player owns needs no progress bar
    EXPECT_EQ(shown[1]->children().size(), shown[0]->children().size() - 1);
    EXPECT_EQ(shown[2]->find<Text>("name")->text(), "鲸歌");
    // the reason why the player gets gold instead
    EXPECT_NE(driver.text("itemPanel").find("已拥有蝴蝶结"), std::string::npos);
}

// Each expected text is count, name, icon and frame. Where the name is empty, two spaces follow
// each other. The number of the frame is the item's quality, or 1 if the table has none: the chest
// with quality 5 gets glass_5. Rows for skins with the count 0 are shown as "x1", and debris uses
// the head of its skin.
TEST_F(RewardPopups, ShowsPictureFrameAndCountOfEachKind) {
    PD::actCoinName = "月饼";
    const std::pair<RewardRow, const char*> prizes[] = {
        {row({TM::HEART_ACTCOIN, 7}), "x7 月饼  reward/glass_4.png"},
        {row({TM::LONG_ACTCOIN, 50, 8}), "x8  hall/money_50.png reward/glass_1"},
        {row({TM::TIME_ACTCOIN, 51, 9}), "x9  hall/money_51.png reward/glass_1"},
        {row({TM::CAIZUAN_ACTCOIN, 52, 10}), "x10  hall/money_52.png reward/glass_1"},
        {row({TM::HEART_COIN, 11}), "x11 金币 hall/money_1.png reward/glass_3.png"},
        {row({TM::HEART_DIAMOND, 12}), "x12 钻石 hall/money_2.png reward/glass_4.png"},
        {row({TM::PROP_TYPE, chest, 13}), "x13 宝箱 prop_44001.png reward/glass_5.png"},
        {row({TM::PROP_TYPE, 44101, 14}), "x14 自选宝箱 prop_44101.png reward/glass_1.png"},
        {row({TM::SKIN_TYPE, skin, 0}), "x1 熊猫 skin_head_3.png reward/glass_4.png"},
        {row({TM::SKILL_SKIN_TYPE, killSkin, 0}), "x1 烟花 fight_food_2_3 reward/glass_1"},
        {row({TM::DEBRIS_TYPE, debris, 15, 1}), "x15 熊猫碎片 skin_head_3.png reward/glass_1.png"}};
    Rows rows;
    for (const auto& [prize, look] : prizes) rows.push_back(prize);
    showGrid(rows);
    driver.wait(3);
    const auto shown = cells();
    // Stops here on a difference, since the loop below uses one index for both lists.
    ASSERT_EQ(shown.size(), rows.size());
    for (size_t i = 0; i < shown.size(); ++i) {
        const std::string look = shown[i]->find<Text>("num")->text() + " " + shown[i]->find<Text>("name")->text() +
                                 " " + shown[i]->find<Image>("icon")->picture() + " " +
                                 shown[i]->find<Image>("glass")->picture();
        EXPECT_EQ(look, prizes[i].second);
    }
}

// --- The panel of a new skin

TEST_F(RewardPopups, TellsIntoWhatASkinWasConverted) {
    EXPECT_EQ(play(R"(reply skinThemeInfo {"code":0,"data":{"id":1,"skinLab":[{"id":3,"own":1},{"id":7,"own":0},
        {"id":8,"own":1},{"id":9,"own":1}],"propAdd":[{"need":3,"addition":[{"id":1,"val":20}]},{"need":4,
        "addition":[{"id":3,"val":250}]}]}})"),
              "");
    // Skin 7 has no theme in the table and gets no panel. So the panel that opens is the one for
    // skin 3.
    showGrid({row({TM::SKIN_TYPE, otherSkin}), row({TM::SKIN_TYPE, skin, 20})});
    driver.wait(1);
    EXPECT_TRUE(app.takeSent(R"(skinThemeInfo*"skinId":3,"themeId":1)"));
    EXPECT_EQ(driver.text("LNode"), "熊猫 已经拥有该皮肤,转换为熊猫碎片×20");
    EXPECT_FALSE(app.takeSent("sound/chuxian.mp3"));  // the sound is for new skins
    // The second bonus is sent in hundredths of a percent: 250 becomes 2.5%. The first one, 20, is
    // shown as it is.
    EXPECT_EQ(driver.text("RNode"), "集齐3个：初始长度+20 集齐4个：金币加成+2.5%");
    const auto& parts = root->find("RNode")->children();
    // The heads are parts 1 to 4, three to a line, with 140 between the lines. Part 2 is skin 7,
    // the one with "own" 0, and is therefore grey.
    EXPECT_EQ(parts[1]->y() - parts[4]->y(), 140);  // the fourth head begins a new line
    EXPECT_EQ(parts[1]->x(), parts[4]->x());
    EXPECT_TRUE(parts[2]->grey());
}

// Runs through four panels: a converted skin, the first new skin, another new skin after the guide
// has ended, and one that the player closes early. Just the second may start the guide.
TEST_F(RewardPopups, FirstSkinShowsTheWayToTheSkinHouse) {
    using namespace PD;
    setFuncState(funcEnums::FuncGetSkin, funcLockStateEnums::Locked);
    setFuncState(funcEnums::ActSkinHouse, funcLockStateEnums::Locked);
    EXPECT_EQ(play(R"(reply skinThemeInfo {"code":0,"data":{"id":1}})"), "");
    // changeId is the debris of the skin: 1000 + 3 = 1003.
    AM::showSkinThemeInfo(root, skin, {.changeId = 1000 + skin, .changeNum = 20});  // the player already has this skin
    driver.wait(3);
    EXPECT_FALSE(hasNode("FirstInGuidePanel"));
    EXPECT_EQ(getFuncState(funcEnums::ActSkinHouse), funcLockStateEnums::Locked);
    tap("GetSkinPanel/sureBtn");

    int closed = 0;
    AM::showSkinThemeInfo(root, skin, {.callback = [&] { ++closed; }});
    // The new state is set by now, while the guide itself comes between 2 and 3 seconds after
    // opening.
    driver.wait(2);
    EXPECT_EQ(lockShinId, skin);
    EXPECT_EQ(getFuncState(funcEnums::ActSkinHouse), funcLockStateEnums::Guide);
    EXPECT_TRUE(app.takeSent("sound/chuxian.mp3"));
    EXPECT_FALSE(hasNode("FirstInGuidePanel"));  // the skin is shown alone first
    driver.wait(1);
    EXPECT_TRUE(hasNode("FirstInGuidePanel"));
    // Ends the guide, so that the next panel finds the skin house unlocked.
    setFuncState(funcEnums::ActSkinHouse, funcLockStateEnums::End);
    tap("GetSkinPanel/sureBtn");
    EXPECT_EQ(closed, 1);

    AM::showSkinThemeInfo(root, skin);
    driver.wait(3);
    EXPECT_FALSE(hasNode("FirstInGuidePanel"));
    EXPECT_EQ(getFuncState(funcEnums::ActSkinHouse), funcLockStateEnums::End);
    tap("GetSkinPanel/sureBtn");

    setFuncState(funcEnums::FuncGetSkin, funcLockStateEnums::Locked);
    AM::showSkinThemeInfo(root, skin, {.callback = [&] { ++closed; }});
    driver.wait(1);
    // The tap comes after 1 second, before the guide's moment. The wait that follows passes this
    // moment, so a timer left over from the closed panel would show itself.
    tap("GetSkinPanel/sureBtn");  // the player doesn't wait for the guide
    driver.wait(3);
    EXPECT_EQ(closed, 2);
    EXPECT_FALSE(hasNode("FirstInGuidePanel"));
}

// Four reasons for no panel: an unknown item, a skin without a theme, a failed request, and a
// player who is in a match when the answer comes. Each must call back once.
TEST_F(RewardPopups, CallsBackIfThereIsNoPanelForASkin) {
    int calls = 0;
    const AM::SkinShow show{.callback = [&] { ++calls; }};
    AM::showSkinThemeInfo(root, 123456, show);
    AM::showSkinThemeInfo(root, otherSkin, show);
    // Checked without waiting: the first two need no request, so they call back before
    // showSkinThemeInfo() returns.
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(play("fail skinThemeInfo"), "");
    AM::showSkinThemeInfo(root, skin, show);
    driver.wait(1);
    EXPECT_EQ(calls, 3);
    AM::showSkinThemeInfo(root, skin, show);
    const auto before = std::exchange(MainScene::status, MainScene::fight);  // the player has left for a match
    driver.wait(1);
    MainScene::status = before;
    EXPECT_EQ(calls, 4);
}

TEST_F(RewardPopups, WearsANewSkinAtOnce) {
    std::string results;
    // The result has three values: empty if the player just confirmed, true if the skin was put
    // on, false if the server refused it.
    auto addResult = [&](std::optional<bool> used) {
        if (!used) results += "confirmed ";
        else results += *used ? "used " : "refused ";
    };
    const Rows rows{row({TM::HEART_DIAMOND, 100}), row({TM::SKIN_TYPE, otherSkin, 0, otherSkin}),
                    row({TM::SKIN_TYPE, skin, 0, skin})};
    // The player wears neither of the two new skins, or the button for wearing one would be
    // missing.
    PD::setSkinID(1);
    RewardMg::showNewSkin(rows, addResult);
    driver.wait(0.5);
    EXPECT_EQ(driver.text("bg/skin/name"), "熊猫");
    EXPECT_TRUE(app.takeSent("sound/chuxian.mp3"));
    // Skin 3 is presented at the top, and the other skin and the diamonds remain for the grid.
    EXPECT_EQ(cells().size(), 2u);
    tap("goFightBtn");
    // The popup closes at the tap. The skin changes later, when the server has agreed.
    EXPECT_FALSE(hasNode("RewardSkin"));
    driver.wait(1);
    EXPECT_EQ(PD::user.skinID, skin);

    RewardMg::showNewSkin(rows, addResult);  // the player wears it now
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("goFightBtn"));
    tap("sureBtn");
    EXPECT_EQ(play(R"(reply set_skin {"code":5,"message":"换装失败"})"), "");
    // Takes off the skin again, so that the button comes back for the refused attempt.
    PD::setSkinID(1);
    RewardMg::showNewSkin(rows, addResult);
    driver.wait(0.5);
    tap("goFightBtn");
    driver.wait(1);
    EXPECT_EQ(driver.text("TipPanel"), "换装失败");
    // After a refusal the client must keep the old skin, because the server has not changed it
    // either.
    EXPECT_EQ(PD::user.skinID, 1);

    // Removes the scripted refusal, so the server answers normally again.
    EXPECT_EQ(play("clear"), "");
    RewardMg::showNewSkin(rows, addResult);
    driver.wait(0.5);
    tap("goFightBtn");
    MainScene::status = MainScene::fight;  // the player has left for a match, but the skin still changes
    driver.wait(1);
    EXPECT_EQ(PD::user.skinID, skin);
    // Four runs but three results: in a match the skin is changed without a call, since the screen
    // that waited for the result is gone.
    EXPECT_EQ(results, "used confirmed refused ");
}
}  // namespace
