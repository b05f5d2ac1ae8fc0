#pragma once
// Puts a LocalServer on ports of its host, in a thread of its own; another one reads and writes the sockets. Ports of 0 are
// chosen freely and written back into its options.

#include <memory>

#include "server/LocalServer.h"

// An address of this machine's own, by which others get to it, too: no name, nor one that stands for all, like 0.0.0.0.
bool isReachableHost(const std::string& host);

inline constexpr int kServerPort = 9700;  // of `snake-server`, unless told otherwise

class NetworkServer {
public:
    explicit NetworkServer(ServerOptions options);
    ~NetworkServer();
    ServerOptions& options();
    // Runs `fn` on the server's thread and waits for it: how the driver scripts a server that is on the network.
    void runOnServer(const std::function<void(LocalServer&)>& fn);

private:
    struct Body;
    std::unique_ptr<Body> body_;
};
