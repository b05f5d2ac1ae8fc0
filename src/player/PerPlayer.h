#pragma once
// What the game keeps over a new login of the same player, as after a lost connection. Another player begins with nothing.
//
//     OfPlayer<Json> waiting;
//     waiting().set(mode, trial);

#include <string>

#include "engine/scene/Node.h"
#include "src/base/hub/MainScene.h"
#include "src/player/User.h"

template <class T>
class PerPlayer {
public:
    T& operator()() {
        if (!isValid(game_) || (PD::user.accid != player_ && !PD::isLoggingIn())) {
            game_ = Weak<Node>(MainScene::root());
            player_ = PD::user.accid;
            value_ = {};
        }
        return value_;
    }

private:
    Weak<Node> game_;
    std::string player_;
    T value_;
};
