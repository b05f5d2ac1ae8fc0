#pragma once
// Opens the farm's pop-ups above the board, and passes on what the player chooses in them. The board itself sends the
// requests that change the table (purchases, boosts, boxes): a pop-up calls its `Order`, and the board calls `onDone`
// after success, which closes the pop-up.
//
// Some pop-ups need nothing from the board. They are opened by name, in `layer()`: PigRulePanel, PigExchangePanel,
// PigLunPanPanel, PigTaskPanel, PigHandbookPanel.

#include <cstdint>
#include <functional>
#include <string>

class Node;

namespace PigPopups {
using Callback = std::function<void()>;
Node* layer();                                   // the board's `popPanel`, or the general layer for pop-ups
enum class Pay : int { foodValue = 0, ad = 1 };  // the numbers that requests send
using Order = std::function<void(Pay payment, Callback onDone)>;

// --- Better dishes
void showLevelUp(int before, Callback onClosed);  // a new level of the farm; `before`: the previous level
// Offers a better dish for an ad. `onChosen` gets the grade of the dish to place, and whether the player has watched
// the ad.
void offerFreeLevelUp(int grade, int offered, bool byMerge, std::function<void(bool watched, int grade)> onChosen);
void showFeatureUnlock(int feature, Callback onClosed);

// --- Boosts
void showSpeedUp(Order order);
void showAutoMerge(std::function<void(int64_t seconds)> onGranted);
void showOfflineGold(int64_t gold);  // the gold has been credited; the pop-up adds only the bonus for an ad

// --- Boxes
enum class HighBox : int { plain = 1, juniorBoxes = 2 };
void askHighBox(std::function<void(HighBox)> onChosen);
void showSuperBox(Order order);

// --- Food value and other awards
enum class RewardChoice : int { once = 1, twice = 2 };
// `page`: number in the analytics, or 0. `into`: the parent, if it isn't `layer()`.
void showFoodValue(int64_t amount, std::function<void(RewardChoice)> onChosen, int page = 0, Node* into = nullptr);
// For food value that the server has already granted. The player may double it for an ad. The link `doubleLink` then
// grants as much again. `onCredited` gets the credited total. `onDone` is always called at the end.
void offerDoubleFoodValue(
    Node* board, int64_t value, int page, const char* doubleLink,
    std::function<void(int64_t total, bool doubled)> onCredited = [](int64_t, bool) {}, Callback onDone = [] {});
void showFreeFoodValue(Callback onGranted);
enum class Award : int { foodValue = 1, gold, speedUp, juniorBoxes };  // the types of PigTool::showGetAwardPanel

// --- The shop and the help
enum class BuyWith : int { gold = 1, foodValue, ad };
// `onPlaced` must be called when the dish is on the table. `foodValue`: the price, if it is paid with food value.
using Buy = std::function<void(BuyWith payment, int grade, Callback onPlaced, int64_t foodValue)>;
void showShop(Buy buy);
void showHelp(Callback onFreeFoodValueGranted);
}  // namespace PigPopups
