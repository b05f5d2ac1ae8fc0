#pragma once
// Tabs that stand in a layout as "tab_1", "tab_2" ..., and the pages that they open. The chosen tab shows its "on", the
// others their "off" (in rows of old names "Image_select" and "Image_normal"); a second tap on it does nothing.
//
//     tabs_.build({.host = *this, .count = 3, .pages = "page_"}, [this](int tab) { choose(tab); });
//     tabs_.choose(1);                          // shows it, and calls nobody
//     tabs_[2].setVisible("dot", mail.waits());  // whatever else a tab has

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
        std::string tabs = "tab_", pages;      // what they are called, without their numbers; pages: none
        int first = 1;                         // the owner's number for the first tab
        std::optional<TextColors> textColors;  // of its "title" or "text" (of old "Text_name")
        double gap = 0;                        // seconds, as in `ByName::onTap`
    };
    void build(Para para, std::function<void(int tab)> tapped);
    void choose(int tab);
    int chosen() const { return chosen_; }
    CheckedPtr<Node> tab(int tab) const { return tabs_[size_t(tab - para_.first)].get(); }
    ByName operator[](int tab) const { return ByName(this->tab(tab)); }

private:
    Para para_;
    std::vector<Ref<Node>> tabs_, pages_;
    int chosen_ = -1;
};
