/*
 * Holds a shared tap guard, file access below the writable folder, and two checks on nodes.
 * Reading and writing both check the file name and then go through `createDirs`, which checks the
 * folder's path and makes the folder. The guard is one flag, TM::R_BUTTONSTATE, so a tap on one
 * button also blocks others that ask here.
 */
#include "src/parts/widgets/Common.h"

#include "engine/io/Files.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/player/User.h"

namespace AM {
bool getButtonState(double time) {
    // Without a root view no timer could lift the block, so the flag is returned unchanged.
    if (!TM::R_BUTTONSTATE || !MainScene::root()) return TM::R_BUTTONSTATE;
    TM::R_BUTTONSTATE = false;
    MainScene::root()->run(Act::sequence({Act::wait(time), Act::call([] { TM::R_BUTTONSTATE = true; })}));
    return true;
}

namespace {
// An empty path stays empty, since the writable path is put directly before it. "a" and "a/" both
// give "a/".
std::string folderOf(const std::string& dirPath) {
    return dirPath.empty() || dirPath.back() == '/' ? dirPath : dirPath + "/";
}
// The paths may contain ids that come from other players.
bool isSafePath(const std::string& path) { return path.empty() || Files::isSafeRelative(path); }
}  // namespace

bool createDirs(const std::string& dirPath) {
    if (isSafePath(dirPath) && Files::makeFolder(Files::writablePath() + folderOf(dirPath))) return true;
    printLog("文件夹" + Files::writablePath() + dirPath + "创建失败");
    return false;
}

void removeDirs(const std::string& dirPath) {
    // An empty path would mean the whole writable folder.
    if (!dirPath.empty() && isSafePath(dirPath)) Files::removeFolder(Files::writablePath() + dirPath);
}

bool writeStringToFile(const std::string& content, const std::string& dirPath, const std::string& fileName) {
    return Files::isPlainName(fileName) && createDirs(dirPath) &&
           Files::write(Files::writablePath() + folderOf(dirPath) + fileName, content);
}

std::optional<std::string> readStringFromFile(const std::string& dirPath, const std::string& fileName) {
    if (!Files::isPlainName(fileName) || !createDirs(dirPath)) return {};
    return Files::read(Files::writablePath() + folderOf(dirPath) + fileName).value_or("");
}

void checkAdState(Node* icon, std::function<void(Node*)> vip, std::function<void()> others) {
    if (!PD::user.isVip) {
        if (others) others();
        return;
    }
    if (auto* image = dynamic_cast<Image*>(icon)) {
        image->setVisible(true);
        image->setPicture("common/vipState.png");
        image->useNaturalSize();
    }
    if (vip && icon) vip(icon);
}

bool checkBtnCanClick(Node* list, Node* btn) {
    if (!list || !btn || !list->parent()) return false;
    // Both edges are converted into the space of the list's parent, where `box` is measured.
    // Partly visible is enough: in a view from 100 to 300, a button from 290 to 340 passes, one
    // from 301 doesn't.
    const double bottom = list->parent()->localPoint(btn->worldPoint({0, 0})).y;
    const double top = list->parent()->localPoint(btn->worldPoint({0, btn->height()})).y;
    const Rect view = list->box();
    return bottom <= view.y + view.height && top >= view.y;
}
}  // namespace AM
