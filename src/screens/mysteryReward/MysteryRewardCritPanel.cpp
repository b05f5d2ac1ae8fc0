// How many times the mystery reward comes: three reels of digits turn to the number, and the reward follows.

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Reel.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kMost = 999, kDigits = 10, kAround = 30;  // digits that pass at least
constexpr double kFadesAt = 0.15, kFades = 0.1, kStarts = 0.2, kTurns = 1.2, kCloses = 2;

class MysteryRewardCritPanel : public BaseGame {
public:
    explicit MysteryRewardCritPanel(int64_t multiple) : multiple_(int(std::clamp<int64_t>(multiple, 0, kMost))) {}

    void onEnter() override {
        load("mysteryReward/mysteryRewardCrit.csb");
        AM::addSpine(node("art"), "spine/mysteryReward/taibangle", {.loop = false});
        turn(node("reel_1"), multiple_ / 100);
        turn(node("reel_2"), multiple_ / 10);
        turn(node("reel_3"), multiple_);
        after(kCloses, [this] { decide(); });
    }

private:
    // Larger numbers race by, and the last digit stays.
    static void turn(Found<Node> window, int number) {
        std::vector<Ref<Node>> digits;
        for (int digit = 0; digit < kDigits; ++digit) {
            digits.push_back(Layouts::load("mysteryReward/digit.csb"));
            ByName(digits.back()).setText("digit", std::to_string(digit));
        }
        Reel* reel = window->add<Reel>(window->size(), std::move(digits));
        reel->setOpacity(0);
        reel->run(Act::sequence({Act::wait(kFadesAt), Act::fadeIn(kFades)}));
        reel->turn({.cells = kAround + number, .seconds = kTurns, .delay = kStarts});
    }

    const int multiple_;
};

Panels::Entry entry("MysteryRewardCritPanel",
                    [](const Json& para) { return make<MysteryRewardCritPanel>(para["multiple"].integer()); });
}  // namespace
