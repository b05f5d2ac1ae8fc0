// The end of the farm's guide: food value to begin with.

#include "src/app/Panel/pig/PigData.h"
#include "src/app/Panel/pig/Texts.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/Panels.h"

namespace {
// Announces the food value given at the start and adds it when the button is tapped; until then
// the panel keeps a hold on that amount through PigData.
class PigGuidePanel : public BaseGame {
public:
    explicit PigGuidePanel(int64_t foodValue) : foodValue_(foodValue) {}
    void onEnter() override {
        load("pig/pigGuide.csb");
        AM::nodeAction(node("bg"));
        setText("Text_tip", AM::fill(LG::pig::foodGuideTip, {foodValue_}));
        AM::addSpine(node("btn_get"), "spine/pig/heceng_anniu");
        onTap("btn_get", [this] {
            // Lets go of the hold before the value is added.
            held_ = {};
            PigData::setFoodMoney(foodValue_, true);
            close();
        });
    }

private:
    int64_t foodValue_;
    // Its initialiser reads foodValue_, so it must stay declared after that member.
    std::shared_ptr<void> held_ = PigData::holdFoodMoney(foodValue_);
};
Panels::Entry entry("PigGuidePanel", [](const Json& para) { return make<PigGuidePanel>(para["foodValue"].integer()); });
}  // namespace
