/*
 * Shared ground for the pages of the season pass: judging replies, finding the window, showing and
 * raising the level, and laying out rewards. The state lives in PD::passCheckConfig; levelUp
 * changes it first and dispatches afterwards, so that listeners read the new values. A reply
 * should pass accept or isSound before its data is used, since it may belong to another season.
 */
#include "src/app/Panel/passPort/Pass.h"

#include <algorithm>
#include <cmath>

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/passPort/Texts.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/SeasonPass.h"
#include "src/app/Tools/AM/Items.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kSeasonChanged = -4000, kSeasonOver = -4001;
constexpr int kColumns = 8;
constexpr double kColumn = 140, kFirst = 80, kRow = 190;

// A reply that names no stage counts as one of the current season.
bool isOther(const Json& stage) { return stage.exists() && stage.integer() != PD::passCheckConfig.stage; }
}  // namespace

namespace Pass {
// Has no side effects, so a second handler can judge the same reply without a second tip.
bool isSound(const Reply& reply) { return reply.ok() && !isOther(reply.data()["stage"]); }

// Like isSound, but it also reacts to a bad reply, so call it once for each.
bool accept(const Reply& reply) {
    if (isSound(reply)) return true;
    const int64_t code = reply["code"].integer();
    // A reply that is ok gets here only if its stage differs, which is handled like the code for a
    // changed season.
    if (reply.ok() || code == kSeasonChanged) AM::nextPassPort();
    else TipMg::showTip(code == kSeasonOver ? LG::txzData::saijiIsOver : reply.message());
    if (code == kSeasonOver) Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
    return false;
}

// Starts with the node itself and climbs; null if no PassPortPanel is above it.
PassPortPanel* windowOf(Node* node) {
    for (; node; node = node->parent()) {
        if (auto* window = dynamic_cast<PassPortPanel*>(node)) return window;
    }
    return nullptr;
}

void dot(int page, const std::string& material) { Machine::pageDot(page, GPD::TYPE_CLICK, material); }

void showLevel(const ByName& in) {
    const PassCheckConfig& pass = PD::passCheckConfig;
    in.setText("lvCount", "LV." + std::to_string(pass.level));
    in.setText("score", LG::txzData::score + Json(pass.integral).text() + "/" + Json(pass.upgradeCost).text());
    if (auto bar = in.node<Bar>("lvBar")) bar->setPercent(AM::percent(pass.integral, pass.upgradeCost));
}

void buyLevels(Node* from) {
    PassPortPanel* window = windowOf(from);
    if (PD::passCheckConfig.level >= PD::passCheckConfig.maxLv) return TipMg::showTip(LG::txzData::maxLevel);
    // The new panel becomes a child of the pass window, so outside that window nothing opens.
    if (Ref<BaseGame> panel = window ? Panels::create("TXZBuyLevel") : nullptr) window->addChild(panel);
}

void levelUp(const Json& reply, int64_t level) {
    PassCheckConfig& pass = PD::passCheckConfig;
    const bool risen = level > pass.level;
    // Going from level 3 to 5 notes 4 and 5 for the unlocking animation. This must run before
    // pass.level is overwritten. With an unchanged level nothing is noted, and only the points are
    // updated.
    for (int reached = pass.level + 1; reached <= level; ++reached) PD::unlockLvNode.push_back(reached);
    pass.level = int(level);
    pass.integral = reply["integral"].number();
    pass.upgradeCost = reply["upgradeCost"].number();
    Events::dispatch(TM::UPDATE_TXZ_LEVEL, Json{{"upLevel", risen}});
}

std::vector<AM::Goods> sumUp(const std::vector<Json>& rewards) {
    std::vector<AM::Goods> all;
    for (const Json& reward : rewards) {
        for (const AM::Goods& one : AM::goodsOf(reward)) {
            // Goods with the same id become one entry at the place of the first: 30 and 20 make
            // 50.
            auto same = std::ranges::find(all, one.id, &AM::Goods::id);
            if (same == all.end()) all.push_back(one);
            else same->num = same->num.number() + one.num.number();
        }
    }
    return all;
}

// Refills the grid with clones of the sample and returns the height needed. The sample must not be
// a child of the grid, which is emptied first.
double showGrid(Node* grid, Node* sample, const std::vector<AM::Goods>& goods, Node* screen, bool counted) {
    grid->removeChildren();
    // Nine goods need two rows, 380 high; an empty list still gets one row of 190.
    const double height = kRow * std::max(1.0, std::ceil(double(goods.size()) / kColumns));
    for (size_t i = 0; i < goods.size(); ++i) {
        Ref<Node> cell = sample->clone();
        // Rows count down from the top: of nine goods, the first sits at (80, 285) and the ninth
        // at (80, 95).
        cell->setPosition({kFirst + double(i % kColumns) * kColumn, height - (double(i / kColumns) + 0.5) * kRow});
        grid->addChild(cell);
        const ByName in(cell);
        AM::showGoods(in.node("cell"), goods[i].id, goods[i].num, screen);
        in.setVisible("cell/num", counted);
        const Item* item = GD::items[goods[i].id];
        // An id without a row in the table gets an empty name, so that the sample's own text does
        // not show.
        in.setText("name", item ? AM::plainName(item->itemName) : "");
    }
    return height;
}
}  // namespace Pass
