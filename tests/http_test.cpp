// Tests of HTTP requests to a server in the test program. The server has pages for several faults.
#include <gtest/gtest.h>
#include <httplib.h>
#include <openssl/x509.h>

#include "engine/base/Clock.h"
#include "engine/Engine.h"
#include "engine/io/Http.h"
#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "tests/disk.h"
#include "tests/waiting.h"

namespace {
// Runs a real HTTP server on a thread of its own, while the test's thread sends requests and
// receives the replies through the Loop. Each test gets a fresh server at a free port.
class HttpClient : public testing::Test {
protected:
    HttpClient() {
        server_.Get("/hello",
                    [](const auto&, auto& reply) { reply.set_content(std::string("a\0b", 3), "text/plain"); });
        server_.Get("/moved", [](const auto&, auto& reply) { reply.set_redirect("/hello"); });
        server_.Get("/missing", [](const auto&, auto& reply) {
            reply.status = 404;
            reply.set_content("no such page", "text/plain");
        });
        server_.Get("/long",
                    [](const auto&, auto& reply) { reply.set_content(std::string(300000, 'x'), "text/plain"); });
        // Announces 1000 bytes, sends five and then breaks off, so the client sees a reply that
        // ends too early.
        server_.Get("/cut", [](const auto&, auto& reply) {
            reply.set_content_provider(1000, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
                sink.write("begun", 5);
                return false;
            });
        });
        // Sends nothing for up to 5 seconds, 50 naps of 100 milliseconds. The flag is checked
        // between naps, so the end of a test does not have to wait for the rest.
        server_.Get("/silent", [this](const auto&, auto&) {
            for (int i = 0; i < 50 && !stopping_; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(100));
        });
        // Sends five single bytes, 300 milliseconds apart. The whole reply takes about 1.5
        // seconds, but no pause in it is longer than 0.3 seconds.
        server_.Get("/slow", [](const auto&, auto& reply) {
            reply.set_content_provider(5, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
                std::this_thread::sleep_for(std::chrono::milliseconds(300));
                return sink.write("x", 1);
            });
        });
        const auto echo = [](const httplib::Request& request, httplib::Response& reply) {
            reply.set_header("X-Kind", request.get_header_value("Content-Type"));
            reply.set_content(request.method + " " + request.get_header_value("X-Mine") + " " + request.body,
                              "text/plain");
        };
        server_.Post("/echo", echo);
        server_.Put("/echo", echo);
        server_.Delete("/echo", echo);
        // The port is known before the thread starts, so url() works as soon as the constructor is
        // done.
        port_ = server_.bind_to_any_port("127.0.0.1");
        thread_ = std::thread([this] { server_.listen_after_bind(); });
    }
    // The order matters. The flag must be set before the server stops, or a handler of "/silent"
    // would hold up the join. The thread must be joined before the members it uses are destroyed.
    ~HttpClient() override {
        Http::reset();
        stopping_ = true;
        server_.stop();
        thread_.join();
        Loop::reset();
    }

    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }

    // Sends a request and waits for its reply. The callback must not run inside send(), not even
    // for a URL that fails at once. If no reply comes in time, the status is -1, which cannot be
    // mistaken for the 0 of a failed request.
    HttpReply sendAndWait(HttpRequest request) {
        std::optional<HttpReply> result;
        Http::send(std::move(request), [&](HttpReply reply) { result = std::move(reply); });
        EXPECT_FALSE(result);
        EXPECT_TRUE(waitUntil([&] { return result.has_value(); }));
        return result.value_or(HttpReply{.status = -1});
    }

    httplib::Server server_;
    // Written by the test's thread and read by the server's threads, hence atomic.
    std::atomic<bool> stopping_ = false;
    int port_ = 0;
    std::thread thread_;
};
}  // namespace

TEST_F(HttpClient, ReturnsTheServersReply) {
    struct Case {
        std::string path;
        int status;
        std::string statusText, body;
    };
    // The length of 3 keeps the null byte in the expected body. The redirect is handed to the
    // caller as it is: had the client followed it, status 200 and the body of "/hello" would
    // arrive instead.
    const Case cases[] = {{"/hello", 200, "OK", std::string("a\0b", 3)},
                          {"/moved", 302, "Found", ""},
                          {"/missing", 404, "Not Found", "no such page"}};
    for (const Case& c : cases) {
        const HttpReply reply = sendAndWait({.url = url(c.path)});
        EXPECT_EQ(reply.status, c.status);
        EXPECT_EQ(reply.statusText, c.statusText);
        EXPECT_EQ(reply.body, c.body);
    }
}

