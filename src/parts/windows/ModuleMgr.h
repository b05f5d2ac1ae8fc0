#pragma once
// ModuleMgr: which panel belongs to a module id. The server's pop-up queue names panels by such ids.

#include <string>

#include "engine/io/Json.h"

class BaseGame;

struct ModuleId {
    enum : int {
        MainHall = 1,
        EndlessResultPanel = 53,
        NewEndlessResultPanel = 67,
        ApplyFamilyPanel = 2601,  // join or create a family
        FamilyEnterPanel = 2602,  // the family event's poster
    };
};

namespace ModuleMgr {
void init();                                                // at each login: the panels that the server may open
void registModule(int moduleId, const std::string& panel);  // by its name in Panels

struct OpenModule {
    bool open = false;
    Json popupUniqId;  // what the pop-up queue calls it; -1: it did not come from there
};
OpenModule isAddPanelModule(int moduleId);
BaseGame* tryOpenModule(int moduleId, const Json& popupUniqId, const Json& param = {});  // null for an unknown id
}  // namespace ModuleMgr
