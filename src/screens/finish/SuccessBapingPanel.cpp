// Shows the winner of a match of screen domination or the pipe for two seconds, before the results.

#include "src/parts/players/Avatar.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr double kShownSeconds = 2, kHeadSize = 120;

class SuccessBapingPanel : public BaseGame {
public:
    void onEnter() override {
        load("finish/finish8/success.csb");
        AM::nodeAction(node("bg"));
        setText("text_name", PD::user.nick);
        AM::addHead(node("head"), PD::user.headUrl, {.isClip = true, .clipSize = kHeadSize});
        AM::addHeadBox(node("head"), PD::user.picFrameId, kHeadSize);
        after(kShownSeconds, [this] { close(); });
    }
};

Panels::Entry entry("SuccessBapingPanel", [](const Json&) { return make<SuccessBapingPanel>(); });
}  // namespace
