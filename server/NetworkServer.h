#pragma once
// Runs a LocalServer on network ports. The server has a thread of its own, and a second thread reads and writes the
// sockets. For a port of 0, the system chooses one, which is then in `options()`.

#include <memory>

#include "server/LocalServer.h"

// Returns whether players can connect to this machine by `host`. It must be one of the machine's own IP addresses. Host
// names and wildcards such as 0.0.0.0 are refused.
bool isReachableHost(const std::string& host);

inline constexpr int kServerPort = 9700;  // the default of `snake-server`

class NetworkServer {
public:
    explicit NetworkServer(ServerOptions options);
    ~NetworkServer();
    ServerOptions& options();
    // Runs `fn` on the server's thread and waits until it has finished. The driver scripts a server on the network with
    // it.
    void runOnServer(const std::function<void(LocalServer&)>& fn);

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
