// The hall of the classic mode: a chapter's stages as cartridges along a path that is the snake itself, its head on the
// newest open one; stamina, shop, boards and the chapter's reward around it.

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
constexpr int kPage = 1604001;
constexpr int kRewardClick = 20000, kChapterClick = 1000, kStageClick = 1000;
constexpr double kFirst = 120, kStageGap = 100, kHigher = 40, kZigzag = 80;  // of the path
constexpr int kFromStart = 4;  // the path scrolls when the newest open stage is so far on
constexpr double kScrollSeconds = 0.02, kCrawlSeconds = 0.5, kPopSeconds = 0.3, kPulseSeconds = 0.4;
constexpr double kUpperHead = 0.5, kUpperHeadY = 136,
                 kApple = 80;  // the snake's head on an upper stage; the apple at the end of the way up
constexpr int kNick = 8;       // its width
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
        listen(TM::UPDATE_CHAPTERREWARD, [this] { setVisible("btn_reward/dot", false); });
        setDiamond();
        showChapter();
        openGuide(false);
        onOutdated([this] { refresh(); });
        onForeground([this](int64_t) { refresh(); });  // stamina has grown
        listen(TM::UPDATE_STAGES, [this] { requestLayer(); });
        after(0, [this] { requestLayer(); });
    }

