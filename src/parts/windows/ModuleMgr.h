#pragma once
// Opens the panels that the server's pop-up queue asks for. The server identifies them by module ids.

#include <string>

#include "engine/io/Json.h"

class BaseGame;

struct ModuleId {
    enum : int {
        MainHall = 1,
        EndlessResultPanel = 53,
        NewEndlessResultPanel = 67,
        ApplyFamilyPanel = 2601,  // joins or creates a family
        FamilyEnterPanel = 2602,  // the poster of the family event
    };
};

namespace ModuleMgr {
void init();  // resets the panels to those that the server may open; call it at each login
void registModule(int moduleId, const std::string& panel);  // `panel` is a name in Panels

struct OpenModule {
    bool open = false;
    Json popupUniqId;  // of the entry in the pop-up queue; -1: not opened by the queue
};
// Returns whether the panel of a module is open.
OpenModule isAddPanelModule(int moduleId);
BaseGame* tryOpenModule(int moduleId, const Json& popupUniqId, const Json& param = {});  // null for an unknown module
}  // namespace ModuleMgr
