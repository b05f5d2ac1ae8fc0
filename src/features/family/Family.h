#pragma once
// Shared by all family features. PD has the id of the player's own family. FM has events, numbers, badges and the
// functions that open the screens. `Zdy` in names stands for 总动员, the families' event.

#include <array>
#include <string>

#include "engine/io/Json.h"
#include "src/base/tables/GameData.h"

class BaseGame;
class Node;

namespace GD {
extern Table<PlainRow> FamilyInfo;  // badge layers: `type` is an FM::StyleType, `matchTime` the name of a picture
extern Table<PlainRow> Attribute;   // bonuses in a match: `name`, `dataType` (1: percent)
}  // namespace GD

namespace PD {
void setOwnFamilyId(const std::string& id);  // "": no family
const std::string& getOwnFamilyId();
bool ownFamily();
}  // namespace PD

namespace FM {
// --- Events
inline const std::string CONNECTED = "FAMILY_CONNECTED";  // reconnected; earlier requests are lost
inline const std::string CHECKFAMILYLISTCHANGE = "checkFamilyListChange";
inline const std::string FAMILY_SEARCH_OK = "FAMILY_SEARCH_OK";
inline const std::string APPLY_FAMILY_CHANGE = "applyFamilyChange";  // value: the family's id
inline const std::string FAMILY_INVITE_LIST_CHANGED = "FAMILY_INVITE_LIST_CHANGED";
inline const std::string FAMILY_INVITE_SUCCESS = "FAMILY_INVITE_SUCCESS";
inline const std::string CREATEFAMILY = "createFamily";  // the player is now in a family
inline const std::string MMFAMILY_UPDATE = "myFamilyUpdate";
inline const std::string MYFAMILY_RESET_INFO = "myFamilyResetInfo";  // the name or badge has changed
inline const std::string MYFAMILACTBOXUPDATE = "myFamilyActBox";
inline const std::string TASK_LIST_TYPE_UPDATE = "taskListUpdate";
inline const std::string CHECK_FAMILY_GUIDE = "CHECK_FAMILY_GUIDE";  // the next step of the family guide may be shown
// The next step of the event's guide may be shown.
inline const std::string CHECK_FAMILY_ZDY_GUIDE = "CHECK_FAMILY_ZDY_GUIDE";
inline const std::string FAST_JOIN_SUCCESS = "FAST_JOIN_SUCCESS";
inline const std::string FAMILY_OUT = "familyoutfamily";  // the player was removed, or the family dissolved
inline const std::string FAMILY_UPDATE_OPERATING = "family_update_operating";  // the player's rights have changed
inline const std::string ZDY_GET_ACTIVITY_BASE_INFO = "ZDY_GET_ACTIVITY_BASE_INFO";
inline const std::string ZDY_GET_ACTIVITY_INFO = "ZDY_GET_ACTIVITY_INFO";
inline const std::string ZDY_GET_MILESTONE_INFO = "ZDY_GET_MILESTONE_INFO";
inline const std::string ZDY_RECV_MILESTONE_REWARD = "ZDY_RECV_MILESTONE_REWARD";
inline const std::string ZDY_ON_TASK_ABANDON = "ZDY_ON_TASK_ABANDON";
inline const std::string ZDY_ON_TASK_REFRESH = "ZDY_ON_TASK_REFRESH";  // value: the task's id
inline const std::string ZDY_ON_TASK_ACCEPT = "ZDY_ON_TASK_ACCEPT";    // value: the task's id
inline const std::string ZDY_ON_TASK_ACCEPT_ADD_OK = "ZDY_ON_TASK_ACCEPT_ADD_OK";
inline const std::string ZDY_GET_PERSONAL_RANK = "ZDY_GET_PERSONAL_RANK";  // value: the reply
inline const std::string ZDY_GET_PUBLIC_RANK = "ZDY_GET_PUBLIC_RANK";      // value: the reply
inline const std::string ZDY_GET_TOTEM_LIST = "ZDY_GET_TOTEM_LIST";        // value: the reply
inline const std::string ZDY_TASK_FINISHED_PUSH = "ZDY_TASK_FINISHED_PUSH";
inline const std::string ZDY_TASK_CHANGED_PUSH = "ZDY_TASK_CHANGED_PUSH";  // value: the task's id

// --- Numbers that the servers share
struct Position {
    enum : int { _UNKNOWN, LEADER, DEPUTY, ELDER, MEMBER };
};
inline constexpr const char* Position_name[] = {"未知", "族长", "副族长", "长老", "成员"};
struct StyleType {
    enum : int { ICON, ICON_FRAME, BOTTOM_COLOR };
};
struct JoinReplyStatus {
    enum : int { IN_REVIEW, ACCESS, REFUSE };
};
struct FamilyEvent {
    enum : int {
        FAMILY_APPLY_AGREE = 1,
        FAMILY_KICK_OUT,
        FAMILY_POSITION_CHANGE,
        FAMILY_JOIN_PERMISSION_GRANT,
        FAMILY_JOIN_PERMISSION_REMOVE,
        FAMILY_KICK_PERMISSION_GRANT,
        FAMILY_KICK_PERMISSION_REMOVE
    };
};
struct Task_Type {
    enum : int { FAMILY = 1 };
};
struct Task_SubType {
    enum : int { DAY = 1, WEEK, ACHIEVEMENT };
};
struct Task_Status {
    enum : int { UNFINISH = 1, FINISH, REWARD, END };
};
struct Task_Advanced_Status {
    enum : int { FINISH, REWARD };
};
struct Task_RecvType {
    enum : int { NORMAL, DOUBLE };
};
struct Zdy_Task_Type {
    enum : int { EXCLUSIVE = 1, PUBLIC };
};
struct Zdy_Task_Status {
    enum : int { NOT_RECV, RECV, REFRESH };
};
struct Zdy_Milestone_Status {
    enum : int { CAN_NOT_RECV, NOT_RECV, RECV };
};
struct Zdy_Rank_Top_Tab {
    enum : int { FAMILY = 1, PERSONAL };
};

// --- Badges. A badge has three layers. Each is the id of a row in GD::FamilyInfo; 0: no layer.
using StyleIds = std::array<int, 3>;  // indexed by StyleType
struct Style {
    std::string icon, frame, color;  // names of pictures; "": no layer
};
// Reads all forms that servers send: a list of {type, val}, with the type as a number or a word, or an object with the
// values by type.
StyleIds getFamilyStyleById(const Json& styles);
Style getFamilyStyle(const StyleIds& ids);
inline Style getFamilyStyle(const Json& styles) { return getFamilyStyle(getFamilyStyleById(styles)); }

// --- Opening the screens
struct OpenPara {
    bool fromHall = false;
    bool fromFinishPanel = false;  // after joining, the player stays in the results
};
inline constexpr const char* kFamilyPanel = "FamilyMainPanel";
// Opens the player's family or, without one, the list of families. Returns null if no panel was opened.
BaseGame* tryOpenFamily(const OpenPara& para = {});
bool familyLocked();  // if so, tells the player how to unlock it
void showTips(const std::string& text);
void popUp(const char* panel, const Json& para = {});  // above all windows, like a toast

// Polls the season while the player is in a family. An empty id stops it.
void reqfamilySession(const std::string& familyId);
}  // namespace FM
