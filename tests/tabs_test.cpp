// Tab bars, played by finger: which tab is chosen, and what the owner hears of it.
#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/lists/TabButtonsHelper.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
constexpr Size kTab{140, 56};

class Tabs : public OnStage {
protected:
    Tabs() {
        Files::setSearchPaths({"res"});
        PM.isPlayEffect = false;
        panel = root->add<Panel>(Size{560, 400});
        panel->setAnchor({0, 0});
    }
    // A column of tabs named A, B, C ...; the first is on top.
    TabPara column(int count) {
        TabPara para{.rootPanel = panel, .tabCellCsb = "common/Tab105.csb", .cellSize = kTab, .isVertical = true};
        for (int i = 0; i < count; ++i) para.cellDataList.push_back({.title = std::string(1, char('A' + i))});
        para.onChangeTab = [this](int idx, bool isFirst) {
            told.push_back(std::to_string(idx) + (isFirst ? " first" : ""));
        };
        return para;
    }
    Ref<TabButtons> build(TabPara para) { return TabButtonsHelper::createTabButtons(std::move(para)); }
    Button* button(TabButtons& bar, int idx) { return bar.getCellAtIndex(idx)->node<Button>("Button_template"); }
    void tapTab(TabButtons& bar, int idx) {
        Button* tab = button(bar, idx);
        tap(tab->worldPoint({tab->width() / 2, tab->height() / 2}));
        ticks(20);  // past the click guard
    }
    std::vector<std::string> heard() { return std::exchange(told, {}); }

    Panel* panel = nullptr;
    std::vector<std::string> told;
};
}  // namespace

