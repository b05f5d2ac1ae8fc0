// The level rewards in their older look, which the server may choose: beads on a string that turns
// golden up to the player.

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
constexpr double kCell = 230, kBarHeight = 16;
constexpr size_t kShown = 2;                              // things that a row shows
constexpr double kFirst = 70, kSecond = 150, kOnly = 75;  // where they stand
constexpr double kUnderNotch = 40, kMostNotch = 60;       // the left column goes so far below a notch, and moves so far

class TXZAward_old : public LevelRewards {
public:
    void onEnter() override {
        load("passPort/award_old/award_old.csb");
        fitScreen();
        build({.layout = "passPort/award_old/cell.csb",
               .cell = kCell,
               .claimAllX = 590,
               .claimAllKingX = 747,
               .shade = "gray_img",
               .usesLoadedList = true,
               .baseLocks = {"jc_lockeff"},
               .kingLocks = {"wz_lockeff"}});
    }

private:
    // The track reaches the right edge of a wide screen, the column before it the left one.
    void fitScreen() {
        const double gap = AM::getGapSize().width;
        const double notch = std::clamp(Stage::safeArea().x - kUnderNotch, 0.0, kMostNotch);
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
    void showRow(ListCell& cell, const std::string& row, const std::string& colour, const PassLevel& level,
                 Rows which) {
        const PassLevel::Row& reward = which == baseRow ? level.base : level.king;
        const size_t count = std::min(reward.goods.size(), kShown);
        cell.setVisible(row + "yuan", count > 0);
        cell.node(row + "effNode")->removeChildren();
        if (count == 0) return;
        const std::string wide = count == 1 ? "Yuan1" : "Yuan2";
        auto circle = cell.node<Image>(row + "yuan"), shade = cell.node<Image>(row + "yuan_shade");
        circle->setPicture("ppold_award_" + colour + wide);
        shade->setPicture("ppold_award_grap" + wide);
        shade->setSize(circle->size());
        for (size_t i = 0; i < kShown; ++i) {
            auto goods = cell.node(row + std::to_string(i + 1));
            goods->setVisible(i < count);
            if (i >= count) continue;
            goods->setPosition({count == 1 ? kOnly : i == 0 ? kFirst : kSecond, circle->height() / 2});
            AM::showItem(goods, reward.goods[i].id, reward.goods[i].num, Pass::windowOf(this));
            goods->setTouchEnabled(!reward.isClaimable());
        }
        const double middle = circle->width() / 2;
        cell.node(row + "gou")->setX(middle);
        cell.node(row + "touchBtn")->setX(middle);
        cell.node(row + "lock")->setPosition({circle->width() - 18, circle->height() - 18});
        shade->setVisible(reward.state == PassLevel::claimed);
        cell.setVisible(row + "lock", reward.state == PassLevel::locked);
        cell.setVisible(row + "touchBtn", reward.isClaimable());
        if (reward.isClaimable())
            AM::addSpine(cell.node(row + "effNode"), "spine/passPort/qlv_tongxingzheng",
                         {.playName = count == 1 ? "ready_xiao" : "ready_da"});
        bindClaim(cell, row + "yuan", level, which);
    }

    // The string scrolls with the levels. It is golden up to the player's own, and as far beyond as the points go.
    void onTrackMoved(double left) override {
        const PassCheckConfig& pass = PD::passCheckConfig;
        const double all = kCell * double(levels().size());
        if (all <= 0) return;
        auto bar = node<Bar>("LoadingBar_billot");
        bar->setSize({all, kBarHeight});
        bar->setX(-left);
        const double next = AM::percent(pass.integral, pass.upgradeCost) / 100;
        bar->setPercent(AM::percent(kCell / 2 + (pass.level - 1 + next) * kCell, all));
    }
};

Panels::Entry entry("TXZAward_old", [](const Json&) { return make<TXZAward_old>(); });
}  // namespace
