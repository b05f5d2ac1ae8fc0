#pragma once
// A connection that carries bytes to a server, over TCP or inside this process. All callbacks run in the main loop.
//
// The bytes are a series of frames. A frame consists of the length of its remaining bytes (4 bytes), the message's
// number (4), the kind of the body (1), and the body. Numbers are big-endian.

#include <functional>
#include <memory>
#include <string>

class Wire {
public:
    virtual ~Wire() = default;  // closes the connection; no callback follows
    virtual void send(std::string bytes) = 0;
};

struct WireEvents {
    std::function<void()> connected;
    std::function<void(std::string bytes)> received;
    std::function<void()> lost;  // also if the connection can't be established
};

using WireMaker = std::function<std::unique_ptr<Wire>(const std::string& host, int port, WireEvents events)>;
WireMaker tcpWires();
