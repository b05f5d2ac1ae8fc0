#pragma once
// Shared code of the tabs of the skin house, the window in which players get and wear skins. Each tab is a HousePage,
// which is created soon after the house has opened.

#include <cstdint>
#include <functional>
#include <string>

#include "src/parts/lists/ListOf.h"
#include "src/parts/windows/BaseGame.h"

class HousePage : public BaseGame {
public:
    virtual void onTabChosen() {}
    // Called when the player opens a tab for choosing skins. The pendants' page then shows the worn skin again.
    virtual void endTryOn() {}

protected:
    // Calls `fn` when the first of these times has passed, by the server's clock. 0 means never. A new call replaces
    // the last.
    void onFirstExpiry(std::vector<int64_t> endTimes, std::function<void()> fn);

private:
    int expiryTimer_ = 0;
};
// `firstSkin` is in the middle at first; 0: the worn skin. `needsGuide`: shows how to put on a new skin.
Ref<HousePage> makeSkinsPage(int64_t firstSkin, bool needsGuide);
Ref<HousePage> makeEffectsPage();
Ref<HousePage> makeEvolvePage();
Ref<HousePage> makePendantsPage();
Ref<HousePage> makeThemedPage();

namespace SkinHouse {
enum Tab { skins = 1, effects, evolve, pendants, themed };

inline int64_t centredSkin = 0;  // the skin in the middle of the skins tab, if owned; the evolve tab begins with it
void loadTotalBonuses();         // loads PD::tatolAddData, then dispatches kTotalsLoaded
inline constexpr const char* kTotalsLoaded = "SKIN_HOUSE_TOTALS";
void stretchList(Node* list);  // makes the list longer on a tall screen
// Moves the list to the right by `width`, and widens the panel `side` behind it.
void avoidNotch(Node* side, Node* list, double width);
// Shows a theme's background. Theme 0 is an afternoon at the fair.
void showThemeSky(const ByName& page, int64_t theme);
void showLentTime(const ByName& page, int64_t endTime);  // counts down in "time"; hides it if `endTime` is 0
// The dress value is a score for everything wearable that a player owns. It raises the dress level.
std::string dressBadgePicture();  // for the player's dress level
// Shows the dress level in `badge`. A tap opens the panel about the dress value. `type` is passed to that panel.
void bindDress(HousePage* page, const ByName& badge, int type);

struct Pieces {
    int64_t item = 0, held = 0, need = 0;  // item: the id of the pieces
    bool enough() const { return need > 0 && held >= need; }
};
void showPieces(const ByName& pill, const Pieces& pieces);

// A kill effect or a pendant, and how the player gets it.
struct Ornament {
    enum Unlock { byDiamonds = 1, byGold, byPieces, elsewhere };
    Ornament() = default;
    explicit Ornament(const Json& row);
    int64_t id = 0, wornId = 0;    // wornId: the id as in PD::user.pendantID
    std::string name, sourceText;  // sourceText: where to get it
    int64_t dress = 0, price = 0;  // dress: what it adds to the dress value
    int64_t theme = 0;             // the theme whose blind box holds the pieces; 0: none
    int64_t endTime = 0;           // when a loan ends, by the server's clock; 0: not on loan
    int unlock = 0;
    Pieces pieces;
    bool own = false;
    bool isMakeable() const { return !own && unlock == byPieces && pieces.enough(); }
    bool lacksPieces() const { return !own && unlock == byPieces && !pieces.enough(); }
};
// Returns a function that opens the blind box with the pieces, or null if there is none.
std::function<void()> sourceOpener(const Ornament& ornament);
// Shows the fitting buttons of the layout skinshop/csb/actions.
void showActions(const ByName& cell, const Ornament& ornament, bool worn);
// Buys the ornament, or makes it from its pieces. Returns false if the player has too little money. `list`, which
// contains `button`, is disabled until the reply. Then `onReply` is called, to load the list again.
bool obtain(Node* button, ListOf<Ornament> list, const char* link, const Ornament& ornament, int rewardKind,
            std::function<void(bool got)> onReply);

// The themed skins as last loaded: `list`, and `fighting`, the worn skin.
inline Json themedData;
void loadThemed(Node* page, std::function<void()> onLoaded);  // calls `onLoaded` only after success
// These two apply a reply to the loaded lists, so that no tab offers the same thing again.
void markOwned(int64_t skin);
void setThemedStep(int64_t themedSkin, const Json& current, const Json& next);

// Puts a skin on. Also dispatches TM::UPDATE_SKIN, even if the house has closed since.
void wear(Node* button, int64_t skin, std::function<void()> onWorn, const char* link = "set_skin");
inline constexpr const char* kShowTab = "SKIN_HOUSE_TAB";  // an event; its value is the tab to open
}  // namespace SkinHouse
