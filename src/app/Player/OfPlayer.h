#pragma once
// What the game keeps over a new login of the same player, as after a lost connection. Another player begins with nothing.
//
//     OfPlayer<Json> waiting;
//     waiting().set(mode, trial);

#include <string>

#include "engine/scene/Node.h"
#include "src/app/Player/User.h"
#include "src/app/views/MainScene.h"

template <class T>
class OfPlayer {
public:
    T& operator()() {
        const std::string& now = PD::user.accid;  // "": somebody is logging in, and may be the same
        if (!there(game_) || (now != player_ && !now.empty())) {
            game_ = Weak<Node>(MainScene::root());
            player_ = now;
            value_ = {};
        }
        return value_;
    }

private:
    Weak<Node> game_;
    std::string player_;
    T value_;
};
