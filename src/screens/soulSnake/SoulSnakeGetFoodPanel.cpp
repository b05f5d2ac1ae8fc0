// The ways to get food for the pet: by watching an ad, and by playing.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/soulSnake/PetView.h"

namespace {
constexpr int kPage = 1600903, kMeals = 4;
constexpr double kListPadding = 20, kRowGap = 12;
// These numbers are sent to the analytics: 1 for the ad, 2 and 3 for the two kinds of game.
enum ClickCode { video = 1, endless, survival };

struct Source {
    explicit Source(const Json& row)
        : jump(row["jumpType"].integer()),
          title(row["title"].text()),
          times(row["times"].integer()),
          maxTimes(row["maxNum"].integer()) {}
    int64_t jump;  // a TaskKeys::commonJumpType; 0: an ad
    std::string title;
    int64_t times, maxTimes;  // how many ads the player has watched today, and may watch
};

// The rows are copies of PD::soulSnakeSources. Changes go to PD first, and showSources() then
// builds all rows anew from it.
class SoulSnakeGetFoodPanel : public BaseGame {
public:
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDHSLQSW);
        load("soulSnake/soulSnakeGetFood.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        list_.build(
            {.host = node("list"), .gap = {0, kRowGap}, .startPadding = kListPadding, .endPadding = kListPadding},
            [this](ListCell& cell, const Source& source) { showSource(cell, source); });
        onOutdated([this] { reload(); });
        // Shows what has been loaded before the panel opened, and asks the server only if that
        // gives no rows.
        showSources();
        if (list_.records().empty()) reload();
    }

private:
    // Loads the sources again and redraws. The load counts as successful once the list has rows,
    // so an empty answer is treated like a failed one. `ifValid` is there because the answer may
    // come after the panel has closed.
    void reload() {
        auto load = [this] { loadFoodSources(ifValid(this, [this] { showSources(); })); };
        loadWithRetry(this, load, {}, [this] { return !list_.records().empty(); });
    }
    void showSources() { list_.show(std::vector<Source>(PD::soulSnakeSources.begin(), PD::soulSnakeSources.end())); }

    void showSource(ListCell& cell, const Source& source) {
        const bool isVideo = source.jump == 0, hasAdsLeft = source.times < source.maxTimes;
        const std::string count = "(" + std::to_string(source.times) + "/" + std::to_string(source.maxTimes) + ")";
        // Only the ad has a counter behind its title, such as (2/5).
        cell.setText("title", isVideo ? source.title + count : source.title);
        // The four pictures repeat: rows 0 to 3 get meals 1 to 4, and row 4 gets meal 1 again.
        cell.setPicture("meal", "soul/meal-" + std::to_string(cell.idx % kMeals + 1));
        // Just one of these three is visible in a row. An ad at 2 of 5 can be claimed, and at 5 of
        // 5 it is done. Other sources have the button that leads to them.
        cell.setVisible("btn_claim", isVideo && hasAdsLeft);
        cell.setVisible("done", isVideo && !hasAdsLeft);
        cell.setVisible("btn_go", !isVideo);
        AM::checkAdState(cell.node("btn_claim/line/icon"));
        cell.onTap("btn_claim", [this, &cell] { claim(cell); });
        // Copies the jump type, because showSources() replaces the records to which `source`
        // refers.
        cell.onTap("btn_go", [jump = source.jump] {
            using Way = TaskKeys::commonJumpType;
            const bool isEndless =
                jump == Way::endlessLength || jump == Way::endlessDouble || jump == Way::endlessRevive;
            const bool isSurvival =
                jump == Way::surviveScore || jump == Way::surviveDouble || jump == Way::surviveRevive;
            // Only jumps to these two kinds of game are counted as clicks; the others just jump.
            if (isEndless || isSurvival)
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(isEndless ? endless : survival));
            AM::jumpPanel(jump);
        });
    }

    // Claims the food for an ad. The new count reaches the row by way of PD: storeTimes writes it
    // there, and showSources() reads it, so the two have to run in this order.
    void claim(const ListCell& cell) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(video));
        // Uses only PD, not the panel. The index is copied now, since a cell can later show
        // another row.
        auto storeTimes = [index = cell.idx](const Json& data) {
            // The list may have been emptied or loaded anew in the meantime.
            if (index < int(PD::soulSnakeSources.size()))
                PD::soulSnakeSources.item(index).set("times", data["videoTimes"]);
        };
        AM::claimAward(cell.node("btn_claim"), "snake_feed_video_food", {},
                       {.onGranted = storeTimes,
                        .onSuccess = [this] { showSources(); },
                        .reload = [this] { reload(); },
                        .alsoDisabled = node("list"),
                        .adPlacement = TM::AD_VIDHSLQSW});
    }

    ListOf<Source> list_;
};

Panels::Entry entry("SoulSnakeGetFoodPanel", [](const Json&) { return make<SoulSnakeGetFoodPanel>(); });
}  // namespace
