/*
 * Runs the track of season levels with their base and king rewards, and the buttons around it. The
 * server's list in PD::passLvrewardList is the source: reload fetches it, and show turns its rows
 * into cells and places the track. Purchases and new levels arrive as events, which lead back to
 * one of these two. Claims go to the server and then reload the list, so the cells show what the
 * server has recorded. build must run first, as it stores the look that the other methods read.
 */
#include "src/screens/passPort/LevelRewards.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <algorithm>
#include <utility>

#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Texts.h"

namespace {
constexpr int kPage = 1600802;
constexpr double kClearDelay = 0.1, kLevelInterval = 0.07, kFadeSeconds = 0.18;

// What the track's position depends on. jumpToOwnLevel remembers it, and a later difference means
// that the track should jump again.
std::pair<bool, int> passState() { return {PD::passCheckConfig.isBuy, PD::passCheckConfig.level}; }
}  // namespace

// In a row, the fields that begin with c belong to the base reward and those that begin with k to
// the king reward.
PassLevel::PassLevel(const Json& row)
    : lv(int(row["lv"].integer())),
      advanced(row["isAdvanced"].integer() == 1),
      base{AM::rewardItems(row["cReward"]), row["cReceive"].integer()},
      king{AM::rewardItems(row["kReward"]), row["kReceive"].integer()} {}

void LevelRewards::trackClick(ClickCode code) { Pass::trackClick(kPage, std::to_string(code)); }

void LevelRewards::build(Look look) {
    // Stored before anything else, because the table and the buttons below are set up from it.
    look_ = std::move(look);
    levels_.build({.host = node("track"),
                   .layout = look_.layout,
                   .isVertical = false,
                   .startPadding = look_.margin,
                   .endPadding = look_.margin,
                   .muted = true},
                  [this](ListCell& cell, const PassLevel& level) { showLevel(cell, level); });
    table().setBounce(false);

    setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
    onTap("buyLvBtn", [this] {
        // At the last level there is nothing to buy, so the tap isn't counted, but Pass::buyLevels
        // still handles it.
        if (PD::passCheckConfig.level < PD::passCheckConfig.maxLv) trackClick(buyLevelTapped);
        Pass::buyLevels(this);
    });
    onTap("upgradeBtn", [this] { upgrade(upgradeTapped); });
    for (const std::string& button : {std::string("upgradeBtn2"), look_.shade})
        onTap(button, [this] { upgrade(rowUpgradeTapped); });
    onTap("bigAwardBtn", [this] { showBigPrizes(); });
    onTap("getawardBtn", [this] {
        trackClick(claimAllTapped);
        // Read from the list at the moment of the tap, so claims made since the panel opened are
        // taken into account.
        const std::string levelNumbers = claimableLevels();
        if (levelNumbers.empty()) TipMg::showTip(LG::txzData::haveNoAward);
        else claim(levelNumbers, both);
    });
    showKing();

    listen(TM::UPDATE_TXZ_LEVEL, [this](const Event& event) {
        Pass::showLevel(*this);
        // Makes the next tick differ from the stored value, so onTrackMoved runs even if the track
        // hasn't moved.
        lastViewLeft_ = -1;
        // Only events that carry upLevel fetch the list. The ones sent from this file don't carry
        // it, so they can't start an endless round of reloads.
        if (event.value["upLevel"].flag()) reload(true);
    });
    listen(TM::UPDATE_TXZ_KING, [this] {
        showKing();
        AM::getLevelrewardList(ifValid(this, [this] {
            // the event also comes after a lost reply; then the track stays where it is
            show(jumpedFor_ != passState());
            // Sent after show, so that listeners find the new list in place.
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
        }));
    });
    listen(TM::UPDATE_TXZ_UNLOCK, [this] { showUnlocked(); });
    listen(TM::UPDATE_TXZVIEW_REDPOINT, [this] { setVisible("redpoint", !claimableLevels().empty()); });
    onOutdated([this] { reload(false); });
    // Checks the track on every tick but calls onTrackMoved only when its position has changed.
    every(0, [this](double) {
        const double newLeft = viewLeft();
        if (newLeft == lastViewLeft_) return;
        lastViewLeft_ = newLeft;
        onTrackMoved(newLeft);
    });
    after(0, [this] {
        Events::dispatch(TM::UPDATE_TXZ_LEVEL);
        const Json& loaded = PD::passLvrewardList["lv"];
        // Depending on the look, any loaded list will do, or only one that was loaded for the
        // present level. Otherwise the list is fetched before the first show.
        if (look_.usesLoadedList ? loaded.exists() : loaded.integer() == PD::passCheckConfig.level) show(true);
        else reload(true);
    });
}

