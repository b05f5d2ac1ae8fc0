#pragma once
// The activity centre: a snake that has swallowed every event, one segment a tab, with the chosen event's page beside it.
// Pages talk to it through ActPage.

#include <map>
#include <set>
#include <vector>

#include "src/parts/windows/BaseGame.h"

class ActCenterPanel : public BaseGame {
public:
    explicit ActCenterPanel(const Json& para) : selType_(para["selType"]) {}
    void onEnter() override;
    void onExit() override;

    void updateDataList();         // the tabs afresh; a page whose event has ended goes, the caller's, too
    void end(int64_t activity);    // the server says so: its tab goes. Others may have begun
    void setTouchShow(bool show);  // while a draw plays, nothing can be touched
    bool isTouchBlocked() const;
    void showReloadButton(const BaseGame* page, bool offers);
    Node* popPanel() const { return popPanel_; }
    Json& cachedData(int64_t activity) {
        return cachedData_[activity];
    }  // what a page was told: shown at once when it is made again

private:
    struct Tab {
        int type;
        int64_t id;
        std::string title;
        Node* node = nullptr;
        BaseGame* page = nullptr;  // made when it is first chosen
    };
    void requestActivities(bool withAnimi);  // which events there are, and what waits in them; then the tabs afresh
    void findTabs();
    void showLeft();
    void showTab(size_t index);
    void clickLeft(size_t index, bool first = false);
    void bringIntoView(const Node& tab);
    void moveLight(bool slides);
    void addFrame(Tab& tab);
    void readRedDots();
    void showDot(int slot, bool on);
    void storeRedDots();
    void guide();
    void leave();

    Json selType_;  // the kind of activity that was asked for
    size_t selIndex_ = 0;
    std::vector<Tab> tabs_;
    std::map<int, bool> dots_;  // by slot
    std::map<int64_t, Json> cachedData_;
    std::set<int64_t> over_;
    Node* popPanel_ = nullptr;
    Ref<Node> itemLeft_;
    bool loaded_ = false;  // the list and the dots are there
};
