#pragma once
// What the tabs of the skin house share. Each tab is a HousePage. The house creates all pages soon after it has opened,
// and shows the page whose tab the player chooses.

#include <cstdint>
#include <functional>
#include <string>

#include "src/parts/lists/ListOf.h"
#include "src/parts/windows/BaseGame.h"

class HousePage : public BaseGame {
public:
    virtual void onTabChosen() {}  // called when the player opens this tab
    // Called when the player opens the tab for skins or for themed skins. The page for pendants then shows the worn
    // skin again.
    virtual void endTryOn() {}

protected:
    // Calls `fn` to load the data again when the first of these times has passed, in seconds of the server's clock. 0
    // means never. A new call replaces the last one.
    void onFirstExpiry(std::vector<int64_t> endTimes, std::function<void()> fn);

private:
    int expiryTimer_ = 0;
};
// `firstSkin` is shown first, by default the worn skin. `needsGuide`: shows the player how to put on a new skin.
Ref<HousePage> makeSkinsPage(int64_t firstSkin, bool needsGuide);
Ref<HousePage> makeEffectsPage();
Ref<HousePage> makeEvolvePage();
Ref<HousePage> makePendantsPage();
Ref<HousePage> makeThemedPage();

namespace SkinHouse {
enum Tab { skins = 1, effects, evolve, pendants, themed };

inline int64_t centredSkin = 0;  // the skin in the middle of the carousel, if owned: the evolve tab begins with it
void loadTotals();               // loads the sums of all bonuses into PD::tatolAddData, then dispatches kTotalsLoaded
inline constexpr const char* kTotalsLoaded = "SKIN_HOUSE_TOTALS";
void stretchList(Node* list);  // makes the list longer on a tall screen
// Moves the list to the right by `width`, away from the phone's notch, and widens the panel `side` behind it.
void avoidNotch(Node* side, Node* list, double width);
// Shows the background of a theme and what floats or falls in front of it. Theme 0 is an afternoon at the fair.
void showThemeSky(const ByName& page, int64_t theme);
void showLentTime(const ByName& page, int64_t endTime);  // counts down in "time", or hides it if `endTime` is 0
std::string dressBadge();                                // the picture of the player's dress level
// Shows the player's dress level in `badge`. A tap opens the panel about the dress value.
void bindDress(HousePage* page, const ByName& badge, int type);

// The pieces of which an item is made.
struct Pieces {
    int64_t item = 0, held = 0, need = 0;  // item: the id of the pieces themselves
    bool enough() const { return need > 0 && held >= need; }
};
void showPieces(const ByName& pill, const Pieces& pieces);

// A kill effect or a pendant, and how the player gets it.
struct Ornament {
    enum Unlock { byDiamonds = 1, byGold, byPieces, elsewhere };
    Ornament() = default;
    explicit Ornament(const Json& row);
    int64_t id = 0, wornId = 0;    // wornId: the id that PD::user.pendantID has while the player wears this pendant
    std::string name, sourceText;  // sourceText: tells the player where to get it
    int64_t dress = 0, price = 0;  // dress: what it adds to the dress value
    int64_t theme = 0;             // the theme whose blind box holds the pieces; 0: none
    int64_t endTime = 0;           // when a loan ends, by the server's clock; 0: not on loan
    int unlock = 0;
    Pieces pieces;
    bool own = false;
    bool isMakeable() const { return !own && unlock == byPieces && pieces.enough(); }
    bool lacksPieces() const { return !own && unlock == byPieces && !pieces.enough(); }
};
// Returns a function that opens the blind box with the ornament's pieces, or null if no box has them.
std::function<void()> sourceOpener(const Ornament& ornament);
// Shows those buttons of a cell that fit the ornament (layout skinshop/csb/actions).
void showActions(const ByName& cell, const Ornament& ornament, bool worn);
// Buys the ornament, or makes it from its pieces. Returns false if the player has too little money. `button` is in a
// row of `list`. The whole list is disabled until the reply. Then `onReply` is called if the list still exists. It
// should load the list again.
bool obtain(Node* button, ListOf<Ornament> list, const char* link, const Ornament& ornament, int rewardKind,
            std::function<void(bool got)> onReply);

// The player's themed skins, as last loaded: `list`, and `fighting`, the worn skin.
inline Json themedData;
void loadThemed(Node* page, std::function<void()> onLoaded);  // `onLoaded` is called if the loading succeeds
// These two apply a reply to the lists that all tabs read, so that no tab offers the same thing again.
void markOwned(int64_t skin);
void setThemedStep(int64_t themedSkin, const Json& current, const Json& next);

// Puts a skin on. TM::UPDATE_SKIN tells all panels that show the worn skin, even if the house has closed meanwhile.
void wear(Node* button, int64_t skin, std::function<void()> onWorn, const char* link = "set_skin");
inline constexpr const char* kShowTab = "SKIN_HOUSE_TAB";  // event: the house opens the tab that is its value
}  // namespace SkinHouse
