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
        std::function<void(const Json& message)> canceled;
        std::function<void()> changed;  // the strip has come or gone
    };
    void build(Node* screen, Para para);  // its layout holds the strip, "matching"
    void request();                       // or the practice begins
    void cancel() const;
    void forget() const;  // the screen goes: what it has asked for is called off, also when no answer has come
    bool running() const { return bar_.running(); }

    // The first match that one plays alone is the practice. With friends there is none yet.
    static bool learns();
    static bool learn();  // begins it; false: it isn't due

private:
    void matched(const Json& message);
    void stopped(const Json& message);
    void created(const Json& room);
    void end();
    bool covered() const { return info_ && info_->there(); }

    Node* screen_ = nullptr;
    Para para_;
    MatchingBar bar_;
    Weak<DevourRoomInfoPanel> info_;
    bool asked_ = false, leaving_ = false;
};
