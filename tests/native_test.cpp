// Tests the native layer: its connections, over wires that the test controls and over real sockets, and its services.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zip.h>

#include <asio.hpp>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Http.h"
#include "engine/sound/Sound.h"
#include "native/DesktopNative.h"
#include "native/Messages.h"
#include "server/NetworkServer.h"
#include "tests/disk.h"
#include "tests/waiting.h"

using namespace Messages;
using namespace NativeCommand;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
// Builds the bytes of one message: length and id with four bytes each, highest byte first, then
// one byte for the kind, then the body. The length counts the id, the kind and the body, but not
// itself, so "{}" gives 2 + 5 = 7. Tests pass their own `length` to build an invalid frame.
std::string frame(int id, const std::string& body, BodyKind kind = BodyKind::json, std::optional<int> length = {}) {
    std::string bytes;
    for (const int number : {length.value_or(int(body.size()) + 5), id}) {
        for (const int shift : {24, 16, 8, 0}) bytes += char(number >> shift);
    }
    return bytes + char(kind) + body;
}

// Connection notices and messages, as the test records them.
const std::string kGameConnected = std::to_string(connectSocket), kGameLost = std::to_string(resetConnect);
const std::string kFightConnected = std::to_string(connectFightSocket), kFightLost = std::to_string(resetFightConnect);
// The text that the fixture records for a JSON message: key 6, the id and the body, such as "6
// 1002 {}".
std::string received(int id, const std::string& body) { return "6 " + std::to_string(id) + " " + body; }

// The server's end of a wire.
struct Peer {
    std::string host;
    int port;
    // The callbacks of the native layer. By calling them the test plays the network: it accepts,
    // sends data or breaks the connection.
    WireEvents events;
    // Collects the bytes of the whole connection, not only those of the last message.
    std::string sent;
    bool closed = false;
};

// Shares the Peer with the test, which can therefore still look at it after the native layer has
// dropped the wire. The destructor reports the closing, since a wire is closed by destroying it.
// The shared ownership also matters at the end of a test, when the fixture's `peers` are destroyed
// before its `layer`.
struct PeerWire : Wire {
    explicit PeerWire(std::shared_ptr<Peer> peer) : peer(std::move(peer)) {}
    ~PeerWire() override { peer->closed = true; }
    void send(std::string bytes) override { peer->sent += bytes; }
    std::shared_ptr<Peer> peer;
};

// Runs a native layer whose callbacks write each notice as text into `notices`. Commands go in
// through `call`, the network is played through the Peers, and notices come out when the loop
// runs. Tests therefore act first and then compare what `noticesWithin` returns.
class Native : public testing::Test {
protected:
    Native() : Native(nullptr) {}
    // Without a maker of its own, a test gets wires that end in a Peer. The lambda uses `peers`,
    // which is constructed after `layer`; this works because wires are made only when a command
    // connects.
    explicit Native(WireMaker wires)
        : layer(wires ? std::move(wires) : [this](const std::string& host, int port, WireEvents events) {
              peers.push_back(std::make_shared<Peer>(Peer{host, port, std::move(events), "", false}));
              return std::make_unique<PeerWire>(peers.back());
          }) {
        // Time is counted in loop ticks from a fixed start, so tests can pass a timeout of many
        // seconds without waiting for it.
        Clock::useTicks(1766400000);
        // Each callback has its own format: an event is the key directly followed by its value, a
        // JSON message has key, id and body, a binary message starts with "buffer", and a pack
        // notice has no id.
        layer.bind(
            {.onNativeEvent = [this](int key, const std::string& value) { record(std::to_string(key) + value); },
             .onNativeNet =
                 [this](int key, int id, const std::string& json) {
                     record(std::to_string(key) + " " + std::to_string(id) + " " + json);
                 },
             .onNativeNetBuffer =
                 [this](int id, const std::string& bytes) { record("buffer " + std::to_string(id) + " " + bytes); },
             .onNativePack = [this](int key, const std::string& json) { record(std::to_string(key) + " " + json); }});
    }
    // Removes routes and queued work that may still refer to this fixture or to variables of the
    // test, before the next test starts.
    ~Native() override {
        Http::reset();
        Loop::reset();
    }

