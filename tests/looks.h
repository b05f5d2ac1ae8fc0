#pragma once
// Lets tests check which pictures a player sees and how full the bars are.

#include <cmath>
#include <map>
#include <string>

#include "engine/io/Files.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "tests/logged_in.h"

// Returns a picture's name. Portraits are cached under a hash of their address, so they get names such as "avatar 3".
inline std::string nameOf(const std::string& picture) {
    static const auto avatars = [] {
        std::map<std::string, std::string> names;
        for (int i = 0; i < 12; ++i) {
            const std::string avatar = std::to_string(i);
            names[md5(SET::host + "/portrait/" + avatar + ".png") + ".png"] = "avatar " + avatar;
        }
        return names;
    }();
    const auto avatar = avatars.find(picture.substr(picture.rfind('/') + 1));
    return avatar == avatars.end() ? picture : avatar->second;
}

// Collects the pictures for the function below. A picture that counts as decoration goes to `decoration`.
inline std::string picturesIn(const Node* node, bool grey, std::string& decoration) {
    if (!node->visible()) return "";
    grey |= node->grey();
    const bool named = !node->name().empty();
    std::string pictures, ownDecoration, &target = named ? ownDecoration : decoration;
    if (auto* image = dynamic_cast<const Image*>(node); image && !image->picture().empty()) {
        const std::string& picture = image->picture();
        const std::string text = (grey ? "grey " : "") + nameOf(picture) + (node->tint() == Color{} ? " " : " tinted ");
        if (named || !node->layoutData() || picture.ends_with(".png")) pictures = text;
        else if (target.empty()) target = text;
    }
    // The frame of a portrait is an animation.
    if (auto* skeleton = dynamic_cast<const Skeleton*>(node); skeleton && node->name() == "touxiangkuang")
        pictures = "in " + skeleton->currentClip() + " ";
    for (const Ref<Node>& child : node->children()) pictures += picturesIn(child.get(), grey, target);
    return pictures.empty() ? ownDecoration : pictures;
}

// Returns the names of the visible pictures in a node, in the order in which they are drawn. Grey pictures have "grey"
// before their names, tinted ones "tinted" behind them.
//
// The code finds nodes by their names. So a picture in a node without a name is decoration, unless its name ends in
// ".png" like those in the tables. Decoration is returned only if no other picture shows that its node is visible.
inline std::string picturesIn(const Node* node) {
    if (!node) return "nothing";
    std::string decoration;
    const std::string pictures = picturesIn(node, false, decoration);
    return pictures.empty() ? decoration : pictures;
}

// Returns how full the visible bars in a node are, in percent.
inline std::string barPercents(const Node* node) {
    if (!node) return "nothing";
    if (!node->visible()) return "";
    std::string percents;
    if (auto* bar = dynamic_cast<const Bar*>(node)) percents = std::to_string(int(std::lround(bar->percent()))) + " ";
    for (const Ref<Node>& child : node->children()) percents += barPercents(child.get());
    return percents;
}

inline void expectMatch(const std::string& node, const std::string& expected, const std::string& seen) {
    if (!App::matchesPattern(expected, seen))
        ADD_FAILURE() << node << ": expected \"" << expected << "\", seen \"" << seen << '"';
}

// Opens screens and checks what their nodes look like.
class AppearanceTest : public LoggedIn {
protected:
    struct Step {
        // A line of a play script, or the name of a node if `pictures` or `bars` are given.
        const char *commandOrNode, *pictures = nullptr, *bars = nullptr;
    };
    void look(std::initializer_list<Step> steps) {
        for (const auto& [commandOrNode, pictures, expectedBars] : steps) {
            if (pictures) expectMatch(commandOrNode, pictures, picturesIn(driver.node(commandOrNode)));
            if (expectedBars) expectMatch(commandOrNode, expectedBars, barPercents(driver.node(commandOrNode)));
            if (pictures || expectedBars) continue;
            EXPECT_EQ(play(commandOrNode), "") << commandOrNode;
            driver.wait(0.7);
        }
    }
};
