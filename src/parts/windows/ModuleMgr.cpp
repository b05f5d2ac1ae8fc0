/*
 * Maps module ids to panel names, opens such a panel through Panels and marks it with its module
 * id and its queue entry's id. isAddPanelModule() later finds it by that mark. Names added by
 * registModule() last until the next init().
 */
#include "src/parts/windows/ModuleMgr.h"

#include <map>

#include "src/base/hub/MainScene.h"
#include "src/parts/windows/Panels.h"

namespace {
using Modules = std::map<int, std::string>;
const Modules kServerModules{{ModuleId::ApplyFamilyPanel, "FamilyZdyJoinPanel"},
                             {ModuleId::FamilyEnterPanel, "FamilyZdyEnterPanel"}};
Modules modules = kServerModules;
}  // namespace

namespace ModuleMgr {
void init() { modules = kServerModules; }
void registModule(int moduleId, const std::string& panel) { modules[moduleId] = panel; }

// Looks at direct children only, first of the pop-up layer, then of the current panel; the first
// match gives the popupUniqId. The hall counts as open without a search.
OpenModule isAddPanelModule(int moduleId) {
    if (moduleId == ModuleId::MainHall) return {.open = true};
    for (const Node* place : {Panels::layer(), MainScene::panel()}) {  // the results stand in the match's own panel
        if (!place) continue;
        for (const Ref<Node>& child : place->children()) {
            auto* panel = dynamic_cast<BaseGame*>(child.get());
            if (panel && panel->moduleId() == moduleId) return {.open = true, .popupUniqId = panel->popupUniqId()};
        }
    }
    return {};
}

BaseGame* tryOpenModule(int moduleId, const Json& popupUniqId, const Json& param) {
    auto found = modules.find(moduleId);
    Node* layer = Panels::layer();
    if (found == modules.end() || !layer) return nullptr;
    Ref<BaseGame> panel = Panels::create(found->second, param);
    if (!panel) return nullptr;
    // Both ids are set before addChild(), so the panel never stands in the layer unmarked.
    panel->setModuleId(moduleId);
    panel->setPopupUniqId(popupUniqId);
    layer->addChild(panel, 0);
    return panel;
}
}  // namespace ModuleMgr
