/*
 * Connects numbered tabs to one callback and shows which of them is chosen; a tap just reports its
 * number, and the look changes when choose() is called.
 */
#include "src/ui_extends/TabRow.h"

#include "engine/text/Text.h"

void TabRow::build(Node* place, std::string stem, int count, std::function<void(int)> tapped, Inks inks) {
    view_ = ByName(place);
    stem_ = std::move(stem);
    count_ = count;
    inks_ = inks;
    for (int number = 1; number <= count; ++number)
        view_.onTap(stem_ + std::to_string(number), [tapped, number] { tapped(number); });
}

// A number outside 1 to the count leaves no tab chosen and all of them open to taps.
void TabRow::choose(int chosen) {
    for (int number = 1; number <= count_; ++number) {
        const bool on = number == chosen;
        auto button = tab(number);
        const ByName parts(button);
        parts.setVisible("Image_select", on);
        parts.setVisible("Image_normal", !on);
        // Tabs without a "Text_name" are allowed.
        if (auto name = parts.maybe<Text>("Text_name")) name->setColor(on ? inks_.chosen : inks_.other);
        if (button) button->setTouchEnabled(!on);
    }
}
