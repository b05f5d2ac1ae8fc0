// The end of the farm's guide: food value to begin with.

#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/Texts.h"

namespace {
// Shows the food value granted at the end of the guide and keeps a hold on that amount until the
// player taps the button, which drops the hold, passes the amount to setFoodMoney and closes.
class PigGuidePanel : public BaseGame {
public:
    explicit PigGuidePanel(int64_t foodValue) : foodValue_(foodValue) {}
    void onEnter() override {
        load("pig/pigGuide.csb");
        AM::nodeAction(node("bg"));
        setText("Text_tip", AM::formatText(LG::pig::foodGuideTip, {foodValue_}));
        AM::addSpine(node("btn_get"), "spine/pig/heceng_anniu");
        onTap("btn_get", [this] {
            foodValueHold_ = {};
            PigData::setFoodMoney(foodValue_, true);
            close();
        });
    }

private:
    int64_t foodValue_;
    // Initialised from foodValue_, so it must stay declared after it.
    std::shared_ptr<void> foodValueHold_ = PigData::holdFoodMoney(foodValue_);
};
Panels::Entry entry("PigGuidePanel", [](const Json& para) { return make<PigGuidePanel>(para["foodValue"].integer()); });
}  // namespace