void LevelRewards::upgrade(ClickCode code) {
    trackClick(code);
    AM::openBuyPassportPanel(Pass::windowOf(this));
}

void LevelRewards::showKing() {
    const bool king = PD::passCheckConfig.isBuy;
    setVisible("upgradeBtn", !king);
    setVisible("upgradeBtn2", !king);
    setVisible(look_.shade, !king);
    node("getawardBtn")->setX(king ? look_.claimAllKingX : look_.claimAllX);
}

// --- The levels

void LevelRewards::reload(bool jumps) {
    // The list may arrive after this view is gone, so showing it is tied to the view.
    auto ask = [this, jumps] { AM::getLevelrewardList(ifValid(this, [this, jumps] { show(jumps); })); };
    loadWithRetry(this, ask, {}, [this] { return !levels_.records().empty(); });
}

void LevelRewards::show(bool jumps) {
    std::vector<PassLevel> levels;
    for (const Json& row : PD::passLvrewardList["list"]) levels.emplace_back(row);
    // Read before the cells are replaced, so that a reload without a jump can put the track back
    // where the player left it.
    const Vec2 offset = table().offset();
    levels_.show(std::move(levels));
    if (jumps) jumpToOwnLevel();
    else table().setOffset(offset);
    lastViewLeft_ = -1;
    if (!levelsFadedIn_) fadeLevelsIn();
    levelsFadedIn_ = true;
    Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
}

// Fades the levels in, one after another, when they are shown for the first time.
void LevelRewards::fadeLevelsIn() {
    double delay = 0;
    for (const Ref<TableCell>& cell : table().cells()) {
        cell->setOpacity(0);
        // The delay grows with each cell, so the first starts after 0.07 seconds, the second after
        // 0.14.
        cell->run(Act::sequence({Act::wait(delay += kLevelInterval), Act::fadeIn(kFadeSeconds)}));
    }
}

void LevelRewards::jumpToOwnLevel() {
    jumpedFor_ = passState();
    const double viewWidth = table().width(), trackWidth = 2 * look_.margin + look_.cellWidth * double(levels().size());
    // The middle of the level's cell, counting levels from 1. With a margin of 20 and cells 100
    // wide, level 8 is at 20 + 800 - 50 = 770.
    const double levelX = look_.margin + look_.cellWidth * PD::passCheckConfig.level - look_.cellWidth / 2;
    // Puts that middle in the centre of the view, within the ends of the track. With 20 such
    // levels and a view of 600, level 8 gives -470, level 1 gives 0 and level 20 stops at -1440.
    // The inner max keeps the upper bound from going below zero when the track is shorter than the
    // view.
    table().setOffset({-std::clamp(levelX - viewWidth / 2, 0.0, std::max(0.0, trackWidth - viewWidth)), 0});
    levelsShift_ = levels_.alignRight(trackWidth - levelX <= viewWidth / 2);
}

