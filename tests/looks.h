#pragma once
// What a player sees where there are no words.

#include <cmath>
#include <string>

#include "engine/widgets/Widgets.h"
#include "tests/logged_in.h"

// The pictures on show at and below a node, in their order; "grey" before one that is.
inline std::string looks(const Node* node, bool grey = false) {
    if (!node) return "nothing";
    if (!node->visible()) return "";
    grey |= node->grey();
    std::string all;
    if (auto* image = dynamic_cast<const Image*>(node); image && !image->picture().empty())
        all = (grey ? "grey " : "") + image->picture() + " ";
    for (const Ref<Node>& child : node->children()) all += looks(child.get(), grey);
    return all;
}

// How full the bars are, in percent.
inline std::string bars(const Node* node) {
    if (!node) return "nothing";
    if (!node->visible()) return "";
    std::string all;
    if (auto* bar = dynamic_cast<const Bar*>(node)) all = std::to_string(int(std::lround(bar->percent()))) + " ";
    for (const Ref<Node>& child : node->children()) all += bars(child.get());
    return all;
}

// Looks at one place after the other.
class LookingTest : public LoggedIn {
protected:
    struct Sight {
        const char *place, *pictures = nullptr, *bars = nullptr;  // without these it's a line of play that leads on
    };
    void see(std::initializer_list<Sight> sights) {
        for (const auto& [place, pictures, full] : sights) {
            if (pictures || full) {
                const std::string seen = looks(driver.node(place)), filled = bars(driver.node(place));
                EXPECT_TRUE(!pictures || House::fits(pictures, seen)) << place << ": " << seen;
                EXPECT_TRUE(!full || filled == full) << place << ": " << filled;
            } else {
                EXPECT_EQ(play(place), "") << place;
                driver.wait(0.7);
            }
        }
    }
};
