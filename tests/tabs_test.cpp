// Tests tab bars: which tab is selected, and what the bar reports to its owner.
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
// Builds tab bars from a description, taps their buttons on a test stage and compares the bar's
// reports with the expected text. A test takes the description from column(), changes a few
// fields, passes it to build() and then acts through tapTab(). The bar's callback writes its
// reports into a shared list, and takeEvents() hands that list over and empties it. Building a bar
// can already report the initial selection, so tests that look at later clicks call takeEvents()
// once right after build(). The selected tab also shows in its button, which is then not bright.
constexpr Size kTab{140, 56};

class Tabs : public OnStage {
protected:
    Tabs() {
        Files::setSearchPaths({"res"});
        PM.isPlayEffect = false;
        panel = root->add<Panel>(Size{560, 400});
        panel->setAnchor({0, 0});
    }
    // A vertical bar with tabs named A, B, C ... from the top.
    TabPara column(int count) {
        TabPara para{.rootPanel = panel, .tabCellCsb = "common/Tab105.csb", .cellSize = kTab, .isVertical = true};
        for (int i = 0; i < count; ++i) para.cellDataList.push_back({.title = std::string(1, char('A' + i))});
        // The callback keeps a pointer to the fixture, so a bar may report at any time while the
        // test runs. A report of tab 2 becomes "2", or "2 first" if the flag is set.
        para.onChangeTab = [this](int idx, bool isFirst) {
            events.push_back(std::to_string(idx) + (isFirst ? " first" : ""));
        };
        return para;
    }
    // Takes the description by value, so a test can change its own copy afterwards and build
    // again.
    Ref<TabButtons> build(TabPara para) { return TabButtonsHelper::createTabButtons(std::move(para)); }
    Button* button(TabButtons& bar, int idx) { return bar.getCellAtIndex(idx)->node<Button>("Button_template"); }
    void tapTab(TabButtons& bar, int idx) {
        Button* tab = button(bar, idx);
        // The middle is converted to world coordinates at the time of the tap, because cells move
        // when a bar scrolls, folds or resizes.
        tap(tab->worldPoint({tab->width() / 2, tab->height() / 2}));
        ticks(20);  // longer than the button ignores further clicks
    }
    // Each report is seen by one assertion, since the list is left empty for the next one.
    std::vector<std::string> takeEvents() { return std::exchange(events, {}); }

    Panel* panel = nullptr;
    std::vector<std::string> events;
};
}  // namespace

TEST_F(Tabs, SelectsOneTabAtATime) {
    Ref<TabButtons> bar = build(column(4));
    EXPECT_THAT(takeEvents(), ElementsAre("0 first"));
    EXPECT_FALSE(button(*bar, 0)->bright());
    tapTab(*bar, 2);
    EXPECT_THAT(takeEvents(), ElementsAre("2"));
    EXPECT_TRUE(button(*bar, 0)->bright());
    EXPECT_FALSE(button(*bar, 2)->bright());
    tapTab(*bar, 2);  // a selected tab takes no touches
    EXPECT_THAT(takeEvents(), IsEmpty());
}

TEST_F(Tabs, SelectsTheInitialTab) {
    struct Case {
        const char* description;
        std::function<void(TabPara&)> change;
        std::vector<std::string> events;
        int selectedIndex;
    };
    // The red point is on tab 2 while selectIndex asks for tab 1, so the result shows which of the
    // two wins.
    auto withRedPoint = [](TabPara& para) {
        para.cellDataList[2].redPoint = [] { return true; };
        para.autoSelectIndexByRedPoint = true;
        para.selectIndex = 1;
    };
    // An index past the end is cut to the last tab: 9 becomes 3 with four tabs. Without a
    // selection the index is -1 and nothing is reported.
    for (const Case& c : {
             Case{"past the last", [](TabPara& para) { para.selectIndex = 9; }, {"3 first"}, 3},
             Case{"none", [](TabPara& para) { para.selectIndex = -1; }, {}, -1},
             Case{"no tabs", [](TabPara& para) { para.cellDataList.clear(); }, {}, -1},
             Case{"red point", withRedPoint, {"2 first"}, 2},
             Case{"red point ignored",
                  [&](TabPara& para) {
                      withRedPoint(para);
                      // With this flag selectIndex wins over the red point, so tab 1 is selected.
                      para.isSetSelectIndex = true;
                  },
                  {"1 first"},
                  1},
             Case{"locked ones left out",
                  [](TabPara& para) {
                      // The locked tab gets no cell. Three tabs remain, and 9 is cut to 2 instead
                      // of 3.
                      para.cellDataList[0].lock = true;
                      para.notShowLockCell = true;
                      para.selectIndex = 9;
                  },
                  {"2 first"},
                  2},
         }) {
        // A fresh description for each case keeps the changes of one case out of the next.
        TabPara para = column(4);
        c.change(para);
        Ref<TabButtons> bar = build(para);
        EXPECT_EQ(takeEvents(), c.events) << c.description;
        EXPECT_EQ(bar->selectIndex(), c.selectedIndex) << c.description;
    }
    EXPECT_EQ(panel->children().size(), 1u);  // each bar has replaced the one before
}

