// A stage before it is played: the reward for the first pass, the best player, and the button that starts a run.

#include <algorithm>

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/MiniPanel.h"
#include "src/screens/four/Texts.h"

namespace {
// Shows one stage of the loaded chapter and starts a run on it. The constructor copies the stage
// out of FourPlayer::chapterInfo, onEnter fills the window from that copy, and the start button
// leads through the stamina check in start to the request in startRun. If the stamina falls short,
// the chapter is loaded again before the stamina window is offered.
constexpr double kDropSeconds = 0.1, kDropDepth = 36;

class FourLayerPanel : public BaseGame {
public:
    // The stage is copied because requestChapter replaces the whole list of stages, which can
    // happen while this window is open. An unknown id leaves the default stage.
    explicit FourLayerPanel(int64_t id) {
        const auto& stages = FourPlayer::chapterInfo.stages;
        const auto found = std::ranges::find(stages, id, &FourPlayer::Stage::id);
        if (found != stages.end()) stage_ = *found;
    }

    void onEnter() override {
        load("four/layer/FourLayer.csb");
        AM::fitBg(node("bgimg"));
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        onTap("btn_rank", [this] { Panels::open("FourRankPanel", {{"stage", stage_.id}}, this); });
        onTap("btn_start", [this] { start(); });
        showFirst();
        // The file is named by what follows the last underscore: a_b_7 gives 7. Without an
        // underscore, npos + 1 wraps to 0 and the whole name is used.
        if (const ClassicStage* row = FourData::classicStage[stage_.id])
            setPicture("picture", "fourstage/" + row->picture.substr(row->picture.find_last_of('_') + 1));
        setText("title", Four::stageName(stage_.id));
        setText("condition", LG::four::toReach + std::to_string(stage_.passCondition));
        Four::showRewards(this, stage_.reward, {.claimed = stage_.firstPass});
        setText("rank", stage_.rank < 0 ? LG::four::unranked : LG::four::ownRank + std::to_string(stage_.rank));
        setVisible("btn_start/cost", stage_.startCost() > 0);
        setText("cost/count", std::to_string(stage_.startCost()));
    }

private:
    void showFirst() {
        setVisible("first", stage_.first.has_value());
        setVisible("nobody", !stage_.first);
        if (!stage_.first) return;
        AM::showPlayer(ByName(node("first")), stage_.first->card);
        setText("first/score", LG::four::score + std::to_string(stage_.first->score));
    }

    void start() {
        if (stage_.startCost() <= FourPlayer::power) return startRun();
        // The stamina may have grown since the chapter was loaded.
        FourPlayer::requestChapter(FourPlayer::chapterInfo.id, ifValid(this, [this](bool) {
                                       // The cost is still that of the copied stage; only the
                                       // stamina is new. A failed load leaves the stamina as it
                                       // was, so the result needs no check of its own.
                                       if (stage_.startCost() <= FourPlayer::power) startRun();
                                       else Panels::open("FourPowerPanel", {}, this);
                                   }));
    }

    void startRun() {
        // Down 36 in 0.1 seconds and up 36 in 0.2, so the node ends where it began.
        node("bg")->run(
            // the cartridge drops into the slot of the console
            Act::sequence({Act::ease(Ease::in2, Act::moveBy(kDropSeconds, {0, -kDropDepth})),
                           Act::ease(Ease::out2, Act::moveBy(2 * kDropSeconds, {0, kDropDepth}))}));
        // The scene changes only after requestStart has stored the new run in FourPlayer.
        FourUtils::requestStart(node("btn_start"), stage_.id, [] { MiniPanel::gotoScene(MiniPanel::fight); });
    }

    FourPlayer::Stage stage_;
};

Panels::Entry entry("FourLayerPanel", [](const Json& para) { return make<FourLayerPanel>(para["stage"].integer(1)); });
}  // namespace