    // A notice must not arrive while the game is still inside a command, because the game would
    // then be entered a second time. The hook runs last, inside the callback, so that a test can
    // disconnect or throw from there.
    void record(const std::string& notice) {
        EXPECT_FALSE(isInCall) << notice;
        notices.push_back(notice);
        if (onNotice) onNotice(notice);
    }
    Json call(int id, const std::string& text = "") {
        isInCall = true;
        const Json result = layer.call(id, text);
        isInCall = false;
        return result;
    }
    // Runs the loop for the given time, then hands over the notices and empties the list, so the
    // next check starts afresh. The default is enough for notices that are already queued.
    std::vector<std::string> noticesWithin(double seconds = 0.1) {
        for (int i = 0; i < int(seconds * Clock::kTicksPerSecond); ++i) Loop::tick();
        return std::exchange(notices, {});
    }
    // Connects, lets the server accept and drops the notice about it. The reference stays valid
    // when more peers are added, because the vector holds pointers to them.
    Peer& connectPeer(int command = connectSocket) {
        call(command, R"({"ip":"10.0.0.1","port":7001})");
        peers.back()->events.connected();
        noticesWithin();
        return *peers.back();
    }

    DesktopNative layer;
    std::vector<std::shared_ptr<Peer>> peers;
    std::vector<std::string> notices;
    std::function<void(const std::string&)> onNotice;
    bool isInCall = false;
};
}  // namespace

TEST_F(Native, SendsEachMessageOnItsConnection) {
    struct Case {
        int connect, message;
    };
    for (const Case& c :
         {Case{connectSocket, LoginIn}, Case{connectChatSocket, SendChatMsg}, Case{connectFightSocket, CrossLogin}}) {
        // Before its connection is up, a message is refused and not kept for later: `sent` below
        // holds only the second one.
        EXPECT_FALSE(call(c.message, "{}").flag());
        Peer& peer = connectPeer(c.connect);
        EXPECT_EQ(peer.host + ":" + std::to_string(peer.port), "10.0.0.1:7001");
        // Relies on the numbering of the commands: the check of a connection comes two after its
        // connect command.
        EXPECT_TRUE(call(c.connect + 2).flag());
        EXPECT_TRUE(call(c.message, R"({"a":1})").flag());
        EXPECT_EQ(peer.sent, frame(c.message, R"({"a":1})"));
    }
}

TEST_F(Native, ReadsFramesInPiecesOfAnySize) {
    Peer& peer = connectPeer();
    // Covers an ordinary body, an empty one, and a binary one with a zero byte, which would cut
    // off a text that ends at zero.
    const std::string stream =
        frame(1002, "{\"n\":1}") + frame(1003, "") + frame(1004, std::string("\x08\0", 2), BodyKind::protocolBuffer);
    // First each byte arrives alone, so that even the length is split, and then three frames
    // arrive at once. Both must give the same notices.
    for (const char byte : stream) peer.events.received(std::string(1, byte));
    peer.events.received(stream);
    // The explicit 14 is needed because of the zero byte: 12 characters of "buffer 1004 " and 2 of
    // the body.
    const std::vector<std::string> once = {received(1002, "{\"n\":1}"), received(1003, ""),
                                           std::string("buffer 1004 \x08\0", 14)};
    auto twice = once;
    twice.insert(twice.end(), once.begin(), once.end());
    EXPECT_EQ(noticesWithin(), twice);
}

