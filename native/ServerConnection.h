#pragma once
// One of the three server connections, with the rules that the game relies on: each connect is answered once, connected
// or lost, within ten seconds, unless a disconnect comes first; a later break gives one loss notice; after a disconnect
// nothing of the old connection is heard any more, not even after a new connect. All answers come on a later tick.

#include <functional>
#include <memory>
#include <string>

#include "native/Messages.h"
#include "native/Wire.h"

class ServerConnection {
public:
    struct Listener {
        std::function<void(bool connected)> changed;  // false: lost
        std::function<void(int id, Messages::BodyKind kind, const std::string& body)> received;
    };

    ServerConnection(WireMaker maker, Listener listener);
    ~ServerConnection();

    void connect(const std::string& host, int port);  // ends an older connection
    void disconnect();
    bool connected() const;
    bool send(int id, std::string_view json);  // false: not connected, and the message is gone

private:
    struct Session;

    static ServerConnection* ownerOf(
        const std::weak_ptr<Session>& one);  // its line, while that has not turned to another
    void onConnected();
    void receive(const std::string& bytes, int64_t arrived);
    void lose();

    WireMaker maker_;
    Listener listener_;
    std::shared_ptr<Session> session_;  // none: nothing is heard of older ones, they are gone
};
