/*
 * Lays a scrolling text of headed parts over a screen. showRules adds the panel as a child of that
 * screen, and onEnter builds the text once the layout is loaded and its scroll view can be looked
 * up. The short showRules wraps its title and text as a single part.
 */
#include "src/app/PanelTools/RulesPanel.h"

#include "engine/widgets/Scroll.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/AM/RichText.h"

namespace {
constexpr Color kInk{95, 97, 155};
constexpr double kTitle = 28, kText = 26, kOutline = 2, kBeside = 20, kBelow = 60, kBetween = 12;

class RulesPanel : public BaseGame {
public:
    RulesPanel(std::vector<RulesPart> parts, std::function<void()> closed)
        : parts_(std::move(parts)), closed_(std::move(closed)) {
        setName("RulesPanel");
    }

    void onEnter() override {
        load("luckyXunbao/luckyXunbaoRule.csb");
        onTap("btn_close", [this] {
            // Told before close(), while the panel that holds the callback is still open.
            if (closed_) closed_();
            close();
        });
        auto page = node<ScrollView>("scroll");
        if (!page) return;
        RichText* rules = AM::addRichText(page, {.width = page->width() - kBeside, .lineSpace = kBetween});
        for (const RulesPart& part : parts_) {
            // The address tells the first part from the rest, even where titles are equal; it
            // alone starts without a line break.
            rules->push({.color = kInk,
                         .text = (&part == &parts_.front() ? "" : "\n") + part.title,
                         .size = kTitle,
                         .flags = RichText::outline | RichText::bold,
                         .outlineColor = kInk,
                         .outlineWidth = kOutline});
            if (!part.text.empty()) rules->push({.color = kInk, .text = "\n" + part.text, .size = kText});
        }
        // A text 400 high asks for a scroll area of 460. The text is then placed at x = 10 and at
        // the area's top, read back from the view.
        page->setInnerSize({page->width(), rules->height() + kBelow});
        rules->setPosition({kBeside / 2, page->innerSize().height});
    }

private:
    std::vector<RulesPart> parts_;
    std::function<void()> closed_;
};
}  // namespace

void showRules(Node* screen, std::vector<RulesPart> parts, std::function<void()> closed) {
    screen->addChild(make<RulesPanel>(std::move(parts), std::move(closed)));
}
void showRules(Node* screen, const std::string& title, const std::string& text) { showRules(screen, {{title, text}}); }
