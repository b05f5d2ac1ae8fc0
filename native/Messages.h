#pragma once
// The numbers that the game, the native layer and the servers must all know: those of the socket messages, and codes of
// replies. This header has only constants, so every folder may include it.

// The game connection carries all messages that are listed neither under "chat" nor under "fight".
namespace Messages {
// clang-format off
enum : int {
    // game
    HeartBeat = 1,  // the game receives the measured delay as its reply
    SYSTEM_ERROR = 3,
    LoginIn = 1001,
    ChangeUserParams = 1005,

    // game: teams and matching
    Matching = 1010, CancleMatching = 1012,
    JoinTeam = 1020, LeaveTeam, Invitation, InvitedOperation, Kickout, UpdateTeamUserState, BeInvitation,

    // game: rooms and matches
    CreateRoom = 1100, JoInRoom = 2001,
    BattleStartSingle = 1040, BattleSettleSingle, BattleResurrection, BattleSettle,

    // game: settings, popups, red dots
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
    HeartBeat2 = 2,  // the game receives the measured delay as its reply
    GetDataInfo = 2100,
    CrossLogin = 9201,
    // fight: messages of a running match, which only the arena handles
    MatchJoin, MatchTicks, MatchSteer,
};
// clang-format on

constexpr bool isChat(int id) { return id >= LoginInChat && id <= ChatHeartbeat; }
constexpr bool isFight(int id) {
    return id == HeartBeat2 || id == GetDataInfo || (id >= CrossLogin && id <= MatchSteer);
}

// Kinds of message bodies (see Wire.h).
enum class BodyKind : unsigned char { json = 0, protocolBuffer = 1 };
}  // namespace Messages

// Codes of refused requests that several screens or server features know. Codes of a single feature are declared there.
namespace ReplyCode {
enum : int {
    outOfDate = 409,    // the player saw outdated data, such as an old price
    serverError = 500,  // the server could not execute the request, and has changed nothing

    eventOver = -4001,     // the event has ended, or the season of the pass
    roundOver = -70001,    // a round of the wish pool or of the lucky draw has ended
    moneyMissing = -6001,  // the player can't pay for a revival or for other skins on trial
    matchNotPaid = -6008,  // the match gives no reward, mostly because the day's limit is reached

    // orders of the carnival
    invalidAddress = 101,
    noSuchOrder = 202,
    wrongOrderState = 203,  // the parcel has already been sent, or is still on its way
    noParcelNews = 210,
    parcelNotSent = 211,
};
}  // namespace ReplyCode
