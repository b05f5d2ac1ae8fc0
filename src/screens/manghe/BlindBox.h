#pragma once
// The blind boxes as the player's data has them: one for each theme, drawn from for diamonds and tickets, or for gold.

#include <cstdint>
#include <vector>

#include "engine/io/Json.h"
#include "src/base/tables/GameData.h"

struct BlindBox {
    enum Currency { diamonds = 1, gold = 2, tickets = 3 };
    enum DrawKind { paid = 0, ad = 1, free = 2 };  // how a draw is come by
    struct Price {
        Currency pay = diamonds;
        double amount = 0;
        int tickets = 0;  // that go with it, or are all of it
    };

    BlindBox(const PlainRow& look, const Json& record);
    Price price(int draws) const;            // with the tickets that the player holds now
    int unpaidDraws() const;                 // draws that cost nothing, or an advert while there are any
    bool matchesTheme(int64_t theme) const;  // by its own number, or that of its skins' theme

    const PlainRow* look;  // of GD::manghe
    int64_t id;
    Currency pay;
    double singlePrice, tenPrice;
    int freeDraws, adDraws, untilRare;
    std::vector<int64_t> tiers[3];  // what may be in it, the best first
};

std::vector<BlindBox> blindBoxes();
void updateBlindBoxDot();  // whether one of them can be opened for nothing or for an advert: the hall shows it
// What a draw has cost and brought, whether or not its screen is still there.
void applyBlindBoxDraw(int64_t id, BlindBox::DrawKind way, int draws, const Json& won);

namespace GD {
extern Table<PlainRow> manghe;
}
