// The skin box: after an advert a light runs along six skins and comes to rest on the one that the server has given.
// Whoever opened it asks its own data afresh once that has been shown.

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
constexpr int kPage = 1510009;
constexpr int kCells = 6;
constexpr double kCellStep = 213;

// In ticks a step, and in steps: it starts slowly, races along, and slows down before the end.
constexpr int kSlow = 20, kFast = 5;
constexpr int kSlowSteps = 4, kFastUntil = 18, kStopsAtFirstFrom = 24;
constexpr double kRewardDelaySeconds = 0.5;
constexpr Color kUsed{0x6A, 0x72, 0x98};

class SkinLotteryPanel : public BaseGame {
public:
    explicit SkinLotteryPanel(const Json& para) : stage_(para["stage"]) {
        for (const Json& skin : para["skinIds"]) skins_.push_back(skin["id"].integer());
    }

    void onEnter() override {
        load("day7Happy/skinLotteryPanel.csb");
        AM::preloadAd(TM::AD_VIDQRKHBX);
        onTap("btn_close", [this] { won_ > 0 ? TipMg::showTip(LG::awardLotterying) : close(); });
        onTap("btn_roll", [this] { roll(); });
        if (Skeleton* glow = AM::addSpine(node("btn_roll"), "spine/fight/jiesuan/guanggaoanniu")) {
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
    double placeOf(int cell) const { return node("cells")->width() / 2 + kCellStep * (cell - (kCells - 1) / 2.0); }

    void addSkin(int index) {
        Ref<Node> cell = node("cell")->clone();
        cell->setVisible(true);
        cell->setName("skin_" + std::to_string(index + 1));
        cell->setX(placeOf(index));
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
        auto won = std::make_shared<Day7::Reward>();
        auto book = [won](const Reply& reply) {
            if (reply.ok()) *won = Day7::creditBox(reply.data());
        };
        Machine::claim(
            node("btn_roll"), "novice_task_box", {{"stage", stage_}},
            {.apply = book,
             .show = [this, won](const Reply& reply) { answered(reply, won); },
             .ad = TM::AD_VIDQRKHBX,
             .onAdWatched = [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, PD::user.isVip ? "12" : "11"); }});
    }

    void answered(const Reply& reply, std::shared_ptr<Day7::Reward> won) {
        node("btn_roll")->setEnabled(false);
        node<Text>("btn_roll/word")->setOutline(kUsed, 2.5);
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
            if (reply.unanswered()) decide(true);  // it may have been granted all the same
            return;
        }
        reward_ = std::move(won);
        for (const Json& grant : reply.data()["lotterySkin"]) {
            const Item* item = GD::items[grant["id"].integer()];
            if (!item || item->itemTpye != BD::SKIN_FIGHT) continue;
            won_ = int(std::ranges::find(skins_, item->id) - skins_.begin()) + 1;
            break;
        }
        rolling_ = won_ > 0 && won_ <= std::min(kCells, int(skins_.size()));
        if (!rolling_) pay();  // nothing that the light could stop on
    }

    void tick() {
        if (++ticks_ < (steps_ < kSlowSteps || steps_ >= kFastUntil ? kSlow : kFast)) return;
        ticks_ = 0;
        const bool slowEnough = steps_ >= (won_ == 1 ? kStopsAtFirstFrom : kFastUntil);
        if (slowEnough && next_ + 1 == won_) {
            rolling_ = false;
            after(kRewardDelaySeconds, [this] { pay(); });
        }
        node("light")->setX(placeOf(next_));
        node("light")->setVisible(true);
        if (!rolling_) AM::setNodeBubbling(node("skin_" + std::to_string(won_)), 2);
        next_ = (next_ + 1) % kCells;
        ++steps_;
    }

    void pay() {
        Day7::show(*reward_);
        decide(true);
    }

    Json stage_;  // as the server counts them
    std::vector<int64_t> skins_;
    std::shared_ptr<Day7::Reward> reward_;
    int won_ = 0;  // its place, from 1
    bool rolling_ = false;
    int ticks_ = 0, steps_ = 0, next_ = 0;
};

Panels::Entry entry("SkinLotteryPanel", [](const Json& para) { return make<SkinLotteryPanel>(para); });
}  // namespace