TEST_F(Native, ReportsEachConnectionOnce) {
    const std::string address = R"({"ip":"10.0.0.1","port":7001})";
    call(connectSocket, address);
    EXPECT_FALSE(call(checkSocket).flag());
    peers[0]->events.connected();
    EXPECT_THAT(noticesWithin(20), ElementsAre(kGameConnected));

    peers[0]->events.lost();
    // A wire may report its loss more than once, but the game hears of it once.
    peers[0]->events.lost();
    EXPECT_THAT(noticesWithin(20), ElementsAre(kGameLost));
    EXPECT_FALSE(call(checkSocket).flag());
    EXPECT_TRUE(peers[0]->closed);

    call(connectSocket, address);
    // A connection that fails before it was up is reported in the same way as one that breaks
    // later.
    peers[1]->events.lost();
    EXPECT_THAT(noticesWithin(20), ElementsAre(kGameLost));

    call(connectSocket, address);  // never answered
    // An attempt without an answer counts as lost after about 10 seconds: nothing within 9.5, but
    // a notice in the second after that.
    EXPECT_THAT(noticesWithin(9.5), IsEmpty());
    EXPECT_THAT(noticesWithin(1), ElementsAre(kGameLost));
    // An answer after the timeout comes too late and must not revive the attempt.
    peers[2]->events.connected();
    EXPECT_THAT(noticesWithin(20), IsEmpty());
}

TEST_F(Native, ReportsNothingAfterADisconnect) {
    Peer& old = connectPeer(connectChatSocket);
    // The message and the loss are still queued when the game disconnects, as the loop has not run
    // in between. Neither may be delivered afterwards.
    old.events.received(frame(GetChatMsg, "old"));
    old.events.lost();
    call(disChatConnect);
    EXPECT_FALSE(call(checkChatSocket).flag());
    Peer& fresh = connectPeer(connectChatSocket);
    // The old wire still reports after a new one took its place on the same channel. Its message
    // must be ignored, and its loss must not end the new connection.
    old.events.received(frame(GetChatMsg, "old"));
    old.events.lost();
    fresh.events.received(frame(GetChatMsg, "new"));
    EXPECT_THAT(noticesWithin(20), ElementsAre(received(GetChatMsg, "new")));
    EXPECT_TRUE(call(checkChatSocket).flag());

    call(disChatConnect);
    // This attempt has no address and would fail, but the game disconnects before it can hear of
    // that.
    call(connectChatSocket, "{}");
    call(disChatConnect);  // before the reply
    EXPECT_THAT(noticesWithin(20), IsEmpty());
}

TEST_F(Native, DropsTheRestWhenTheGameDisconnects) {
    Peer& peer = connectPeer();
    // Disconnects from inside the callback, while the rest of the received data is still being
    // handled.
    onNotice = [this](const std::string& notice) {
        if (notice == received(1002, "last")) layer.call(disConnect, "");
    };
    // Both frames arrive in one piece, so the second one is already there when the first makes the
    // game disconnect.
    peer.events.received(frame(1002, "last") + frame(1003, "too late"));
    EXPECT_THAT(noticesWithin(), ElementsAre(received(1002, "last")));
}

TEST_F(Native, ContinuesAfterACallbackThrows) {
    Peer& peer = connectPeer();
    // The fault must cost only the message that caused it: the next frame of the same piece and
    // later pieces still arrive, and the connection stays up.
    onNotice = [](const std::string& notice) {
        if (notice == received(1002, "bad")) throw std::runtime_error("a fault of the game");
    };
    peer.events.received(frame(1002, "bad") + frame(1003, "good"));
    peer.events.received(frame(1004, "next"));
    EXPECT_THAT(noticesWithin(), ElementsAre(received(1002, "bad"), received(1003, "good"), received(1004, "next")));
}

TEST_F(Native, DisconnectsAfterInvalidData) {
    // The length covers at least the id and the kind, so 5 is the smallest valid value: 3 and 0
    // are too small, -2 is negative, and 0x7FFFFFFF would make the game wait for 2 GB. After such
    // a length the start of the next frame is unknown, so the connection has to end.
    for (const int length : {0x7FFFFFFF, -2, 3, 0}) {
        Peer& peer = connectPeer(connectFightSocket);
        // The valid frame in front must still be delivered before the loss is reported.
        peer.events.received(frame(CrossLogin, "{}") + frame(1, "", BodyKind::json, length));
        EXPECT_THAT(noticesWithin(), ElementsAre(received(CrossLogin, "{}"), kFightLost)) << length;
        EXPECT_TRUE(peer.closed);
    }
    Peer& cut = connectPeer();
    // 12 bytes are the 9 before the body and 3 of the body. A frame that is cut off is dropped
    // without a message when the connection ends.
    cut.events.received(frame(1002, "never complete").substr(0, 12));
    cut.events.lost();
    EXPECT_THAT(noticesWithin(), ElementsAre(kGameLost));
}

