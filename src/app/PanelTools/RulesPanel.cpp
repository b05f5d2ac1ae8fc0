#include "src/app/PanelTools/RulesPanel.h"

#include "engine/widgets/Scroll.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/AM/RichText.h"

namespace {
constexpr Color kInk{95, 97, 155};
constexpr double kTitle = 28, kText = 26, kOutline = 2, kBeside = 20, kBelow = 80, kBetween = 12;

class RulesPanel : public BaseGame {
public:
    RulesPanel(std::string title, std::string text) : title_(std::move(title)), text_(std::move(text)) {
        setName("RulesPanel");
    }

    void onEnter() override {
        load("luckyXunbao/luckyXunbaoRule.csb");
        onTap("btn_close", [this] { close(); });
        auto page = node<ScrollView>("scroll");
        if (!page) return;
        RichText* rules = AM::addRichText(page, {.width = page->width() - kBeside, .lineSpace = kBetween});
        rules->push({.color = kInk,
                     .text = title_ + "\n",
                     .size = kTitle,
                     .flags = RichText::outline | RichText::bold,
                     .outlineColor = kInk,
                     .outlineWidth = kOutline});
        rules->push({.color = kInk, .text = text_, .size = kText});
        page->setInnerSize({page->width(), rules->height() + kBelow});
        rules->setPosition({kBeside / 2, page->innerSize().height});
    }

private:
    std::string title_, text_;
};
}  // namespace

void showRules(Node* screen, const std::string& title, const std::string& text) {
    screen->addChild(make<RulesPanel>(title, text));
}
