#pragma once
// Puts a LocalServer on loopback ports, in a thread of its own; another one reads and writes the sockets. Ports of 0 are
// chosen freely and written back into its options.

#include <memory>

#include "server/LocalServer.h"

class Network {
public:
    explicit Network(ServerOptions options);
    ~Network();
    ServerOptions& options();
    // Runs `fn` on the server's thread and waits for it: how the driver scripts a server that is on the network.
    void with(const std::function<void(LocalServer&)>& fn);

private:
    struct Body;
    std::unique_ptr<Body> body_;
};
