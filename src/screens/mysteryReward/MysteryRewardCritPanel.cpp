// Shows the number by which the mystery reward is multiplied: three reels turn to its digits. Then the panel closes.

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Reel.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kMaxMultiple = 999, kDigits = 10, kMinPassingDigits = 30;  // at least 30 digits pass each window
constexpr double kFadeDelay = 0.15, kFadeSeconds = 0.1, kTurnDelay = 0.2, kTurnSeconds = 1.2, kCloseDelay = 2;

class MysteryRewardCritPanel : public BaseGame {
public:
    explicit MysteryRewardCritPanel(int64_t multiple)
        : multiple_(int(std::clamp<int64_t>(multiple, 0, kMaxMultiple))) {}

    void onEnter() override {
        load("mysteryReward/mysteryRewardCrit.csb");
        AM::addSpine(node("art"), "spine/mysteryReward/taibangle", {.loop = false});
        turn(node("reel_1"), multiple_ / 100);
        turn(node("reel_2"), multiple_ / 10);
        turn(node("reel_3"), multiple_);
        after(kCloseDelay, [this] { decide(); });
    }

private:
    // Stops at the last digit of `number`. The larger the number, the more digits pass.
    static void turn(CheckedPtr<Node> window, int number) {
        std::vector<Ref<Node>> digits;
        for (int digit = 0; digit < kDigits; ++digit) {
            digits.push_back(Layouts::load("mysteryReward/digit.csb"));
            ByName(digits.back()).setText("digit", std::to_string(digit));
        }
        Reel* reel = window->add<Reel>(window->size(), std::move(digits));
        reel->setOpacity(0);
        reel->run(Act::sequence({Act::wait(kFadeDelay), Act::fadeIn(kFadeSeconds)}));
        reel->turn({.cells = kMinPassingDigits + number, .seconds = kTurnSeconds, .delay = kTurnDelay});
    }

    const int multiple_;
};

Panels::Entry entry("MysteryRewardCritPanel",
                    [](const Json& para) { return make<MysteryRewardCritPanel>(para["multiple"].integer()); });
}  // namespace