private:
    void bindButtons() {
        node("btn_close")->onClick([] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            MainScene::switchLater(MainScene::hall);
        });
        onTap("btn_guide", [this] { openGuide(true); });
        onTap("btn_mascot", [this] {  // only glad to be touched
            node("btn_mascot")
                ->run(Act::sequence(
                    {Act::scaleTo(0.08, 1.12, 0.9), Act::scaleTo(0.1, 0.95, 1.08), Act::scaleTo(0.1, 1)}));
        });
        onTap("btn_shop", [this] { Panels::open("FourShopPanel", {}, this); });
        onTap("btn_diamond", [this] { Panels::open("ShopPanel", {}, this); });
        onTap("btn_rank", [this] { Panels::open("BarrierRankPanel", {}, this); });
        onTap("btn_power", [this] {
            if (shownChapter_) Panels::open("FourPowerPanel", {}, this);
        });
        onTap("btn_reward", [this] {
            if (!shownChapter_) return;
            Four::trackClick(kPage, kRewardClick + kChapterClick * FourPlayer::chapter);
            Panels::open("FourChapterRewardPanel", {}, this);
        });
    }

    void setDiamond() { setText("btn_diamond/count", PD::user.diamond_str); }

    void openGuide(bool asked) {
        if (!asked) {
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
            tab->setPosition({(chapter - 0.5) * tab->width(), row->height() / 2});
            const std::string name = LG::four::chapter[0] + std::to_string(chapter) + LG::four::chapter[1];
            for (const char* look : {"on/name", "off/name"}) view.setText(look, name);
            view.setVisible("line", chapter < count);
            row->addChild(tab);
            tab->onClick([this, chapter] { choose(chapter); });
            node("chapters/line")->setSize({tab->width() * count, 2});
        }
        light();
    }

    void light() {
        for (int chapter = 1; chapter <= int(FourData::classicChapter.size()); ++chapter) {
            const ByName tab(node("chapter_" + std::to_string(chapter)));
            tab.setVisible("on", chapter == FourPlayer::chapter);
            tab.setVisible("off", chapter != FourPlayer::chapter);
        }
    }

    // Once all stages are passed, the next chapter's tab calls.
    void highlightNextChapter() {
        const auto& stages = FourPlayer::chapterInfo.stages;
        const bool done = !stages.empty() && std::ranges::all_of(stages, [](const FourPlayer::Stage& stage) {
            return stage.status == FourPlayer::Stage::passed;
        });
        for (int chapter = 1; chapter <= int(FourData::classicChapter.size()); ++chapter) {
            auto tab = node("chapter_" + std::to_string(chapter));
            tab->stopActions();
            tab->setScale(1);
            if (!done || chapter != shownChapter_ + 1) continue;
            tab->run(Act::forever(Act::sequence({Act::scaleTo(kPulseSeconds, 1.1), Act::scaleTo(kPulseSeconds, 1)})));
        }
    }

    // The old path stays until the new one is known.
    void choose(int chapter) {
        const bool another = chapter != FourPlayer::chapter;
        if (!another && chapter == shownChapter_) return;  // one that did not come is asked for again
        if (another) FourPlayer::layerProgress.reset();
        FourPlayer::chapter = chapter;
        light();
        requestLayer();
    }

    void refresh() { shownChapter_ ? FourPlayer::requestChapter(FourPlayer::chapter) : requestLayer(); }

    void requestLayer() {
        loadWithRetry(this, [this] { loadChapter(); });
    }
    void loadChapter() {
        if (std::exchange(loading_, true)) return FourPlayer::requestChapter(FourPlayer::chapter);
        FourPlayer::requestChapter(FourPlayer::chapter, ifValid(this, [this](bool came) {
                                       loading_ = false;
                                       if (!came) return;
                                       shownChapter_ = FourPlayer::chapterInfo.id;
                                       setVisible("btn_reward/dot", FourPlayer::chapterInfo.reward.status ==
                                                                        FourPlayer::ChapterReward::claimable);
                                       showLayer();
                                       highlightNextChapter();
                                   }));
    }

    // --- The path

    void buildPath() {
        auto path = node<ScrollView>("path");
        const Size gap = AM::getGapSize();
        path->setSize({path->width() + 2 * gap.width, path->height()});
        AM::setCorner(path, {-gap.width, -gap.height});
    }

    void showLayer() {
        const auto& stages = FourPlayer::chapterInfo.stages;
        auto path = node<ScrollView>("path");
        path->removeChildren();
        int newest = 0;  // counted from 1
        for (int i = 0; i < int(stages.size()); ++i)
            if (stages[size_t(i)].status != FourPlayer::Stage::locked) newest = i + 1;
        const double high = path->height();
        double first = 0, step = 0;
        for (int i = 0; i < int(stages.size()); ++i) {
            Ref<Node> cell = Layouts::load("four/hall/pb_layer.csb");
            if (!cell) return;
            first = cell->width() / 2 + kFirst;
            step = cell->width() + kStageGap;
            const bool upper = i % 2 == 0;
            cell->setName("stage_" + std::to_string(stages[size_t(i)].id));
            cell->setPosition({first + i * step, high / 2 + kHigher + (upper ? kZigzag : -kZigzag)});
            path->addChild(cell, i);
            showStage(ByName(cell), stages[size_t(i)], i + 1, newest, upper);
        }
        if (newest > 0) showSnakeGrowth(stages[size_t(newest) - 1].id);
        const double content = 2 * first + step * std::max(0, int(stages.size()) - 1);
        path->setInnerSize({std::max(content, path->width()), high});
        path->setPercent({0, 0});
        if (FourPlayer::layerProgress) path->scrollToPercent({*FourPlayer::layerProgress, 0}, kScrollSeconds);
        else if (newest >= kFromStart) path->scrollToPercent({newest * step / content * 100, 0}, kScrollSeconds);
    }

    // After a pass the snake has grown to the next stage and looks out there.
    void showSnakeGrowth(int64_t newest) {
        if (std::exchange(FourPlayer::newestSeen, newest) != newest - 1 || newest == 1) return;
        if (auto before = node("path")->child("stage_" + std::to_string(newest - 1))) {
            auto link = before->child("link");
            link->setOpacity(0);
            link->run(Act::fadeIn(kCrawlSeconds));
        }
        auto head = node("stage_" + std::to_string(newest))->child("hero");
        const double size = head->scaleX();
        head->setScale(0);
        head->run(Act::sequence({Act::wait(kCrawlSeconds), Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, size))}));
    }

    void showStage(const ByName& cell, const FourPlayer::Stage& stage, int place, int newest, bool upper) {
        const bool locked = stage.status == FourPlayer::Stage::locked, isNewest = place == newest;
        const bool last = place == int(FourPlayer::chapterInfo.stages.size());
        cell.setVisible("case", !locked && !isNewest);
        cell.setVisible("gold", isNewest);
        cell.setVisible("locked", locked);
        if (const ClassicStage* row = FourData::classicStage[stage.id]) cell.setPicture("picture", row->picture);
        for (const char* label : {"case/name", "gold/name", "locked/name"})
            cell.setText(label, Four::stageName(stage.id));
        cell.setVisible("badge", stage.firstPass);
        for (const char* lock : {"lock", "lock_name", "lock_box"}) cell.setVisible(lock, locked);

        for (const char* way : {"link", "ahead"}) {
            cell.setVisible(way, !last && (place < newest) == (std::string_view(way) == "link"));
            cell.node(way)->setScale(1, upper ? 1 : -1);
            if (!upper) cell.node(way)->setY(cell.node(way)->y() + 2 * kZigzag);
        }
        if (!upper) cell.node("apple")->setY(cell.node("link")->y() + kApple);
        cell.setVisible("hero", isNewest);
        cell.setVisible("apple", isNewest && !last);
        if (upper) {  // it looks out of the cartridge: there is no room above
            cell.node("hero")->setScale(kUpperHead);
            cell.node("hero")->setY(kUpperHeadY);
        }

        cell.setVisible("first", stage.first.has_value());
        cell.setVisible("nobody", !stage.first && !locked);
        cell.setVisible("nobody_locked", !stage.first && locked);
        if (stage.first) AM::showPlayer(ByName(cell.node("first")), stage.first->card, kNick);
        cell.onTap("touch", [this, stage] { choose(stage); });
    }

    void choose(const FourPlayer::Stage& stage) {
        if (stage.status == FourPlayer::Stage::locked) return TipMg::showTip(LG::four::locked);
        Four::trackClick(kPage, kStageClick + stage.id);
        FourPlayer::layerProgress = node<ScrollView>("path")->percent().x;
        Panels::open("FourLayerPanel", {{"stage", stage.id}}, this);
    }

    int shownChapter_ = 0;  // the chapter on the path; 0 until this hall has heard of one
    bool loading_ = false;  // one that is to come there
};

Panels::Entry entry("FourHallPanel", [](const Json&) { return make<FourHallPanel>(); });
}  // namespace
