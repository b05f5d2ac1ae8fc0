#pragma once
// An item in the game server's messages, such as a price or a reward. The bag uses BD::BagItem instead.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/io/Json.h"

struct Item;

struct ItemVO {
    int64_t itemId = 0, itemNum = 0;
    int64_t limit = -1;  // when it expires, by the server's clock; -1: never
    int itemType = 0;
    bool showInbag = false;
    std::vector<ItemVO> serialNo;
    const Item* config = nullptr;  // the item's row in GD::items

    static std::optional<ItemVO> decode(const Json& entry);      // none if the item is not in GD::items
    static std::vector<ItemVO> decodeList(const Json& entries);  // leaves out such items
};
