/*
 * Turns entries of server messages into ItemVO values that always have a config, since entries
 * with an unknown item are logged and left out. The two functions call each other, because an
 * entry's serialNo is itself a list of entries.
 */
#include "src/parts/bag/ItemVO.h"

#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"

std::optional<ItemVO> ItemVO::decode(const Json& entry) {
    const Item* config = GD::items[entry["itemId"].integer(-1)];
    if (!config) {
        AM::printLog(entry, "道具数据错误");
        return {};
    }
    return ItemVO{.itemId = config->id,
                  .itemNum = entry["itemNum"].integer(),
                  .limit = entry["limit"].integer(-1),
                  .itemType = int(entry["itemType"].integer()),
                  .showInbag = entry["showInbag"].flag(),
                  .serialNo = decodeList(entry["serialNo"]),
                  .config = config};
}

std::vector<ItemVO> ItemVO::decodeList(const Json& entries) {
    std::vector<ItemVO> items;
    for (const Json& entry : entries) {
        if (auto item = decode(entry)) items.push_back(std::move(*item));
    }
    return items;
}
