#pragma once
// The farm's pop-ups, as the board opens them: each comes into the board's layer for them and hands back what the player
// has chosen. Requests that change the board (purchases, boosts, boxes) are the board's own: it gets an order and
// answers `done` once that has succeeded, which closes the pop-up.
//
// What needs nothing from the board is opened by its name, into `layer()`: PigRulePanel, PigExchangePanel, PigLunPanPanel,
// PigTaskPanel, PigHandbookPanel.

#include <cstdint>
#include <functional>
#include <string>

class Node;

namespace PigPopups {
using Callback = std::function<void()>;
Node* layer();                                   // the board's; without one, where pop-ups stand
enum class Pay : int { foodValue = 0, ad = 1 };  // as requests have it
using Order = std::function<void(Pay with, Callback done)>;

// --- A grade rises
void showLevelUp(int before, Callback closed);  // a new farm level: two foods of `before` become one of the next
// A better food for an advert. `then` gets what is to be placed; `watched`: the offer was taken.
void offerFreeLevelUp(int grade, int offered, bool byMerge, std::function<void(bool watched, int grade)> then);
void showFeatureUnlock(int feature, Callback closed);

// --- Boosts
void showSpeedUp(Order order);
void showAutoMerge(std::function<void(int64_t seconds)> granted);
void showOfflineGold(int64_t gold);  // the pop-up credits its bonus only

// --- Boxes
enum class HighBox : int { plain = 1, juniorBoxes = 2 };
void askHighBox(std::function<void(HighBox)> then);
void showSuperBox(Order order);

// --- Food value and other awards
enum class RewardChoice : int { once = 1, twice = 2 };
// `page`: the occasion's number in GPD, 0 for none. `into`: another layer than the board's.
void showFoodValue(int64_t amount, std::function<void(RewardChoice)> then, int page = 0, Node* into = nullptr);
// What the board has been granted: credited as it is, or for an advert with what `again` grants. `paid` gets all of it,
// `then` follows in any case.
void offerDoubleFoodValue(
    Node* board, int64_t value, int page, const char* again,
    std::function<void(int64_t all, bool doubled)> paid = [](int64_t, bool) {}, Callback then = [] {});
void showFreeFoodValue(Callback granted);
enum class Award : int { foodValue = 1, gold, speedUp, juniorBoxes };  // the types of PigTool::showGetAwardPanel

// --- The shop and the help
enum class BuyWith : int { gold = 1, foodValue, ad };
using Buy = std::function<void(BuyWith with, int grade, Callback placed, int64_t foodValue)>;
void showShop(Buy buy);
void showHelp(Callback freeFoodValueGranted);
}  // namespace PigPopups
