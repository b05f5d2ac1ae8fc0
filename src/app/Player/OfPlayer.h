#pragma once
// What the game keeps over a new login of the same player, as after a lost connection. Another player begins with nothing.
//
//     OfPlayer<Json> waiting;
//     waiting().set(mode, trial);

#include <string>

#include "engine/scene/Node.h"
#include "src/app/Player/User.h"
#include "src/app/views/MainScene.h"

namespace PD {
// Who plays isn't known yet. It may be the one before.
inline bool loggingIn() {
    static const std::string nobody = User().accid;
    return user.accid == nobody;
}
inline std::string playedBefore;  // until the login that is going on
// Whose the screens are. They close while the next login has begun already.
inline const std::string& player() { return loggingIn() ? playedBefore : user.accid; }
}  // namespace PD

template <class T>
class OfPlayer {
public:
    T& operator()() {
        if (!there(game_) || (PD::user.accid != player_ && !PD::loggingIn())) {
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
