#pragma once
// Sets the dress level, which rises with the skins and clothes that the player gets, and finds its icon.

#include <optional>
#include <string>
#include <vector>

namespace PD {
void setFashionData(std::optional<int> dressLv, std::optional<double> dressVal,
                    std::optional<std::vector<int>> newIconLv = {});
// Returns the icon's number for a level: 3 means "fashionIcon3_2.png", for example.
int getFashionIcon(std::optional<int> lv);

// Returns the highest number up to `number` for which the picture `stem` + number is loaded, at least 1.
int highestPicture(const std::string& stem, int number);
}  // namespace PD
