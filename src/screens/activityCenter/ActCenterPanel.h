#pragma once
// The activity centre: a list of tabs, one for each running activity, and beside it the page of the chosen one. The
// tabs look like the segments of a snake. Pages use this class through ActPage.

#include <map>
#include <set>
#include <vector>

#include "src/parts/windows/BaseGame.h"

class ActCenterPanel : public BaseGame {
public:
    explicit ActCenterPanel(const Json& para) : selType_(para["selType"]) {}
    void onEnter() override;
    void onExit() override;

    // Rebuilds the tabs. Removes the pages of activities that have ended, perhaps also the caller.
    void updateDataList();
    void onActivityEnded(int64_t activity);  // removes its tab, and loads the list again, because others may have begun
    void setTouchShow(bool show);            // true: blocks all touches
    bool isTouchBlocked() const;
    void showReloadButton(const BaseGame* page, bool on);  // only if this page is open
    Node* popPanel() const { return popPanel_; }
    // Data that a page has loaded, so that it can show them at once when it is created again. `activity` is an id, or
    // the type of a page without an id.
    Json& cachedData(int64_t activity) { return cachedData_[activity]; }

private:
    struct Tab {
        int type;
        int64_t id;
        std::string title;
        CheckedPtr<Node> node;
        BaseGame* page = nullptr;  // created when the tab is first chosen
    };
    void requestActivities(bool withAnimi);  // loads the activities and their red dots, then rebuilds the tabs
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

    Json selType_;  // the kind of activity that the caller wants to see
    size_t selIndex_ = 0;
    std::vector<Tab> tabs_;
    std::map<int, bool> dots_;  // red dots, by their slots in ActKind
    std::map<int64_t, Json> cachedData_;
    std::set<int64_t> endedActivities_;
    Node* popPanel_ = nullptr;
    Ref<Node> itemLeft_;
    bool loaded_ = false;  // the requests for the activities and their red dots have ended
};
