// The newer look of the level rewards. On the track, a snake moves to the player's level. The next advanced level is
// shown beside the track, and the season's prize on the right.

#include <algorithm>
#include <cmath>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/passPort/LevelRewards.h"
#include "src/screens/passPort/Texts.h"

namespace {
// This is the least speed. `crawl` goes faster when the snake is more than two levels behind.
constexpr double kMinLevelsPerSecond = 2;  // speed of the snake
constexpr double kStartDistance = 3;       // levels between the snake's start and the player's level
constexpr double kCovered = 24;            // width at both ends of the track that other nodes cover
constexpr double kCellWidth = 136, kSnakeLength = 1400, kIconScale = 2.3, kSnakeScale = 1.45;
// x of the button to the tasks, beside the button that sells levels or alone
constexpr double kTasksBesideX = 660, kTasksAloneX = 800;
constexpr double kFloatDistance = 20;
constexpr int kFruits = 3;
constexpr const char* kCoveringScreens[] = {"TXZBuyLevel", "BuyPassPort"};  // screens that hide the track

// Returns the tab of the skin house that shows the prize, or 0 if none does.
int houseTab(const Item& prize) {
    switch (prize.itemTpye) {
        case BD::SKIN_FIGHT:
            return 1;
        case BD::SKIN_KILL:
            return 2;
        case BD::PENDANT:
            return 4;
        default:
            return 0;
    }
}

// The base class keeps the list, claims rewards and reports the track's movement. This class
// describes the look, fills the cells, and keeps the snake and the advanced level in step with the
// track. The snake's position is counted in levels, so scrolling moves the node without changing
// `snakeLevel_`.
class TXZAward : public LevelRewards {
public:
    void onEnter() override {
        load("passPort/award/award.csb");
        fitScreen();
        build({.layout = "passPort/award/cell.csb",
               .cellWidth = kCellWidth,
               .margin = kCovered,
               .claimAllX = 357,
               .claimAllKingX = 500,
               .shade = "Image_shade",
               .baseLocks = {"base/di1"},
               .kingLocks = {"king/di1", "king/di2"}});
        node("getScoreBtn")->setX(PD::passCheckConfig.purchaseLevelOpen ? kTasksBesideX : kTasksAloneX);
        onTap("getScoreBtn", [this] { Pass::windowOf(this)->clickTop(PassPortPanel::tasks); });
        // The body reaches back from x 0 of the node, so `placeSnake` moves the whole snake by
        // setting one x.
        AM::showProgressSnake({.parent = node("snake"),
                               .line = [](double x) { return 8 * std::sin(x / 46); },
                               .from = -kSnakeLength,
                               .to = 0,
                               .bodyScale = 0.55,
                               .headScale = 0.5});
        // Keeps running after the snake has arrived, so it sets off again by itself when the level
        // rises.
        every(0, [this](double seconds) { crawl(seconds); });
        showPrize();
    }

private:
    // Makes the track as wide as the screen.
    void fitScreen() {
        Pass::pinToEdges(*this);
        // Read after `pinToEdges` has moved both nodes. With `left` at -66 and `right` at 100,
        // each part grows by 166 and its centre moves by 17, which puts its edges at the two
        // nodes.
        const double left = node("left")->x(), right = node("right")->x();
        for (const char* name : {"rail", "track", "line"}) {
            auto part = node(name);
            part->setSize({part->width() + right - left, part->height()});
            part->setX(part->x() + (left + right) / 2);
        }
    }

