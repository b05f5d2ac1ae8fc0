// Tells the player what an early exit from a match has cost, and offers an ad that restores a part. The decision is
// true if the player chooses the ad. `cofirmText` is shown beside the ad's icon, `cancelText` on the other button.
// `alpha` is the opacity of the background.

#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kPage = 1650009;
constexpr double kFontSize = 36, kTextWidth = 542;
constexpr Color kTextColor = Color::hex(0x2A3257);

class DevourDecreasePanel : public BaseGame {
public:
    explicit DevourDecreasePanel(Json para) : BaseGame(BackKey::asksToExit), para_(std::move(para)) {}

    void onEnter() override {
        load("devour/devour_decrease.csb");
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        if (para_["alpha"].exists()) node("touch")->setOpacity(uint8_t(para_["alpha"].integer()));
        AM::addRichTextWithXml(node("content"), RichText::escaped(para_["content"].text()),
                               {.size = kFontSize, .color = kTextColor}, {},
                               {.width = kTextWidth,
                                .anchor = {0.5, 0.5},
                                .textHAlignment = Align::centre,
                                .wripMode = RichText::Wrap::letter});
        AM::checkAdState(node("icon_ad"));
        setText("txt_count", para_["cofirmText"].text());
        if (para_["cancelText"].exists()) setText("btn_cancel/text", para_["cancelText"].text());
        onTap("btn_confirm", [this] { decide(true); });
        for (const char* button : {"btn_cancel", "btn_close"}) {
            onTap(button, [this] {
                Machine::trackPage(kPage, GPD::TYPE_CLOSE);
                decide();
            });
        }
    }

private:
    const Json para_;
};

Panels::Entry entry("DevourDecreasePanel", [](const Json& para) { return make<DevourDecreasePanel>(para); });
}  // namespace