TEST_F(HttpClient, SendsMethodHeadersAndBody) {
    for (const std::string method : {"post", "PUT", "DELETE"}) {
        const HttpReply reply =
            sendAndWait({.method = method, .url = url("/echo"), .body = "a=1&b=2", .headers = {{"X-Mine", "7"}}});
        // A method in small letters has to reach the server in capitals.
        EXPECT_EQ(reply.body, (method == "post" ? "POST" : method) + " 7 a=1&b=2");
    }
    // The server joins method, header and body with spaces. With no header and no body, just the
    // two spaces remain after "POST".
    EXPECT_EQ(sendAndWait({.method = "POST", .url = url("/echo")}).body, "POST  ");
}

// When the player closes the window, the game can send a last request. It has to arrive, but the program must not wait
// for anything else.
TEST_F(HttpClient, SendsLastRequestsBeforeTheProgramEnds) {
    std::atomic<size_t> receivedBytes = 0;
    server_.Post("/slowly", [&](const httplib::Request& request, httplib::Response&) {
        // Keeps the request unfinished for a while, so that a program that ended without waiting
        // would leave receivedBytes at 0.
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        receivedBytes = request.body.size();
    });
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    WritableTempFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto scene = make<Node>();
    Stage::run(scene);
    Events::listen(scene, "APP_ENTER_BACKGROUND_EVENT", [&](const Event&) {
        Http::send({.method = "POST",
                    .url = url("/slowly"),
                    .body = std::string(200000, 'x'),
                    .headers = {{"Content-Type", "application/json"}}},
                   {});
    });
    // This request would take up to 5 seconds and is not a last one, so quitting must abandon it.
    Http::send({.url = url("/silent")}, {});
    // A single frame may pass without a tick, so this runs frames until the tick count has
    // changed.
    for (const uint64_t startTick = Clock::ticks(); Clock::ticks() == startTick;) engine.runFrame();
    const auto start = std::chrono::steady_clock::now();
    engine.quit(3);
    EXPECT_EQ(engine.run(), 3);
    EXPECT_EQ(receivedBytes, 200000u);
    // The last request alone needs 300 milliseconds. The limit leaves room for a slow computer but
    // is far below the 5 seconds of "/silent".
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(900));
}

TEST_F(HttpClient, FailedRequestsHaveStatusZero) {
    // Covers a refused connection, schemes other than HTTP, URLs without a host, a reply cut
    // short, 300000 bytes against a limit of 200000, and a server silent for longer than the
    // timeout of 1 second.
    const HttpRequest requests[] = {{.url = "http://127.0.0.1:1/"},
                                    {.url = "file:///etc/hostname"},
                                    {.url = "ftp://127.0.0.1/x"},
                                    {.url = ""},
                                    {.url = "http://"},
                                    {.url = url("/cut")},
                                    {.url = url("/long"), .maxReplyBytes = 200000},
                                    {.url = url("/silent"), .idleTimeoutSeconds = 1}};
    for (const HttpRequest& request : requests) {
        const HttpReply reply = sendAndWait(request);
        EXPECT_EQ(reply.status, 0) << request.url;
        // Bytes that came before the failure are dropped, such as the "begun" of "/cut". The
        // reason for the failure is in statusText.
        EXPECT_EQ(reply.body, "") << request.url;
        EXPECT_FALSE(reply.statusText.empty()) << request.url;
    }
}

