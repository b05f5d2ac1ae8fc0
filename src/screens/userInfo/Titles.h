#pragma once
// Shows players' titles, as animations or pictures. Lists leave out titles for which this version of the game has
// neither.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "engine/scene/Node.h"

struct Title {
    explicit Title(const Json& record) : id(record["id"].integer()), icon(record["icon"].text()) {}
    bool isDrawable() const;
    int64_t id;
    std::string icon;
};
std::vector<Title> drawableTitles(const Json& list);
// `place` is a node with the layout userinfo/homePage/title.
void showTitle(CheckedPtr<Node> place, const Title& title, bool moves = true);
// Plays the animation that a title brings to its owner's profile: `sky` is over the whole window, `sign` in its corner.
void playTitleScene(int64_t id, CheckedPtr<Node> sky, CheckedPtr<Node> sign);
