// The help window of the treasure hunt, which lists its rewards.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/RichText.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/xunbao/Texts.h"

namespace {
constexpr Color kBrown{157, 84, 48}, kRed{255, 58, 32};
constexpr int kSteps = 10;
constexpr double kTextSize = 24, kLineGap = 10;

class XunbaoHelpPanel : public BaseGame {
public:
    void onEnter() override {
        load("xunbao/XunbaoRule.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_close", [this] { close(); });
        auto host = node("Panel_tip");
        // The sentence is pushed in three pieces because the middle one, "40次，", has its own
        // colour.
        RichText* text = AM::addRichText(host, {.width = host->width(), .lineSpace = kLineGap});
        using LG::xunbaoData::tips;
        text->push({.color = kBrown, .text = tips[0], .size = kTextSize});
        text->push({.color = kRed, .text = std::string("40") + tips[1], .size = kTextSize});
        text->push({.color = kBrown, .text = tips[2], .size = kTextSize});
        // The y axis points up, so the host's height is its upper edge.
        text->setPosition({0, host->height()});

        auto list = node<ListView>("ListView_1");
        // The layout's sample row is taken out of the window, so that just its clones show. The
        // Ref keeps it alive while the loop copies it.
        Ref<Node> sample = node("Image_item")->detach();
        // Counts from 1, as the number is part of the row's name: the rows read "累计1次" to "累计10次",
        // and each shows 10 gold.
        for (int step = 1; step <= kSteps; ++step) {
            Ref<Node> row = sample->clone();
            list->addChild(row);
            const ByName cell(row);
            AM::setItemDataSimple(row, TM::ID_GOLD, 10);
            cell.setText("name", LG::xunbaoData::leiji[0] + std::to_string(step) + LG::xunbaoData::leiji[1]);
        }
    }
};

// Registers the window under the name by which it is opened. The parameters are ignored.
Panels::Entry entry("XunbaoHelpPanel", [](const Json&) { return make<XunbaoHelpPanel>(); });
}  // namespace
