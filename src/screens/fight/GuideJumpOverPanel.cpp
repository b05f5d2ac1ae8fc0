// Asks whether to skip a guide. The decision is 1 to skip it, and 0 to continue.

#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"

namespace {
class GuideJumpOverPanel : public BaseGame {
public:
    explicit GuideJumpOverPanel(int step) : step_(step) {}

    void onEnter() override {
        track(GPD::TYPE_SHOW);
        load("fight/guide/jumpOverPanel.csb");
        AM::nodeAction(node("Image_1"));
        // Analytics tell the two answers apart by type: skipping counts as a click, continuing as
        // a close.
        onTap("Button_jumpOver", [this] {
            track(GPD::TYPE_CLICK);
            decide(1);
        });
        onTap("Button_goon", [this] {
            track(GPD::TYPE_CLOSE);
            decide(0);
        });
    }

private:
    void track(const std::string& type) const {
        constexpr int kFirstStepPage = 1200620, kSteps = 4;
        // Steps 1 to 4 map to consecutive pages, so step 3 reports 1200622. Any other step is left
        // unreported, but the question itself still works.
        if (step_ >= 1 && step_ <= kSteps) Machine::trackPage(kFirstStepPage + step_ - 1, type);
    }

    int step_;
};

// The opener passes the step in the parameters. It affects only the analytics, not the decision.
Panels::Entry entry("GuideJumpOverPanel",
                    [](const Json& para) { return make<GuideJumpOverPanel>(int(para["step"].integer())); });
}  // namespace
