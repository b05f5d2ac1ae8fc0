// The level rewards: the snake stands at the player's level, the next advanced level waits beside the track, and at the
// right the season's own prize.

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
constexpr double kLevelsPerSecond = 2;  // levels a second, at least
constexpr double kStartDistance = 3;    // levels before the player's own
constexpr double kCovered = 24;         // of the track, by the heads of its rows
constexpr double kCell = 136, kSnakeLength = 1400, kSkinScale = 2.3, kSeatedSkinScale = 1.45;
constexpr double kScoreBeside = 660, kScoreAlone = 800;  // the button to the tasks, beside the one that buys levels
constexpr double kFloat = 20;
constexpr int kFruits = 3;
constexpr const char* kCoveringScreens[] = {"TXZBuyLevel", "BuyPassPort"};  // screens that hide the track

// Where the skin house shows such a prize; 0: nowhere.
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

class TXZAward : public LevelRewards {
public:
    void onEnter() override {
        load("passPort/award/award.csb");
        fitScreen();
        build({.layout = "passPort/award/cell.csb",
               .cell = kCell,
               .first = kCovered,
               .claimAllX = 357,
               .claimAllKingX = 500,
               .shade = "Image_shade",
               .baseLocks = {"base/di1"},
               .kingLocks = {"king/di1", "king/di2"}});
        node("getScoreBtn")->setX(PD::passCheckConfig.purchaseLevelOpen ? kScoreBeside : kScoreAlone);
        onTap("getScoreBtn", [this] { Pass::windowOf(this)->clickTop(PassPortPanel::tasks); });
        AM::showCrawl({.parent = node("snake"),
                       .line = [](double x) { return 8 * std::sin(x / 46); },
                       .from = -kSnakeLength,
                       .to = 0,
                       .size = 0.55,
                       .head = 0.5});
        every(0, [this](double seconds) { crawl(seconds); });
        showPrize();
    }

private:
    // The track reaches from edge to edge of a wide screen.
    void fitScreen() {
        Pass::pinToEdges(*this);
        const double left = node("left")->x(), right = node("right")->x();
        for (const char* name : {"rail", "track", "line"}) {
            auto part = node(name);
            part->setSize({part->width() + right - left, part->height()});
            part->setX(part->x() + (left + right) / 2);
        }
    }

    // To a new level, eating the fruit on the way.
    void crawl(double seconds) {
        const double level = PD::passCheckConfig.level;
        if (snakeLevel_ == level || !isSeen()) return;
        snakeLevel_ = snakeLevel_ > level
                          ? level
                          : std::min(level, snakeLevel_ + std::max(kLevelsPerSecond, level - snakeLevel_) * seconds);
        placeSnake();
        for (const Ref<TableCell>& cell : table().cells()) {
            if (Node* fruit = cell->find("fruit")) fruit->setVisible(cell->index() + 1 > snakeLevel_);
        }
    }
    bool isSeen() {
        const CheckedPtr<PassPortPanel> window = Pass::windowOf(this);
        return window && window->selIndex() == PassPortPanel::rewards &&
               std::ranges::none_of(kCoveringScreens, [&](const char* name) { return window->child(name); });
    }
    void placeSnake() {
        auto leftOf = [this](const char* name) { return node(name)->x() - node(name)->width() / 2; };
        node("snake")->setX(leftOf("track") - leftOf("line") - left() + kCovered + kCell * (snakeLevel_ - 0.5));
    }

    void showLevel(ListCell& cell, const PassLevel& level) override {
        const bool reached = level.lv <= PD::passCheckConfig.level;
        cell.setPicture("base", level.base.state == PassLevel::claimable ? "pass/base-lit"
                                : level.base.state == PassLevel::locked  ? "pass/base-locked"
                                                                         : "pass/base");
        cell.setPicture("king", reached ? "pass/king" : "pass/king-locked");
        cell.setVisible("fruit", level.lv > snakeLevel_);
        cell.setPicture("fruit", "pass/fruit-" + std::to_string(1 + level.lv % kFruits));
        showRow(cell, "base", level, baseRow);
        showRow(cell, "king", level, kingRow);
    }
    void showRow(ListCell& cell, const std::string& name, const PassLevel& level, Rows which) {
        const PassLevel::Row& row = which == baseRow ? level.base : level.king;
        cell.setText(name + "/lv", std::to_string(level.lv) + LG::txzData::level);
        for (size_t i = 0; i < size_t(which); ++i) {  // one thing above, two below
            const std::string at = name + "/di" + std::to_string(i + 1);
            const ByName slot(cell.node(at));
            const bool filled = i < row.goods.size();
            cell.setVisible(at, filled);
            if (!filled) continue;
            AM::showItem(slot.node("goods"), row.goods[i].id, row.goods[i].num, Pass::windowOf(this));
            slot.node("goods")->setTouchEnabled(!row.isClaimable());
            slot.setVisible("lock", row.state == PassLevel::locked);
            slot.setVisible("done", row.state == PassLevel::claimed);
            slot.setVisible("ready", row.isClaimable());
        }
        cell.setVisible(name + "/touchBtn", row.isClaimable());
        bindClaim(cell, name, level, which);
    }

    // The snake at the player's level, and the next advanced one that can still be seen.
    void onTrackMoved(double left) override {
        placeSnake();
        const PassLevel* next = nullptr;
        for (const PassLevel& level : levels()) {
            if (!level.advanced) continue;
            next = &level;
            if (left < kCell * level.lv) break;
        }
        if (!next) return;
        auto title = [next](const PassLevel::Row& row) {
            return std::to_string(next->lv) +
                   (row.state == PassLevel::claimed ? LG::txzData::levelAlreadyGet : LG::txzData::levelCanGet);
        };
        const std::string base = title(next->base), king = title(next->king);
        if (base + king == showcased_) return;
        showcased_ = base + king;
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
            showSnakeAt(node("skinNode"), prize->id, kSeatedSkinScale);
        } else if (const auto icon = AM::getItemIcon(prize->id)) {
            auto image = node<Image>("Image_skin");
            AM::showItemIcon(image, *icon, kSkinScale);
            image->run(Act::forever(Act::sequence(
                {Act::moveBy(0.5, {0, kFloat}), Act::moveBy(1, {0, -2 * kFloat}), Act::moveBy(0.5, {0, kFloat})})));
        }
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("prizeName"), prize->id);
        showKing();
        onTap("detailBtn", [this, prize] {
            trackClick(detailsTapped);
            if (!PD::passCheckConfig.isBuy) return AM::openBuyPassportPanel(Pass::windowOf(this));
            if (!HallPanel::current()) return;
            Json para{{"tab", houseTab(*prize)}};
            if (prize->itemTpye == BD::SKIN_FIGHT) para.set("skinId", prize->id);
            Panels::open("SkinShop", para);
            Pass::windowOf(this)->close();
        });
    }

    double snakeLevel_ = PD::passCheckConfig.level - kStartDistance;  // where the snake is
    std::string showcased_;                                           // what the showcase says
};

Panels::Entry entry("TXZAward", [](const Json&) { return make<TXZAward>(); });
}  // namespace
