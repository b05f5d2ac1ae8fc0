// The hall of the classic mode. A chapter's stages are cartridges along a path. The path is the snake itself, with its
// head on the newest open stage. Around it are the stamina, the shop, the boards and the chapter's reward.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/Texts.h"

namespace {
// Lets the player choose a chapter and a stage, and draws the progress as a path. `requestLayer`
// loads the chosen chapter into `FourPlayer::chapterInfo`, and once that succeeds
// `showLoadedChapter` rebuilds the path from it. `FourPlayer::chapter` is the chapter chosen,
// `shownChapter_` the one on view, and the two differ while a load is running or after it has
// failed. The scroll position and the newest stage seen are kept in `FourPlayer`, so they outlast
// this screen.
constexpr int kPage = 1604001;
// Added to the number of the chapter or stage: the reward of chapter 3 is reported as 20000 + 3 *
// 1000 = 23000, stage 12 as 1012.
constexpr int kRewardClick = 20000, kChapterClick = 1000, kStageClick = 1000;        // codes for the analytics
constexpr double kPathPadding = 120, kStageGap = 100, kPathRise = 40, kZigzag = 80;  // distances on the path
constexpr int kFirstScrolled = 4;  // if the newest open stage is at least this one, the path scrolls to it
constexpr double kScrollSeconds = 0.02, kCrawlSeconds = 0.5, kPopSeconds = 0.3, kPulseSeconds = 0.4;
// The size and height of the snake's head on a stage of the upper row, and the apple's height above the path.
constexpr double kUpperHeadScale = 0.5, kUpperHeadY = 136, kAppleY = 80;
constexpr int kNameWidth = 8;
constexpr const char* kGuideDueKey = "openJdGuide";

class FourHallPanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("four/hall/FourHall.csb");
        AM::fitBg(node("bgimg"));
        AM::setPos(node("left"), {-1, 1});
        AM::setPos(node("right"), {1, 1});
        buildPath();
        bindButtons();
        listen(TM::UPDATE_DIAMOND, [this] { setDiamond(); });
        listen(TM::UPDATE_POWER, [this] { setText("btn_power/count", std::to_string(FourPlayer::power)); });
        // The dot goes out at once, without loading the chapter again.
        listen(TM::UPDATE_CHAPTERREWARD, [this] { setVisible("btn_reward/dot", false); });
        setDiamond();
        // The tabs need only the local table, so they appear before the first reply.
        // `highlightNextChapter` relies on them later.
        showChapter();
        openGuide(false);
        onOutdated([this] { refresh(); });
        onForeground([this](int64_t) { refresh(); });  // stamina may have grown
        listen(TM::UPDATE_STAGES, [this] { requestLayer(); });
        // Starts the first load when the screen has finished entering.
        after(0, [this] { requestLayer(); });
    }