TEST_F(Native, MeasuresTheDelayOfHeartbeats) {
    Peer& peer = connectPeer(connectFightSocket);
    for (int i = 0; i < 2; ++i) call(HeartBeat2);  // the second one while there is no reply
    // The time between the heartbeats and their replies, which the game should receive as about
    // 300 milliseconds.
    noticesWithin(0.3);
    for (int i = 0; i < 2; ++i) peer.events.received(frame(HeartBeat2, "{}"));
    const auto delays = noticesWithin();
    ASSERT_EQ(delays.size(), 2u);
    // The notice holds the delay in place of the reply's body. The first 4 characters are the key
    // 6 and the id 2, each followed by a space.
    for (const std::string& delay : delays) EXPECT_NEAR(std::stoi(delay.substr(4)), 300, 40) << delay;
}

TEST_F(Native, ReportsCommandsAndObeysSwitches) {
    std::vector<std::string> sent;
    layer.observer = [&](std::string line) { sent.push_back(std::move(line)); };
    call(SendChatMsg, R"({"lt":"secret"})");
    call(checkSocket);
    call(setVibrator, "1");
    // The observer gets a line for each command that does something, with the login token masked;
    // the question about the connection leaves no line.
    EXPECT_THAT(sent, ElementsAre(R"(chat 3003 {"lt":"***"})", "native 12024 1"));
    Files::setSearchPaths({"res"});
    // Switches off first and then on again, so both values are reached by a command and neither is
    // just the default. An effect that is played returns a number above 0.
    for (const bool on : {false, true}) {
        for (const int command : {setVibrator, setEffect}) call(command, on ? "1" : "0");
        EXPECT_EQ(layer.isVibrationOn(), on);
        EXPECT_EQ(Sound::playEffect("sound/chuxian.mp3") > 0, on);
    }
    Files::reset();
}

TEST_F(Native, WarnsOnceOfAnUnknownCommand) {
    // The count includes warnings from before this test, so only the difference can be checked.
    const int before = Log::warningCount();
    EXPECT_FALSE(call(12999, "x").exists());
    EXPECT_FALSE(call(12999, "x").exists());
    EXPECT_EQ(Log::warningCount(), before + 1);
}

TEST_F(Native, PassesMatchCommandsToTheArenaAndItsNoticesToTheGame) {
    // Stands in for the arena and remembers the last command it got.
    struct Match : Arena {
        bool command(int id, const std::string& text) override {
            lastCommand = std::to_string(id) + text;
            return true;
        }
        std::string lastCommand;
    } match;
    // No arena is attached yet, so this command has no receiver and must simply have no effect.
    call(enterFight, "{}");
    layer.useArena(&match);
    call(enterFight, R"({"mode":3})");
    EXPECT_EQ(match.lastCommand, std::to_string(enterFight) + R"({"mode":3})");
    layer.notify(1, "a");
    layer.notify(2, "b");
    // Notices of the arena wait for the loop too, and keep their order.
    EXPECT_THAT(notices, IsEmpty());
    EXPECT_THAT(noticesWithin(), ElementsAre("1a", "2b"));
}

