#pragma once
// What a title looks like: an animation, or a picture. One that this version of the game can't show is in no list.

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
// In a node of the layout userinfo/homePage/title.
void showTitle(CheckedPtr<Node> place, const Title& title, bool moves = true);
// What its owner's profile plays: `sky` over the whole window, `sign` in its corner.
void playTitleScene(int64_t id, CheckedPtr<Node> sky, CheckedPtr<Node> sign);
