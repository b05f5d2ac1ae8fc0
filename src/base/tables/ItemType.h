#pragma once
// BD: the kinds of items, with the numbers that the design tables (`itemTpye` in GD::items) and the servers use.

#include <string_view>

namespace BD {
enum ITEM_TYPE : int {
    _UNDEFINED = 0,
    CURRENCY = 1,
    SKIN_FIGHT = 2,
    SKIN_KILL = 3,
    SKIN_FIGHT_DEBRIS = 4,
    SKIN_KILL_DEBRIS = 5,
    GIFT = 6,
    AVATAR_FRAME = 7,
    TITLE = 8,
    BLIND_BOX = 9,
    OPTIONAL_BOX = 10,
    AVATAR = 11,
    VIP = 12,
    CHAT_EMOJI = 13,
    CHAT_BUBBLE = 14,
    PENDANT = 15,
    PENDANT_DEBRIS = 16,
    GIFT_PACK = 17,
    SNAKE_FOOD = 18,
    CHAT_TITLE = 19,
    ONLINE_BROADCASTING = 20,
    SKIN_IN = 21,  // a themed skin
    SKIN_IN_STEP_STONE = 22,
    SKIN_IN_AWAKEN_STONE = 23,
    COIN_IN = 24,
    SKIN_CLASSICAL = 25,
    SKIN_CLASSICAL_DEBRIS = 26,
    SELF_SELECTED_BOX = 27,
    TIMELY_PROPS = 28,
    OTHER = 999,
    FAMILY_ITEM = 1001,
};

// Reads the item shop's messages: "GIFT" is GIFT. Unknown names are _UNDEFINED.
ITEM_TYPE getItemTypeByString(std::string_view name);

// Whether the player opens it in the backpack to get its content.
constexpr bool isBox(int kind) { return kind == OPTIONAL_BOX || kind == GIFT_PACK || kind == SELF_SELECTED_BOX; }
}  // namespace BD
