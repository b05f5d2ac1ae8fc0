#pragma once
// What a player sees where there are no words.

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

// Looks at one place after the other.
class LookingTest : public LoggedIn {
protected:
    struct Sight {
        const char *place, *pictures = nullptr;  // without pictures it's a line of play that leads on
    };
    void see(std::initializer_list<Sight> sights) {
        for (const auto& [place, pictures] : sights) {
            if (pictures) {
                const std::string seen = looks(driver.node(place));
                EXPECT_TRUE(House::fits(pictures, seen)) << place << ": " << seen;
            } else {
                EXPECT_EQ(play(place), "") << place;
                driver.wait(0.7);
            }
        }
    }
};
