#pragma once
// A byte connection to a server: TCP in a window, the server's own in-process road when headless. All calls back come
// on the main loop. Frames on it: length (4 bytes, of all that follows), message id (4), kind (1: 0 JSON, 1 protocol
// buffer), body; big-endian.

#include <functional>
#include <memory>
#include <string>

class Wire {
public:
    virtual ~Wire() = default;  // closes it; nothing of it is heard afterwards
    virtual void send(std::string bytes) = 0;
};

struct WireEvents {
    std::function<void()> connected;
    std::function<void(std::string bytes)> received;
    std::function<void()> lost;  // also when it could not be connected
};

using WireMaker = std::function<std::unique_ptr<Wire>(const std::string& host, int port, WireEvents events)>;
WireMaker tcpWires();
