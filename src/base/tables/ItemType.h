#pragma once
// BD: the kinds of items, with the numbers that the design tables (`itemTpye` in GD::items) and the servers use.

#include <string_view>

namespace BD {
enum ITEM_TYPE : int {
    _UNDEFINED = 0,
    CURRENCY = 1,  // gold and diamonds
    SKIN_FIGHT = 2,
    SKIN_KILL = 3,  // a kill effect
    SKIN_FIGHT_DEBRIS = 4,
    SKIN_KILL_DEBRIS = 5,
    GIFT = 6,  // for another player
    AVATAR_FRAME = 7,
    TITLE = 8,
    BLIND_BOX = 9,
    OPTIONAL_BOX = 10,  // with random contents
    AVATAR = 11,
    VIP = 12,  // time without ads
    CHAT_EMOJI = 13,
    CHAT_BUBBLE = 14,
    PENDANT = 15,
    PENDANT_DEBRIS = 16,
    GIFT_PACK = 17,             // with fixed contents
    SNAKE_FOOD = 18,            // for the pet snake
    CHAT_TITLE = 19,            // beside the name in the chat, shared with a friend
    ONLINE_BROADCASTING = 20,   // a gong that tells all players when its owner comes online
    SKIN_IN = 21,               // a themed skin
    SKIN_IN_STEP_STONE = 22,    // stones that improve skins
    SKIN_IN_AWAKEN_STONE = 23,  // dragon coins, for the themed skins' wheel
    COIN_IN = 24,               // time coins and colourful diamonds
    SKIN_CLASSICAL = 25,        // a skin of the classic mode
    SKIN_CLASSICAL_DEBRIS = 26,
    SELF_SELECTED_BOX = 27,  // the player chooses the contents
    TIMELY_PROPS = 28,       // revive cards that expire, and items for temporary events
    OTHER = 999,
    FAMILY_ITEM = 1001,  // family coins
};

// Reads the item shop's messages: "GIFT" is GIFT. Unknown names are _UNDEFINED.
ITEM_TYPE getItemTypeByString(std::string_view name);

// Whether the player opens it in the backpack to get its content.
constexpr bool isBox(int kind) { return kind == OPTIONAL_BOX || kind == GIFT_PACK || kind == SELF_SELECTED_BOX; }
}  // namespace BD
