#pragma once
// What the three socket clients have in common: connect once at a time, send, beat, and come back after a loss. Inside
// src/app/Net only.

#include <string>

#include "src/app/Net/SocketClient.h"

struct ConnectionNames {
    int connect, disconnect, check, heartbeat;         // ids
    const char *connected, *connecting, *beatStopped;  // log lines
};

class Connection {
public:
    Connection(ConnectionNames names, bool& isConnecting) : names_(names), isConnecting_(isConnecting) {}

    bool alive() const;
    bool mayConnect();  // neither connected nor connecting; says so in the log otherwise
    void open(const std::string& ip, int port);
    void close();  // also ends a reconnect that is due, and lets the next connect through

    static void send(const SocketMessage& message);

    void startBeat(void (*afterBeat)() = nullptr);
    void stopBeat();

    void comeBack(void (*connect)());  // after a loss, in two seconds, unless told not to meanwhile
    void cancelComeBack();

private:
    ConnectionNames names_;
    bool& isConnecting_;
    int beat_ = 0, back_ = 0;
};

// Overlays shown for socket messages: each reply takes one away, and none that other requests have shown.
namespace SocketOverlay {
void shown();
void answered();
void forget();  // a new connection closes them all
}  // namespace SocketOverlay
