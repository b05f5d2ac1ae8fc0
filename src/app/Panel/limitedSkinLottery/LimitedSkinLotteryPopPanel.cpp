// The poster of the wish pool: a skin, and four more of its prizes.

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/limitedSkinLottery/Wishes.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Snake.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPage = 1600300, kPrizes = 5;

// Shows five prizes from the ids it is given: the first as a moving snake, the others as still
// pictures. The player leaves either for the wish pool or, by closing, for the next poster in
// turn. Showing, entering and closing are each reported under kPage.
class LimitedSkinLotteryPopPanel : public BaseGame {
public:
    // The ids must be in the order of the places, the skin first.
    explicit LimitedSkinLotteryPopPanel(Json ids) : ids_(std::move(ids)) { setName("LimitedSkinLotteryPopPanel"); }

    void onEnter() override {
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
        load("limitedSkinLottery/limitedSkinLotteryPop.csb");
        AM::nodeAction(node("Image_1"));
        AM::showSnake({.parent = node("Image_item_1"),
                       .skinID = ids_[0].integer(),
                       .scale = 1.2,
                       .countScale = 1.2,
                       .headScale = 1.5,
                       .swingStateLoop = true});
        // Place 2 reads ids_[1] and place 5 reads ids_[4]; kPrizes counts the snake in place 1 as
        // well.
        for (int place = 2; place <= kPrizes; ++place)
            showWishPrize(node("Image_item_" + std::to_string(place)), ids_[place - 1].integer(), 0.9);
        AM::playAction(node("FileNode_1"), "limitedSkinLottery/limitedSkinLotteryPop.csb",
                       {.loop = true, .actionName = "float"});
        AM::addSpine(node("Button_canyu"), "spine/limitedSkinLottery/slc_1_anniu");
        onTap("Button_canyu", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLICK);
            // This way out does not call showNextPop, so no further poster is asked for over the
            // wish pool.
            Panels::open("LimitedSkinLotteryPanel");
            close();
        });
        onTap("Button_close", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLOSE);
            close();
            // Comes after close, so that this poster is on its way out before the next is asked
            // for.
            AM::showNextPop();
        });
    }

private:
    Json ids_;
};

Panels::Entry entry("LimitedSkinLotteryPopPanel",
                    [](const Json& para) { return make<LimitedSkinLotteryPopPanel>(para["ids"]); });
}  // namespace
