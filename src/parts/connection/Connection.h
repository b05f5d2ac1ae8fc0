#pragma once
// The common part of the three socket clients: connects, sends messages and heartbeats, and reconnects after a loss.
// Other code uses only its static functions.

#include <string>
#include <vector>

#include "src/parts/connection/SocketMessage.h"
#include "src/parts/popups/LoadPanel.h"

struct ConnectionNames {
    int connect, disconnect, check, heartbeat;              // of commands and messages for the native layer
    const char *connected, *connecting, *heartbeatStopped;  // log lines
};

class Connection {
public:
    enum Kind { game, chat, fight };
    Connection(Kind kind, ConnectionNames names, bool& isConnecting);

    bool isConnected() const;
    bool mayConnect();  // false if already connected or connecting; then it logs this
    void open(const std::string& ip, int port);
    void close();  // also cancels a planned reconnect, and allows the next `open`

    // Sends a message. The loading overlay is shown until the reply comes, the connection is lost, or a time limit is
    // over, unless `message.noLoad` is set.
    void send(const SocketMessage& message);
    void showOverlay(const LoadPara& para = {});
    void dropOverlays();
    static void dropOverlayFor(int messageId);
    // Called when a reply or a refusal has come. Tells RequestWatch, and ends a payment that has succeeded.
    static void finishRequest(int messageId, bool success);
    // Removes all loading overlays, also those of other requests.
    static void dropAllOverlays();

    // Connects again if the server doesn't answer the login. The first heartbeat ends the wait.
    void awaitLogin(void (*connect)());
    void startHeartbeat(void (*afterBeat)() = nullptr);
    void stopHeartbeat();

    void scheduleReconnect(void (*connect)());  // after a loss: in two seconds, unless PM.autoConnect is false by then
    void cancelReconnect();

private:
    ConnectionNames names_;
    bool& isConnecting_;
    void dropOverlay();
    // Handles of timers; 0 if not running.
    int heartbeatTimer_ = 0, reconnectTimer_ = 0, loginTimer_ = 0;
    std::vector<int> overlayTimers_;  // the time limit of each overlay, the oldest first
};
