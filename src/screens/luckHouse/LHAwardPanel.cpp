// Shows the prizes of the divination house one by one. The player already has them. After a skin, it waits until the
// player has closed the skin's own popup.

#include <algorithm>
#include <vector>

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr double kPrizeSeconds = 0.35, kColumnStep = 200, kRowStep = 100;
constexpr int kInRow = 5;

class LHAwardPanel : public BaseGame {
public:
    // The dress information is handed over here, but the function that comes back is kept until
    // finish() calls it, so that the gain is shown after the last prize.
    explicit LHAwardPanel(const Json& para)
        : prizes_(para["list"]), showDressGain_(UpDressMg::storeAndShowLater(para["dressInfo"])) {}

    void onEnter() override {
        load("luckyHouse/lhAward.csb");
        AM::nodeAction(node("Image_1"));
        setVisible("Image_item", false);
        setVisible("Button_confirm", false);
        node("Button_confirm")->setTag(KeyNavigation::dismissButton);
        onTap("Button_confirm", [this] { decide(); });
        // The same test chooses the spacing in placeOf() and the scale in showNext(), so the three
        // places must agree.
        if (PrizeStage::fits(prizes_.size()))
            PrizeStage::addSnake(node("stage"), {view()->width() / 2, view()->height() / 2}, int(prizes_.size()));
        // The timer keeps running while a skin popup is open, but its ticks do nothing. The next
        // prize comes with the first tick after the popup has closed.
        timer_ = every(kPrizeSeconds, [this](double) {
            if (!paused_) showNext();
        });
    }

private:
    // In one centred row, or in two rows that are filled from the left.
    Vec2 placeOf(int index) const {
        const int count = int(prizes_.size());
        const Vec2 middle{view()->width() / 2, view()->height() / 2};
        // With three prizes, the factors are -1, 0 and 1, so the middle one is at the centre. With
        // eight prizes, index 6 is in column 1 of the lower row, at x = 200 * (1 - 2) = -200 and y
        // = -100 from the centre.
        if (count <= kInRow) {
            const double step = PrizeStage::fits(prizes_.size()) ? PrizeStage::spacing : kColumnStep;
            return middle + Vec2{step * (index - (count - 1) / 2.0), 0};
        }
        return middle +
               Vec2{kColumnStep * (index % kInRow - (kInRow - 1) / 2.0), index < kInRow ? kRowStep : -kRowStep};
    }

    void showNext() {
        // The end comes one tick after the last prize, so a skin in the last place also holds back
        // the confirm button until its popup is closed. An empty list ends at the first tick.
        if (shown_ >= int(prizes_.size())) return finish();
        const Json prize = prizes_[shown_];
        Skeleton* light =
            AM::addSpine(view(), "spine/manghe/qlv_jiesuan_jiangpin", {.pos = placeOf(shown_), .loop = false});
        // Counted before the early returns below, so that a prize without an animation or a table
        // entry is passed over instead of being tried again at each tick.
        ++shown_;
        if (!light) return;
        if (PrizeStage::fits(prizes_.size())) light->setScale(PrizeStage::size);
        Ref<Node> cell = node("Image_item")->clone();
        cell->setVisible(true);
        cell->setName("prize_" + std::to_string(shown_));
        cell->setPosition({});
        light->addChild(cell, -1);
        const Item* item = GD::items[prize["id"].integer()];
        if (!item) return;
        AM::setItemIcon(
            {.imageView = ByName(cell).node<Image>("Image_icon"),
             .itemId = item->id,
             .showName = true,
             .count = prize["num"],
             .changeId = prize["changeId"].integer(),
             .changeNum = prize["changeNum"],
             .ownSkin = prize["ownSkin"].flag(),
             .afterNum = prize["afterNum"].exists() ? std::optional(prize["afterNum"].number()) : std::nullopt,
             .comDebrisNeed = prize["comDebrisNeed"].number(1)});
        // The bars stay hidden while prizes are still appearing. finish() shows them all together.
        if (auto bar = cell->find("progressBg")) {
            bar->setVisible(false);
            bars_.push_back(bar);
        }
        if (item->itemTpye != BD::SKIN_FIGHT) return;
        paused_ = true;
        AM::showSkinThemeInfo(this, item->id,
                              {.callback = ifValid(this, [this] { paused_ = false; }),
                               .changeId = prize["changeId"].integer(),
                               .changeNum = prize["changeNum"].integer()});
    }

    void finish() {
        // Without this, each further tick would call finish() again and repeat the dress gain.
        cancel(timer_);
        setVisible("Button_confirm", true);
        for (Node* bar : bars_) bar->setVisible(true);
        showDressGain_();
    }

    Json prizes_;
    std::function<void()> showDressGain_;
    std::vector<Node*> bars_;
    int shown_ = 0, timer_ = 0;
    bool paused_ = false;
};

Panels::Entry entry("LHAwardPanel", [](const Json& para) { return make<LHAwardPanel>(para); });
}  // namespace
