#pragma once
// PD: the dress level, which grows with all that the player wears, and its icon.

#include <optional>
#include <string>
#include <vector>

namespace PD {
void setFashionData(std::optional<int> dressLv, std::optional<double> dressVal,
                    std::optional<std::vector<int>> newIconLv = {});
// Of "fashionIcon3_2.png" the 3.
int getFashionIcon(std::optional<int> lv);

// The highest number up to `number` for which the picture `stem` + number is loaded; 1 at least.
int highestPicture(const std::string& stem, int number);
}  // namespace PD
