#pragma once
// The main screen of the food farm, called the board. It has the table with the dishes, and buttons that buy dishes,
// start boosts and open pop-ups. Pop-ups, guides and effects are children of `popPanel`. The events of PigData update
// the board.

#include <memory>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/pig/PigBoxes.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTable.h"

class Skeleton;

class PigPanel : public BaseGame {
public:
    PigPanel();
    void onEnter() override;
    void onExit() override;

    Node* popPanel() const { return popPanel_; }
    CheckedPtr<Node> moneyIcon() const { return node("money_icon"); }  // target of flying coins
    CheckedPtr<Node> foodMoneyIcon() const { return node("foodMoneyIcon"); }

    // Called each second; reports the farm every `syncDataMaxTime_` seconds, or at once with `force`.
    void syncDataToServer(bool force = false);

    // Steps of the guide: buy a dish, merge two of grade 1, merge two of grade 2.
    void showGuideWithStep1();
    void showGuideWithStep3(bool isFirst) { showMergeGuide(1, isFirst); }
    void showGuideWithStep9(bool isFirst) { showMergeGuide(2, isFirst); }

private:
    using Done = std::function<void()>;
    void fitScreen();
    void wireButtons();
    void listenForChanges();
    void showBoostEffect(const char* name, const std::string& gain, bool newGet);
    void everySecond();
    void everyFrame();
    void leave();

    // Displays (PigDisplays.cpp)
    void showMoney();
    void showGain(int64_t count);
    void showProgress();
    void updateBuyBtnShow();
    void updateFreeMark();
    void updateFreeFoodValue();
    void updateBtnList();
    void showDots();
    void setHC();
    void updateSpeedUp();
    void showBoostTime(const char* button, bool on, const int64_t& left, int& timer, Done eachSecond);
    void onDishDragged(std::optional<Vec2> at);

    // Buying (PigBuying.cpp)
    void clickBuy();
    void buyFoodWithMoney(int grade, int cell, Done onDone);
    void buyFoodWithAd(int grade, Done onDone);
    void requestFoodForAd(int grade, int cell, const Done& onDone);
    void buyFoodWithFoodMoney(int grade, Done onDone, int64_t cost);
    void openShop();
    void openSuperBox();
    void buySuperBox(PigPopups::Pay payment, const Done& closePopup);
    void openSpeedUp();
    void buySpeedUp(PigPopups::Pay payment, const Done& closePopup);

    // The server, a new level and the day's tasks (PigSync.cpp)
    void levelUp();
    // `announced`: the unlocked feature with a pop-up, or 0; `silent`: those without
    void celebrateLevel(int64_t foodValue, int announced, const std::vector<int>& silent);
    void unlock(int feature, const std::vector<int>& silent);
    void showUnlockedButton(int feature);
    static void checkBuyFoodTask();
    static void checkHcFoodTask();
    static void watchAdNotifyServer();

    // The guide (PigGuide.cpp)
    void guideNextStep();
    void showMergeGuide(int grade, bool isFirst);
    void requestGuideReward();

    Node *popPanel_ = nullptr, *animiPanel_ = nullptr;
    std::unique_ptr<PigTable> table_;
    std::unique_ptr<PigBoxes> boxes_;
    Skeleton* speedUpAnimi_ = nullptr;
    int syncDataIndex_ = 0, syncDataMaxTime_ = 0;  // seconds since the last report, and between two reports
    int hcTimer_ = 0, speedTimer_ = 0;
    bool isActiveCloseShow_ = false, guideCheckOver_ = false;
};
