#pragma once
// The base class of the activity centre's pages. A page registers like any other screen. The table in ActPage.cpp says
// which page belongs to which kind of activity. The centre creates a page when its tab is first chosen, and keeps it.
//
//     class WheelPage : public ActPage {
//         using ActPage::ActPage;
//         void onEnter() override {
//             load("actCenter/wheel.csb"); // as wide as the screen; the tabs cover the left 236 points
//             requestData("wheel_info", {}, [this](const Json& data) { show(data); });
//         }
//     };
//     Panels::Entry entry("WheelPage", [](const Json& para) { return make<WheelPage>(para); });

#include "src/features/rewards/Award.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/windows/BaseGame.h"

class ActCenterPanel;
class Reply;

// A kind of activity.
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
        timeShop = 10000  // the common tab of timeSkins, timeEffects and timePendants
    };
    int type;           // the server's number, as in the list above
    int redDotSlot;     // number of its red dot in UPDATE_ACTCENTER_REDPOINT; 0: it has none
    const char* panel;  // name of its page; empty: this version has none
    // Number in GPD under which the centre reports that the page was shown or closed. 0: it doesn't.
    int analyticsPage;
    const char* tabIcon;  // the picture on its tab: "centre/sign-" and this name
};
const ActKind* actKind(int type);  // returns null if this version doesn't know the type

class ActPage : public BaseGame {
public:
    explicit ActPage(const Json& para, BackKey backKey = BackKey::ignored);
    virtual bool isBlank() { return false; }  // whether it has no data to show yet
    virtual void reload() {}                  // loads its data again; the old ones stay until the reply
    // Called when the player returns from another tab, where he may have paid or won something.
    virtual void onReselected() { reload(); }
    virtual void markEnded();  // called when the server says that the activity has ended

protected:
    int actType() const { return actType_; }
    int64_t activityId() const { return activityId_; }
    // Returns whether the server's list contains the activity. If so, requests contain its id.
    bool isListed() const { return isListed_; }
    // Returns the activity's time, such as "12月20日~12月31日". PD::getActivityData2(activityId()) has the other fields of
    // its entry.
    std::string period(const char* separator = "~") const;
    void showActivityRules(std::vector<RulesPart> parts);  // shows the activity's time, then these rules

    // Keeps the player's diamonds in the layout's node `counter` up to date. A tap on the node or on its plus calls
    // `onTapped` and opens the shop.
    void showDiamonds(const std::string& counter = "corner/diamond", std::function<void()> onTapped = {});
    void showDot(bool on) const;  // on the page's tab; for some kinds, also on the centre's button in the hall
    Node* extendToBottom(const std::string& list) const;  // stretches a list to the lower edge of the screen
    Node* popups();                                       // parent for the page's pop-ups, which cover the whole centre
    void blockTouches(bool on);                           // while a draw is animated
    void leaveCentre();                                   // closes the centre, because another screen has opened
    void showReloadButton(bool on);                       // `checkReply` shows it while the page is blank
    Json& cachedData();  // data that stay until the centre closes, even if the page is removed
    // The activity's entry in the record of all red dots: a flag for each tab of the page. The page must keep it up to
    // date. Null if the server has sent none.
    Json* redDotFlags() const;
    void openGoldDraw();

    // Requests what the page shows, and passes it to `onData`. After a failure, the player gets a toast, and `onData`
    // isn't called. A loading overlay appears only while the page is blank.
    void requestData(const std::string& link, Json params, std::function<void(const Json& data)> onData,
                     bool withAnimi = true);
    // Claims or buys something when `button` is tapped, as AM::claimAward does. A failure goes to `checkReply` and then
    // to `para.onRefused`, unless the activity has ended.
    void claim(Node* button, const std::string& link, Json params, AM::ClaimAwardPara para);
    // Returns whether the request succeeded. If not, a toast tells the player why. If the activity has ended, most
    // pages are then removed with their tabs, so the caller must return at once. With `isLoad` (the request was for
    // data, not a claim), some pages stay that a claim would remove.
    bool checkReply(const Reply& reply, bool isLoad = false);

private:
    ActCenterPanel* centre();
    int actType_;
    int64_t activityId_;
    bool isListed_;
    Weak<ActCenterPanel> centre_;
};
