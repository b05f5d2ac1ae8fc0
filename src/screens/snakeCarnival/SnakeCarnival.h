#pragma once
// The carnival's window: six tabs, the carnival coins, and the layer over all of it where its pop-ups stand. Its pages tell
// it by events what they have counted.

#include <deque>

#include "src/parts/lists/TabRow.h"
#include "src/parts/windows/BaseGame.h"

namespace TM {
inline constexpr const char* UPDATE_HAPPY_COIN = "UPDATE_HAPPY_COIN";    // {value, add}
inline constexpr const char* UPDATE_HAPPY_ORDER = "UPDATE_HAPPY_ORDER";  // there is another order, or one has changed
inline constexpr const char* UPDATE_WISH_COUNT = "UPDATE_WISH_COUNT";    // wishes left today
inline constexpr const char* UPDATE_TASK_COUNT = "UPDATE_TASK_COUNT";    // tasks whose points can be claimed
}  // namespace TM

// A page of the window, which fills it when its data have come.
class CarnivalPage : public BaseGame {
public:
    virtual void loadData(const Json& data) = 0;
};

class SnakeCarnival : public BaseGame {
public:
    enum Tab { home = 1, rank, shop, task, wish, orders };
    static CheckedPtr<SnakeCarnival> of(Node* node);  // that it stands in

    void onEnter() override;
    void changeTab(int tab);
    double happyCoin() const { return happyCoin_; }
    void reloadCoins();      // afresh, when nobody knows whether something was paid
    void loadPage(int tab);  // its page appears with its data, or stands there already and takes new ones
    Node* popPanel() const { return popPanel_; }

private:
    struct Notice {
        std::string nickname, goods;
    };
    void fitScreen();
    void request();
    void showIndex(const Json& data);
    void addNotice(const Notice& notice);
    void startNotice(const Notice& notice);
    void showTabs(bool another);
    void showPage();
    Node* pageOf(int tab) const;
    void addPage(int tab, const Ref<BaseGame>& page);
    void updateRedDots();

    int tab_ = home, wishesLeft_ = 0, claimableTasks_ = 0, state_ = -1;
    TabRow tabs_;
    double happyCoin_ = 0;
    bool noticeRunning_ = false;
    std::deque<Notice> notices_;  // those that wait
    Node* popPanel_ = nullptr;
};

Ref<CarnivalPage> makeCarnivalRank();
Ref<CarnivalPage> makeCarnivalShop();
Ref<CarnivalPage> makeCarnivalTasks();
Ref<CarnivalPage> makeCarnivalWishes();
Ref<BaseGame> makeCarnivalOrders();
