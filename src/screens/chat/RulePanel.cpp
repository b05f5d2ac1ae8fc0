// Shows the rules of the chat.

#include "engine/text/RichText.h"
#include "src/base/texts/RichText.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr double kWidth = 600, kLeftMargin = 40, kTopMargin = 35, kLineGap = 8;

class RulePanel : public BaseGame {
public:
    void onEnter() override {
        load("chat/chat/rule.csb");
        auto page = node("bg");
        AM::nodeAction(page);
        // The text wraps at a fixed width of 600, whatever the width of the page.
        auto rules = AM::addRichText(page, {.width = kWidth, .lineSpace = kLineGap});
        rules->push({.color = {23, 30, 80}, .text = LG::chat::rules, .size = 30});
        // Positions count from the bottom edge, so the top margin is subtracted from the page's
        // height and stays 35 if the layout's height changes.
        rules->setPosition({kLeftMargin, page->height() - kTopMargin});
        // The tag marks this button as the one for KeyNavigation to use for dismissing the window.
        node("sureBtn")->setTag(KeyNavigation::dismissButton);
        onTap("sureBtn", [this] { close(); });
    }
};

Panels::Entry rules("RulePanel", [](const Json&) { return make<RulePanel>(); });
}  // namespace
