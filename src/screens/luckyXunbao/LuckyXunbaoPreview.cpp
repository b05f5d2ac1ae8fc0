// Lists all great prizes of a pool of the lucky draw. Those that the player has won are ticked.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/luckyXunbao/Texts.h"

namespace {
// Horizontal step between cells, used both to space the cells and to compute the scrollable width,
// so the two stay in line.
constexpr double kPitch = 150;

class LuckyXunbaoPreview : public BaseGame {
public:
    explicit LuckyXunbaoPreview(Json rewards) : rewards_(std::move(rewards)) {}

    void onEnter() override {
        load("luckyXunbao/luckyXunbaoPreview.csb");
        AM::nodeAction(node("bg"));
        for (const char* button : {"close", "sureBtn"}) onTap(button, [this] { close(); });
        const int count = int(rewards_.size());
        auto scroll = node<ScrollView>("scroll");
        // The content is never narrower than the view. Five prizes need 150 * 5 + 20 = 770, and a
        // wider view keeps its own width.
        scroll->setInnerSize({std::max(scroll->width(), kPitch * count + 20), scroll->height()});
        // The cell from the layout serves as a template. The `Ref` holds it once it has left the
        // window, and each prize gets a clone.
        Ref<Node> sample = node("item")->detach();
        double x = 110;
        // Two or three prizes start further right, so that they sit near the middle of a row of
        // four: 260 and 410, or 190, 340 and 490, against 110 to 560.
        if (count == 2) x = 260;
        if (count == 3) x = 190;
        for (const Json& reward : rewards_) {
            Ref<Node> cell = sample->clone();
            scroll->addChild(cell);
            cell->setPosition({x, 100});
            x += kPitch;
            showAward(ByName(cell), reward);
        }
    }

private:
    void showAward(const ByName& cell, const Json& reward) {
        const int64_t id = reward["id"].integer();
        const auto icon = AM::getItemIcon(id);
        cell.setVisible("gou", reward["get"].flag());
        cell.setText("name", icon ? AM::plainName(icon->item->itemName) : LG::limitedSkinLotteryData::unknowItem);
        // A prize without an icon keeps its tick and the placeholder name, but gets no picture and
        // no tap handler.
        if (!icon) return;
        cell.setPicture("frame", icon->itemBg);
        AM::showItemIcon(cell.node<Image>("frame/Image_icon"), *icon, 0.8);
        cell.onTap("frame", [this, id] { AM::awardDetails(this, id); });
    }
    Json rewards_;
};

Panels::Entry entry("LuckyXunbaoPreview", [](const Json& para) { return make<LuckyXunbaoPreview>(para["reward"]); });
}  // namespace
