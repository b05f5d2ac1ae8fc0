// The farm's rules and how long its event lasts. They scroll only when they need to.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "src/base/texts/RichText.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/Texts.h"

namespace {
// Builds the panel in one pass when it opens: the rules are written as rich text into the scroll
// view, and then the event's time, the title and the rules are stacked from the top down. The text
// has to exist before the stacking, because the height of the scrolled area is the sum of the
// measured heights.
constexpr int kPage = 1520010;
constexpr double kBeside = 38.2, kGap = 25, kSize = 30;
constexpr Color kHeading{116, 35, 24}, kBody{185, 97, 75};

class PigRulePanel : public PigPopup {
public:
    void onEnter() override {
        build("pig/pigRule.csb", kPage);
        setText("time", LG::pig::activeTime + PD::pigOpenState.startTime + " - " + PD::pigOpenState.endTime);
        auto scroll = node<ScrollView>("scroll");
        RichText* rules = writeRules(scroll->width() - 2 * kBeside);
        const CheckedPtr<Node> parts[] = {node("time"), node("title"), rules};
        // Each part is followed by one gap, and one more gap is at the top. Heights of 40, 50 and
        // 600 need 25 + 65 + 75 + 625 = 790; in a view 700 high, the inner area becomes 790 and
        // can be dragged.
        double needed = kGap;
        for (const auto& part : parts) needed += part->height() + kGap;
        const double high = std::max(needed, scroll->height());
        scroll->setInnerSize({scroll->width(), high});
        scroll->setDraggable(needed > scroll->height());
        double y = high - kGap;
        for (const auto& part : parts) {
            // The rich text is placed by its upper left corner, the other two parts by their
            // centres.
            part->setPosition({part.get() == rules ? kBeside : scroll->width() / 2,
                               part.get() == rules ? y : y - part->height() / 2});
            y -= part->height() + kGap;
        }
        scroll->setPercent({0, 0});
    }

private:
    // `lines` is passed on as the line break after a paragraph. The last paragraph has 0, so that
    // no empty line adds to the measured height.
    RichText* writeRules(double width) {
        auto text = AM::addRichText(node("scroll"), {.width = width, .wripMode = RichText::Wrap::letter});
        const auto write = [&](const Color& color, LG::Words words, int lines) {
            text->push({.color = color, .text = std::string(words), .size = kSize});
            if (lines) AM::addRichTextLine(text, lines);
        };
        write(kHeading, LG::pig::pigRule1, 1);
        write(kBody, LG::pig::pigRule2, 2);
        write(kHeading, LG::pig::pigRule3, 1);
        write(kBody, LG::pig::pigRule4, 3);
        write(kBody, LG::pig::pigRule5, 0);
        return text;
    }
};

Panels::Entry entry("PigRulePanel", [](const Json&) { return make<PigRulePanel>(); });
}  // namespace
