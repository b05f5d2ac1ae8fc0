#pragma once
// Tabs that stand in a layout as "tab1", "tab2" ...: each shows its "Image_select" when it is the chosen one and then
// takes no taps, else its "Image_normal"; "Text_name" changes its colour.
//
//     tabs.build(node("bar"), "tab", 4, [this](int number) { choose(number); });
//     tabs.choose(1);  // shows it, and calls nobody

#include <functional>
#include <string>

#include "engine/base/Geometry.h"
#include "src/ui_extends/ByName.h"

class TabRow {
public:
    struct Inks {
        Color chosen, other;
    };
    void build(Node* place, std::string stem, int count, std::function<void(int number)> tapped, Inks inks);
    void choose(int number);
    Found<Node> tab(int number) const { return view_.node(stem_ + std::to_string(number)); }
    int count() const { return count_; }

private:
    ByName view_{nullptr};
    std::string stem_;
    int count_ = 0;
    Inks inks_;
};
