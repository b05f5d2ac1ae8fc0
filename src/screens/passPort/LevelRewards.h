#pragma once
// The base class of both looks of the season pass's level rewards. A track shows all levels, each with an ordinary
// reward and one for the king pass. Buttons around it claim the rewards and sell levels. The derived class fills the
// cells of the track.

#include <string>
#include <utility>
#include <vector>

#include "src/parts/lists/ListOf.h"
#include "src/screens/passPort/Pass.h"

// A level of the pass. Its `base` rewards are for everybody, its `king` rewards for players with the king pass.
struct PassLevel {
    enum State : int64_t { locked, claimed, claimable };
    struct Row {
        std::vector<AM::RewardItem> goods;
        int64_t state;
        bool isClaimable() const { return state == claimable && !goods.empty(); }
    };
    explicit PassLevel(const Json& row);
    int lv;
    bool advanced;
    Row base, king;
};

class LevelRewards : public BaseGame {
protected:
    enum ClickCode { buyLevelTapped = 1, claimAllTapped, upgradeTapped, rowUpgradeTapped, detailsTapped };
    enum Rows { both, baseRow, kingRow };
    struct Look {
        std::string layout;  // of one level
        double cellWidth = 0;
        double margin = 0;  // space before the first and after the last level, where other nodes cover the track
        double claimAllX = 0, claimAllKingX = 0;  // x of the button, without and with the king pass
        std::string shade;            // the node that covers the rewards of the king pass until the player has it
        bool usesLoadedList = false;  // opens with the levels that were loaded last, even if they are outdated
        std::vector<std::string> baseLocks, kingLocks;  // nodes of a cell where a lock opens
    };
    void build(Look look);  // call it after `load`

    virtual void showLevel(ListCell& cell, const PassLevel& level) = 0;
    // Called when the track has moved or shows other levels. `viewLeft` is the x of the view's left edge in the track.
    virtual void onTrackMoved(double viewLeft) = 0;
    virtual void showKing();

    const std::vector<PassLevel>& levels() { return levels_.records(); }
    TableView& table() const { return levels_.list()->table(); }
    double viewLeft() const { return -table().offset().x - levelsShift_; }  // x of the view's left edge in the track
    void bindClaim(ListCell& cell, const std::string& button, const PassLevel& level, Rows row);
    static void trackClick(ClickCode code);
    void upgrade(ClickCode code);

private:
    void reload(bool jumps);
    void show(bool jumps);
    void jumpToOwnLevel();
    void fadeLevelsIn();
    void showUnlocked();
    static std::string claimableLevels();
    void claim(const std::string& levels, Rows rows);
    void showBigPrizes();

    Look look_;
    ListOf<PassLevel> levels_;
    double lastViewLeft_ = -1;  // when `onTrackMoved` was last called; -1: call it again
    double levelsShift_ = 0;    // distance by which a few levels are moved to the right end of the view
    bool levelsFadedIn_ = false;
    // whether the player had the king pass, and the level, when the track last jumped to that level
    std::pair<bool, int> jumpedFor_;
};