TEST_F(Tabs, ReportsTheFirstClickAsFirstIfNoTabWasSelected) {
    TabPara para = column(3);
    // With -1 the build reports nothing, which leaves the "first" flag for the first click.
    para.selectIndex = -1;
    Ref<TabButtons> bar = build(para);
    tapTab(*bar, 1);
    tapTab(*bar, 0);
    EXPECT_THAT(takeEvents(), ElementsAre("1 first", "0"));
}

TEST_F(Tabs, DoesNotSelectLockedTabs) {
    TabPara para = column(3);
    para.cellDataList[1].lock = true;
    // A lockfunction alone is enough to lock a tab, and the tap calls it. Tab 1 has only the lock
    // flag and stays silent.
    para.cellDataList[2].lockfunction = [this](int idx) { events.push_back("locked " + std::to_string(idx)); };
    Ref<TabButtons> bar = build(para);
    takeEvents();
    tapTab(*bar, 1);
    tapTab(*bar, 2);
    EXPECT_THAT(takeEvents(), ElementsAre("locked 2"));
    EXPECT_EQ(bar->selectIndex(), 0);
}

TEST_F(Tabs, IgnoresFastRepeatedClicks) {
    TabPara para = column(3);
    para.scrollEnable = false;  // lets the selected tab take clicks
    Ref<TabButtons> bar = build(para);
    takeEvents();
    Vec2 middle = button(*bar, 0)->worldPoint({20, 20});
    // These call tap() directly, because tapTab() would wait until the button takes clicks again.
    // The second tap comes too early and is dropped.
    tap(middle);
    tap(middle);
    EXPECT_THAT(takeEvents(), ElementsAre("0"));
    ticks(18);
    tap(middle);
    EXPECT_THAT(takeEvents(), ElementsAre("0"));
}

TEST_F(Tabs, ResizesTheSelectedTab) {
    TabPara para = column(3);
    // The selected tab gets a height of 100, the others keep the 56 of kTab.
    para.selectHeight = 100;
    Ref<TabButtons> bar = build(para);
    takeEvents();
    tapTab(*bar, 1);
    EXPECT_THAT(takeEvents(), ElementsAre("1 first"));  // "first", because the bar was reloaded
    EXPECT_EQ(bar->getCellHeight(0), 56);
    EXPECT_EQ(bar->getCellHeight(1), 100);
    // A selected height equal to the normal one is refused with an exception.
    para.selectHeight = kTab.height;
    EXPECT_THROW(build(para), std::invalid_argument);
}

