#pragma once
// One of the three connections to the servers. The game relies on these rules:
//
// - Each `connect` gets one report within ten seconds, connected or lost, unless `disconnect` is called before.
// - If a connection breaks later, this is reported once.
// - After `disconnect`, nothing of the old connection is reported, not even after a new `connect`.
// - All reports are made on a later tick.

#include <functional>
#include <memory>
#include <string>

#include "native/Messages.h"
#include "native/Wire.h"

class ServerConnection {
public:
    struct Listener {
        std::function<void(bool connected)> changed;  // false: the connection is lost, or the attempt has failed
        std::function<void(int id, Messages::BodyKind kind, const std::string& body)> received;
    };

    ServerConnection(WireMaker maker, Listener listener);
    ~ServerConnection();

    void connect(const std::string& host, int port);  // replaces an older connection
    void disconnect();
    bool isConnected() const;
    bool send(int id, std::string_view json);  // false: not connected; the message is dropped

private:
    struct Session;

    // Returns null if the owner no longer uses this session.
    static ServerConnection* ownerOf(const std::weak_ptr<Session>& session);
    void onConnected();
    void receive(const std::string& bytes, int64_t arrivedAt);
    void reportLost();

    WireMaker maker_;
    Listener listener_;
    std::shared_ptr<Session> session_;  // null: neither connected nor connecting
};
