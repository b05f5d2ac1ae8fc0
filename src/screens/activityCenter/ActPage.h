#pragma once
// A page of the activity centre. It is named as every screen is, and the table in ActPage.cpp says to which kind of
// activity it belongs; the centre makes it when its tab is first chosen, and keeps it.
//
//     class WheelPage : public ActPage {
//         using ActPage::ActPage;
//         void onEnter() override {
//             load("actCenter/wheel.csb");  // the board's whole width; the centre's snake lies over the left 236 points
//             ask("wheel_info", {}, [this](const Json& data) { show(data); });
//         }
//     };
//     Panels::Entry entry("WheelPage", [](const Json& para) { return make<WheelPage>(para); });

#include "src/features/rewards/Award.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/windows/BaseGame.h"

class ActCenterPanel;
class Reply;

// A kind of activity, by the server's number.
struct ActKind {
    enum : int {
        goldDraw = -1,
        dressValue,
        limited,
        payDaily,
        payAll,
        payOnceDaily,
        payOnce,
        costDaily = 8,
        costAll,
        mengshe = 11,
        timePacks,
        timeSkins,
        timeEffects,
        timePendants,
        turntable,
        rewardLadders,
        themedSkin,
        themedShop,
        timeBlackShop,
        timeCabin,
        rankCloud,
        spaceTimeBox,
        newYear,
        skinBlack,
        playGame,
        follow,
        timeShop = 10000  // one tab for four of them
    };
    int type;
    int slot;           // of its red dot; 0: it has none
    const char* panel;  // its page; "": there is none
    int dots;           // its number in GPD as shown and closed; 0: the page counts itself
    const char* sign;   // on its tab
};
const ActKind* actKind(int type);  // null for one that this version doesn't know

class ActPage : public BaseGame {
public:
    explicit ActPage(const Json& para, BackKey backKey = BackKey::ignored);
    virtual bool isBlank() { return false; }   // what it shows hasn't come yet
    virtual void reload() {}                   // asks for all that it shows; what is known stays until then
    virtual void onReselected() { reload(); }  // after another tab, where one may have paid or won something
    virtual void over();                       // the server says that the activity has ended

protected:
    int actType() const { return actType_; }
    int64_t activityId() const { return activityId_; }
    bool isListed() const { return isListed_; }  // among the centre's activities, and so known by its id
    // "12月20日~12月31日", from the activity's entry; its other fields are in PD::getActivityData2(activityId()).
    std::string period(const char* joint = "~") const;
    void showActivityRules(std::vector<RulesPart> parts);  // after the activity's time

    // The player's diamonds in the layout's "diamond", always up to date: a tap on them, or on their plus, leads to the shop.
    void showDiamonds(const std::string& purse = "corner/diamond", std::function<void()> tapped = {});
    void showDot(bool on) const;                          // on its tab, and so on the centre's entrance in the hall
    Node* extendToBottom(const std::string& list) const;  // on any screen
    Node* popups();                                       // where pop-ups stand, over the whole centre
    void blockTouches(bool on);                           // nothing can be touched while a draw plays
    void leaveCentre();                                   // for another screen
    void showReloadButton(bool offers);                   // while the page is blank: `accept` does
    Json& cachedData();                                   // the page's data, which outlives it while the centre is open
    // What waits for the player here, a flag for each tab of the page, as the centre was told: the page keeps it true.
    // Null: the centre was told nothing.
    Json* redDotFlags() const;
    void openGoldDraw();

    // What the page shows, asked for under its activity's id. Failures are told; nobody is called then. The player waits
    // only while the page is blank.
    void requestData(const std::string& link, Json params, std::function<void(const Json& data)> then,
                     bool withAnimi = true);
    // A button that claims or buys, under the activity's id. Its end is told as `accept` does; `refused` comes after that.
    void claim(Node* button, const std::string& link, Json params, AM::ClaimAwardPara para);
    // Of a reply: it went well. Else the player reads why not, and when the activity has ended, its tab goes, and the
    // page with it: nothing may follow. `asked`: for what is shown, not for a claim.
    bool checkReply(const Reply& reply, bool asked = false);

private:
    ActCenterPanel* centre();
    int actType_;
    int64_t activityId_;
    bool isListed_;
    Weak<ActCenterPanel> centre_;
};