TEST_F(Native, RepairsRepliesThatAreNotValidJson) {
    struct Case {
        std::string reply, repaired;
    };
    // Valid JSON must come back unchanged, including its spaces. Repaired are control characters
    // within texts, commas before a closing bracket, single quotes, a wrapping callback and zero
    // bytes at the end. A backslash is doubled only where it starts no valid escape: "\data"
    // changes, but "\new" stays. What cannot be repaired, such as a page of HTML or half a reply,
    // is returned as it came.
    const Case cases[] = {{R"( {"code":0, "a":[1,2]} )", R"( {"code":0, "a":[1,2]} )"},
                          {"{\"m\":\"two\nlines\tand\x01\"}", R"({"m":"two\nlines\tand\u0001"})"},
                          {R"({"a":[1,2,],"b":{"c":3, },})", R"({"a":[1,2],"b":{"c":3 }})"},
                          {R"({'a':'say "hi"','b':'it\'s'})", R"({"a":"say \"hi\"","b":"it's"})"},
                          {R"({"path":"C:\data\new","u":"\u4f60"})", R"({"path":"C:\\data\new","u":"\u4f60"})"},
                          {"callback({\"a\":1});", R"({"a":1})"},
                          {R"([{"a":1,},{"a":2}])", R"([{"a":1},{"a":2}])"},
                          {std::string("{\"a\":1}\0\0", 9), R"({"a":1})"},
                          {"<html>502</html>", "<html>502</html>"},
                          {R"({"a":)", R"({"a":)"},
                          {"", ""}};
    for (const Case& c : cases) EXPECT_EQ(layer.reSaveJsonData(c.reply), c.repaired);
}

TEST_F(Native, HidesUnwantedWords) {
    Files::setSearchPaths({"res"});
    struct Case {
        std::string request, filtered;
    };
    // The text may come as JSON with `str` or plain. Each hidden character becomes one star, and
    // case does not matter. A longer word that merely contains a hidden one stays as it is.
    for (const Case& c : {Case{R"({"str":"你好，加微信吧"})", "你好，***吧"},
                          Case{"FUCK that shitake", "**** that shitake"}, Case{"", ""}}) {
        EXPECT_EQ(call(stringFilter, c.request).text(), c.filtered);
    }
    Files::reset();
}

TEST_F(Native, WritesTheFileLogOnlyWhileItIsOn) {
    WritableTempFolder ownFolder;
    const std::string folder = ownFolder.path + "logs";
    // This line and the one after switching off must not appear in the file.
    call(recordLog, "before");
    call(recordLogPath, Json{{"openRecord", true}, {"path", folder}}.dump());
    call(recordLog, "login_token = \"abc\"");
    call(recordLogPath, R"({"openRecord":false,"path":""})");
    call(recordLog, "after");
    // The loop does not run in this test, so the clock stands still and the stamp equals that of
    // the line written before.
    const std::string stamp = layer.getTime();
    const auto files = Files::list(folder);
    ASSERT_EQ(files.size(), 1u);
    // Tokens are masked in the file as well, while the rest of the line is kept.
    EXPECT_EQ(Files::read(folder + "/" + files[0]), "[" + stamp + "] login_token = \"***\"\n");
}

namespace {
struct Entry {
    std::string name, content;
    // If set, the entry is a symbolic link and `content` is its target.
    bool link = false;
};

void pack(const std::string& file, const std::vector<Entry>& entries) {
    zip_t* zip = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const Entry& entry : entries) {
        // The 0 leaves the buffer with the caller, and libzip reads it only in zip_close, so the
        // entries have to live until then.
        zip_source_t* source = zip_source_buffer(zip, entry.content.data(), entry.content.size(), 0);
        const auto index = zip_uint64_t(zip_file_add(zip, entry.name.c_str(), source, ZIP_FL_ENC_UTF_8));
        // The upper 16 bits of the attributes hold the Unix mode; 0120777 is a symbolic link with
        // full permissions.
        if (entry.link) zip_file_set_external_attributes(zip, index, 0, ZIP_OPSYS_UNIX, 0120777u << 16);
    }
    // A failing ASSERT returns from here without a value, so this function has to be void.
    ASSERT_EQ(zip_close(zip), 0);
}
}  // namespace

