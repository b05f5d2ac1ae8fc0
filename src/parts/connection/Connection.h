#pragma once
// What the three socket clients have in common: connect once at a time, send, beat, and come back after a loss. For them
// only.

#include <string>
#include <vector>

#include "src/parts/connection/SocketMessage.h"
#include "src/parts/popups/LoadPanel.h"

struct ConnectionNames {
    int connect, disconnect, check, heartbeat;              // ids
    const char *connected, *connecting, *heartbeatStopped;  // log lines
};

class Connection {
public:
    enum Kind { game, chat, fight };
    Connection(Kind kind, ConnectionNames names, bool& isConnecting);

    bool isConnected() const;
    bool mayConnect();  // neither connected nor connecting; says so in the log otherwise
    void open(const std::string& ip, int port);
    void close();  // also ends a reconnect that is due, and lets the next connect through

    // Messages show the loading overlay until they are answered, until no answer can come any more, or as long as a link's.
    void send(const SocketMessage& message);
    void showOverlay(const LoadPara& para = {});
    void dropOverlays();
    static void dropOverlayFor(int messageId);
    static void finishRequest(int messageId, bool well);  // for who waits to know what came of it (RequestWatch.h)
    static void dropAllOverlays();                        // a new connection closes every overlay, also those of others

    // A server that takes the connection and says nothing to the login is connected anew. The first beat ends the wait.
    void awaitLogin(void (*connect)());
    void startHeartbeat(void (*afterBeat)() = nullptr);
    void stopHeartbeat();

    void scheduleReconnect(void (*connect)());  // after a loss, in two seconds, unless told not to meanwhile
    void cancelReconnect();

private:
    ConnectionNames names_;
    bool& isConnecting_;
    void dropOverlay();
    int heartbeatTimer_ = 0, reconnectTimer_ = 0, login_ = 0;
    std::vector<int> overlayTimers_;  // the end of each
};
