#pragma once
// The three connections to the servers. Each sends JSON messages by id, sends heartbeats, and reconnects by itself
// after a loss. Messages from the servers arrive in `onNativeNet` (features/phone/NativeBridge.cpp), which passes them
// to the registered handlers (base/hub/MessageHandlers.h).

#include "src/parts/connection/SocketMessage.h"

namespace SocketClient {  // the game server
void connect();
void sendData(SocketMessage message);
void disConnect();
bool checkSocket();
void startHeartPing();
void stopHeartPing();
inline bool isConnecting = false;
}  // namespace SocketClient

namespace SocketChatClient {  // the chat server
void connect();
void sendData(SocketMessage message);
void disConnect();
bool checkSocket();
void startHeartPing();
void stopHeartPing();
void startDelay();  // starts the watchdog: if no heartbeat arrives in time, it connects again
void stopDelay();
inline bool isConnecting = false;
}  // namespace SocketChatClient

namespace SocketFightClient {  // the server of a match with other players
void connect();
void sendData(SocketMessage message);
void disConnect();
bool checkSocket();
void startHeartPing();
inline bool isConnecting = false;
}  // namespace SocketFightClient
