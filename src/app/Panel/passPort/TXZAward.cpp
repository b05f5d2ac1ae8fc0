// What each level of the season pass brings: one row for everybody, one for the king pass. The snake stands at the
// player's level, and beside the track waits what the next advanced level brings.

#include <algorithm>
#include <cmath>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Bag/ItemType.h"
#include "src/app/Panel/HallPanel.h"
#include "src/app/Panel/passPort/Pass.h"
#include "src/app/Panel/passPort/Texts.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/SeasonPass.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Items.h"
#include "src/app/Tools/AM/Skins.h"
#include "src/app/Tools/AM/Snake.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/ui_extends/ListOf.h"

namespace {
constexpr int kPage = 1600802;
constexpr double kCell = 136, kLook = 0.1, kEmptied = 0.1, kSnakeLength = 900, kSkin = 2.3;
// These numbers go out as text in the analytics, so a new entry belongs at the end: one in the
// middle would shift the meaning of those after it.
enum Dot { buysLevel = 1, claimsAll, upgrades, upgradesAtRow, looks };
// The values do double duty: they are sent as getType, and in showRow 1 and 2 are also the number
// of slots in the row.
enum Rows { both, baseRow, kingRow };

// One row of the reward list, parsed. The states come as numbers from the reply, 0 locked, 1
// claimed, 2 claimable, so their order is fixed.
struct Level {
    enum State { locked, claimed, claimable };
    explicit Level(const Json& row)
        : lv(int(row["lv"].integer())),
          advanced(row["isAdvanced"].integer() == 1),
          base{AM::goodsOf(row["cReward"]), row["cReceive"].integer()},
          king{AM::goodsOf(row["kReward"]), row["kReceive"].integer()} {}
    bool pays() const { return base.state == claimable || king.state == claimable; }
    int lv;
    bool advanced;
    struct Row {
        std::vector<AM::Goods> goods;
        int64_t state;
    } base, king;
};

// Draws the track from PD::passLvrewardList, which getLevelrewardList refreshes. A risen level, a
// bought king pass or a claim leads to a new list, and show then rebuilds the cells, places the
// snake and announces the red dot. The level, the king pass and the coins stay in
// PD::passCheckConfig, shared with the other pages.
class TXZAward : public BaseGame {
public:
    void onEnter() override {
        load("passPort/award/award.csb");
        levels_.build({.host = node("track"), .sample = node("itembg"), .isVertical = false, .silent = true},
                      [this](ListCell& cell, const Level& level) { showLevel(cell, level); });
        levels_.list()->table().setBounce(false);
        bindButtons();
        showKing();
        showPrize();
        AM::showCrawl({.parent = node("snake"),
                       .line = [](double x) { return 8 * std::sin(x / 46); },
                       .from = -kSnakeLength,
                       .to = 0,
                       .size = 0.55,
                       .head = 0.5});
        listen(TM::UPDATE_TXZ_LEVEL, [this](const Event& event) {
            Pass::showLevel(*this);
            // Only a risen level needs a new list. The event is also sent without upLevel, here
            // too, just to refresh the numbers.
            if (event.value["upLevel"].flag()) reload(true);
        });
        listen(TM::UPDATE_TXZ_KING, [this] {
            showKing();
            // The purchase changes the states in the king row, so the list is fetched before the
            // cells are drawn again.
            AM::getLevelrewardList(alive(this, [this] {
                show(true);
                Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            }));
        });
        listen(TM::UPDATE_TXZ_UNLOCK, [this] { showUnlocked(); });
        listen(TM::UPDATE_TXZVIEW_REDPOINT, [this] { setVisible("redpoint", !claimableLevels().empty()); });
        // The snake and the showcase lie outside the table, so they are moved after the scrolling
        // ten times a second.
        every(kLook, [this](double) { follow(); });
        after(0, [this] {
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            // The stored list is used if it was fetched at the present level; otherwise its states
            // may be out of date.
            if (PD::passLvrewardList["lv"].integer() == PD::passCheckConfig.level) show(true);
            else reload(true);
        });
    }

private:
    TableView& table() const { return levels_.list()->table(); }

    void bindButtons() {
        setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
        onTap("buyLvBtn", [this] {
            // At the highest level buyLevels only shows a tip, so no purchase click is reported.
            if (PD::passCheckConfig.level < PD::passCheckConfig.maxLv) Pass::dot(kPage, std::to_string(buysLevel));
            Pass::buyLevels(this);
        });
        onTap("getScoreBtn", [this] { Pass::windowOf(this)->clickTop(PassPortPanel::tasks); });
        onTap("upgradeBtn", [this] { upgrade(upgrades); });
        onTap("upgradeBtn2", [this] { upgrade(upgradesAtRow); });
        onTap("bigAwardBtn", [this] { showBigPrizes(); });
        onTap("getawardBtn", [this] {
            Pass::dot(kPage, std::to_string(claimsAll));
            const std::string all = claimableLevels();
            if (all.empty()) TipMg::showTip(LG::txzData::haveNoAward);
            else claim(all, both);
        });
    }
    // Both upgrade buttons lead to the same window and differ only in the number reported.
    void upgrade(Dot what) {
        Pass::dot(kPage, std::to_string(what));
        AM::openBuyPassportPanel(Pass::windowOf(this));
    }
    void showKing() {
        const bool king = PD::passCheckConfig.isBuy;
        setVisible("upgradeBtn", !king);
        setVisible("upgradeBtn2", !king);
        // With the king pass upgradeBtn is hidden, and the claim button moves from 357 to 500.
        node("getawardBtn")->setX(king ? 500 : 357);
    }

