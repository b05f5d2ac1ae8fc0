#pragma once
// A blind box, read from the server's data. There is one box for each theme of skins. A draw costs tickets or diamonds,
// or gold in some boxes.

#include <cstdint>
#include <vector>

#include "engine/io/Json.h"
#include "src/base/tables/GameData.h"

struct BlindBox {
    enum Currency { diamonds = 1, gold = 2, tickets = 3 };
    enum DrawKind { paid = 0, ad = 1, free = 2 };  // how the player gets a draw
    // The price of one or more draws. Tickets may pay for some of them, and `amount` for the others.
    struct Price {
        Currency pay = diamonds;
        double amount = 0;
        int tickets = 0;  // if they pay for all draws, `amount` is the same number
    };

    BlindBox(const PlainRow& look, const Json& record);
    Price price(int draws) const;            // uses the player's tickets first
    int unpaidDraws() const;                 // free draws, and draws for an ad if ads are available
    bool matchesTheme(int64_t theme) const;  // also true for the box's own id

    const PlainRow* look;  // its row in GD::manghe
    int64_t id;
    Currency pay;
    double singlePrice, tenPrice;
    int freeDraws, adDraws, untilRare;  // `untilRare`: draws until a rare prize is certain
    std::vector<int64_t> tiers[3];      // items that may be in the box, the best tier first
};

std::vector<BlindBox> blindBoxes();
const char* currencyPicture(BlindBox::Currency currency);
void updateBlindBoxDot();  // tells the hall whether a box can be opened for free or for an ad
// Credits the prizes of a draw, subtracts its price and updates the box. Call it even if the screen has closed.
void applyBlindBoxDraw(int64_t id, BlindBox::DrawKind kind, int draws, const Json& won);

namespace GD {
extern Table<PlainRow> manghe;
}
