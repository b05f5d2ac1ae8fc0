#pragma once
// The three connections to the servers. Each sends messages as JSON by id, keeps its heartbeat and comes back by itself
// after a loss. What the servers send comes in at `onNativeNet` (features/phone/NativeBridge.cpp), which tells whoever
// listens (base/hub/MessageHandlers.h).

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

namespace SocketChatClient {
void connect();
void sendData(SocketMessage message);
void disConnect();
bool checkSocket();
void startHeartPing();
void stopHeartPing();
void startDelay();  // the watchdog: a heartbeat that is not answered in time leads to a new connection
void stopDelay();
inline bool isConnecting = false;
}  // namespace SocketChatClient

namespace SocketFightClient {
void connect();
void sendData(SocketMessage message);
void disConnect();
bool checkSocket();
void startHeartPing();
inline bool isConnecting = false;
}  // namespace SocketFightClient