TEST_F(Tabs, FoldsWhenTheSelectedTabIsClicked) {
    TabPara para = column(3);
    para.canClickSelectedItem = true;
    // The unfolded tab is 200 high. For the others the function gives 0, and the bar then uses the
    // cell height of 56.
    para.onCellSizeForTable_fold = [](int idx, int selected) { return Size{0, idx == selected ? 200.0 : 0}; };
    Ref<TabButtons> bar = build(para);
    takeEvents();
    EXPECT_EQ(bar->getCellHeight(0), 200);
    // With y pointing up, the button starts at 344 in the panel of 400. It keeps its own height
    // instead of filling the tab.
    EXPECT_EQ(button(*bar, 0)->worldPoint({0, 0}).y, 400 - 56);  // at the upper end of its tab
    // The first click folds the tab without a report. The second unfolds it and reports it as
    // "first" again.
    tapTab(*bar, 0);
    EXPECT_THAT(takeEvents(), IsEmpty());
    EXPECT_EQ(bar->getCellHeight(0), 56);
    tapTab(*bar, 0);
    EXPECT_THAT(takeEvents(), ElementsAre("0 first"));
    EXPECT_EQ(bar->getCellHeight(0), 200);
    tapTab(*bar, 1);
    EXPECT_THAT(takeEvents(), ElementsAre("1 first"));
}

TEST_F(Tabs, ReportsNothingWhileScrolling) {
    // Twenty tabs of 56 make 1120, more than the panel's height of 400, so cells leave the view
    // and come back.
    Ref<TabButtons> bar = build(column(20));
    takeEvents();
    bar->setContentOffset({0, 0});
    bar->setContentOffset({0, -10000});
    EXPECT_THAT(takeEvents(), IsEmpty());
    // The cell that has come back into view still shows the selection.
    EXPECT_FALSE(button(*bar, 0)->bright());
    // The list is changed in place, and the bar takes over the new count at reload(), which also
    // reports the selection again.
    bar->cellDataList().resize(5);
    bar->reload();
    EXPECT_EQ(bar->getCellNum(), 5);
    EXPECT_THAT(takeEvents(), ElementsAre("0 first"));
}

TEST_F(Tabs, FormatsTitles) {
    struct Case {
        TabData tab;
        bool isVertical, insertSpace;
        const char* title;
    };
    // A space goes between two characters in a row, but not between three. In a column each
    // character gets its own line, while the number 12 stays together and moves to the top.
    for (const Case& c :
         {Case{{.title = "皮肤"}, false, true, "皮 肤"}, Case{{.title = "皮肤"}, false, false, "皮肤"},
          Case{{.title = "排行榜"}, false, true, "排行榜"}, Case{{.title = "排行榜"}, true, true, "排\n行\n榜"},
          Case{{.title = "第12天", .isStringAndNumber = true}, true, true, "12\n第\n天"}}) {
        TabPara para = column(0);
        para.cellDataList = {c.tab};
        para.alighTextByVertical = c.isVertical;
        para.autoInsertSpace = c.insertSpace;
        Ref<TabButtons> bar = build(para);
        EXPECT_EQ(bar->getCellAtIndex(0)->node<Text>("Text_title")->text(), c.title);
    }
}

TEST_F(Tabs, ReadsTheLookOfCommonTabListsFromTheirSamples) {
    Ref<Node> node = Layouts::load("common/Tab105List.csb");
    root->addChild(node);
    for (int round = 0; round < 2; ++round) {  // the first bar has replaced the samples
        TabPara para = column(3);
        // A width of 420 gives three tabs of 140 each, so the third starts at 280.
        para.scrollWidth = 420;
        Ref<TabButtons> bar = TabButtonsHelper::updateCommonTabList(node, para);
        ASSERT_TRUE(bar);
        EXPECT_EQ(bar->size(), (Size{420, 64}));
        EXPECT_EQ(bar->getCellAtIndex(2)->position(), (Vec2{280, 0}));
        // Tab 0 is selected and has the lighter colour. The second round must find the same
        // colours without the samples.
        EXPECT_EQ(bar->getCellAtIndex(0)->node<Text>("Text_title")->style().color, (Color{255, 255, 255}));
        EXPECT_EQ(bar->getCellAtIndex(1)->node<Text>("Text_title")->style().color, (Color{186, 186, 186}));
        EXPECT_EQ(bar->parent()->children().size(), 2u);  // the background and the bar
    }
    Ref<Node> bare = make<Node>();
    // The node has the expected name but holds no samples to read a look from.
    bare->add<Node>()->setName("Panel_TabButtons");
    EXPECT_THROW(TabButtonsHelper::updateCommonTabList(bare, {}), std::invalid_argument);
}
