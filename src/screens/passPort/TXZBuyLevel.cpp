// Sells levels of the season pass for diamonds, and shows the rewards that they bring.

#include <algorithm>
#include <utility>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
// Lets the player pick a number of levels, previews what they bring, and buys them. `suggest`
// gives the stepper its limits and a first count, and the stepper's callback runs `show`, which
// redraws the price, the lion and the rewards from the pass data in `PD`. `buy` sends the count;
// the reply is applied to `PD`, and `suggest` then starts over from the new level. `level_` keeps
// the level that a suggestion was based on, so a later reload or reply can tell whether the
// player's own choice still holds.
constexpr int kPage = 1600804, kPrice = 100, kBuyTapped = 999, kAdvancedInterval = 10;
constexpr int kBeads = 7;

class TXZBuyLevel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("passPort/buyLevel.csb");
        AM::nodeAction(node("bg"));
        preview_.build(*this, this, true);
        count_.build({.minusButton = node("btn_less"),
                      .plusButton = node("btn_more"),
                      .number = node("count"),
                      .changed = [this](int count) { show(count); },
                      .limitExceeded = [] { TipMg::showTip(LG::txzData::toMaxTimes); }});
        onTap("buyBtn", [this] { buy(); });
        onTap("btn_close", [this] { leave(); });
        // A reload that leaves the level as it was must not reset the count that the player has
        // chosen.
        listen(TM::ACCOUNT_RELOADED, [this] {
            if (PD::passCheckConfig.level != level_) suggest();
        });
        suggest();
        if (PD::passLvrewardList["list"].size() == 0) requestRewards();
    }

private:
    // The level may change before the rewards arrive. If it hasn't, the chosen count stays and
    // only the display is redrawn with the new rows; otherwise the count is worked out anew.
    void requestRewards() {
        auto onLoaded = [this] {
            if (PD::passCheckConfig.level == level_) show(count_.count());
            else suggest();
        };
        loadWithRetry(
            this, [this, onLoaded] { AM::getLevelrewardList(ifValid(this, onLoaded)); }, "preview#");
    }

    // Suggests buying up to the next advanced level.
    void suggest() {
        const PassCheckConfig& pass = PD::passCheckConfig;
        const int maxCount = pass.maxLv - pass.level;
        level_ = pass.level;
        // At the highest level `maxCount` is 0, so the lower limit drops to 0 as well instead of
        // lying above the upper one.
        count_.limit(std::min(1, maxCount), maxCount);
        // Level 7 gives 3, which leads to level 10. Level 20 gives 10 rather than 0, because the
        // remainder is 0 there.
        count_.set(kAdvancedInterval - pass.level % kAdvancedInterval);
    }

    void show(int count) {
        const int level = PD::passCheckConfig.level, reached = level + count;
        std::vector<Json> base, king;
        for (const Json& row : PD::passLvrewardList["list"]) {
            // The current level is left out and the reached one is included: at level 7 with a
            // count of 3, rows 8, 9 and 10 are summed up, and the price is 300.
            if (row["lv"].integer() <= level || row["lv"].integer() > reached) continue;
            base.push_back(row["cReward"]);
            king.push_back(row["kReward"]);
        }
        const auto goods = Pass::sumUp(base);
        showLion(level, reached);
        setText("price", std::to_string(count * kPrice) + LG::txzData::buy);
        setText("lead", LG::txzData::reaches);
        setText("reached", std::to_string(reached) + LG::txzData::level);
        setText("kinds", LG::txzData::canGet[0] + std::to_string(goods.size()) + LG::txzData::canGet[1]);
        preview_.show(goods, Pass::sumUp(king));
    }

    // The lion's beads show the levels to buy, the highest one on top. It bounces when the player chooses more.
    void showLion(int level, int reached) {
        setText("now", LG::txzData::now + std::to_string(level) + LG::txzData::level);
        // From level 7 to 10, the beads read 10, 9 and 8, and the other four are emptied.
        for (int i = 0; i < kBeads; ++i) {
            const int shown = reached - i;
            setText("bead_" + std::to_string(i + 1), shown > level ? std::to_string(shown) : "");
        }
        const bool isHigher = reached > reached_;
        reached_ = reached;
        if (!isHigher) return;
        // A quick second tap may interrupt a bounce halfway. The new one ends at scale 1, so no
        // distortion is left over.
        node("lion")->stopActions();
        node("lion")->run(
            Act::sequence({Act::scaleTo(0.08, 1.04, 0.95), Act::scaleTo(0.1, 0.98, 1.02), Act::scaleTo(0.1, 1)}));
    }

    void buy() {
        Pass::trackClick(kPage, std::to_string(kBuyTapped));
        // Copied for the reply, as the stepper may show another count by then.
        const int count = count_.count();
        if (AM::isTooExpensive(AM::Money::diamonds, count * kPrice)) return TipMg::showTip(LG::diamondbuzu);
        auto apply = [count](const Reply& reply) {
            if (!Pass::checkReply(reply)) return;
            Pass::trackClick(kPage, std::to_string(count));
            // Takes off what the server says it charged, not the price worked out here.
            PD::setDiamond(-reply.data()["costDiamonds"].number(), true);
            Pass::applyLevel(reply.data(), reply.data()["level"].integer());
        };
        auto showResult = [this](const Reply& reply) {
            if (!Pass::isCurrentReply(reply)) return;
            TipMg::showTip(LG::buySuccess);
            suggest();
        };
        Machine::claim(node("buyBtn"), "txz_purchase_level", {{"gradeNum", count}},
                       {.apply = apply, .show = showResult});
    }

    void leave() {
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        // Looked up before `close`, while this panel is still in place. A player without the king
        // pass is offered it on the way out.
        PassPortPanel* window = Pass::windowOf(this);
        if (window && !PD::passCheckConfig.isBuy) window->openBuyPassPort();
        close();
        Events::dispatch(TM::UPDATE_TXZ_UNLOCK);
    }

    CountStepper count_;
    Pass::RewardPreview preview_;
    int level_ = 0, reached_ = 0;  // `level_` is the level that `suggest` has used; `reached_` is the highest bead
};

Panels::Entry entry("TXZBuyLevel", [](const Json&) { return make<TXZBuyLevel>(); });
}  // namespace
