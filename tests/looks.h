#pragma once
// What a player sees where there are no words.

#include <cmath>
#include <map>
#include <string>

#include "engine/io/Files.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/Setting.h"
#include "tests/logged_in.h"

// A picture as it is told; an avatar by its number, not by the file that keeps it.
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

inline std::string looks(const Node* node, bool grey, std::string& decoration) {
    if (!node->visible()) return "";
    grey |= node->grey();
    const bool named = !node->name().empty();
    std::string all, first, &plain = named ? first : decoration;
    if (auto* image = dynamic_cast<const Image*>(node); image && !image->picture().empty()) {
        const std::string& picture = image->picture();
        const std::string seen = (grey ? "grey " : "") + nameOf(picture) + (node->tint() == Color{} ? " " : " tinted ");
        if (named || !node->layoutData() || picture.ends_with(".png")) all = seen;
        else if (plain.empty()) plain = seen;
    }
    if (auto* frame = dynamic_cast<const Skeleton*>(node); frame && node->name() == "touxiangkuang")
        all = "in " + frame->currentClip() + " ";
    for (const Ref<Node>& child : node->children()) all += looks(child.get(), grey, plain);
    return all.empty() ? first : all;
}

// The pictures on show at and below a node, in their order; "grey" before one that is. Code finds nodes by their names,
// so what a layout shows in one without is decoration, unless its name ends like those in the tables: then code has set
// it in a copy. Decoration only counts where nothing else tells that a named node is shown.
inline std::string looks(const Node* node) {
    if (!node) return "nothing";
    std::string decoration;
    const std::string all = looks(node, false, decoration);
    return all.empty() ? decoration : all;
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

inline void expectSeen(const std::string& place, const std::string& expected, const std::string& seen) {
    if (!App::matchesPattern(expected, seen))
        ADD_FAILURE() << place << ": expected \"" << expected << "\", seen \"" << seen << '"';
}

// Looks at one place after the other.
class LookingTest : public LoggedIn {
protected:
    struct Sight {
        const char *place, *pictures = nullptr, *bars = nullptr;  // without these it's a line of play that leads on
    };
    void look(std::initializer_list<Sight> sights) {
        for (const auto& [place, pictures, full] : sights) {
            if (pictures) expectSeen(place, pictures, looks(driver.node(place)));
            if (full) expectSeen(place, full, bars(driver.node(place)));
            if (pictures || full) continue;
            EXPECT_EQ(play(place), "") << place;
            driver.wait(0.7);
        }
    }
};