TEST_F(Tabs, OneIsChosenAtATime) {
    Ref<TabButtons> bar = build(column(4));
    EXPECT_THAT(heard(), ElementsAre("0 first"));
    EXPECT_FALSE(button(*bar, 0)->bright());
    tapTab(*bar, 2);
    EXPECT_THAT(heard(), ElementsAre("2"));
    EXPECT_TRUE(button(*bar, 0)->bright());
    EXPECT_FALSE(button(*bar, 2)->bright());
    tapTab(*bar, 2);  // it takes no touches while it is chosen
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(Tabs, AtFirst) {
    struct Case {
        const char* what;
        std::function<void(TabPara&)> change;
        std::vector<std::string> told;
        int index;
    };
    auto red = [](TabPara& para) {
        para.cellDataList[2].redPoint = [] { return true; };
        para.autoSelectIndexByRedPoint = true;
        para.selectIndex = 1;
    };
    for (const Case& c : {
             Case{"past the last", [](TabPara& para) { para.selectIndex = 9; }, {"3 first"}, 3},
             Case{"none", [](TabPara& para) { para.selectIndex = -1; }, {}, -1},
             Case{"no tabs", [](TabPara& para) { para.cellDataList.clear(); }, {}, -1},
             Case{"red point", red, {"2 first"}, 2},
             Case{"red point ignored", [&](TabPara& para) { red(para), para.isSetSelectIndex = true; }, {"1 first"}, 1},
             Case{"locked ones left out",
                  [](TabPara& para) { para.cellDataList[0].lock = para.notShowLockCell = true, para.selectIndex = 9; },
                  {"2 first"},
                  2},
         }) {
        TabPara para = column(4);
        c.change(para);
        Ref<TabButtons> bar = build(para);
        EXPECT_EQ(heard(), c.told) << c.what;
        EXPECT_EQ(bar->selectIndex(), c.index) << c.what;
    }
    EXPECT_EQ(panel->children().size(), 1u);  // each bar took the place of the one before
}

TEST_F(Tabs, TheFirstClickOnABarWithoutAChoiceIsAFirstOne) {
    TabPara para = column(3);
    para.selectIndex = -1;
    Ref<TabButtons> bar = build(para);
    tapTab(*bar, 1);
    tapTab(*bar, 0);
    EXPECT_THAT(heard(), ElementsAre("1 first", "0"));
}

TEST_F(Tabs, LockedTabsAreNotChosen) {
    TabPara para = column(3);
    para.cellDataList[1].lock = true;
    para.cellDataList[2].lockfunction = [this](int idx) { told.push_back("locked " + std::to_string(idx)); };
    Ref<TabButtons> bar = build(para);
    heard();
    tapTab(*bar, 1);
    tapTab(*bar, 2);
    EXPECT_THAT(heard(), ElementsAre("locked 2"));
    EXPECT_EQ(bar->selectIndex(), 0);
}

TEST_F(Tabs, ClicksInARowAreDropped) {
    TabPara para = column(3);
    para.scrollEnable = false;  // the chosen tab stays enabled
    Ref<TabButtons> bar = build(para);
    heard();
    Vec2 middle = button(*bar, 0)->worldPoint({20, 20});
    tap(middle), tap(middle);
    EXPECT_THAT(heard(), ElementsAre("0"));
    ticks(18);
    tap(middle);
    EXPECT_THAT(heard(), ElementsAre("0"));
}

TEST_F(Tabs, TheChosenTabMayBeLarger) {
    TabPara para = column(3);
    para.selectHeight = 100;
    Ref<TabButtons> bar = build(para);
    heard();
    tapTab(*bar, 1);
    EXPECT_THAT(heard(), ElementsAre("1 first"));  // the bar is built anew
    EXPECT_EQ(bar->getCellHeight(0), 56);
    EXPECT_EQ(bar->getCellHeight(1), 100);
    para.selectHeight = kTab.height;
    EXPECT_THROW(build(para), std::invalid_argument);
}

TEST_F(Tabs, AClickOnTheOpenTabFoldsAll) {
    TabPara para = column(3);
    para.canClickSelectedItem = true;
    para.onCellSizeForTable_fold = [](int idx, int selected) { return Size{0, idx == selected ? 200.0 : 0}; };
    Ref<TabButtons> bar = build(para);
    heard();
    EXPECT_EQ(bar->getCellHeight(0), 200);
    EXPECT_EQ(button(*bar, 0)->worldPoint({0, 0}).y, 400 - 56);  // on top of what it opens
    tapTab(*bar, 0);
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_EQ(bar->getCellHeight(0), 56);
    tapTab(*bar, 0);
    EXPECT_THAT(heard(), ElementsAre("0 first"));
    EXPECT_EQ(bar->getCellHeight(0), 200);
    tapTab(*bar, 1);
    EXPECT_THAT(heard(), ElementsAre("1 first"));
}

TEST_F(Tabs, ScrollingTellsNothing) {
    Ref<TabButtons> bar = build(column(20));
    heard();
    bar->setContentOffset({0, 0});
    bar->setContentOffset({0, -10000});
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_FALSE(button(*bar, 0)->bright());
    bar->cellDataList().resize(5);
    bar->reload();
    EXPECT_EQ(bar->getCellNum(), 5);
    EXPECT_THAT(heard(), ElementsAre("0 first"));
}

TEST_F(Tabs, TitlesAreSetInShape) {
    struct Case {
        TabData tab;
        bool upright, space;
        const char* title;
    };
    for (const Case& c :
         {Case{{.title = "皮肤"}, false, true, "皮 肤"}, Case{{.title = "皮肤"}, false, false, "皮肤"},
          Case{{.title = "排行榜"}, false, true, "排行榜"}, Case{{.title = "排行榜"}, true, true, "排\n行\n榜"},
          Case{{.title = "第12天", .isStringAndNumber = true}, true, true, "12\n第\n天"}}) {
        TabPara para = column(0);
        para.cellDataList = {c.tab};
        para.alighTextByVertical = c.upright, para.autoInsertSpace = c.space;
        Ref<TabButtons> bar = build(para);
        EXPECT_EQ(bar->getCellAtIndex(0)->node<Text>("Text_title")->text(), c.title);
    }
}

TEST_F(Tabs, ACommonTabListTellsItsLookBySamples) {
    Ref<Node> node = Layouts::load("common/Tab105List.csb");
    root->addChild(node);
    for (int round = 0; round < 2; ++round) {  // the samples have gone at the second
        TabPara para = column(3);
        para.scrollWidth = 420;
        Ref<TabButtons> bar = TabButtonsHelper::updateCommonTabList(node, para);
        ASSERT_TRUE(bar);
        EXPECT_EQ(bar->size(), (Size{420, 64}));
        EXPECT_EQ(bar->getCellAtIndex(2)->position(), (Vec2{280, 0}));
        EXPECT_EQ(bar->getCellAtIndex(0)->node<Text>("Text_title")->style().color, (Color{255, 255, 255}));
        EXPECT_EQ(bar->getCellAtIndex(1)->node<Text>("Text_title")->style().color, (Color{186, 186, 186}));
        EXPECT_EQ(bar->parent()->children().size(), 2u);  // its background and itself
    }
    Ref<Node> bare = make<Node>();
    bare->add<Node>()->setName("Panel_TabButtons");
    EXPECT_THROW(TabButtonsHelper::updateCommonTabList(bare, {}), std::invalid_argument);
}
