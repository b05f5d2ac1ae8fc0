#pragma once
// Keeps a value for the player who is logged in. It survives a new login of the same player, as after a lost
// connection. For another player, it is reset.
//
//     PerPlayer<Json> savedTrials;
//     savedTrials().set(mode, trial);

#include <string>

#include "engine/scene/Node.h"
#include "src/base/hub/MainScene.h"
#include "src/player/User.h"

template <class T>
class PerPlayer {
public:
    T& operator()() {
        if (!isValid(rootView_) || (PD::user.accid != player_ && !PD::isLoggingIn())) {
            rootView_ = Weak<Node>(MainScene::root());
            player_ = PD::user.accid;
            value_ = {};
        }
        return value_;
    }

private:
    Weak<Node> rootView_;
    std::string player_;
    T value_;
};
