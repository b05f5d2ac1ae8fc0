#pragma once
// What the tabs of the skin house share. Each tab is a page of its own, which the house makes at once and shows when the
// player chooses its tab.

#include <cstdint>
#include <functional>
#include <string>

#include "src/app/PanelTools/BaseGame.h"

class HousePage : public BaseGame {
public:
    virtual void chosen() {}   // the player has come to this tab
};
Ref<HousePage> skinsPage(int64_t first, bool guides);  // the skin to begin with, and whether it is the first visit

namespace House {
enum Tab { skins = 1, effects, evolve, pendants, themed };

std::string timeLeft(int64_t seconds);  // of a skin that was lent
std::string dressBadge();               // the picture of the player's dress level
// The badge with its level; a tap opens the dress value's page.
void bindDress(HousePage* page, const ByName& badge, int type);

// Pieces that make something: its head in their quality's frame, how many of how many.
struct Pieces {
    int64_t item = 0, held = 0, need = 0;  // item: the pieces themselves
    bool enough() const { return need > 0 && held >= need; }
};
void showPieces(const ByName& pill, const Pieces& pieces);

// Puts a skin on. Whoever shows the worn one hears of it by TM::UPDATE_SKIN, also when the house has closed meanwhile.
void wear(Node* button, int64_t skin, std::function<void()> worn, const char* link = "set_skin");
inline constexpr const char* kShowTab = "SKIN_HOUSE_TAB";  // heard by the house: another tab is asked for
}  // namespace House
