#pragma once
// The relations window and what its pages know of it.

#include <map>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/userInfo/GiftSender.h"

class SocialContactPanel;

class SocialPage : public BaseGame {
public:
    explicit SocialPage(SocialContactPanel& window) : window_(window) {}
    virtual int selIndex() const { return 1; }  // its own tab
    virtual void setSelectTag(int) {}

protected:
    SocialContactPanel& window_;  // which holds the page. What the page opens stands there, too, and closes with it
};

class SocialContactPanel : public BaseGame {
public:
    enum Tab { relations = 1, board = 3, achievements = 5 };
    explicit SocialContactPanel(const Json& para);
    void onEnter() override;

    void clickLeft(int tab);
    SocialPage* page(int tab) const;
    static int analyticsPage(int tab, int ofPage);  // of a page's tab in the analytics; 0: none

private:
    void showDots();
    void leave();

    int selIndex_, pageTab_ = 1;
    std::map<int, SocialPage*> pages_;  // made when they are first chosen
    GiftSender giftSender_;
};

Ref<SocialPage> makeIntimacyPanel(SocialContactPanel& window);
Ref<SocialPage> makeIntimacyRankPanel(SocialContactPanel& window);
Ref<SocialPage> makeIntimacyTaskPanel(SocialContactPanel& window);
