#pragma once
// The numbers of the socket messages whose connection or meaning the native layer and the servers must agree on.
// Constants only, so that every room may include it. A message that is named neither under chat nor under fight travels
// on the game connection.

namespace Messages {
enum : int {
    // game
    HeartBeat = 1,  // its reply reaches the game as the measured delay
    SYSTEM_ERROR = 3,
    LoginIn = 1001,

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
};

constexpr bool onChat(int id) { return id >= LoginInChat && id <= ChatHeartbeat; }
constexpr bool onFight(int id) { return id == HeartBeat2 || id == GetDataInfo || id == CrossLogin; }

// Kinds of frame bodies (see Wire.h).
enum class Body : unsigned char { json = 0, protocolBuffer = 1 };
}  // namespace Messages
