/*
 * Fills a scrolling window with headings and texts from a list of parts. Both showRules functions
 * lead to adding a RulesPanel to the screen, and the panel builds its content in onEnter, as a
 * single rich text that grows part by part. The sizes of the scroll area and of the window come
 * from the finished text, so they are set last.
 */
#include "src/parts/popups/RulesPanel.h"

#include "engine/widgets/Scroll.h"
#include "src/base/texts/RichText.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr Color kInk{95, 97, 155};
constexpr double kTitleSize = 28, kTextSize = 26, kOutlineWidth = 2, kSideMargins = 20, kBottomMargin = 60,
                 kLineSpace = 12;

class RulesPanel : public BaseGame {
public:
    RulesPanel(std::vector<RulesPart> parts, std::function<void()> closed)
        : parts_(std::move(parts)), closed_(std::move(closed)) {
        setName("RulesPanel");
    }

    void onEnter() override {
        load("luckyXunbao/luckyXunbaoRule.csb");
        onTap("btn_close", [this] {
            // Runs before the window closes. The callback may be empty, as it is by default.
            if (closed_) closed_();
            close();
        });
        auto page = node<ScrollView>("scroll");
        if (!page) return;
        RichText* rules = AM::addRichText(page, {.width = page->width() - kSideMargins, .lineSpace = kLineSpace});
        const bool isSingle = parts_.size() == 1;  // its title becomes the window's title
        if (isSingle) setText("title", parts_.front().title);
        for (const RulesPart& part : parts_) {
            // Compares addresses, so `part` must stay a reference. Two parts give "A", "\na",
            // "\nB", "\nb"; a single part gives its bare text.
            const std::string gap = &part == &parts_.front() ? "" : "\n";
            if (!isSingle)
                rules->push({.color = kInk,
                             .text = gap + part.title,
                             .size = kTitleSize,
                             .flags = RichText::outline | RichText::bold,
                             .outlineColor = kInk,
                             .outlineWidth = kOutlineWidth});
            if (!part.text.empty())
                rules->push({.color = kInk, .text = (isSingle ? "" : "\n") + part.text, .size = kTextSize});
        }
        page->setInnerSize({page->width(), rules->height() + kBottomMargin});
        // Reads the inner height back from the page, so the size must be set first.
        rules->setPosition({kSideMargins / 2, page->innerSize().height});
        AM::fitWindow(node("bg"), page, rules->height() + kSideMargins);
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
