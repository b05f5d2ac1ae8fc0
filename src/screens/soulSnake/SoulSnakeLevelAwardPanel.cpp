// Rewards for the pet's levels: a plain one, and a larger one for watching an ad. Beside them is the object that the
// level adds to the planet.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Lists.h"
#include "src/screens/soulSnake/PetView.h"

namespace {
// kObjects and kDegreesBetween repeat values from PetView.cpp. They have to change together, or a
// row would show another object than the one the planet gains.
constexpr int kPage = 1600902, kSlots = 4, kObjects = 12, kFirstDegrees = -120, kDegreesBetween = 30;
// Added to the level to give one click code for each button and level: at level 7, the plain claim
// is 10007 and the one with an ad 20007.
constexpr int kPlainClick = 10000, kAdClick = 20000;
constexpr double kVipMarkScale = 0.9;
// The values -1, 0 and 1 are those of the records in PD::soulSnakeLevelAward, and are also written
// back there.
enum Status { unmet = -1, claimable, claimed };
// Sent to the server as 0, 1 and 2, so the order matters.
enum Claim { plain, forAd, both };

struct Level {
    explicit Level(const Json& row)
        : lv(row["lv"].integer()),
          reward(row["reward"]),
          bigReward(row["bigReward"]),
          status(int(row["rewardStatus"].integer(unmet))),
          bigStatus(int(row["bigRewardStatus"].integer(unmet))) {}
    int64_t lv;
    Json reward, bigReward;  // lists of {id, num}
    int status, bigStatus;

    // Puts levels with the most to claim first, and those with nothing left last.
    int sortOrder() const {
        // Gives 0 if both rewards can be claimed, 5 if one can, 10 if both are still ahead, and 20
        // for the rest, such as two claimed rewards.
        if (status == claimable && bigStatus == claimable) return 0;
        if (status == claimable || bigStatus == claimable) return 5;
        return status == unmet && bigStatus == unmet ? 10 : 20;
    }
};

class SoulSnakeLevelAwardPanel : public BaseGame {
public:
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDHSDJHHLQ);
        load("soulSnake/soulSnakeLevelAward.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        list_.build({.host = node("list")}, [this](ListCell& cell, const Level& level) { showLevel(cell, level); });
        list_.list()->table().setBounce(false);
        // Fills the list with what is known already; the request below is made only if there is
        // nothing yet.
        resortItems();
        auto load = [this] { AM::getSoulSnakeLevelAwardData(ifValid(this, [this] { resortItems(); })); };
        if (PD::soulSnakeLevelAward.empty()) loadWithRetry(this, load);
    }

private:
    void resortItems() {
        std::vector<Level> levels(PD::soulSnakeLevelAward.begin(), PD::soulSnakeLevelAward.end());
        // Within a group, lower levels come first. Level 3 with two claimable rewards is (0, 3)
        // and stands before level 2 with one, which is (5, 2).
        std::ranges::sort(levels, {}, [](const Level& level) { return std::pair(level.sortOrder(), level.lv); });
        list_.show(std::move(levels));
    }

    // Shows the rewards in order and hides the slots that are left over, because a reused cell may
    // still show those of another level.
    static void showItems(const ByName& strip, const Json& items) {
        for (int i = 0; i < kSlots; ++i) {
            auto slot = strip.node("item_" + std::to_string(i + 1));
            slot->setVisible(i < int(items.size()));
            if (i < int(items.size())) AM::setItemDataSimple(slot, items[i]["id"].integer(), items[i]["num"]);
        }
    }

    void showLevel(ListCell& cell, const Level& level) {
        cell.setText("title", std::to_string(level.lv) + LG::soulSnakeData::levelAward);
        // The twelve objects repeat: levels 1, 13 and 25 show object 1, and level 14 shows object
        // 2.
        const int64_t object = (level.lv - 1) % kObjects + 1;
        for (int i = 1; i <= kObjects; ++i) cell.setVisible("thing_" + std::to_string(i), i == object);
        // Turns the planet until the object is at the top.
        cell.node("land")->setRotation(double(kFirstDegrees - kDegreesBetween * object));
        showItems(ByName(cell.node("plain")), level.reward);
        showItems(ByName(cell.node("forAd")), level.bigReward);

        const bool isAhead = level.status == unmet && level.bigStatus == unmet,
                   isDone = level.status == claimed && level.bigStatus == claimed;
        // With both rewards claimable, both buttons are shown. If the larger one has been claimed,
        // only the plain button is left; if the plain one has been claimed, only the one with the
        // ad.
        const bool canClaimPlain = level.status == claimable,
                   canClaimWithAd = !isAhead && !isDone && !(canClaimPlain && level.bigStatus != claimable);
        cell.setVisible("ahead", isAhead);
        cell.setVisible("done", isDone);
        cell.setVisible("btn_claim", canClaimPlain);
        cell.setVisible("btn_ad", canClaimWithAd);
        // The ad button keeps its place. The plain one takes that place when it is alone, and
        // moves from 836 to 706 when it has to share the row.
        cell.node("btn_claim")->setX(canClaimWithAd ? kClaimBesideAdX : kClaimAloneX);
        cell.node("btn_ad")->setX(kClaimAloneX);
        AM::checkAdState(cell.node("btn_ad/line/icon"), [](Node* icon) { icon->setScale(kVipMarkScale); });
        cell.onTap("btn_claim", [this, &cell, lv = level.lv] { reqGetLevelAward(cell, plain, lv); });
        // An ad brings both rewards at once, so this asks for `both` even if the plain one has
        // been claimed.
        cell.onTap("btn_ad", [this, &cell, lv = level.lv] { reqGetLevelAward(cell, both, lv); });
    }

    // Claims the rewards of a level. When they are granted, markClaimed changes the row in PD;
    // resortItems() then reads PD, and the level moves to its new group.
    void reqGetLevelAward(const ListCell& cell, Claim type, int64_t lv) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string((type == plain ? kPlainClick : kAdClick) + lv));
        // Uses no member of the panel, only PD and the event for the dots.
        auto markClaimed = [type, lv](const Json&) {
            // Looks for the level and not for the cell's index, since the list is sorted and PD is
            // not.
            if (Json* row = PD::soulSnakeLevelAward.find("lv", lv)) {
                if (type != forAd) row->set("rewardStatus", int(claimed));
                if (type != plain) row->set("bigRewardStatus", int(claimed));
            }
            updateLevelRewardDots();
        };
        AM::claimAward(cell.node(type == plain ? "btn_claim" : "btn_ad"), "snake_feed_reward",
                       {{"type", int(type)}, {"lv", lv}},
                       {.onGranted = markClaimed,
                        .onSuccess = [this] { resortItems(); },
                        .reload = [this] { AM::getSoulSnakeLevelAwardData(ifValid(this, [this] { resortItems(); })); },
                        .alsoDisabled = node("list"),
                        .adPlacement = type == plain ? "" : TM::AD_VIDHSDJHHLQ});
    }

    static constexpr double kClaimBesideAdX = 706, kClaimAloneX = 836;
    ListOf<Level> list_;
};

Panels::Entry entry("SoulSnakeLevelAwardPanel", [](const Json&) { return make<SoulSnakeLevelAwardPanel>(); });
}  // namespace