    // Moves the snake to the player's level. The fruit on its way disappears.
    void crawl(double seconds) {
        const double level = PD::passCheckConfig.level;
        // The snake waits while the track is hidden, so that the player sees it move.
        if (snakeLevel_ == level || !isSeen()) return;
        // A snake ahead of the level jumps back at once. Otherwise its speed is the distance per
        // second, but at least two levels: three levels behind, it starts at 3 and slows to 2.
        // `min` makes it end exactly on the level, which the comparison above needs.
        snakeLevel_ = snakeLevel_ > level
                          ? level
                          : std::min(level, snakeLevel_ + std::max(kMinLevelsPerSecond, level - snakeLevel_) * seconds);
        placeSnake();
        for (const Ref<TableCell>& cell : table().cells()) {
            // Index 0 is level 1. At 4.3 the fruit of level 4 is gone and that of level 5 remains.
            // `showLevel` applies the same rule when it fills a cell.
            if (Node* fruit = cell->find("fruit")) fruit->setVisible(cell->index() + 1 > snakeLevel_);
        }
    }
    bool isSeen() {
        const CheckedPtr<PassPortPanel> window = Pass::windowOf(this);
        // The tab's content outlives a change of tab, so the selected tab has to be checked too.
        return window && window->selIndex() == PassPortPanel::rewards &&
               std::ranges::none_of(kCoveringScreens, [&](const char* name) { return window->child(name); });
    }
    void placeSnake() {
        auto leftEdge = [this](const char* name) { return node(name)->x() - node(name)->width() / 2; };
        // A level's place is the middle of its cell, 68 for level 1 and 340 for level 3. With the
        // margin of 24 and the view at 100, level 3 is 264 from the left edge of `track`. The
        // difference of the two edges turns this into an x in `line`.
        node("snake")->setX(leftEdge("track") - leftEdge("line") - viewLeft() + kCovered +
                            kCellWidth * (snakeLevel_ - 0.5));
    }

    void showLevel(ListCell& cell, const PassLevel& level) override {
        const bool reached = level.lv <= PD::passCheckConfig.level;
        const char* unlockedBase = level.base.state == PassLevel::claimable ? "pass/base-lit" : "pass/base";
        cell.setPicture("base", level.base.state == PassLevel::locked ? "pass/base-locked" : unlockedBase);
        // Depends on the level and not on the row's state, so a level that was reached looks so
        // even while its king rewards are locked.
        cell.setPicture("king", reached ? "pass/king" : "pass/king-locked");
        cell.setVisible("fruit", level.lv > snakeLevel_);
        // The three fruits take turns: levels 3, 4 and 5 show numbers 1, 2 and 3.
        cell.setPicture("fruit", "pass/fruit-" + std::to_string(1 + level.lv % kFruits));
        showRow(cell, "base", level, baseRow);
        showRow(cell, "king", level, kingRow);
    }
    void showRow(ListCell& cell, const std::string& name, const PassLevel& level, Rows kind) {
        const PassLevel::Row& row = kind == baseRow ? level.base : level.king;
        cell.setText(name + "/lv", std::to_string(level.lv) + LG::txzData::level);
        // The value of `Rows` is the number of slots here, so `baseRow` must stay 1 and `kingRow`
        // 2. `both` would show none.
        for (size_t i = 0; i < size_t(kind); ++i) {  // one reward in the upper row, two in the lower one
            const std::string path = name + "/di" + std::to_string(i + 1);
            const ByName slot(cell.node(path));
            const bool filled = i < row.goods.size();
            cell.setVisible(path, filled);
            if (!filled) continue;
            AM::showItem(slot.node("goods"), row.goods[i].id, row.goods[i].num, Pass::windowOf(this));
            // While the reward can be claimed, its icon takes no touches, which leaves the tap to
            // the claim button.
            slot.node("goods")->setTouchEnabled(!row.isClaimable());
            slot.setVisible("lock", row.state == PassLevel::locked);
            slot.setVisible("done", row.state == PassLevel::claimed);
            slot.setVisible("ready", row.isClaimable());
        }
        cell.setVisible(name + "/touchBtn", row.isClaimable());
        bindClaim(cell, name, level, kind);
    }

