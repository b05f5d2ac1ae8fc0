// The skin box: after an ad, a light runs along six skins and stops at the one that the server has granted. The
// decision is true if the caller must load its data again.

#include <algorithm>

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/day7Happy/Claims.h"
#include "src/screens/day7Happy/Texts.h"

namespace {
// Claims a skin box and plays the draw. `roll` sends the claim, whose reply credits the reward at
// once; `onReply` then finds the cell of the granted skin and sets `rolling_`. From then on,
// `tick` moves the light until it reaches `wonCell_`, and `showReward` displays the reward and
// decides. The outcome is thus fixed before the light starts, and the run is just for show.
constexpr int kPage = 1510009;
constexpr int kCells = 6;
constexpr double kCellStep = 213;

// The light speeds up, and slows down before it stops.
constexpr int kSlowTicks = 20, kFastTicks = 5;                               // for each step
// The light is at cell `steps_ % 6`, so step 18 is at the first skin again. Stopping there would
// leave no slow steps before the end; the first skin therefore waits for step 24, while the second
// to sixth are reached at steps 19 to 23.
constexpr int kFastFrom = 4, kFastUntil = 18, kCanStopAtFirstSkinFrom = 24;  // in steps
constexpr double kRewardDelaySeconds = 0.5;
constexpr Color kUsedOutlineColor{0x6A, 0x72, 0x98};

class SkinLotteryPanel : public BaseGame {
public:
    explicit SkinLotteryPanel(const Json& para) : stage_(para["stage"]) {
        for (const Json& skin : para["skinIds"]) skins_.push_back(skin["id"].integer());
    }

    void onEnter() override {
        load("day7Happy/skinLotteryPanel.csb");
        AM::preloadAd(TM::AD_VIDQRKHBX);
        onTap("btn_close", [this] {
            // `wonCell_` is set once a skin has been granted. From then on, the panel closes
            // through `showReward`, so that the reward is seen.
            if (wonCell_ > 0) TipMg::showTip(LG::awardLotterying);
            else close();
        });
        onTap("btn_roll", [this] { roll(); });
        if (Skeleton* glow = AM::addSpine(node("btn_roll"), "spine/fight/jiesuan/guanggaoanniu")) {
            // The name keeps the glow out of `sortChildren` below, and the order puts it behind
            // the button's other children.
            glow->setName("sureEff");
            glow->setOrder(-1);
        }
        AM::checkAdState(node("btn_roll/ad"),
                         [this](Node*) { AM::sortChildren(node("btn_roll"), {.gap = 8, .exceptNodes = {"sureEff"}}); });
        for (int i = 0; i < int(skins_.size()); ++i) addSkin(i);
        every(0, [this](double) {
            if (rolling_) tick();
        });
    }

private:
    // Centres the six cells: cell 0 lies 2.5 * 213 = 532.5 left of the middle, and cell 5 as far
    // to the right.
    double cellX(int cell) const { return node("cells")->width() / 2 + kCellStep * (cell - (kCells - 1) / 2.0); }

    void addSkin(int index) {
        Ref<Node> cell = node("cell")->clone();
        cell->setVisible(true);
        // `tick` finds the granted skin by this name, which counts from 1 like `wonCell_`.
        cell->setName("skin_" + std::to_string(index + 1));
        cell->setX(cellX(index));
        node("cells")->addChild(cell);
        const ByName view(cell);
        const auto skin = AM::GetSkinById(skins_[size_t(index)]);
        AM::showSnake({.parent = view.node("snake"),
                       .skinID = skin ? skin->skinId : 0,
                       .pos = {0, -16},
                       .scale = 1.2,
                       .minBodyCount = 4,
                       .stop = true});
        const Item* item = GD::items[skins_[size_t(index)]];
        view.setText("name", item ? AM::plainName(item->itemName) : "");
    }

    void roll() {
        // `apply` fills it as soon as the reply is there, and `onReply` keeps it until the light
        // has stopped.
        auto reward = std::make_shared<Day7::Reward>();
        auto apply = [reward](const Reply& reply) {
            if (reply.ok()) *reward = Day7::creditBox(reply.data());
        };
        Machine::claim(
            node("btn_roll"), "novice_task_box", {{"stage", stage_}},
            {.apply = apply,
             .show = [this, reward](const Reply& reply) { onReply(reply, reward); },
             .adPlacement = TM::AD_VIDQRKHBX,
             .onAdWatched = [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, PD::user.isVip ? "12" : "11"); }});
    }

    void onReply(const Reply& reply, std::shared_ptr<Day7::Reward> reward) {
        // One reply ends the use of the button, even a refusal. The player can then still close
        // the panel.
        node("btn_roll")->setEnabled(false);
        node<Text>("btn_roll/word")->setOutline(kUsedOutlineColor, 2.5);
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            if (reply.unanswered()) decide(true);  // the reward may have been granted
            return;
        }
        reward_ = std::move(reward);
        for (const Json& grant : reply.data()["lotterySkin"]) {
            const Item* item = GD::items[grant["id"].integer()];
            if (!item || item->itemTpye != BD::SKIN_FIGHT) continue;
            // A skin that isn't in the list gives its length plus 1, such as 7 for six skins. The
            // range check below catches this, as well as 0 for no granted skin.
            wonCell_ = int(std::ranges::find(skins_, item->id) - skins_.begin()) + 1;
            break;
        }
        rolling_ = wonCell_ > 0 && wonCell_ <= std::min(kCells, int(skins_.size()));
        if (!rolling_) showReward();  // the light has no cell to stop at
    }

    void tick() {
        // Steps 0 to 3 take 20 ticks, steps 4 to 17 take 5, and later ones 20 again. For the third
        // skin, the light stops at step 20, after 80 + 70 + 60 = 210 ticks.
        if (++ticks_ < (steps_ < kFastFrom || steps_ >= kFastUntil ? kSlowTicks : kFastTicks)) return;
        ticks_ = 0;
        const bool canStop = steps_ >= (wonCell_ == 1 ? kCanStopAtFirstSkinFrom : kFastUntil);
        if (canStop && nextCell_ + 1 == wonCell_) {
            // Ends the ticking, but the lines below still move the light onto the granted cell
            // this last time.
            rolling_ = false;
            after(kRewardDelaySeconds, [this] { showReward(); });
        }
        node("light")->setX(cellX(nextCell_));
        node("light")->setVisible(true);
        if (!rolling_) AM::setNodeBubbling(node("skin_" + std::to_string(wonCell_)), 2);
        nextCell_ = (nextCell_ + 1) % kCells;
        ++steps_;
    }

    void showReward() {
        Day7::show(*reward_);
        decide(true);
    }

    Json stage_;  // the day, from 0
    std::vector<int64_t> skins_;
    std::shared_ptr<Day7::Reward> reward_;
    int wonCell_ = 0;  // of the granted skin, from 1; 0: not known yet
    bool rolling_ = false;
    int ticks_ = 0, steps_ = 0, nextCell_ = 0;
};

Panels::Entry entry("SkinLotteryPanel", [](const Json& para) { return make<SkinLotteryPanel>(para); });
}  // namespace