TEST_F(Native, UnpacksOnlySafeArchives) {
    WritableTempFolder ownFolder;
    const std::string zip = ownFolder.path + "a.zip", out = ownFolder.path + "out/", longText(300000, 'x');
    pack(zip, {{"hall/头像.png", "new"}, {"b.txt", longText}});
    Files::makeFolder(out + "hall");
    Files::write(out + "hall/头像.png", "old");
    EXPECT_TRUE(layer.unzip(zip, out));
    EXPECT_EQ(Files::read(out + "hall/头像.png"), "new");
    // Compared with == inside EXPECT_TRUE, so that a failure does not print 300000 characters.
    EXPECT_TRUE(Files::read(out + "b.txt") == longText);
    Loop::tick();
    EXPECT_THAT(notices, ElementsAre(HasSubstr("\"percent\":100")));

    // Each archive has a good entry before the bad one: a path upwards, an absolute path or a
    // link. As not even the folder may exist afterwards, the entries have to be checked before the
    // first one is written.
    const std::vector<Entry> unsafe[] = {
        {{"good", "x"}, {"../up", "x"}}, {{"good", "x"}, {"/tmp/abs", "x"}}, {{"good", "x"}, {"link", "/etc", true}}};
    for (const auto& entries : unsafe) {
        pack(zip, entries);
        EXPECT_FALSE(layer.unzip(zip, out + "unsafe")) << entries[1].name;
    }
    EXPECT_FALSE(Files::isFolder(out + "unsafe"));

    pack(zip, {{"b.txt", std::string(5000, 'y') + longText}});
    std::string damaged = *Files::read(zip);
    // The header before the data takes 30 bytes and the name "b.txt" 5, so byte 40 lies within the
    // packed data.
    damaged[40] = char(damaged[40] ^ 0x55);
    Files::write(zip, damaged);
    EXPECT_FALSE(layer.unzip(zip, out));
    // The damaged archive starts its file with 'y', so a partly written file would show here; the
    // old one must stay complete.
    EXPECT_TRUE(Files::read(out + "b.txt") == longText);
    EXPECT_FALSE(layer.unzip(ownFolder.path + "missing.zip", out));

    // Each file is small enough, but all together would fill a phone.
    const std::string large(30 << 20, 'z');
    std::vector<Entry> largeFiles;
    // Nine files, from a to i, with 30 MB each make 270 MB, although the archive itself stays
    // below 1 MB. The limit therefore has to consider the unpacked sizes, and again before
    // anything is written.
    for (char name = 'a'; name < 'j'; ++name) largeFiles.push_back({{name}, large});
    pack(zip, largeFiles);
    EXPECT_LT(Files::size(zip), 1 << 20);
    EXPECT_FALSE(layer.unzip(zip, out + "much"));
    EXPECT_FALSE(Files::isFolder(out + "much"));
}

TEST_F(Native, DownloadsPacks) {
    WritableTempFolder ownFolder;
    HttpReply reply{.status = 200, .body = "zipped"};
    // The route reads `reply` by reference, so each step below can change the answer without a new
    // route.
    Http::setRoute([&](const HttpRequest&, auto answer) {
        answer(reply);
        return true;
    });
    // The folder gamezip does not exist yet, so the download has to create it.
    const std::string file = ownFolder.path + "gamezip/1.zip";
    const std::string order =
        Json{{"downloadPath", "http://local/1.zip"}, {"savePath", file}, {"identifier", "1.zip"}}.dump();
    call(downloadFile, order);
    EXPECT_THAT(noticesWithin(), ElementsAre(R"(20002 {"status":0,"percent":100,"identifier":"1.zip"})"));
    EXPECT_EQ(Files::read(file), "zipped");

    reply = {.status = 404, .body = "no such pack"};
    call(downloadFile, order);
    EXPECT_THAT(noticesWithin(), ElementsAre(HasSubstr(R"("status":1)")));
    // The page that came with the error must not replace the pack downloaded before.
    EXPECT_EQ(Files::read(file), "zipped");
    {
        // The disk is full only within this block, so that the file can be checked normally
        // afterwards.
        FullDisk full(3);
        reply = {.status = 200, .body = "longer than the disk"};
        call(downloadFile, order);
        EXPECT_THAT(noticesWithin(), ElementsAre(HasSubstr(R"("status":1)")));
    }
    // The failed write must leave the earlier pack whole, not cut off after a few bytes.
    EXPECT_EQ(Files::read(file), "zipped");
}

