// Explains the carnival, or how to earn its points.

#include <algorithm>

#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "src/base/texts/RichText.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// Shows one of two texts in a scrolling window, chosen by the view type that the opener passes.
// The pieces are pushed into a single rich text, each with its own colour. The inner size and the
// text's position are set after the last piece, because both depend on the finished height.
enum View { rules = 1, points };
constexpr double kMargin = 30, kFontSize = 26, kLineSpace = 10;
constexpr Color kBody{64, 71, 152}, kHighlight{244, 63, 21};

class Help : public BaseGame {
public:
    explicit Help(int viewType) : viewType_(viewType) {}

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalHelp.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_close", [this] { close(); });
        if (viewType_ == points) setText("Image_1/plate/title", "积分说明");
        auto page = node<ScrollView>("ScrollView_1");
        auto text = AM::addRichText(page, {.width = page->width() - 2 * kMargin, .lineSpace = kLineSpace});
        auto addText = [&text](int index, Color color) {
            text->push({.color = color, .text = LG::carnival::scHelpTip[index], .size = kFontSize});
        };
        if (viewType_ == rules) {
            // The notice leads the rules and ends with a blank line, which sets it apart from
            // them.
            if (!PD::serviceNotice.empty())
                text->push({.color = kHighlight, .text = PD::serviceNotice + "\n\n", .size = kFontSize});
            addText(0, kBody);
            addText(1, kHighlight);
            addText(2, kBody);
        } else if (viewType_ == points) {
            addText(3, kBody);
        }
        // A text 500 high in a page 400 high gives an inner height of max(400, 560) = 560 and puts
        // the text at y = 530. The page's own height is the minimum, so a short text still starts
        // at the top.
        page->setInnerSize({page->width(), std::max(page->height(), text->height() + 2 * kMargin)});
        text->setPosition({kMargin, page->innerSize().height - kMargin});
    }

private:
    int viewType_;
};

Panels::Entry entry("snakeCarnivalHelp",
                    [](const Json& para) { return make<Help>(int(para["viewType"].integer(rules))); });
}  // namespace
