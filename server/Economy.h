#pragma once
// Reads all rewards and prices from economy.json. A feature names an amount by its path. An unknown path throws, so
// that a typing error never becomes a reward of nothing. Read the amounts into constants at the top of the feature's
// file. Then the program reports an unknown path when it starts.
//
//     const Goods kWon = Economy::goods("match.team.won");
//     const int64_t kNamePrice = Economy::amount("profile.name");
//
// The value of goods is measured in diamonds. One diamond is worth 100 gold. An event pays an active player goods worth
// about 8 diamonds a day, one third each in gold, diamonds and items.

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/io/Json.h"
#include "server/Goods.h"

namespace Economy {
const Json& at(std::string_view path);
int64_t amount(std::string_view path);
Goods goods(std::string_view path);  // from a text such as "6,500;4,20"
// From a list that begins with quality 1. The list's last entry is also for all higher qualities.
int64_t ofQuality(std::string_view path, int quality);
}  // namespace Economy

std::vector<int64_t> numbersIn(std::string_view text);  // all numbers in a text, whatever separates them
Goods goodsIn(std::string_view text);                   // from "id,count;id,count"

// --- Items from the game's table `items`
int qualityOf(int item);         // 1 if it is unknown
int64_t worthOf(const Goods&);   // in diamonds; at least 1
int64_t dressValueOf(int item);  // what owning the item adds to the dress value; 0 if it can't be worn
