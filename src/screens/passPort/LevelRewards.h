#pragma once
// What the levels of the season pass bring, in whatever look: a track to scroll along, with a reward for everybody and
// one for the king pass at each level, and the buttons around it. A look says what a cell shows.

#include <string>
#include <utility>
#include <vector>

#include "src/parts/lists/ListOf.h"
#include "src/screens/passPort/Pass.h"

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
        std::string layout;  // of a cell
        double cell = 0;     // its width
        double first = 0;    // space before the first and after the last: so much of the track is covered
        double claimAllX = 0, claimAllKingX = 0;        // where the button stands without the king pass, and with it
        std::string shade;                              // over the king pass's row while it is not bought
        bool usesLoadedList = false;                    // opens with the levels that were loaded last, however old
        std::vector<std::string> baseLocks, kingLocks;  // nodes of a cell at which a lock opens
    };
    void build(Look look);  // after `load`

    virtual void showLevel(ListCell& cell, const PassLevel& level) = 0;
    virtual void onTrackMoved(
        double left) = 0;  // the track has moved, or shows other levels. `left`: of the view, in it
    virtual void showKing();

    const std::vector<PassLevel>& levels() { return levels_.records(); }
    TableView& table() const { return levels_.list()->table(); }
    double left() const { return -table().offset().x - moved_; }  // of the view, in the track
    void bindClaim(ListCell& cell, const std::string& button, const PassLevel& level, Rows row);
    static void trackClick(ClickCode what);
    void upgrade(ClickCode what);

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
    double left_ = -1;  // of the view, when last followed
    double moved_ = 0;  // to the right end, where few levels stand
    bool levelsFadedIn_ = false;
    std::pair<bool, int> jumpedFor_;  // the king pass, and the level, when the track last went to it
};
