#pragma once
// The window of the carnival, with six tabs. Its pages report coins, wishes and tasks to it by events.

#include <deque>

#include "src/parts/lists/TabRow.h"
#include "src/parts/windows/BaseGame.h"

namespace TM {
// `value` is the number of coins or, with `add`, its change.
inline constexpr const char* UPDATE_HAPPY_COIN = "UPDATE_HAPPY_COIN";
inline constexpr const char* UPDATE_HAPPY_ORDER = "UPDATE_HAPPY_ORDER";  // an order is new or has changed
inline constexpr const char* UPDATE_WISH_COUNT = "UPDATE_WISH_COUNT";    // wishes left today
inline constexpr const char* UPDATE_TASK_COUNT = "UPDATE_TASK_COUNT";    // tasks whose points can be claimed
}  // namespace TM

// `loadData` shows the data each time they have been loaded.
class CarnivalPage : public BaseGame {
public:
    virtual void loadData(const Json& data) = 0;
};

class SnakeCarnival : public BaseGame {
public:
    enum Tab { home = 1, rank, shop, task, wish, orders };
    static CheckedPtr<SnakeCarnival> of(Node* node);  // the window that contains `node`

    void onEnter() override;
    void changeTab(int tab);
    double happyCoin() const { return happyCoin_; }
    void reloadCoins();                           // called when it is uncertain whether something was paid
    void loadPage(int tab);                       // loads the page's data, and creates the page if necessary
    Node* popPanel() const { return popPanel_; }  // parent of the popups, above all tabs

private:
    struct Notice {
        std::string nickname, goods;
    };
    void fitScreen();
    void request();
    void showIndex(const Json& data);
    void addNotice(const Notice& notice);
    void startNotice(const Notice& notice);
    void showTabs(bool isNewTab);
    void showPage();
    CheckedPtr<Node> pageOf(int tab) const;
    void addPage(int tab, const Ref<BaseGame>& page);
    void updateRedDots();

    // state_: PD::carnival.state at the last update
    int tab_ = home, wishesLeft_ = 0, claimableTasks_ = 0, state_ = -1;
    TabRow tabs_;
    double happyCoin_ = 0;
    bool noticeRunning_ = false;
    std::deque<Notice> notices_;  // shown in turn; a notice that was shown goes to the end
    Node* popPanel_ = nullptr;
};

Ref<CarnivalPage> makeCarnivalRank();
Ref<CarnivalPage> makeCarnivalShop();
Ref<CarnivalPage> makeCarnivalTasks();
Ref<CarnivalPage> makeCarnivalWishes();
Ref<BaseGame> makeCarnivalOrders();
