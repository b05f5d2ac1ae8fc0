// Tells the player that the VIP time without ads ends soon or has ended. The decision is `true` if the player wants to
// buy more of it.

#include "src/base/texts/RichText.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kExpiring = 1;
constexpr double kWidth = 590, kSize = 30;
constexpr Color kTextColor{95, 97, 155}, kRed{255, 64, 73};

class VipFreeAdOverPanel : public BaseGame {
public:
    explicit VipFreeAdOverPanel(const Json& para) : isExpiring_(para["kind"].integer() == kExpiring) {}

    void onEnter() override {
        load("vipFreeAd/vipFreeAdOverTime.csb");
        AM::nodeAction(node("Image_1"));
        // Clears the date that the login has stored, so that the hall opens the window only once on that day.
        AM::saveLocalData((isExpiring_ ? "vip_popup_type_" : "vip_expire_popup_") + PD::user.accid, "");
        showText();
        for (const char* button : {"Button_close", "Button_cancel"}) {
            onTap(button, [this] {
                decide();
                AM::showNextPop();
            });
        }
        onTap("Button_confirm", [this] { decide(true); });
    }

private:
    void showText() {
        using namespace LG::vipFreeTip;
        auto text =
            AM::addRichText(node("Node_1"), {.width = kWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        const std::string intro = std::string(nindeTQ) + (isExpiring_ ? jijiangDQ : yidaoqi) + daoqiWFXS;
        for (const auto& [words, color] : {std::pair<std::string, Color>{intro, kTextColor},
                                           {mianGG, kRed},
                                           {detequanhe, kTextColor},
                                           {lingquJL, kRed},
                                           {qingJSCL, kTextColor}})
            text->push({.color = color, .text = words, .size = kSize});
    }

    const bool isExpiring_;
};

Panels::Entry entry("VipFreeAdOverPanel", [](const Json& para) { return make<VipFreeAdOverPanel>(para); });
}  // namespace
