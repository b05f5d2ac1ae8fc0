// The poster of the wish pool, with a skin and four other prizes.

#include "engine/widgets/Widgets.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/EventPoster.h"
#include "src/screens/limitedSkinLottery/WishPool.h"

namespace {
constexpr int kPage = 1600300, kPrizes = 5;
constexpr double kSnakeScale = 1.25;

class LimitedSkinLotteryPopPanel : public EventPoster {
public:
    // The ids are read by position: the first must be a skin for the snake, the next four are
    // items for the bubbles. A change in their order changes which bubble shows which prize.
    explicit LimitedSkinLotteryPopPanel(Json ids)
        : EventPoster("LimitedSkinLotteryPopPanel", kPage), ids_(std::move(ids)) {}

    void onEnter() override {
        showWindow("limitedSkinLottery/limitedSkinLotteryPop.csb", "Image_1");
        showSnakeAt(node("Image_item_1"), ids_[0].integer(), kSnakeScale);
        // The bubbles count from 1 and `ids_` from 0, so Image_item_2 shows `ids_[1]` and
        // Image_item_5 shows `ids_[4]`. Bubble 1 is left out because the snake already fills it.
        for (int place = 2; place <= kPrizes; ++place)
            showWishPrize(node("Image_item_" + std::to_string(place)), ids_[place - 1].integer(), 0.9);
        AM::playAction(node("FileNode_1"), "limitedSkinLottery/limitedSkinLotteryPop.csb",
                       {.loop = true, .actionName = "float"});
        AM::addSpine(node("Button_canyu"), "spine/limitedSkinLottery/slc_1_anniu");
        wireGoButton("Button_canyu", [] { Panels::open("LimitedSkinLotteryPanel"); });
        wireCloseButton("Button_close");
    }

private:
    Json ids_;
};

Panels::Entry entry("LimitedSkinLotteryPopPanel",
                    [](const Json& para) { return make<LimitedSkinLotteryPopPanel>(para["ids"]); });
}  // namespace
