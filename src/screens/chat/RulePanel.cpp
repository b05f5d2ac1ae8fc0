// The rules of the chat.

#include "engine/text/RichText.h"
#include "src/base/texts/RichText.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr double kWidth = 600, kLeft = 40, kTop = 35, kBetween = 8;

class RulePanel : public BaseGame {
public:
    void onEnter() override {
        load("chat/chat/rule.csb");
        auto page = node("bg");
        AM::nodeAction(page);
        auto rules = AM::addRichText(page, {.width = kWidth, .lineSpace = kBetween});
        rules->push({.color = {23, 30, 80}, .text = LG::chat::rules, .size = 30});
        rules->setPosition({kLeft, page->height() - kTop});
        node("sureBtn")->setTag(KeyNavigation::dismissButton);
        onTap("sureBtn", [this] { close(); });
    }
};

Panels::Entry rules("RulePanel", [](const Json&) { return make<RulePanel>(); });
}  // namespace
