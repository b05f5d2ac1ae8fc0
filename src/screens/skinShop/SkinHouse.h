#pragma once
// What the tabs of the skin house share. Each tab is a page of its own, which the house makes at once and shows when the
// player chooses its tab.

#include <cstdint>
#include <functional>
#include <string>

#include "src/parts/lists/ListOf.h"
#include "src/parts/windows/BaseGame.h"

class HousePage : public BaseGame {
public:
    virtual void onTabChosen() {}  // the player has come to this tab
    virtual void endTryOn() {}     // ... or to another one where skins are chosen: what was tried on here is over

protected:
    // What is lent runs out: `fn` asks afresh once the first of these moments has passed.
    void onFirstExpiry(std::vector<int64_t> ends, std::function<void()> fn);

private:
    int over_ = 0;  // a schedule
};
Ref<HousePage> makeSkinsPage(int64_t first, bool guides);  // the skin to begin with, and whether it is the first visit
Ref<HousePage> makeEffectsPage();
Ref<HousePage> makeEvolvePage();
Ref<HousePage> makePendantsPage();
Ref<HousePage> makeThemedPage();

namespace SkinHouse {
enum Tab { skins = 1, effects, evolve, pendants, themed };

inline int64_t centredSkin = 0;  // the owned skin in the middle of the merry-go-round: another tab begins with it
void loadTotals();               // what all sets add up to; kTotals tells that it has come
inline constexpr const char* kTotalsLoaded = "SKIN_HOUSE_TOTALS";
void stretchList(Node* list);                        // on a higher screen: from its lower edge to the awning
void avoidNotch(Node* side, Node* list, double by);  // where a phone's notch is: the list moves in, its ground grows
void showThemeSky(const ByName& page,
                  int64_t theme);  // its sky, and what moves in the air; 0: the afternoon behind the fair
void showLentTime(const ByName& page, int64_t ends);  // "time" counts down what is left of a skin that was lent
std::string dressBadge();                             // the picture of the player's dress level
// The badge with its level; a tap opens the dress value's page.
void bindDress(HousePage* page, const ByName& badge, int type);

// Pieces that make something: its head in their quality's frame, how many of how many.
struct Pieces {
    int64_t item = 0, held = 0, need = 0;  // item: the pieces themselves
    bool enough() const { return need > 0 && held >= need; }
};
void showPieces(const ByName& pill, const Pieces& pieces);

// A kill effect or a pendant, and how the player gets it.
struct Ornament {
    enum Unlock { byDiamonds = 1, byGold, byPieces, elsewhere };
    Ornament() = default;
    explicit Ornament(const Json& row);
    int64_t id = 0, wornId = 0;  // worn: the number under which it is worn
    std::string name, from;
    int64_t dress = 0, price = 0, theme = 0;
    int64_t endTime = 0;  // when it is lent, by the server's clock
    int unlock = 0;
    Pieces pieces;
    bool own = false;
    bool isMakeable() const { return !own && unlock == byPieces && pieces.enough(); }
    bool lacksPieces() const { return !own && unlock == byPieces && !pieces.enough(); }
};
std::function<void()> sourceOpener(const Ornament& one);  // to the blind box that holds its pieces; null: none does
// Of the buttons in such a cell (layout skinshop/csb/actions) those that fit.
void showActions(const ByName& cell, const Ornament& one, bool worn);
// Buys it or makes it of its pieces, unless the player is short of money: then false. `button` stands in a row of `all`,
// which is dead meanwhile; `answered` runs while it is there, to ask for the list afresh.
bool obtain(Node* button, ListOf<Ornament> all, const char* link, const Ornament& one, int rewardKind,
            std::function<void(bool got)> answered);

// The player's themed skins as last loaded, "list" and "fighting". `loaded` runs while the page is there.
inline Json themedData;
void loadThemed(Node* page, std::function<void()> loaded);
// What a reply has changed, in the lists that all tabs read: a second tap must not ask for the same again.
void markOwned(int64_t skin);
void setThemedStep(int64_t themedSkin, const Json& current, const Json& next);

// Puts a skin on. Whoever shows the worn one hears of it by TM::UPDATE_SKIN, also when the house has closed meanwhile.
void wear(Node* button, int64_t skin, std::function<void()> worn, const char* link = "set_skin");
inline constexpr const char* kShowTab = "SKIN_HOUSE_TAB";  // heard by the house: another tab is asked for
}  // namespace SkinHouse
