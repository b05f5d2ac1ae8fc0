// A developer's tool: lists the skeletal animations there are, plays the one that is tapped, and each of its clips.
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
constexpr Color kName{0, 0, 255}, kShown{255, 0, 0};
constexpr const char* kFolder = "animations/";
constexpr const char* kUsual = "animation0";

class SpineTestLayer : public BaseGame {
public:
    SpineTestLayer() : BaseGame(BackKey::asksToExit) {}

    void onEnter() override {
        load("test/SpineTestLayer.csb");
        onTap("ButtonClose", [this] { close(); });
        onTap("Button_copy", [this] { AM::copyToClipBoard(node<TextField>("TextField_sel")->text()); });
        node<TextField>("TextField_1")->onEvent([this](TextField::Event event) {
            if (event == TextField::Event::returned) updateSpineList();
        });
        buildList(files_, "table_view", file_, [this](const std::string& file) { showFile(file); });
        buildList(clips_, "table_view_2", clip_, [this](const std::string& clip) { playClip(clip); });
        updateSpineList();
    }

private:
    void buildList(ListOf<std::string>& list, const char* host, const std::string& shown,
                   std::function<void(const std::string&)> tapped) {
        list.build({.host = node(host), .sample = node("item"), .gap = {0, 2}},
                   [&shown](ListCell& cell, const std::string& name) {
                       cell.setText("Text_name", FileUtils::getFileBaseName(name));
                       cell.node<Text>("Text_name")->setColor(name == shown ? kShown : kName);
                   });
        list.onClick([&list, tapped = std::move(tapped)](const std::string& name, int) {
            tapped(name);
            list.refresh();
        });
    }

    void showFile(const std::string& file) {
        file_ = file;
        clip_.clear();
        node<TextField>("TextField_sel")->setText(file);
        node("Node_spine")->removeChildren();
        Ref<Skeleton> made = Skeleton::create(file);
        if (!made) return;
        node("Node_spine")->addChild(made);
        skeleton_ = made;
        std::vector<std::string> clips = made->clips();
        bool usual = std::find(clips.begin(), clips.end(), kUsual) != clips.end();
        if (!clips.empty()) playClip(usual ? kUsual : clips.front());
        clips_.show(std::move(clips), {.jumpTo = 0});
    }

    void playClip(const std::string& clip) {
        clip_ = clip;
        if (skeleton_) skeleton_->play(clip, true);
    }

    void updateSpineList() {
        std::string wanted = node<TextField>("TextField_1")->text();
        wanted.erase(0, wanted.find_first_not_of(' '));
        wanted.erase(wanted.find_last_not_of(' ') + 1);
        std::set<std::string> found;  // in a pack and in the game alike
        for (const std::string& folder : Files::searchPaths()) {
            for (const std::string& file : FileUtils::listFilesRecursively(folder + kFolder + "spine")) {
                std::string name =
                    FileUtils::removeFileSuffix(file.substr(folder.size() + std::string(kFolder).size()));
                if (name.find(wanted) != name.npos) found.insert(name);
            }
        }
        std::vector<std::string> files(found.begin(), found.end());
        std::stable_sort(files.begin(), files.end(), [](const std::string& a, const std::string& b) {
            return FileUtils::getFileBaseName(a) < FileUtils::getFileBaseName(b);
        });
        files_.show(std::move(files), {.jumpTo = 0});
    }

    ListOf<std::string> files_, clips_;
    std::string file_, clip_;  // what is shown
    Weak<Skeleton> skeleton_;
};

Panels::Entry entry("SpineTestLayer", [](const Json&) { return make<SpineTestLayer>(); });
}  // namespace
