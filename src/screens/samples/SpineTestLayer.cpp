// A developer's tool that lists all skeletal animations. A tap on one plays it and lists its clips.
// In a play script: open SpineTestLayer

#include <algorithm>
#include <set>

#include "engine/io/Files.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Skeleton.h"
#include "src/base/io/FileUtils.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr Color kNameColor{0, 0, 255}, kChosenColor{255, 0, 0};
constexpr const char* kFolder = "animations/";
constexpr const char* kDefaultClip = "animation0";

// Two lists work together: a tap in the file list loads a skeleton and fills the clip list, and a
// tap in the clip list changes what the skeleton plays. The chosen names are fields, which the
// cells read to pick their colour.
class SpineTestLayer : public BaseGame {
public:
    SpineTestLayer() : BaseGame(BackKey::asksToExit) {}

    void onEnter() override {
        load("test/SpineTestLayer.csb");
        onTap("ButtonClose", [this] { close(); });
        onTap("Button_copy", [this] { AM::copyToClipBoard(node<TextField>("TextField_sel")->text()); });
        node<TextField>("TextField_1")->onEvent([this](TextField::Event event) {
            // The filter is applied when the input is finished, not at each character, because
            // each update searches all folders again.
            if (event == TextField::Event::returned) updateSpineList();
        });
        buildList(files_, "table_view", chosenFile_, [this](const std::string& file) { showFile(file); });
        buildList(clips_, "table_view_2", chosenClip_, [this](const std::string& clip) { playClip(clip); });
        updateSpineList();
    }

private:
    // Both lists share this setup. The cell function keeps a reference to chosen, so it compares
    // with the present choice each time a cell is filled. The argument must therefore be a field
    // that lives as long as the list, never a temporary string.
    void buildList(ListOf<std::string>& list, const char* host, const std::string& chosen,
                   std::function<void(const std::string&)> onTapped) {
        list.build({.host = node(host), .sample = node("item"), .gap = {0, 2}},
                   [&chosen](ListCell& cell, const std::string& name) {
                       cell.setText("Text_name", FileUtils::getFileBaseName(name));
                       cell.node<Text>("Text_name")->setColor(name == chosen ? kChosenColor : kNameColor);
                   });
        list.onClick([&list, onTapped = std::move(onTapped)](const std::string& name, int) {
            onTapped(name);
            // onTapped has changed the chosen name by now, so the refresh colours the old and the
            // new choice correctly.
            list.refresh();
        });
    }

    void showFile(const std::string& file) {
        chosenFile_ = file;
        // A clip of the previous file must not stay chosen, even if the new file can't be loaded.
        chosenClip_.clear();
        node<TextField>("TextField_sel")->setText(file);
        node("Node_spine")->removeChildren();
        Ref<Skeleton> skeleton = Skeleton::create(file);
        if (!skeleton) return;
        node("Node_spine")->addChild(skeleton);
        skeleton_ = skeleton;
        std::vector<std::string> clips = skeleton->clips();
        bool hasDefault = std::find(clips.begin(), clips.end(), kDefaultClip) != clips.end();
        // The default clip is preferred, then the first one. A skeleton without clips plays
        // nothing. This comes before the list is shown, so that the playing clip has its colour at
        // once, and before clips is moved away.
        if (!clips.empty()) playClip(hasDefault ? kDefaultClip : clips.front());
        clips_.show(std::move(clips), {.jumpTo = 0});
    }

    void playClip(const std::string& clip) {
        chosenClip_ = clip;
        // "Node_spine" owns the skeleton and drops it when another file is chosen, so the weak
        // reference may be empty here.
        if (skeleton_) skeleton_->play(clip, true);
    }

    void updateSpineList() {
        std::string filter = node<TextField>("TextField_1")->text();
        filter.erase(0, filter.find_first_not_of(' '));
        // If the text is all spaces, the line above has emptied it. find_last_not_of then returns
        // npos, and npos + 1 is 0, so this erases nothing. An empty filter is found in every name
        // and lists all files.
        filter.erase(filter.find_last_not_of(' ') + 1);
        std::set<std::string> found;  // a set, because a resource pack may contain an animation of the game again
        for (const std::string& folder : Files::searchPaths()) {
            for (const std::string& file : FileUtils::listFilesRecursively(folder + kFolder + "spine")) {
                // Cuts the search path and kFolder off the front, so
                // "res/animations/spine/cat.json" in the folder "res/" becomes "spine/cat". Files
                // that differ only in their suffix become one entry.
                std::string name =
                    FileUtils::removeFileSuffix(file.substr(folder.size() + std::string(kFolder).size()));
                if (name.find(filter) != name.npos) found.insert(name);
            }
        }
        std::vector<std::string> files(found.begin(), found.end());
        // Sorts by the part of the name that the cells show. Files with the same base name keep
        // the order of their full names, which comes from the set.
        std::stable_sort(files.begin(), files.end(), [](const std::string& a, const std::string& b) {
            return FileUtils::getFileBaseName(a) < FileUtils::getFileBaseName(b);
        });
        files_.show(std::move(files), {.jumpTo = 0});
    }

    ListOf<std::string> files_, clips_;
    std::string chosenFile_, chosenClip_;
    Weak<Skeleton> skeleton_;
};

Panels::Entry entry("SpineTestLayer", [](const Json&) { return make<SpineTestLayer>(); });
}  // namespace
