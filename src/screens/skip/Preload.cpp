/*
 * Works out which picture sheets and animations a match needs and loads them in small steps.
 * preloadFight lists the sheets and loads them through loadEach; only then does it list and load
 * the animations, and finally calls `done`. The lists depend on shared state, such as
 * PM.fightMode, PD::map and the player's own skin, so these must be set before a screen starts
 * preloading.
 */
#include "src/screens/skip/Preload.h"

#include <algorithm>
#include <set>

#include "engine/draw/Pictures.h"
#include "engine/scene/Node.h"
#include "engine/widgets/Skeleton.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/features/modes/FightTool.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/requests/Machine.h"

namespace {
constexpr const char* kLight = "spine/fight/guang_special/guang_special";
constexpr double kReportDelay = 3;
const std::string kNoSkin = "主动日志检测 skinId不是正常数值，为:";

std::string skinPart(int64_t art, int part) {
    return "spine/fight/snake/skin_" + std::to_string(art) + "_" + std::to_string(part);
}

// Loads one name in each tick, so that the loading screen keeps moving. Then calls `done`.
void loadEach(Node* screen, std::vector<std::string> names, void (*load)(const std::string&),
              std::function<void()> done) {
    // An empty list calls `done` at once, without waiting for a tick.
    if (names.empty()) return done();
    const std::string name = names.back();
    names.pop_back();
    screen->after(0, [=] {
        load(name);
        loadEach(screen, names, load, done);
    });
}
}  // namespace

std::vector<int64_t> roomSkins(const Json& players) {
    std::vector<int64_t> skins;
    for (const Json& player : players) {
        const Json& skin = player["skinId"];
        if (skin.isNumber() || skin.isText()) {
            skins.push_back(skin.integer());
        } else if (Node* root = MainScene::root()) {
            // Runs on the main scene's root, so that the report doesn't depend on the loading
            // screen still being there after 3 seconds. The value is captured by copy, since the
            // reference into `players` may not last that long.
            root->after(kReportDelay, [skin] { Machine::errorLog(kNoSkin + skin.dump()); });
        }
    }
    return skins;
}

std::vector<std::string> sheetsToPreload(const PreloadPara& para) {
    std::vector<std::string> sheets = SET::loadForeverImage;
    if (para.mapElements) {
        for (const std::string& sheet : SET::loadhd_element(int(PD::map["mapID"].integer()))) sheets.push_back(sheet);
    }
    for (const SET::FightSheet& row : SET::loadFightImage) {
        // A row without modes belongs to all modes.
        if (row.modes.empty() || std::count(row.modes.begin(), row.modes.end(), int(PM.fightMode)))
            sheets.push_back(row.sheet);
    }
    return sheets;
}

std::vector<std::string> animationsToPreload(const PreloadPara& para) {
    std::vector<std::string> names{kLight};
    names.insert(names.end(), para.animations.begin(), para.animations.end());
    if (para.skins.empty()) return names;
    // The set drops duplicates, such as two players with the same skin, or one who uses the
    // default skin.
    std::set<int64_t> wanted(para.skins.begin(), para.skins.end());
    wanted.insert({1, GD::setting["skinDefault"].integer(1), FightTool::getSkinID()});
    for (int64_t id : wanted) {
        // A skin can take its pictures from another row: if row 12 has skinID 7 and row 7 a count
        // of 3, the body parts are skin_7_2 and skin_7_3. The speed animation still comes from row
        // 12.
        const SkinClient* row = GD::skinClient[id];
        const SkinClient* art = row ? GD::skinClient[row->skinID] : nullptr;
        if (!art) continue;
        if (art->spineHead) names.push_back(skinPart(row->skinID, 1));
        for (int part = 2; art->spineBody && part <= art->count; ++part) names.push_back(skinPart(row->skinID, part));
        if (std::string speed = row->fields[para.speedField].text(); !speed.empty()) names.push_back(speed);
    }
    return names;
}

void preloadFight(Node* screen, PreloadPara para, std::function<void()> done) {
    Pictures::unloadUnused();
    // Some sheets and skins only come with resource packs.
    auto existing = [](std::vector<std::string> names, auto check) {
        std::erase_if(names, [&](const std::string& name) { return !check(name); });
        std::reverse(names.begin(), names.end());  // loadEach takes them from the back
        return names;
    };
    auto sheetExists = [](const std::string& sheet) { return Pictures::exists(sheet + ".plist"); };
    loadEach(screen, existing(sheetsToPreload(para), sheetExists), Pictures::loadSheet,
             [=] { loadEach(screen, existing(animationsToPreload(para), Skeleton::exists), Skeleton::preload, done); });
}