private:
    void bindButtons() {
        node("btn_close")->onClick([] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            MainScene::switchLater(MainScene::hall);
        });
        onTap("btn_guide", [this] { openGuide(true); });
        onTap("btn_mascot", [this] {  // only plays an animation
            node("btn_mascot")
                ->run(Act::sequence(
                    {Act::scaleTo(0.08, 1.12, 0.9), Act::scaleTo(0.1, 0.95, 1.08), Act::scaleTo(0.1, 1)}));
        });
        onTap("btn_shop", [this] { Panels::open("FourShopPanel", {}, this); });
        onTap("btn_diamond", [this] { Panels::open("ShopPanel", {}, this); });
        onTap("btn_rank", [this] { Panels::open("BarrierRankPanel", {}, this); });
        onTap("btn_power", [this] {
            // Before the first chapter has been loaded there is nothing for this window to show,
            // and the same holds for the reward.
            if (shownChapter_) Panels::open("FourPowerPanel", {}, this);
        });
        onTap("btn_reward", [this] {
            if (!shownChapter_) return;
            Four::trackClick(kPage, kRewardClick + kChapterClick * FourPlayer::chapter);
            Panels::open("FourChapterRewardPanel", {}, this);
        });
    }

    void setDiamond() { setText("btn_diamond/count", PD::user.diamond_str); }

    void openGuide(bool byPlayer) {
        if (!byPlayer) {
            // A missing entry counts as "true", so the guide opens by itself on the first visit.
            // It is marked as shown before it opens, and later only the button brings it back.
            if (AM::getLocalData(kGuideDueKey, "true") != "true") return;
            AM::saveLocalData(kGuideDueKey, "false");
        }
        Panels::open("FourGuidePanel", {}, this);
    }

    // --- Chapters

    void showChapter() {
        auto row = node("chapters");
        const int count = int(FourData::classicChapter.size());
        for (int chapter = 1; chapter <= count; ++chapter) {
            Ref<Node> tab = Layouts::load("four/hall/pb_chapter.csb");
            if (!tab) return;
            const ByName view(tab);
            tab->setName("chapter_" + std::to_string(chapter));
            // Tabs stand side by side with their middles at half widths: 0.5 for chapter 1, 1.5
            // for chapter 2.
            tab->setPosition({(chapter - 0.5) * tab->width(), row->height() / 2});
            const std::string name = LG::four::chapter[0] + std::to_string(chapter) + LG::four::chapter[1];
            for (const char* look : {"on/name", "off/name"}) view.setText(look, name);
            // The line leads to the next tab, so the last one has none.
            view.setVisible("line", chapter < count);
            row->addChild(tab);
            tab->onClick([this, chapter] { chooseChapter(chapter); });
            node("chapters/line")->setSize({tab->width() * count, 2});
        }
        markChosenChapter();
    }

    void markChosenChapter() {
        for (int chapter = 1; chapter <= int(FourData::classicChapter.size()); ++chapter) {
            // The tabs are found by the names that `showChapter` gave them.
            const ByName tab(node("chapter_" + std::to_string(chapter)));
            tab.setVisible("on", chapter == FourPlayer::chapter);
            tab.setVisible("off", chapter != FourPlayer::chapter);
        }
    }

    // Lets the next chapter's tab pulsate when all stages of this chapter are passed.
    void highlightNextChapter() {
        const auto& stages = FourPlayer::chapterInfo.stages;
        // `all_of` is true for an empty list, hence the separate test.
        const bool allPassed = !stages.empty() && std::ranges::all_of(stages, [](const FourPlayer::Stage& stage) {
            return stage.status == FourPlayer::Stage::passed;
        });
        for (int chapter = 1; chapter <= int(FourData::classicChapter.size()); ++chapter) {
            auto tab = node("chapter_" + std::to_string(chapter));
            // The pulse runs forever, so it is stopped on all tabs first. The size is reset too,
            // because the stop may come in the middle of a beat.
            tab->stopActions();
            tab->setScale(1);
            // Compares with the chapter on view and not with the chosen one, as the stages tested
            // above belong to the former.
            if (!allPassed || chapter != shownChapter_ + 1) continue;
            tab->run(Act::forever(Act::sequence({Act::scaleTo(kPulseSeconds, 1.1), Act::scaleTo(kPulseSeconds, 1)})));
        }
    }

    // The path of the old chapter stays until the new one has been loaded.
    void chooseChapter(int chapter) {
        const bool isOther = chapter != FourPlayer::chapter;
        // If loading the chosen chapter has failed, another tap on its tab loads it again.
        if (!isOther && chapter == shownChapter_) return;
        // The saved scroll position belongs to the old chapter's path and would be wrong on the
        // new one.
        if (isOther) FourPlayer::layerProgress.reset();
        FourPlayer::chapter = chapter;
        markChosenChapter();
        requestLayer();
    }

    void refresh() {
        // With a path on view the data is only requested again, and this call doesn't rebuild the
        // path itself. Without one, the full load with its retry is needed.
        if (shownChapter_) FourPlayer::requestChapter(FourPlayer::chapter);
        else requestLayer();
    }

    void requestLayer() {
        loadWithRetry(this, [this] { loadChapter(); });
    }
    void loadChapter() {
        // A load that is already running will show the result, so this request gets no callback of
        // its own and the path isn't built twice.
        if (loading_) return FourPlayer::requestChapter(FourPlayer::chapter);
        loading_ = true;
        FourPlayer::requestChapter(FourPlayer::chapter, ifValid(this, [this](bool loaded) {
                                       // Cleared after a failure too, or no later load could show
                                       // its chapter.
                                       loading_ = false;
                                       if (loaded) showLoadedChapter();
                                   }));
    }
    void showLoadedChapter() {
        const FourPlayer::Chapter& chapter = FourPlayer::chapterInfo;
        // Taken from the loaded data, since the player may have chosen another chapter in the
        // meantime.
        shownChapter_ = chapter.id;
        setVisible("btn_reward/dot", chapter.reward.status == FourPlayer::ChapterReward::claimable);
        showLayer();
        highlightNextChapter();
    }

    // --- The path

    void buildPath() {
        auto path = node<ScrollView>("path");
        const Size gap = AM::getGapSize();
        // The path reaches both edges of the screen: with a gap of 60 it becomes 120 wider and
        // starts 60 further left.
        path->setSize({path->width() + 2 * gap.width, path->height()});
        AM::setCorner(path, {-gap.width, -gap.height});
    }

    void showLayer() {
        const auto& stages = FourPlayer::chapterInfo.stages;
        auto path = node<ScrollView>("path");
        path->removeChildren();
        int newest = 0;  // its number in the chapter, from 1; 0: all are locked
        // The last stage that isn't locked wins, so this is a position in the list and not a
        // stage's id.
        for (int i = 0; i < int(stages.size()); ++i)
            if (stages[size_t(i)].status != FourPlayer::Stage::locked) newest = i + 1;
        const double height = path->height();
        double firstX = 0, step = 0;
        for (int i = 0; i < int(stages.size()); ++i) {
            Ref<Node> cell = Layouts::load("four/hall/pb_layer.csb");
            if (!cell) return;
            firstX = cell->width() / 2 + kPathPadding;
            step = cell->width() + kStageGap;
            // The cartridges alternate around the middle, starting with the upper row: 40 + 80 =
            // 120 above it, then 40 - 80, which is 40 below it.
            const bool upper = i % 2 == 0;
            cell->setName("stage_" + std::to_string(stages[size_t(i)].id));
            cell->setPosition({firstX + i * step, height / 2 + kPathRise + (upper ? kZigzag : -kZigzag)});
            path->addChild(cell, i);
            showStage(ByName(cell), stages[size_t(i)], i + 1, newest, upper);
        }
        // Has to wait until all cells exist, because it looks them up by name.
        if (newest > 0) showSnakeGrowth(stages[size_t(newest) - 1].id);
        // The same margin is left at both ends. With cells 200 wide, `firstX` is 220 and `step`
        // 300, so 10 stages need 440 + 9 * 300 = 3140. A single stage or none adds no steps.
        const double content = 2 * firstX + step * std::max(0, int(stages.size()) - 1);
        path->setInnerSize({std::max(content, path->width()), height});
        path->setPercent({0, 0});
        // A position saved by `openStage` takes precedence, so the player returns to the same
        // place. Otherwise the path scrolls in proportion to the newest stage: with the numbers
        // above, stage 5 gives 5 * 300 / 3140, about 48 percent.
        if (FourPlayer::layerProgress) path->scrollToPercent({*FourPlayer::layerProgress, 0}, kScrollSeconds);
        else if (newest >= kFirstScrolled) path->scrollToPercent({newest * step / content * 100, 0}, kScrollSeconds);
    }

    // If the player has just passed a stage, shows how the snake grows to the next one.
    void showSnakeGrowth(int64_t newest) {
        const int64_t lastSeen = FourPlayer::newestSeen;
        // Stored on each call, so the growth is shown once and not again when the path is rebuilt.
        FourPlayer::newestSeen = newest;
        // Only a step of exactly one stage is animated. Stage 1 has no predecessor from which the
        // snake could grow.
        if (lastSeen != newest - 1 || newest == 1) return;
        // The stage before may belong to the previous chapter and then has no cell here. The head
        // still appears in that case.
        if (auto before = node("path")->child("stage_" + std::to_string(newest - 1))) {
            auto link = before->child("link");
            link->setOpacity(0);
            link->run(Act::fadeIn(kCrawlSeconds));
        }
        auto head = node("stage_" + std::to_string(newest))->child("hero");
        // The final size comes from the cell, because `showStage` makes the head smaller in the
        // upper row. The head waits 0.5 seconds until the body has faded in.
        const double size = head->scaleX();
        head->setScale(0);
        head->run(Act::sequence({Act::wait(kCrawlSeconds), Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, size))}));
    }

    void showStage(const ByName& cell, const FourPlayer::Stage& stage, int number, int newest, bool upper) {
        // `number` counts from 1 within the chapter, while `stage.id` is used for the tables and
        // names. A cell shows one of three looks: locked, newest, or open but not newest.
        const bool locked = stage.status == FourPlayer::Stage::locked, isNewest = number == newest;
        const bool last = number == int(FourPlayer::chapterInfo.stages.size());
        cell.setVisible("case", !locked && !isNewest);
        cell.setVisible("gold", isNewest);
        cell.setVisible("locked", locked);
        if (const ClassicStage* row = FourData::classicStage[stage.id]) cell.setPicture("picture", row->picture);
        for (const char* label : {"case/name", "gold/name", "locked/name"})
            cell.setText(label, Four::stageName(stage.id));
        cell.setVisible("badge", stage.firstPass);
        for (const char* lock : {"lock", "lock_name", "lock_box"}) cell.setVisible(lock, locked);

        // The piece after a cell is the snake's body before the newest stage and the empty path
        // from there on. If the newest is 3, stages 1 and 2 show "link", and 3 and later ones
        // "ahead". The last stage has neither.
        for (const char* part : {"link", "ahead"}) {
            cell.setVisible(part, !last && (number < newest) == (std::string_view(part) == "link"));
            cell.node(part)->setScale(1, upper ? 1 : -1);
            // A lower cell lies 2 * 80 = 160 below an upper one. Moving its mirrored piece up by
            // the same amount keeps the path at one height.
            if (!upper) cell.node(part)->setY(cell.node(part)->y() + 2 * kZigzag);
        }
        // Reads the height of "link" after it was moved above, so this line can't come earlier.
        if (!upper) cell.node("apple")->setY(cell.node("link")->y() + kAppleY);
        cell.setVisible("hero", isNewest);
        cell.setVisible("apple", isNewest && !last);
        if (upper) {  // there is no room above the cartridge, so the head looks out of it
            cell.node("hero")->setScale(kUpperHeadScale);
            cell.node("hero")->setY(kUpperHeadY);
        }

        // At most one of the three is visible: the first player, or one of two texts for a stage
        // without one, depending on the lock.
        cell.setVisible("first", stage.first.has_value());
        cell.setVisible("nobody", !stage.first && !locked);
        cell.setVisible("nobody_locked", !stage.first && locked);
        if (stage.first) AM::showPlayer(ByName(cell.node("first")), stage.first->card, kNameWidth);
        // Captures a copy of the stage, because a later load can replace the list that the
        // reference points into.
        cell.onTap("touch", [this, stage] { openStage(stage); });
    }

    void openStage(const FourPlayer::Stage& stage) {
        if (stage.status == FourPlayer::Stage::locked) return TipMg::showTip(LG::four::locked);
        Four::trackClick(kPage, kStageClick + stage.id);
        // Saved before the stage's window opens, so `showLayer` can restore the position if a run
        // replaces this screen.
        FourPlayer::layerProgress = node<ScrollView>("path")->percent().x;
        Panels::open("FourLayerPanel", {{"stage", stage.id}}, this);
    }

    int shownChapter_ = 0;  // 0: none has been loaded yet
    bool loading_ = false;  // by `loadChapter`, for this screen
};

Panels::Entry entry("FourHallPanel", [](const Json&) { return make<FourHallPanel>(); });
}  // namespace
