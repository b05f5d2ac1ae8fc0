/*
 * Answers the farm's calls for pop-ups without opening any: where a caller waits for a choice it
 * gets the plain one, elsewhere mostly a tip appears. The callbacks run before the function
 * returns, so callers must have their state ready beforehand.
 */
#include "src/app/Panel/pig/PigPopups.h"

#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Tools/Languages.h"

// Until a pop-up is there, the plain choice is taken.
namespace PigPopups {
void showLevelUp(int, Then closed) { closed(); }
// Declines and hands the grade back unchanged.
void offerFreeLevelUp(int grade, int, bool, std::function<void(bool, int)> then) { then(false, grade); }
void showFeatureUnlock(int, Then closed) { closed(); }

void showSpeedUp(Order) { TipMg::showTip(LG::willCome); }
void showAutoMerge(std::function<void(int64_t)>) { TipMg::showTip(LG::willCome); }
void showOfflineGold(double) {}

void askHighBox(std::function<void(HighBox)> then) { then(HighBox::plain); }
void showSuperBox(Order) { TipMg::showTip(LG::willCome); }

void showFoodValue(int64_t, std::function<void(Take)> then, int, Node*) { then(Take::once); }
void showFreeFoodValue(Then) { TipMg::showTip(LG::willCome); }
void showAward(Award, const std::string&, Then closed) {
    // Tested first, so a caller may pass an empty callback here.
    if (closed) closed();
}

void showShop(Buy) { TipMg::showTip(LG::willCome); }
void showHelp(Then) { TipMg::showTip(LG::willCome); }
}  // namespace PigPopups
