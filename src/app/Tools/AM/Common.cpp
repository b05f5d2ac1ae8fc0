/*
 * Guards against double taps: an accepted tap closes a global flag, and a timed action on the main
 * scene reopens it.
 */
#include "src/app/Tools/AM/Common.h"

#include "engine/scene/Action.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

namespace AM {
bool getButtonState(double time) {
    // Without a scene nothing could run the timer, so the flag is not closed then.
    if (!TM::R_BUTTONSTATE || !MainScene::root()) return TM::R_BUTTONSTATE;
    TM::R_BUTTONSTATE = false;
    MainScene::root()->run(Act::sequence({Act::wait(time), Act::call([] { TM::R_BUTTONSTATE = true; })}));
    return true;
}
}  // namespace AM
