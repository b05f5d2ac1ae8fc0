// Tests NetworkServer on real ports of this machine.
#define ASIO_STANDALONE
#include <gtest/gtest.h>
#include <httplib.h>
#include <poll.h>

#include <asio.hpp>
#include <thread>

#include "native/Messages.h"
#include "server/NetworkServer.h"
#include "server/Requests.h"
#include "server/SocketFrames.h"

namespace {
using asio::ip::tcp;

struct Client {
    static inline asio::io_context context;  // shared, because each context needs three open files
    tcp::socket socket{context};
    FrameReader frames;

    Client(const std::string& host, int port, const std::string& ownAddress = "127.0.0.1") {
        socket.open(tcp::v4());
        socket.bind({asio::ip::make_address(ownAddress), 0});
        socket.connect({asio::ip::make_address(host), uint16_t(port)});
    }
    void send(int id, const Json& body) { asio::write(socket, asio::buffer(writeFrame(id, 0, body.dump()))); }
    // Returns the next frame. Its id is 0 if the server has closed the connection or sends nothing for a minute.
    SocketFrame nextFrame() {
        SocketFrame frame;
        while (frames.next(frame) != FrameReader::Result::complete) {
            pollfd readable{socket.native_handle(), POLLIN, 0};
            if (poll(&readable, 1, 60'000) == 0) return {};
            char bytes[512];
            std::error_code error;
            size_t size = socket.read_some(asio::buffer(bytes), error);
            if (error) return {};
            frames.add({bytes, size});
        }
        return frame;
    }
    void logIn(const std::string& accid, int message = Messages::LoginIn) {
        send(message, {{"accId", accid}, {"parameter", Json::list({{{"name", "login_token"}, {"info", accid}}})}});
        EXPECT_EQ(nextFrame().id, message);
    }
};
}  // namespace

TEST(Network, DeliversMessagesBetweenPlayers) {
    NetworkServer network({});
    const ServerOptions options = network.options();
    httplib::Client web(options.host, options.httpPort);
    std::string player = R"({"ttaccid":"a","login_token":"a"})";
    auto reply = web.Post("/ferrule/gateway/getGameServer193", "accid=a&publicParams=" + player,
                          "application/x-www-form-urlencoded");
    ASSERT_TRUE(reply);
    Json address = Json::parse(reply->body)["data"];

    auto client = [](const Json& target) { return Client(target["ip"].text(), int(target["port"].integer())); };
    Client a = client(address), b = client(address), chat = client(address["chat"]);
    a.logIn("a");
    b.logIn("b");
    for (int i = 0; i < 3; ++i) {  // the server delays the second and third message for a moment
        network.runOnServer([](LocalServer& server) { server.sendMessage(Channel::game, "b", 1302, {{"from", "a"}}); });
        EXPECT_EQ(b.nextFrame().body, R"({"from":"a"})");
    }

    chat.send(Messages::ChatHeartbeat, Json::object());
    EXPECT_EQ(chat.nextFrame().id, Messages::ChatHeartbeat);
    chat.logIn("a", Messages::LoginInChat);
    network.runOnServer([](LocalServer& server) { server.broadcast(Channel::chat, 2302, {{"text", "hello"}}); });
    EXPECT_EQ(chat.nextFrame().body, R"({"text":"hello"})");
    asio::write(chat.socket, asio::buffer(std::string(100, '\xff')));
    EXPECT_EQ(chat.nextFrame().id, 0);

    Client again = client(address);
    again.logIn("a");
    EXPECT_EQ(Json::parse(a.nextFrame().body)["code"], -2);
    EXPECT_EQ(a.nextFrame().id, 0);
}

// The server learns later than its sockets that the client has closed the connection.
TEST(Network, SurvivesAMessageToAClientThatHasJustLeft) {
    NetworkServer network({});
    const ServerOptions options = network.options();
    Client leaving(options.host, options.gamePort);
    leaving.logIn("leaving");
    network.runOnServer([&](LocalServer& server) {
        leaving.socket.shutdown(tcp::socket::shutdown_send);
        EXPECT_EQ(leaving.nextFrame().id, 0);  // the sockets' thread has closed the socket by now
        EXPECT_TRUE(server.isOnline("leaving"));
        server.sendMessage(Channel::game, "leaving", 1302, {{"text", "too late"}});
    });
    Client(options.host, options.gamePort).logIn("next");
}

TEST(Network, AcceptsOnlyReachableHosts) {
    for (const char* good : {"127.0.0.1", "127.0.0.2", "::1"}) EXPECT_TRUE(isReachableHost(good)) << good;
    for (const char* bad : {"", "0.0.0.0", "::", "localhost", "my-computer", "255.255.255.255", "224.0.0.1",
                            "192.168.1.5:9700", "fe80::1%lo"})
        EXPECT_FALSE(isReachableHost(bad)) << bad;
    EXPECT_EQ(hostAndPort("192.168.1.5", 9700), "192.168.1.5:9700");
    EXPECT_EQ(hostAndPort("fd00::5", 9700), "[fd00::5]:9700");
}

TEST(Network, AnswersWhileAnotherRequestIsDropped) {
    auto network = std::make_unique<NetworkServer>(ServerOptions{});
    int port = network->options().httpPort;
    network->runOnServer([](LocalServer& server) {
        server.script("lost", {ServerScript::Action::drop});
        server.script("slow", {ServerScript::Action::delay, {}, 0.05});
    });
    httplib::Client patient("127.0.0.1", port), web("127.0.0.1", port);
    patient.set_read_timeout(0, 200'000);
    EXPECT_FALSE(patient.Post("/link/lost", "{}", "application/json"));
    auto reply = web.Post("/link/slow", "{}", "application/json");
    ASSERT_TRUE(reply);
    EXPECT_EQ(Json::parse(reply->body)["code"], 1);
    auto start = std::chrono::steady_clock::now();
    network.reset();  // although the dropped request still has its connection
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(Network, AnswersWhileManyRequestsAreUnfinished) {
    NetworkServer network({});
    const ServerOptions options = network.options();
    std::vector<std::unique_ptr<Client>> slow;
    for (int i = 0; i < 300; ++i) {
        slow.push_back(std::make_unique<Client>(options.host, options.httpPort));
        asio::write(slow.back()->socket,
                    asio::buffer(std::string("POST /link/a HTTP/1.1\r\nContent-Length: 9\r\n\r\n{")));
    }
    auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(httplib::Client(options.host, options.httpPort).Get("/avatar/1.png"));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(1500));
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    EXPECT_TRUE(httplib::Client(options.host, options.httpPort).Get("/avatar/1.png"));
    EXPECT_EQ(slow.front()->nextFrame().id, 0);  // an address with too many slow requests loses the oldest
}

// Otherwise, a few hundred clients that read nothing would fill the memory.
TEST(Network, LimitsTheUnreadMessagesOfAnAddress) {
    constexpr int kNotReading = 40;
    NetworkServer network({});
    const ServerOptions options = network.options();
    std::vector<std::unique_ptr<Client>> clients;
    const auto join = [&](const std::string& name) {
        clients.push_back(std::make_unique<Client>(options.host, options.gamePort));
        clients.back()->logIn(name);
    };
    for (int i = 0; i < kNotReading; ++i) join("deaf" + std::to_string(i));
    join("other");
    network.runOnServer([&](LocalServer& server) {
        const Json longMessage{{"text", std::string(3 << 20, 'x')}};
        for (int i = 0; i < kNotReading; ++i)
            server.sendMessage(Channel::game, "deaf" + std::to_string(i), 1302, longMessage);
        server.sendMessage(Channel::game, "other", 1302, {{"text", "short"}});
    });
    EXPECT_EQ(clients.back()->nextFrame().body, R"({"text":"short"})");
    network.runOnServer([&](LocalServer& server) {
        EXPECT_LT(server.connectedPlayers().size(), size_t(kNotReading) * 2 / 3);
        EXPECT_GT(server.connectedPlayers().size(), size_t(kNotReading) / 3);
    });
}

// The server takes requests from each address in turn.
TEST(Network, ServesOthersDuringAFloodOfRequests) {
    NetworkServer network({});
    const ServerOptions options = network.options();
    Client greedy(options.host, options.gamePort, "127.0.0.2"), player(options.host, options.gamePort);
    greedy.logIn("greedy");
    player.logIn("player");
    std::string flood;
    for (int i = 0; i < 2000; ++i) flood += writeFrame(Messages::FAMILY_LIST, 0, "{}");
    asio::write(greedy.socket, asio::buffer(flood));
    greedy.nextFrame();
    const auto start = std::chrono::steady_clock::now();
    player.send(Messages::HeartBeat, Json::object());
    EXPECT_EQ(player.nextFrame().id, Messages::HeartBeat);
    const auto waited = std::chrono::steady_clock::now() - start;
    for (int i = 1; i < 200; ++i) greedy.nextFrame();  // these must take much longer than the player's one message
    EXPECT_LT(waited * 3, std::chrono::steady_clock::now() - start);
}

// All clients have the same address, like those of a school. Each photo begins while all others are on their way.
TEST(Network, AcceptsManyPhotosFromOneAddress) {
    constexpr size_t kPhoto = 1'700'000;
    NetworkServer network({});
    const ServerOptions options = network.options();
    const std::string head = "POST /upload HTTP/1.1\r\nContent-Length: " + std::to_string(kPhoto) + "\r\n\r\n",
                      photo(kPhoto, 'x');
    std::vector<std::unique_ptr<Client>> pupils;
    for (int i = 0; i < 40; ++i) {
        pupils.push_back(std::make_unique<Client>(options.host, options.httpPort));
        asio::write(pupils.back()->socket, asio::buffer(head));
    }
    int arrived = 0;
    for (const auto& pupil : pupils) {
        std::error_code error;
        char reply[12] = {};
        asio::write(pupil->socket, asio::buffer(photo), error);
        asio::read(pupil->socket, asio::buffer(reply), error);
        arrived += std::string(reply + 9, 3) == "200";
    }
    EXPECT_EQ(arrived, 40);
}

// There are more slow requests than one address may have. But they make progress, so none of them is closed.
TEST(Network, KeepsSlowUploadsThatMakeProgress) {
    constexpr size_t kPhoto = 200'000;
    NetworkServer network({});
    const ServerOptions options = network.options();
    const std::string head = "POST /upload HTTP/1.1\r\nContent-Length: " + std::to_string(kPhoto) + "\r\n\r\n";
    std::vector<std::unique_ptr<Client>> pupils;
    for (int i = 0; i < 80; ++i) {
        pupils.push_back(std::make_unique<Client>(options.host, options.httpPort));
        asio::write(pupils.back()->socket, asio::buffer(head + std::string(kPhoto / 2, 'x')));
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1200));
    Client later(options.host, options.httpPort);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    int arrived = 0;
    for (const auto& pupil : pupils) {
        std::error_code error;
        char reply[12] = {};
        asio::write(pupil->socket, asio::buffer(std::string(kPhoto / 2, 'x')), error);
        asio::read(pupil->socket, asio::buffer(reply), error);
        arrived += std::string(reply + 9, 3) == "200";
    }
    EXPECT_EQ(arrived, 80);
}

// If all addresses together send too much, the address with the most loses its oldest requests.
TEST(Network, LimitsTheMemoryForUnfinishedRequests) {
    constexpr size_t kLargest = 8 << 20, kPieces = 8, kPlayerPiece = 300 << 10;
    NetworkServer network({});
    const ServerOptions options = network.options();
    const auto startUpload = [&](const std::string& address, size_t size) {
        auto client = std::make_unique<Client>(options.host, options.httpPort, address);
        const std::string head = "POST /upload HTTP/1.1\r\nContent-Length: " + std::to_string(size) + "\r\n\r\n";
        asio::write(client->socket, asio::buffer(head));
        return client;
    };
    const auto send = [](Client& client, size_t size) {
        std::error_code ignored;
        asio::write(client.socket, asio::buffer(std::string(size, 'x')), ignored);
    };
    const auto player = startUpload("127.0.0.1", kPieces * kPlayerPiece + 3);
    std::vector<std::unique_ptr<Client>> greedy;
    int lost = 0;
    const auto isLost = [&](const std::unique_ptr<Client>& client) {
        char byte;
        std::error_code error;
        client->socket.non_blocking(true);
        client->socket.read_some(asio::buffer(&byte, 1), error);
        return error != asio::error::would_block;
    };
    for (int i = 0; i < 36; ++i) greedy.push_back(startUpload("127.0.0." + std::to_string(2 + i % 3), kLargest));
    // The clients send piece by piece. If one sent everything at once, it could time out on a busy machine before the
    // last client has finished.
    for (size_t i = 0; i < kPieces; ++i) {
        send(*player, kPlayerPiece);
        for (const auto& client : greedy) send(*client, kLargest / kPieces - 1);
    }
    for (int i = 0; i < 1000 && lost < 4; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        lost = int(std::ranges::count_if(greedy, isLost));
    }
    EXPECT_GE(lost, 4);  // so that the rest fits into 256 MB
    EXPECT_LT(lost, 7);
    asio::write(player->socket, asio::buffer(std::string("abc")));
    char reply[12] = {};
    asio::read(player->socket, asio::buffer(reply));
    EXPECT_EQ(std::string(reply + 9, 3), "200");
}

// A slow client that makes progress may take longer than one that sends or reads next to nothing.
TEST(Network, KeepsSlowClientsThatMakeProgress) {
    constexpr size_t kPiece = 300 << 10;
    NetworkServer network({});
    const ServerOptions options = network.options();
    Client slow(options.host, options.httpPort), trickling(options.host, options.httpPort);
    Client player(options.host, options.gamePort), notReading(options.host, options.gamePort);
    player.logIn("player");
    notReading.logIn("deaf");
    constexpr int kMessages = 200;  // more than the socket buffers can hold
    network.runOnServer([](LocalServer& server) {
        for (int i = 0; i < kMessages; ++i)
            for (const char* accid : {"player", "deaf"})
                server.sendMessage(Channel::game, accid, 1302, {{"text", std::string(30'000, 'x')}});
    });
    for (int i = 0; i < kMessages; ++i) EXPECT_EQ(player.nextFrame().id, 1302);
    for (Client* client : {&slow, &trickling})
        asio::write(
            client->socket,
            asio::buffer("POST /upload HTTP/1.1\r\nContent-Length: " + std::to_string(3 * kPiece) + "\r\n\r\n"));
    std::error_code ignored;
    for (int piece = 0; piece < 3; ++piece) {
        if (piece > 0) std::this_thread::sleep_for(std::chrono::seconds(11));
        asio::write(slow.socket, asio::buffer(std::string(kPiece, 'x')), ignored);
        asio::write(trickling.socket, asio::buffer(std::string("x")), ignored);
    }
    char reply[12] = {};
    asio::read(slow.socket, asio::buffer(reply), ignored);
    EXPECT_EQ(std::string(reply + 9, 3), "200");
    EXPECT_EQ(trickling.nextFrame().id, 0);
    network.runOnServer([](LocalServer& server) {
        EXPECT_TRUE(server.isOnline("player"));  // this client has read everything in the end
        EXPECT_FALSE(server.isOnline("deaf"));
    });
}

TEST(Network, AcceptsPicturesAndRefusesInvalidRequests) {
    NetworkServer network({});
    const ServerOptions options = network.options();
    httplib::Client web(options.host, options.httpPort);
    const auto statusOf = [&](const char* path, size_t size) {
        const Json request{{"publicParams", {{"ttaccid", "a"}, {"login_token", "a"}}},
                           {"long", std::string(size, 'x')}};
        const auto reply = web.Post(path, request.dump(), "application/json");
        return reply ? reply->status : 0;
    };
    EXPECT_EQ(statusOf("/link/any", 60 << 10), 200);
    EXPECT_EQ(statusOf("/link/any", 65 << 10), 413);
    EXPECT_EQ(statusOf("/upload", 3 << 20), 200);
    EXPECT_EQ(statusOf("/upload?accid=a&lt=a", 3 << 20), 200);
    const auto avatar = web.Get("/avatar/1.png");
    ASSERT_TRUE(avatar);
    EXPECT_EQ(avatar->get_header_value("Content-Type"), "image/png");
    struct Case {
        const char *request, *status;
    };
    for (const Case& c : {Case{"POST /link/a HTTP/1.1\r\nContent-Length: -1\r\n\r\n", "400"},
                          {"POST /link/a HTTP/1.1\r\ncontent-length: 99999999999\r\n\r\n", "413"},
                          {"POST /uploadit HTTP/1.1\r\nContent-Length: 100000\r\n\r\n", "413"},
                          {"POST /upload/it?a HTTP/1.1\r\nContent-Length: 100000\r\n\r\n", "413"},
                          {"POST /link/a HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n", "411"},
                          {"\r\n\r\n", "405"}}) {
        Client client(options.host, options.httpPort);
        asio::write(client.socket, asio::buffer(std::string(c.request)));
        char reply[12] = {};
        std::error_code error;
        asio::read(client.socket, asio::buffer(reply), error);
        EXPECT_EQ(std::string(reply + 9, 3), c.status) << c.request;
    }
}
