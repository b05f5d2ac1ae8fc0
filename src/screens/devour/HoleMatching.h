#pragma once
// On the way into a match of the black hole: the strip with its clock, the matching screen above the room that has asked,
// and the road to the match once its room is there.
//
//     matching_.build(this, {.own = true});
//     onTap("btn_start", [this] { matching_.request(); });

#include "src/screens/devour/DevourRoomInfoPanel.h"
#include "src/screens/group/MatchingBar.h"
#include "src/screens/group/Rooms.h"

class HoleMatching {
public:
    struct Para {
        bool own = false;  // only what was asked for here counts; else the whole team's
        std::function<void(const Json& message)> onCanceled;
        std::function<void()> onChanged;  // the strip has come or gone
    };
    void build(Node* screen, Para para);  // its layout holds the strip, "matching"
    void startSearch();                   // or the practice begins
    void cancel() const;
    void cancelOwnSearch() const;  // the screen goes: what it has asked for is called off, also when no answer has come
    bool isRunning() const { return bar_.isRunning(); }

    // The first match that one plays alone is the practice. With friends there is none yet.
    static bool needsPractice();
    static bool startPracticeIfDue();  // begins it; false: it isn't due

private:
    void onSearchStarted(const Json& message);
    void onSearchCancelled(const Json& message);
    void onRoomCreated(const Json& room);
    void end();
    bool isRoomInfoOpen() const { return info_ && info_->isValid(); }

    Node* screen_ = nullptr;
    Para para_;
    MatchingBar bar_;
    Weak<DevourRoomInfoPanel> info_;
    bool searchRequested_ = false, enteringMatch_ = false;
};