// Somebody between the game and a server can pretend to be the server, but has no certificate that the computer trusts.
TEST_F(HttpClient, RejectsUntrustedCertificates) {
    const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    const std::unique_ptr<X509, void (*)(X509*)> certificate(X509_new(), X509_free);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
    // The certificate is valid for an hour from now, so its dates are no reason to refuse it. It
    // is signed with its own key, so no authority vouches for it.
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    httplib::SSLServer server(certificate.get(), key.get());
    server.Get("/", [](const auto&, auto& reply) { reply.set_content("a pack", "application/zip"); });
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread thread([&] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::yield();

    // A client that skips the check gets the page. This proves that the server works, so the
    // failure below comes from the certificate.
    httplib::SSLClient carelessClient("127.0.0.1", port);
    carelessClient.enable_server_certificate_verification(false);
    EXPECT_TRUE(carelessClient.Get("/"));
    const HttpReply reply = sendAndWait({.url = "https://127.0.0.1:" + std::to_string(port) + "/"});
    EXPECT_EQ(reply.status, 0);
    EXPECT_EQ(reply.body, "");
    server.stop();
    thread.join();
}

TEST_F(HttpClient, AnswersEachRequestOnceUnlessItIsCancelled) {
    constexpr int kRequests = 30;
    std::map<int, int> replies;
    double progress = 0;
    for (int i = 0; i < kRequests; ++i) {
        // The index is captured by value because the loop has moved on when the reply comes. A
        // failed reply adds 0 but still creates an entry, so the check of the counts finds it.
        const int id = Http::send(
            {.url = url("/long")}, [&, i](HttpReply reply) { replies[i] += reply.ok(); },
            [&](double share) { progress = share; });
        // Cancels 0, 3, 6 and so on up to 27, which is 10 of the 30 requests, so 20 replies are
        // left.
        if (i % 3 == 0) Http::cancel(id);
    }
    EXPECT_TRUE(waitUntil([&] { return replies.size() == kRequests * 2 / 3; }));
    // Gives a second reply, or one to a cancelled request, the chance to arrive before the counts
    // are checked.
    for (int i = 0; i < 20; ++i) Loop::tick();
    for (const auto& [i, count] : replies) EXPECT_TRUE(count == 1 && i % 3 != 0) << i;
    EXPECT_EQ(replies.size(), size_t(kRequests * 2 / 3));
    EXPECT_GT(progress, 0);
}

TEST_F(HttpClient, SlowAndQueuedRequestsDoNotTimeOut) {
    int complete = 0, finished = 0;
    for (int i = 0; i < 12; ++i) {
        // Each reply takes longer than the timeout of 1 second, but the timeout is only for
        // silence. Time spent waiting behind other requests must not count either.
        Http::send({.url = url("/slow"), .idleTimeoutSeconds = 1}, [&](HttpReply reply) {
            complete += reply.body == "xxxxx";
            // Counts failed requests too, so the wait ends even if some fail, and the check of
            // complete then shows how many.
            ++finished;
        });
    }
    EXPECT_TRUE(waitUntil([&] { return finished == 12; }));
    EXPECT_EQ(complete, 12);
}

TEST_F(HttpClient, AsksTheRouteFirst) {
    std::function<void(HttpReply)> sendReply;
    // Returning true takes over the request, and its callback may be called later. Returning false
    // leaves the request to the network.
    Http::setRoute([&](const HttpRequest& request, std::function<void(HttpReply)> callback) {
        if (request.url != "http://local/x") return false;
        sendReply = std::move(callback);
        return true;
    });
    std::vector<std::string> bodies;
    Http::send({.url = "http://local/x"}, [&](HttpReply reply) { bodies.push_back(reply.body); });
    sendReply({.status = 200, .body = "first"});
    sendReply({.status = 200, .body = "second"});
    // Even an answer from the route is not delivered at once but only by a tick of the Loop. The
    // second answer to the same request is ignored, and the second tick is there to prove it.
    EXPECT_TRUE(bodies.empty());
    Loop::tick();
    Loop::tick();
    EXPECT_EQ(bodies, std::vector<std::string>{"first"});
    // The route is still set but declines this URL, so the real server answers.
    EXPECT_EQ(sendAndWait({.url = url("/missing")}).status, 404);
}

// Each byte of the UTF-8 text is encoded by itself, so the one Chinese character becomes three
// groups. A space becomes %20 rather than a plus sign, and a real plus sign becomes %2B.
TEST(Http, PercentEncodesTexts) { EXPECT_EQ(Http::escape("a b&c=蛇~-_.+"), "a%20b%26c%3D%E8%9B%87~-_.%2B"); }
