#pragma once
// What everything earns and costs. All amounts stand in economy.json; a feature names the one it needs by its path, and
// one that isn't there throws, so that no reward is ever nothing by mistake. Best it stands at the head of the feature: then
// the program tells as it starts.
//
//     const Goods kWon = Economy::goods("match.team.won");
//     const int64_t kNamePrice = Economy::amount("profile.name");
//
// The measure is worth: 1 diamond is 100 gold. An event pays a keen player goods worth some 8 diamonds a day, a third each
// in gold, diamonds and things.

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/io/Json.h"
#include "server/Goods.h"

namespace Economy {
const Json& at(std::string_view path);
int64_t amount(std::string_view path);
Goods goods(std::string_view path);  // written there as "id,count;id,count"
int64_t ofQuality(std::string_view path,
                  int quality);  // of a list, which begins with quality 1; its last holds for all above
}  // namespace Economy

std::vector<int64_t> numbersIn(std::string_view text);  // whatever stands between them
Goods goodsIn(std::string_view text);                   // "6,700;4,2"

// --- Items, as the game's own table has them
int qualityOf(int item);         // 1 when it is unknown
int64_t worthOf(const Goods&);   // in diamonds: what a shop asks for it, in whatever it takes
int64_t dressValueOf(int item);  // what wearing or owning it adds to the dress value; 0 for what is not worn
