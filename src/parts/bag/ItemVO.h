#pragma once
// An item as the game server's messages carry it: in prices, rewards, task lists. The bag itself keeps its own records.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/io/Json.h"

struct Item;

struct ItemVO {
    int64_t itemId = 0, itemNum = 0;
    int64_t limit = -1;  // when it runs out, by the server's clock; -1: never
    int itemType = 0;
    bool showInbag = false;
    std::vector<ItemVO> serialNo;
    const Item* config = nullptr;  // its row of GD::items

    static std::optional<ItemVO> decode(const Json& entry);      // none for an item that is not configured
    static std::vector<ItemVO> decodeList(const Json& entries);  // leaves those out
};
