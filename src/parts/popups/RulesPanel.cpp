#include "src/parts/popups/RulesPanel.h"

#include "engine/widgets/Scroll.h"
#include "src/base/texts/RichText.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"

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
            if (closed_) closed_();
            close();
        });
        auto page = node<ScrollView>("scroll");
        if (!page) return;
        RichText* rules = AM::addRichText(page, {.width = page->width() - kBeside, .lineSpace = kBetween});
        const bool isSingle = parts_.size() == 1;  // its title becomes the window's title
        if (isSingle) setText("title", parts_.front().title);
        for (const RulesPart& part : parts_) {
            const std::string gap = &part == &parts_.front() ? "" : "\n";
            if (!isSingle)
                rules->push({.color = kInk,
                             .text = gap + part.title,
                             .size = kTitle,
                             .flags = RichText::outline | RichText::bold,
                             .outlineColor = kInk,
                             .outlineWidth = kOutline});
            if (!part.text.empty())
                rules->push({.color = kInk, .text = (isSingle ? "" : "\n") + part.text, .size = kText});
        }
        page->setInnerSize({page->width(), rules->height() + kBelow});
        rules->setPosition({kBeside / 2, page->innerSize().height});
        AM::fitWindow(node("bg"), page, rules->height() + kBeside);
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
