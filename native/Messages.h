#pragma once
// The numbers of the socket messages whose connection or meaning the native layer and the servers must agree on.
// Constants only, so that every room may include it. A message that is named neither under chat nor under fight travels
// on the game connection.

namespace Messages {
// clang-format off
enum : int {
    // game
    HeartBeat = 1,  // its reply reaches the game as the measured delay
    SYSTEM_ERROR = 3,
    LoginIn = 1001,
    ChangeUserParams = 1005,

    // game: teams and matching
    Matching = 1010, CancleMatching = 1012,
    JoinTeam = 1020, LeaveTeam, Invitation, InvitedOperation, Kickout, UpdateTeamUserState, BeInvitation,

    // game: rooms and matches
    CreateRoom = 1100, JoInRoom = 2001,
    BattleStartSingle = 1040, BattleSettleSingle, BattleResurrection, BattleSettle,

    // game: what the server tells of itself
    CONF_SETTING = 1110, PAGE_SWITCH, POPUP_LIST, POPUP_ACK, GAME_PUSH_POPUP, RED_DOT_LIST, RED_DOT_OP, GAME_PUSH_RED_DOT,
    GAME_PUSH_INVENTORY_CHG, RAW_BIZ_REQ, RAW_BIZ_PUSH,
    SendSysMsg = 1302,

    // game: families, tasks, the item shop
    FAMILY_MY_FAMILY_INFO = 1400, FAMILY_LIST, FAMILY_SEARCH, FAMILY_CREATE, FAMILY_NAME_PRECHECK, FAMILY_JOIN,
    FAMILY_FAST_APPLY, FAMILY_JOIN_LIST, FAMILY_JOIN_REPLY, FAMILY_INVITE, FAMILY_INVITE_LIST, FAMILY_QUIT, FAMILY_KICK_OUT,
    FAMILY_DISSOLVE, FAMILY_LEADER_ABDICATE, FAMILY_POSITION_SETTING, FAMILY_PERMISSION_SETTING, FAMILY_STYLE_SETTING,
    FAMILY_RENAME, FAMILY_NOTICE, FAMILY_LEVEL_CONFIG, FAMILY_TOTEM_LIST, GAME_FAMILY_EVENT_PUSH,
    FAMILY_ACTIVITY_BASE_INFO = 1440, FAMILY_ACTIVITY_INFO, FAMILY_ACTIVITY_PERSONAL_RANK, FAMILY_ACTIVITY_PUBLIC_RANK,
    FAMILY_ACT_BOX_STATUS, FAMILY_ACT_BOX_RECV, FAMILY_MILESTONE, FAMILY_MILESTONE_RECV, FAMILY_RANK_REWARDS,
    FAMILY_RANK_REWARD_CONF, FAMILY_TASK_REFRESH, FAMILY_TASK_ACCEPTED, FAMILY_TASK_ABANDON, FAMILY_TASK_INCR_ACCEPT_TIMES,
    GAME_PUSH_FAMILY_TASK_CHANGED, GAME_PUSH_FAMILY_TASK_FAIL, GAME_PUSH_FAMILY_TASK_FINISHED,
    TASK_LIST = 1470, TASK_RECEIVE_REWARDS, ITEM_SHOP_LIST, ITEM_SHOP_BUY,

    // chat
    LoginInChat = 3001,
    JoinChatChannel = 3002,
    SendChatMsg = 3003,
    GetChatMsg = 3004,
    OnlineStatus = 3005,
    ERRORMSG = 3006,
    ChatHeartbeat = 3007,

    // fight
    HeartBeat2 = 2,  // its reply reaches the game as the measured delay
    GetDataInfo = 2100,
    CrossLogin = 9201,
    // fight: the match itself, for the arena alone
    MatchJoin, MatchTicks, MatchSteer,
};
// clang-format on

constexpr bool isChat(int id) { return id >= LoginInChat && id <= ChatHeartbeat; }
constexpr bool isFight(int id) {
    return id == HeartBeat2 || id == GetDataInfo || (id >= CrossLogin && id <= MatchSteer);
}

// Kinds of frame bodies (see Wire.h).
enum class BodyKind : unsigned char { json = 0, protocolBuffer = 1 };
}  // namespace Messages