    // Moves the snake along with the track, and shows the next advanced level that the player hasn't scrolled past.
    void onTrackMoved(double viewLeft) override {
        placeSnake();
        const PassLevel* next = nullptr;
        for (const PassLevel& level : levels()) {
            if (!level.advanced) continue;
            next = &level;
            // Picks the first advanced level whose right edge is still in view or ahead. With
            // advanced levels 10 and 20, a view at 1400 has passed 1360, the end of level 10, and
            // gets 20. Beyond the last one, that one stays.
            if (viewLeft < kCellWidth * level.lv) break;
        }
        if (!next) return;
        auto title = [next](const PassLevel::Row& row) {
            return std::to_string(next->lv) +
                   (row.state == PassLevel::claimed ? LG::txzData::levelAlreadyGet : LG::txzData::levelCanGet);
        };
        const std::string base = title(next->base), king = title(next->king);
        // Runs at each movement of the track. The titles hold the level's number and whether each
        // row is claimed, so equal titles mean that the slots needn't be filled again.
        if (base + king == shownTitles_) return;
        shownTitles_ = base + king;
        setText("showBase", base);
        setText("showKing", king);
        showSlots("showBase_", next->base.goods, 1);
        showSlots("showKing_", next->king.goods, 2);
    }
    void showSlots(const std::string& name, const std::vector<AM::RewardItem>& goods, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            auto slot = node(name + std::to_string(i + 1));
            slot->setVisible(i < goods.size());
            if (i < goods.size()) AM::showItem(slot, goods[i].id, goods[i].num, Pass::windowOf(this));
        }
    }

    void showKing() override {
        LevelRewards::showKing();
        setVisible("owned", PD::passCheckConfig.isBuy);
        // Without the king pass the button offers it. With the pass it leads to the prize in the
        // skin house, so it goes away if no tab there shows the prize.
        if (const Item* prize = GD::items[PD::passCheckConfig.leftRewardPropId])
            setVisible("detailBtn", !PD::passCheckConfig.isBuy || houseTab(*prize) > 0);
    }

    void showPrize() {
        const PassCheckConfig& pass = PD::passCheckConfig;
        setText("numberSJ", (pass.isTrial ? "" : "S" + std::to_string(pass.stage) + " ") + LG::txzData::limited);
        const Item* prize = GD::items[pass.leftRewardPropId];
        setVisible("detailBtn", prize);
        if (!prize) return;
        if (prize->itemTpye == BD::SKIN_FIGHT) {
            showSnakeAt(node("skinNode"), prize->id, kSnakeScale);
        } else if (const auto icon = AM::getItemIcon(prize->id)) {
            auto image = node<Image>("Image_skin");
            AM::showItemIcon(image, *icon, kIconScale);
            // The moves of 20 up, 40 down and 20 up add up to zero, so the picture doesn't drift
            // as they repeat.
            image->run(Act::forever(
                Act::sequence({Act::moveBy(0.5, {0, kFloatDistance}), Act::moveBy(1, {0, -2 * kFloatDistance}),
                               Act::moveBy(0.5, {0, kFloatDistance})})));
        }
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("prizeName"), prize->id);
        showKing();
        onTap("detailBtn", [this, prize] {
            trackClick(detailsTapped);
            // Read at the tap, so the same button changes its effect as soon as the player has the
            // king pass.
            if (!PD::passCheckConfig.isBuy) return AM::openBuyPassportPanel(Pass::windowOf(this));
            if (!HallPanel::current()) return;
            Json para{{"tab", houseTab(*prize)}};
            if (prize->itemTpye == BD::SKIN_FIGHT) para.set("skinId", prize->id);
            Panels::open("SkinShop", para);
            Pass::windowOf(this)->close();
        });
    }

    // At level 10 it starts at 7. At low levels the start is negative, before the first cell:
    // level 1 gives -2.
    double snakeLevel_ = PD::passCheckConfig.level - kStartDistance;  // the snake's position on the track
    // Empty at first, so the first advanced level is drawn.
    std::string shownTitles_;                                         // of the advanced level beside the track
};

// `contentOf` in the window creates the panel by this name when `rewardShowType` is 2.
Panels::Entry entry("TXZAward", [](const Json&) { return make<TXZAward>(); });
}  // namespace