    // --- The levels

    void reload(bool jumps) {
        AM::getLevelrewardList(alive(this, [this, jumps] { show(jumps); }));
    }
    void show(bool jumps) {
        std::vector<Level> levels;
        for (const Json& row : PD::passLvrewardList["list"]) levels.emplace_back(row);
        // Must be read before the cells are rebuilt, so that the player stays at the same place
        // after a claim.
        const Vec2 at = table().offset();
        levels_.show(std::move(levels));
        if (jumps) jumpToOwnLevel();
        else table().setOffset(at);
        follow();
        Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
    }
    void jumpToOwnLevel() {
        const double view = node("track")->width(), all = kCell * double(levels_.records().size());
        // Centres the level's cell: at level 10 its middle is 1292, so a track 1000 wide scrolls
        // to -792. The clamp keeps the first and last levels at the ends; its inner max covers a
        // list shorter than the track, where the upper bound would otherwise be negative.
        const double middle = kCell * PD::passCheckConfig.level - kCell / 2;
        table().setOffset({-std::clamp(middle - view / 2, 0.0, std::max(0.0, all - view)), 0});
    }

    void showLevel(ListCell& cell, const Level& level) {
        // The base picture follows the state of the claim, the king picture only the player's
        // level, whether or not the king pass is bought.
        const bool reached = level.lv <= PD::passCheckConfig.level;
        cell.setPicture("base", level.base.state == Level::claimable ? "pass/base-lit"
                                : level.base.state == Level::locked  ? "pass/base-locked"
                                                                     : "pass/base");
        cell.setPicture("king", reached ? "pass/king" : "pass/king-locked");
        showRow(cell, "base", level.base, level.lv, baseRow);
        showRow(cell, "king", level.king, level.lv, kingRow);
    }
    void showRow(ListCell& cell, const std::string& name, const Level::Row& row, int lv, Rows which) {
        cell.setText(name + "/lv", std::to_string(lv) + LG::txzData::level);
        // A claimable row without goods offers nothing to tap.
        const bool pays = row.state == Level::claimable && !row.goods.empty();
        for (size_t i = 0; i < size_t(which); ++i) {  // one thing above, two below
            const ByName slot(cell.node(name + "/di" + std::to_string(i + 1)));
            const bool filled = i < row.goods.size();
            cell.setVisible(name + "/di" + std::to_string(i + 1), filled);
            if (!filled) continue;
            AM::showGoods(slot.node("goods"), row.goods[i].id, row.goods[i].num, Pass::windowOf(this));
            // While the row can be claimed its goods take no touches, so that a tap on them claims
            // instead of showing the item.
            slot.node("goods")->setTouchEnabled(!pays);
            slot.setVisible("lock", row.state == Level::locked);
            slot.setVisible("done", row.state == Level::claimed);
        }
        cell.setVisible(name + "/touchBtn", pays);
        cell.onTap(name, [this, pays, lv, which] {
            if (pays) claim(std::to_string(lv), which);
        });
    }

    // --- Beside the track: the snake at the player's level, and the next advanced one that can still be seen

    void follow() {
        // The offset is negative once scrolled: -272 means that two cells have gone by on the
        // left.
        const double left = -table().offset().x, track = node("track")->x() - node("track")->width() / 2;
        // At level 3 with 136 scrolled away, the snake stands 204 from the left edge of the track:
        // 408 - 68 - 136.
        node("snake")->setX(track - left + kCell * PD::passCheckConfig.level - kCell / 2);
        const Level* next = nullptr;
        for (const Level& level : levels_.records()) {
            if (!level.advanced) continue;
            next = &level;
            // Takes the first advanced level whose cell still reaches past the left edge. With 5
            // and 10 advanced, 5 gives way to 10 at a scroll of 680. Once all have gone by, the
            // last one stays.
            if (left < kCell * level.lv) break;
        }
        // Spares drawing the same goods anew on every tick.
        if (!next || next->lv == showcased_) return;
        showcased_ = next->lv;
        auto title = [next](const Level::Row& row) {
            return std::to_string(next->lv) +
                   (row.state == Level::claimed ? LG::txzData::levelAlreadyGet : LG::txzData::levelCanGet);
        };
        setText("showBase", title(next->base));
        setText("showKing", title(next->king));
        showSlots("showBase_", next->base.goods, 1);
        showSlots("showKing_", next->king.goods, 2);
    }
    void showSlots(const std::string& name, const std::vector<AM::Goods>& goods, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            auto slot = node(name + std::to_string(i + 1));
            // A slot without goods is hidden, not left with those of the level before.
            slot->setVisible(i < goods.size());
            if (i < goods.size()) AM::showGoods(slot, goods[i].id, goods[i].num, Pass::windowOf(this));
        }
    }

