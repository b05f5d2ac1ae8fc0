/*
 * Keeps a table from names to factories, which Entry objects fill, and builds screens from it.
 * open() picks the node, has create() run the factory and adds the result there; openForDecision()
 * then attaches the handler. The idle check reads the same pop-up layer that open() fills by
 * default, so a window there holds back what waits in whenHallIdle().
 */
#include "src/parts/windows/Panels.h"

#include <map>

#include "engine/base/Log.h"
#include "src/base/hub/MainScene.h"
#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"

namespace {
// A static inside a function exists from its first use, so Entry objects in other source files can
// register during static initialisation, whatever their order.
std::map<std::string, Panels::Factory>& table() {
    static std::map<std::string, Panels::Factory> all;
    return all;
}
std::vector<std::string>& duplicateNames() {
    static std::vector<std::string> all;
    return all;
}
}  // namespace

namespace Panels {
Entry::Entry(const char* name, Factory make) {
    // A repeated name replaces the earlier factory; insert_or_assign() then reports false, and the
    // name is noted as a duplicate.
    if (!table().insert_or_assign(name, std::move(make)).second) duplicateNames().push_back(name);
}

bool has(const std::string& name) { return table().contains(name); }

Ref<BaseGame> create(const std::string& name, const Json& para) {
    auto found = table().find(name);
    if (found == table().end()) {
        Log::warnOnce("panel " + name, "there is no screen " + name + " yet");
        return nullptr;
    }
    Ref<BaseGame> panel = found->second(para);
    if (panel && panel->name().empty()) panel->setName(name);
    return panel;
}

Node* layer() {
    Node* hall = MainScene::panel(MainScene::hall);
    Node* own = hall ? hall->child("popPanel") : nullptr;  // may be absent
    return own ? own : MainScene::root();
}

bool isHallIdle() {
    const auto* hall = dynamic_cast<const BaseGame*>(MainScene::panel(MainScene::hall));
    return hall && layer()->children().empty() && !hall->isCovered();  // some show nothing until they are answered
}

// Runs `fn` within this call if the hall is idle. Otherwise it tests every 0.5 s: a window closed
// after 1.2 s lets `fn` run at about 1.5 s.
void whenHallIdle(std::function<void()> fn) {
    if (isHallIdle()) return fn();
    Node* hall = MainScene::panel(MainScene::hall);
    if (hall) hall->after(kIdleCheckSeconds, [fn = std::move(fn)] { whenHallIdle(fn); });
}

BaseGame* open(const std::string& name, const Json& para, Node* into) {
    if (!into) into = layer();
    Ref<BaseGame> panel = create(name, para);
    // The tip is for unregistered names only; a factory that returns null gives null without it.
    if (!has(name)) TipMg::showTip(LG::willCome);
    if (!panel || !into) return nullptr;
    into->addChild(panel);
    return panel;
}

BaseGame* openForDecision(const std::string& name, const Json& para, std::function<void(const Json&)> decided) {
    BaseGame* panel = open(name, para);
    if (panel) panel->whenDecided(std::move(decided));
    return panel;
}

std::vector<std::string> names() {
    std::vector<std::string> all = duplicateNames();  // such a name stands in the list twice
    for (const auto& [name, make] : table()) all.push_back(name);
    return all;
}
}  // namespace Panels
