/*
 * Gathers the names of the sheets and skeletons that a fight needs and loads them in order.
 * preloadSheets and preloadAnimations only make lists; preloadFight drops unused pictures, runs
 * loadEach over the sheets' pictures, loads the sheets themselves, does the same for the skeletons
 * and then calls done. Each picture is asked for in the callback of the one before. If the screen
 * goes meanwhile, the chain ends there and done isn't called.
 */
#include "src/app/Panel/skip/Preload.h"

#include <algorithm>
#include <memory>
#include <set>

#include "engine/draw/Pictures.h"
#include "engine/scene/Node.h"
#include "engine/widgets/Skeleton.h"
#include "src/app/Player/NextMatch.h"
#include "src/app/Tools/FightTool.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/Setting.h"

namespace {
constexpr const char* kLight = "spine/fight/guang_special/guang_special";

std::string skinPart(int64_t art, int part) {
    return "spine/fight/snake/skin_" + std::to_string(art) + "_" + std::to_string(part);
}

// Loads the pictures of `names` one at a time, then goes on.
void loadEach(Weak<Node> screen, std::shared_ptr<std::vector<std::string>> names, size_t at, std::function<void()> done) {
    // Looked at before every step and also before done, which may therefore count on the screen.
    if (!there(screen)) return;
    if (at == names->size()) return done();
    Pictures::loadLater((*names)[at] + ".png", [=](const FrameRef&) { loadEach(screen, names, at + 1, done); });
}
}  // namespace

std::vector<std::string> preloadSheets(const PreloadPara& para) {
    std::vector<std::string> sheets = SET::loadForeverImage;
    if (para.mapElements) {
        for (const std::string& sheet : SET::loadhd_element(int(PD::map["mapID"].integer()))) sheets.push_back(sheet);
    }
    for (const SET::FightSheet& row : SET::loadFightImage) {
        // A row without modes belongs to every mode. One with modes 2 and 5 is left out when the
        // mode is 3.
        if (row.modes.empty() || std::count(row.modes.begin(), row.modes.end(), int(PM.fightMode))) sheets.push_back(row.sheet);
    }
    return sheets;
}

std::vector<std::string> preloadAnimations(const PreloadPara& para) {
    std::vector<std::string> names{kLight};
    names.insert(names.end(), para.animations.begin(), para.animations.end());
    // Without skins the default ones below aren't added either.
    if (para.skins.empty()) return names;
    // A set, so that no skin is listed twice: 1 and 7 asked for, with 1 the default and 7 the
    // player's own, stay two entries.
    std::set<int64_t> wanted(para.skins.begin(), para.skins.end());
    wanted.insert({1, GD::setting["skinDefault"].integer(1), FightTool::getSkinID()});
    for (int64_t id : wanted) {
        const SkinClient* row = GD::skinClient[id];
        // A skin may borrow another's art: skinID names the row that tells of the parts, while the
        // speed animation comes from the skin's own row. If either row is missing, the skin is
        // skipped.
        const SkinClient* art = row ? GD::skinClient[row->skinID] : nullptr;
        if (!art) continue;
        if (art->spineHead) names.push_back(skinPart(row->skinID, 1));
        // Part 1 is the head, so the body starts at 2: a count of 4 gives the parts 2, 3 and 4.
        for (int part = 2; art->spineBody && part <= art->count; ++part) names.push_back(skinPart(row->skinID, part));
        if (std::string speed = row->more[para.speedField].text(); !speed.empty()) names.push_back(speed);
    }
    return names;
}

void preloadFight(Node* screen, PreloadPara para, std::function<void()> done) {
    Pictures::dropUnused();
    // Shared, because the callbacks go on reading the lists after this function has returned.
    auto sheets = std::make_shared<std::vector<std::string>>(preloadSheets(para));
    auto animations = std::make_shared<std::vector<std::string>>(preloadAnimations(para));
    loadEach(Weak<Node>(screen), sheets, 0, [=, screen = Weak<Node>(screen)] {
        for (const std::string& sheet : *sheets) Pictures::loadSheet(sheet);
        loadEach(screen, animations, 0, [=] {
            for (const std::string& name : *animations) Skeleton::preload(name);
            done();
        });
    });
}
