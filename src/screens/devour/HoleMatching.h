#pragma once
// The search for a match of the black hole. Shows a bar with the time, and the screen on which the player waits. Opens
// the match when the server has created it.
//
//     matching_.build(this, {.onlyOwnSearch = true});
//     onTap("btn_start", [this] { matching_.startSearch(); });

#include "src/screens/devour/DevourRoomInfoPanel.h"
#include "src/screens/group/MatchingBar.h"
#include "src/screens/group/Rooms.h"

class HoleMatching {
public:
    struct Para {
        bool onlyOwnSearch = false;  // ignores searches that other members of the team have started
        std::function<void(const Json& message)> onCanceled;
        std::function<void()> onChanged;  // called when the bar has appeared or disappeared
    };
    void build(Node* screen, Para para);  // the screen's layout contains the bar, "matching"
    void startSearch();                   // or the practice match, if it is due
    void cancel() const;
    // Call this when the screen closes. Also cancels a search that the server hasn't confirmed yet.
    void cancelOwnSearch() const;
    bool isRunning() const { return bar_.isRunning(); }

    // The practice match replaces the first match that a player starts alone. A team with others doesn't get it.
    static bool needsPractice();
    static bool startPracticeIfDue();  // returns false if it isn't due

private:
    void onSearchStarted(const Json& message);
    void onSearchCancelled(const Json& message);
    void onRoomCreated(const Json& room);
    void endSearch();
    bool isRoomInfoOpen() const { return info_ && info_->isValid(); }

    Node* screen_ = nullptr;
    Para para_;
    MatchingBar bar_;
    Weak<DevourRoomInfoPanel> info_;
    bool searchRequested_ = false, enteringMatch_ = false;
};
