#pragma once
// The board of the food farm: the table, its gold and level above, what is bought and boosted below, ways to the other
// windows around. Windows, guides and effects stand in `popPanel`. It holds no farm data: that is PigData's, whose events
// draw it anew.

#include <memory>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/pig/PigBoxes.h"
#include "src/screens/pig/PigTable.h"

class Skeleton;

class PigPanel : public BaseGame {
public:
    PigPanel();
    void onEnter() override;
    void onExit() override;

    Node* popPanel() const { return popPanel_; }
    Node* moneyIcon() const { return node("money_icon").get(); }  // where coins fly to
    Node* foodMoneyIcon() const { return node("foodMoneyIcon").get(); }

    void syncDataToServer(bool force = false);  // a second of the periodic sync, or one at once

    // The guide: buy a dish; drag two of that grade together.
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
    void showBoostTime(const char* button, bool on, const int64_t& left, int& timer, Done each);
    void onDishDragged(std::optional<Vec2> at);

    // Buying (PigBuying.cpp)
    void clickBuy();
    void buyFoodWithMoney(int grade, int cell, Done done);
    void buyFoodWithAd(int grade, Done done);
    void buyFoodWithFoodMoney(int grade, Done done, int64_t cost);
    void openShop();
    void openSuperBox();
    void openSpeedUp();

    // The server, a new level and the day's tasks (PigSync.cpp)
    void levelUp();
    void unlock(int feature, const std::vector<int>& silent);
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
    int syncDataIndex_ = 0, syncDataMaxTime_ = 0;
    int hcTimer_ = 0, speedTimer_ = 0;
    bool isActiveCloseShow_ = false, guideCheckOver_ = false;
};