    void showUnlocked() {
        // On another tab, or before the list is there, the noted levels are kept and not emptied.
        if (Pass::windowOf(this)->selIndex() != PassPortPanel::rewards || levels_.records().empty()) return;
        auto holds = [](const std::vector<int>& levels, int lv) {
            return std::ranges::find(levels, lv) != levels.end();
        };
        for (const Ref<TableCell>& cell : table().cells()) {
            // The first cell is level 1, so the list must run in order of level without gaps.
            const int lv = cell->index() + 1;
            // The king slots open only with the king pass, for levels just reached or for those
            // noted in unlockWzLvNode.
            const bool reached = holds(PD::unlockLvNode, lv),
                       royal = PD::passCheckConfig.isBuy && (reached || holds(PD::unlockWzLvNode, lv));
            for (const auto& [row, opens] :
                 {std::pair{"base/di1", reached}, {"king/di1", royal}, {"king/di2", royal}}) {
                if (opens)
                    AM::addSpine(cell->find(row), "spine/passPort/qlv_tongxingzheng",
                                 {.playName = "suo", .loop = false, .autoRemove = true});
            }
        }
        // The noted levels stay readable for a moment after the event. The callback uses nothing
        // of this panel.
        after(kEmptied, [] {
            PD::unlockLvNode.clear();
            PD::unlockWzLvNode.clear();
        });
    }

    // --- Claiming

    std::string claimableLevels() const {
        // Builds the form that the request wants, such as "2,3,5". A level is named once even if
        // both its rows pay; empty means that there is nothing to claim.
        std::string all;
        for (const Json& row : PD::passLvrewardList["list"]) {
            if (Level(row).pays()) all += (all.empty() ? "" : ",") + row["lv"].text();
        }
        return all;
    }
    void claim(const std::string& levels, Rows rows) {
        // Books the reward without touching the panel: it shows what was won, adds pass coins to
        // the shared count and tells the listeners.
        auto book = [](const Reply& reply) {
            if (!Pass::accept(reply)) return;
            AM::showCommonAward(reply.data());
            for (const Json& prop : reply.data()["prop"]) {
                if (prop["id"].integer() == TM::ID_PASSCOIN) PD::passCheckConfig.coin += prop["num"].number();
            }
            Events::dispatch(TM::UPDATE_TXZ_COIN);
        };
        auto show = [this](const Reply& reply) {
            // Uses isSound, as book has already reacted to a bad reply. The list is reloaded
            // without a jump, so the track stays where the player scrolled it.
            if (Pass::isSound(reply)) reload(false);
        };
        // lvStr may name one level or several; getType tells which row is meant, 0 for both.
        Machine::claim(node("getawardBtn"), "txz_level_reward", {{"lvStr", levels}, {"getType", int(rows)}},
                       {.book = book, .show = show, .others = node("track")});
    }

    // --- At the right: the season's own prize

    void showPrize() {
        const PassCheckConfig& pass = PD::passCheckConfig;
        // A trial season shows no number; stage 12 puts "S12 " in front.
        setText("numberSJ", (pass.isTrial ? "" : "S" + std::to_string(pass.stage) + " ") + std::string("限定奖励"));
        const Item* prize = GD::items[pass.leftRewardPropId];
        // Without a row for the prize there is no snake, and detailBtn gets no handler.
        if (!prize) return;
        AM::showSnake(
            {.parent = node("skinNode"), .skinID = prize->id, .scale = kSkin, .countScale = 0.7, .headScale = 1.1});
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("prizeName"), prize->id);
        onTap("detailBtn", [this, id = prize->id] {
            Pass::dot(kPage, std::to_string(looks));
            // Without the king pass the button offers the purchase instead of the skin.
            if (!PD::passCheckConfig.isBuy) return AM::openBuyPassportPanel(Pass::windowOf(this));
            // The skin shop is opened only while there is a hall; otherwise the pass window stays
            // open.
            if (!HallPanel::current()) return;
            Panels::open("SkinShop", {{"tab", 1}, {"skinId", id}});
            Pass::windowOf(this)->close();
        });
    }

    void showBigPrizes() {
        // Fetched at each tap, so the prizes are up to date; the window is created only from a
        // reply of the current season.
        Machine::requestMsg("txz_exchange_list", Json::object(), alive(this, [this](const Reply& reply) {
                                if (!Pass::accept(reply)) return;
                                if (Ref<BaseGame> prizes = Panels::create("TXZbigAward", reply.data()))
                                    Pass::windowOf(this)->addChild(prizes);
                            }));
    }

    ListOf<Level> levels_;
    // The level now shown beside the track; 0 until follow has chosen one.
    int showcased_ = 0;
};

Panels::Entry entry("TXZAward", [](const Json&) { return make<TXZAward>(); });
}  // namespace
