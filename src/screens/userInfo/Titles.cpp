/*
 * Finds the animation or picture of a title by building file names from its id and icon. The
 * filter for lists and the drawing code use the same name functions, so a title that passes the
 * filter has something to show.
 */
#include "src/screens/userInfo/Titles.h"

#include "engine/draw/Pictures.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ByName.h"

namespace {
constexpr int64_t kLastOldTitle = 42008;                 // later titles have one animation file for all their parts
const std::string kFolder = "spine/userinfo/chenghao/";  // may be absent

// Decides both the file name and the animation names inside the file, which have to be switched
// together. 42008 still counts as old, 42009 doesn't.
bool isOldTitle(int64_t id) { return id <= kLastOldTitle; }
std::string pictureOf(const Title& title) { return "ch_title" + title.icon + ".png"; }
std::string animationOf(const Title& title) {
    return kFolder + (isOldTitle(title.id) ? "title_icon" : "title_jiemianAll_") + title.icon;
}
}  // namespace

bool Title::isDrawable() const { return Skeleton::exists(animationOf(*this)) || Pictures::exists(pictureOf(*this)); }

std::vector<Title> drawableTitles(const Json& list) {
    std::vector<Title> titles;
    for (const Json& record : list)
        if (Title title(record); title.isDrawable()) titles.push_back(title);
    return titles;
}

void showTitle(CheckedPtr<Node> place, const Title& title, bool moves) {
    const ByName parts(place);
    // A title without an animation falls back to its still picture, even if the caller wants it to
    // move.
    moves = moves && Skeleton::exists(animationOf(title));
    // Without this, showing a second title in the same place would add its animation on top of the
    // first.
    parts.node("moving")->removeChildren();
    parts.setVisible("still", !moves);
    if (moves)
        AM::addSpine(parts.node("moving"), animationOf(title),
                     {.playName = isOldTitle(title.id) ? "animation0" : "animation_chenghao"});
    else parts.setPicture("still", pictureOf(title));
}

void playTitleScene(int64_t id, CheckedPtr<Node> sky, CheckedPtr<Node> sign) {
    sky->removeChildren();
    sign->removeChildren();
    // The scene is named by the title's id, not by its icon as in animationOf.
    const std::string scene = kFolder + (isOldTitle(id) ? "title_jiemian" : "title_jiemianAll_") + std::to_string(id);
    // Both nodes have been emptied by now, so an id of 0 serves to end the scene of the previous
    // title.
    if (id == 0 || !Skeleton::exists(scene)) return;
    AM::addSpine(sky, scene, {.playName = isOldTitle(id) ? "animation0" : "animation_quanping"});
    AM::addSpine(sign, scene, {.playName = isOldTitle(id) ? "animation1" : "animation_quanping_logo"});
}
