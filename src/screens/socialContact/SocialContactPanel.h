#pragma once
// The relations window, and the base class of its pages.

#include <map>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/userInfo/GiftSender.h"

class SocialContactPanel;

class SocialPage : public BaseGame {
public:
    explicit SocialPage(SocialContactPanel& window) : window_(window) {}
    virtual int selIndex() const { return 1; }  // the tab that is chosen within the page, from 1
    virtual void setSelectTag(int) {}

protected:
    // The window that holds the page. The page opens its popups there, so that they close with the window.
    SocialContactPanel& window_;
};

class SocialContactPanel : public BaseGame {
public:
    enum Tab { relations = 1, board = 3, achievements = 5 };
    explicit SocialContactPanel(const Json& para);
    void onEnter() override;

    void clickLeft(int tab);
    SocialPage* page(int tab) const;
    static int analyticsPage(int tab, int pageTab);  // number of a page's inner tab in the analytics; 0: none

private:
    void showDots();
    void leave();

    int selIndex_, pageTab_ = 1;
    std::map<int, SocialPage*> pages_;  // created when the player first chooses their tab
    GiftSender giftSender_;
};

Ref<SocialPage> makeIntimacyPanel(SocialContactPanel& window);
Ref<SocialPage> makeIntimacyRankPanel(SocialContactPanel& window);
Ref<SocialPage> makeIntimacyTaskPanel(SocialContactPanel& window);
