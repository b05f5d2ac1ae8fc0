// The older look of the level rewards, which the server may choose. The levels are beads on a string, which is golden
// up to the player's level.

#include <algorithm>

#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/LevelRewards.h"

namespace {
constexpr double kCellWidth = 230, kBarHeight = 16;
constexpr size_t kMaxItems = 2;                              // in a row
constexpr double kFirstX = 70, kSecondX = 150, kOnlyX = 75;  // of two items, and of a single one
// To avoid a notch, the left column moves by up to `kMaxNotchShift`. The notch may cover `kNotchOverlap` of it.
constexpr double kNotchOverlap = 40, kMaxNotchShift = 60;

class TXZAward_old : public LevelRewards {
public:
    void onEnter() override {
        load("passPort/award_old/award_old.csb");
        fitScreen();
        build({.layout = "passPort/award_old/cell.csb",
               .cellWidth = kCellWidth,
               .claimAllX = 590,
               .claimAllKingX = 747,
               .shade = "gray_img",
               .usesLoadedList = true,
               .baseLocks = {"jc_lockeff"},
               .kingLocks = {"wz_lockeff"}});
    }

private:
    // On a wide screen, moves the left column to the left edge, and makes the track reach the right one.
    void fitScreen() {
        const double gap = AM::getGapSize().width;
        const double notch = std::clamp(Stage::safeArea().x - kNotchOverlap, 0.0, kMaxNotchShift);
        node("Node_left")->setX(notch - gap);
        for (const char* name : {"track", "Node_bar"}) {
            auto part = node(name);
            part->setSize({part->width() + 2 * gap - notch, part->height()});
            part->setX(part->x() + notch / 2);
        }
    }

    void showLevel(ListCell& cell, const PassLevel& level) override {
        const bool reached = level.lv <= PD::passCheckConfig.level;
        cell.setText("Text_Lv", std::to_string(level.lv));
        cell.setPicture("bead", reached ? "ppold_award_bead" : "ppold_award_bead2");
        showRow(cell, "jc_", "blue", level, baseRow);
        showRow(cell, "wz_", "zi", level, kingRow);
    }
    void showRow(ListCell& cell, const std::string& prefix, const std::string& color, const PassLevel& level,
                 Rows kind) {
        const PassLevel::Row& reward = kind == baseRow ? level.base : level.king;
        const size_t count = std::min(reward.goods.size(), kMaxItems);
        cell.setVisible(prefix + "yuan", count > 0);
        cell.node(prefix + "effNode")->removeChildren();
        if (count == 0) return;
        const std::string suffix = count == 1 ? "Yuan1" : "Yuan2";
        auto circle = cell.node<Image>(prefix + "yuan"), shade = cell.node<Image>(prefix + "yuan_shade");
        circle->setPicture("ppold_award_" + color + suffix);
        shade->setPicture("ppold_award_grap" + suffix);
        shade->setSize(circle->size());
        for (size_t i = 0; i < kMaxItems; ++i) {
            auto goods = cell.node(prefix + std::to_string(i + 1));
            goods->setVisible(i < count);
            if (i >= count) continue;
            const double pairX = i == 0 ? kFirstX : kSecondX;
            goods->setPosition({count == 1 ? kOnlyX : pairX, circle->height() / 2});
            AM::showItem(goods, reward.goods[i].id, reward.goods[i].num, Pass::windowOf(this));
            goods->setTouchEnabled(!reward.isClaimable());
        }
        const double middle = circle->width() / 2;
        cell.node(prefix + "gou")->setX(middle);
        cell.node(prefix + "touchBtn")->setX(middle);
        cell.node(prefix + "lock")->setPosition({circle->width() - 18, circle->height() - 18});
        shade->setVisible(reward.state == PassLevel::claimed);
        cell.setVisible(prefix + "lock", reward.state == PassLevel::locked);
        cell.setVisible(prefix + "touchBtn", reward.isClaimable());
        if (reward.isClaimable())
            AM::addSpine(cell.node(prefix + "effNode"), "spine/passPort/qlv_tongxingzheng",
                         {.playName = count == 1 ? "ready_xiao" : "ready_da"});
        bindClaim(cell, prefix + "yuan", level, kind);
    }

    // Moves the string along with the levels. It is golden up to the player's level, plus the points in that level.
    void onTrackMoved(double viewLeft) override {
        const PassCheckConfig& pass = PD::passCheckConfig;
        const double width = kCellWidth * double(levels().size());
        if (width <= 0) return;
        auto bar = node<Bar>("LoadingBar_billot");
        bar->setSize({width, kBarHeight});
        bar->setX(-viewLeft);
        const double progress = AM::percent(pass.integral, pass.upgradeCost) / 100;
        bar->setPercent(AM::percent(kCellWidth / 2 + (pass.level - 1 + progress) * kCellWidth, width));
    }
};

Panels::Entry entry("TXZAward_old", [](const Json&) { return make<TXZAward_old>(); });
}  // namespace
