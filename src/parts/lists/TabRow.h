#pragma once
// A row of tabs that a layout names "tab_1", "tab_2" ..., and the pages that they open. The chosen tab shows its node
// "on", the others show "off" (in older layouts "Image_select" and "Image_normal"). A tap on the chosen tab does
// nothing.
//
//     tabs_.build({.host = *this, .count = 3, .pagePrefix = "page_"}, [this](int tab) { choose(tab); });
//     tabs_.choose(1);  // shows this tab and its page, without calling the function above
//     tabs_[2].setVisible("dot", hasUnreadMail);  // other nodes of a tab

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Geometry.h"
#include "src/parts/widgets/ByName.h"

class TabRow {
public:
    struct TextColors {
        Color chosen, other;
    };
    struct Para {
        ByName host{nullptr};
        int count = 2;
        // Names in the layout, without their numbers. Without `pagePrefix`, the owner shows the pages.
        std::string tabPrefix = "tab_", pagePrefix;
        int firstTab = 1;                      // number of the first tab in `build`, `choose` and so on
        std::optional<TextColors> textColors;  // of the tab's text "title" or "text" (in older layouts "Text_name")
        double gap = 0;                        // seconds during which further taps are ignored, as in `ByName::onTap`
    };
    void build(Para para, std::function<void(int tab)> tapped);
    void choose(int tab);
    int chosen() const { return chosen_; }
    // Throws if `build` wasn't called, for example because a missing node has ended the panel's `onEnter`.
    CheckedPtr<Node> tab(int tab) const { return tabs_.at(size_t(tab - para_.firstTab)).get(); }
    ByName operator[](int tab) const { return ByName(this->tab(tab)); }

private:
    Para para_;
    std::vector<Ref<Node>> tabs_, pages_;
    int chosen_ = -1;
};
