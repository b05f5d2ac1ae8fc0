// The poster of the lucky draw, which the hall opens at most once a day. Its button opens the pool on the poster.

#include "engine/widgets/Widgets.h"
#include "src/features/shop/LuckLottery.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/EventPoster.h"
#include "src/screens/luckyXunbao/Showcase.h"

namespace {
// Matches the cells `Image_icon_big_1` to `Image_icon_big_4` that `showPrize` looks up.
constexpr size_t kPrizes = 4;
constexpr const char* kSpine = "spine/luckyXunbao/tankuang_xingyunduobao";
// Row n - 1 holds n positions, one for each prize above the chest: a single prize goes to (260,
// 417). The scale applies only when the showcase is a snake.
const ShowcaseLook kShowcase{.places = {{{{260, 417}}, {{190, 427}, {330, 397}}, {{165, 430}, {283, 491}, {381, 403}}}},
                             .snakeScale = 1.2};

class luckyXunbaoNoticePanel : public EventPoster {
public:
    luckyXunbaoNoticePanel() : EventPoster("luckyXunbaoNoticePanel") {}
    void onEnter() override {
        // Comes first, since the lines below look up nodes of this layout.
        showWindow("luckyXunbao/luckyXunbaoNoticePanel.csb", "root");
        AM::addSpine(node("titleSpine"), kSpine, {.playName = "animation_xingyunduobao", .pos = Vec2{-10, 0}});
        AM::addSpine(node("Node_huaban"), kSpine, {.playName = "animation_huaban"});
        const auto& poster = PD::luckLotteryConfig.popupData;
        if (!poster.centerProps.empty()) showShowcase(view(), poster.centerProps, kShowcase);
        // With an empty list the cells stay as the layout has them. Otherwise all four are
        // visited, and those past the end of the list get id 0: with three prizes, the fourth cell
        // does.
        if (!poster.props.empty())
            for (size_t i = 0; i < kPrizes; ++i) showPrize(i, i < poster.props.size() ? poster.props[i] : 0);
        setText("Node_tipBg/text", poster.text);
        setText("Node_nameBg/text", poster.title);
        // The handler keeps its own copy of the id rather than the reference to the configuration.
        wireGoButton("gotoBtn", [id = poster.id] { Panels::open("LuckyXunbaoPanel", {{"xunbaoId", id}}); });
        wireCloseButton("close");
    }

private:
    // `place` counts from 0, the node names from 1. The shine is added before the icon is looked
    // up, so a cell without an icon still has it, but hides its picture and gets no tap handler.
    void showPrize(size_t place, int64_t id) {
        const std::string cell = std::string("root/Image_icon_big_") + std::to_string(place + 1);
        AM::addSpine(node(cell + "/small_spine"), "spine/luckyXunbao/tankuang_qiu_saoguang");
        const auto icon = AM::getItemIcon(id);
        setVisible(cell + "/Image_icon", bool(icon));
        if (!icon) return;
        AM::showItemIcon(node<Image>(cell + "/Image_icon"), *icon, 0.8);
        onTap(cell, [this, id] { AM::awardDetails(this, id); });
    }
};

Panels::Entry entry("luckyXunbaoNoticePanel", [](const Json&) { return make<luckyXunbaoNoticePanel>(); });
}  // namespace