namespace {
// The same fixture with real sockets. No Peer is created here, so tests must not use `peers` or
// `connectPeer`.
class NativeOverTcp : public Native {
protected:
    NativeOverTcp() : Native(tcpWires()) {}
};
}  // namespace

TEST_F(NativeOverTcp, ExchangesMessagesOverRealSockets) {
    asio::io_context context;
    using asio::ip::tcp;
    // Port 0 lets the system choose a free port, which is then read back for the address.
    tcp::acceptor acceptor(context, tcp::endpoint(asio::ip::address_v4::loopback(), 0));
    const std::string address = Json{{"ip", "localhost"}, {"port", int(acceptor.local_endpoint().port())}}.dump();
    const std::string large = frame(1002, std::string(3000000, 'x'));
    // The server runs on a thread of its own, because its calls block while the test has to keep
    // the game's loop going. It serves two connections in a fixed order: the first is closed by
    // the server, the second by the game.
    std::thread server([&] {
        tcp::socket first = acceptor.accept();
        std::string login(frame(LoginIn, "{}").size(), '\0');
        asio::read(first, asio::buffer(login));
        // Sends the login back, followed by a frame far larger than a single read, and closes at
        // once. The game must get both in full before it hears of the loss.
        asio::write(first, asio::buffer(login + large));
        first.close();
        tcp::socket second = acceptor.accept();
        asio::error_code failed;
        char byte;
        // Passing an error code makes the end of the connection return normally; without it, asio
        // would throw and end the thread.
        asio::read(second, asio::buffer(&byte, 1), failed);  // until the game disconnects
        acceptor.close();
    });
    call(connectSocket, address);
    EXPECT_TRUE(waitUntil([&] { return !notices.empty(); }));
    call(LoginIn, "{}");
    // The four notices are the connection, the login, the large message and the loss.
    EXPECT_TRUE(waitUntil([&] { return notices.size() == 4; }));
    ASSERT_EQ(notices.size(), 4u);
    EXPECT_EQ(notices[1], received(LoginIn, "{}"));
    // "6 1002 " has 7 characters, and the body 3000000.
    EXPECT_EQ(notices[2].size(), 3000007u);
    EXPECT_EQ(notices[3], kGameLost);

    call(connectSocket, address);
    EXPECT_TRUE(waitUntil([&] { return notices.size() == 5; }));
    call(disConnect);
    // Waits until the acceptor is closed, so that the next attempt surely finds no listener. The
    // disconnect itself gives no notice, which is why the failed attempt brings the sixth.
    server.join();
    call(connectSocket, address);  // nothing listens any more
    EXPECT_TRUE(waitUntil([&] { return notices.size() == 6; }));
    EXPECT_EQ(notices.back(), kGameLost);
}

TEST_F(NativeOverTcp, ConnectsToTheLocalServers) {
    NetworkServer network({});
    const ServerOptions& options = network.options();
    // Waits for a notice and returns the first, dropping any others. If none arrives, the
    // expectation fails and an empty text keeps the test going.
    const auto nextNotice = [this] {
        EXPECT_TRUE(waitUntil([this] { return !notices.empty(); }));
        return notices.empty() ? "" : std::exchange(notices, {}).front();
    };
    call(connectFightSocket, Json{{"ip", options.host}, {"port", options.fightPort}}.dump());
    EXPECT_EQ(nextNotice(), kFightConnected);
    call(HeartBeat2);
    // Against the real server too, the game gets the measured delay and not the body of the reply.
    EXPECT_THAT(nextNotice(), testing::MatchesRegex("6 2 [0-9]+"));
    call(CrossLogin, "{}");  // refused, because no such player has logged in
    EXPECT_THAT(nextNotice(), testing::StartsWith("6 3 {"));
    // The action is passed to the server's own side instead of touching it from the test.
    network.runOnServer([](LocalServer& server) { server.disconnectAll(Channel::fight); });
    EXPECT_EQ(nextNotice(), kFightLost);
}