// Opens the locks of all levels that were unlocked since the last call.
void LevelRewards::showUnlocked() {
    // Returns before the queues are cleared, so the locks wait until the rewards page is open and
    // has levels.
    if (Pass::windowOf(this)->selIndex() != PassPortPanel::rewards || levels().empty()) return;
    auto openLocks = [](Node* cell, const std::vector<std::string>& locks) {
        for (const std::string& lock : locks) {
            Node* node = cell->find(lock);
            if (node && node->visible())
                AM::addSpine(node, "spine/passPort/qlv_tongxingzheng",
                             {.playName = "suo", .loop = false, .autoRemove = true});
        }
    };
    auto contains = [](const std::vector<int>& list, int lv) { return std::ranges::find(list, lv) != list.end(); };
    for (const Ref<TableCell>& cell : table().cells()) {
        // Cells count from 0, levels from 1.
        const int lv = cell->index() + 1;
        const bool reached = contains(PD::unlockLvNode, lv);
        if (reached) openLocks(cell, look_.baseLocks);
        // King locks open only for an owner of the king pass, either because the level was just
        // reached or because the purchase queued it.
        if (PD::passCheckConfig.isBuy && (reached || contains(PD::unlockWzLvNode, lv)))
            openLocks(cell, look_.kingLocks);
    }
    // The queues outlast this call by 0.1 seconds, so other code that handles the same event can
    // still read them.
    after(kClearDelay, [] {
        PD::unlockLvNode.clear();
        PD::unlockWzLvNode.clear();
    });
}

// --- Claiming

void LevelRewards::bindClaim(ListCell& cell, const std::string& button, const PassLevel& level, Rows row) {
    // Decided when the cell is filled. After a claim the reload fills the cells again, which
    // renews this value.
    const bool isClaimable = (row == baseRow ? level.base : level.king).isClaimable();
    cell.onTap(button, [this, isClaimable, row, lv = level.lv] {
        if (isClaimable) claim(std::to_string(lv), row);
    });
}

std::string LevelRewards::claimableLevels() {
    std::string levelNumbers;
    for (const Json& row : PD::passLvrewardList["list"]) {
        // A level is listed once if either of its rewards can be claimed. If levels 3, 4 and 6
        // qualify, the result is "3,4,6"; if none does, it is empty.
        if (row["cReceive"].integer() != PassLevel::claimable && row["kReceive"].integer() != PassLevel::claimable)
            continue;
        levelNumbers += (levelNumbers.empty() ? "" : ",") + row["lv"].text();
    }
    return levelNumbers;
}

void LevelRewards::claim(const std::string& levels, Rows rows) {
    // Credits the reply and uses nothing of this view, while the lambda after it needs the view to
    // reload the track.
    auto apply = [](const Reply& reply) {
        if (!Pass::checkReply(reply)) return;
        AM::showCommonAward(reply.data());
        for (const Json& prop : reply.data()["prop"]) {
            // The coins are added to the local balance here, and the event after the loop makes
            // the displays follow.
            if (prop["id"].integer() == TM::ID_PASSCOIN) PD::passCheckConfig.coin += prop["num"].number();
        }
        Events::dispatch(TM::UPDATE_TXZ_COIN);
    };
    auto show = [this](const Reply& reply) {
        // Without an answer the server may still have granted the claim, so the list is fetched in
        // that case too. The track keeps its position.
        if (Pass::isCurrentReply(reply) || reply.unanswered()) reload(false);
    };
    // Both the claim-all button and the track are disabled during the request, so the same level
    // can't be claimed from the other place meanwhile.
    Machine::claim(node("getawardBtn"), "txz_level_reward", {{"lvStr", levels}, {"getType", int(rows)}},
                   {.apply = apply, .show = show, .alsoDisabled = node("track")});
}

void LevelRewards::showBigPrizes() {
    Machine::requestMsg("txz_exchange_list", Json::object(), ifValid(this, [this](const Reply& reply) {
                            if (!Pass::checkReply(reply)) return;
                            // The panel may fail to be created, and then nothing is added. It is
                            // built from the reply, so the list is requested on each tap.
                            if (Ref<BaseGame> panel = Panels::create("TXZbigAward", reply.data()))
                                Pass::windowOf(this)->addChild(panel);
                        }));
}
