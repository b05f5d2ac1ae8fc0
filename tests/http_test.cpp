// Plain HTTP against a server on this machine that behaves and misbehaves.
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
        server_.Get("/cut", [](const auto&, auto& reply) {
            reply.set_content_provider(1000, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
                sink.write("begun", 5);
                return false;
            });
        });
        server_.Get("/silent", [this](const auto&, auto&) {
            for (int i = 0; i < 50 && !ending_; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(100));
        });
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
        port_ = server_.bind_to_any_port("127.0.0.1");
        thread_ = std::thread([this] { server_.listen_after_bind(); });
    }
    ~HttpClient() override {
        Http::reset();
        ending_ = true;
        server_.stop();
        thread_.join();
        Loop::reset();
    }

    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }

    HttpReply ask(HttpRequest request) {
        std::optional<HttpReply> answer;
        Http::send(std::move(request), [&](HttpReply reply) { answer = std::move(reply); });
        EXPECT_FALSE(answer);
        EXPECT_TRUE(waitUntil([&] { return answer.has_value(); }));
        return answer.value_or(HttpReply{.status = -1});
    }

    httplib::Server server_;
    std::atomic<bool> ending_ = false;
    int port_ = 0;
    std::thread thread_;
};
}  // namespace

TEST_F(HttpClient, ReportsWhatTheServerAnswered) {
    struct Case {
        std::string path;
        int status;
        std::string statusText, body;
    };
    const Case cases[] = {{"/hello", 200, "OK", std::string("a\0b", 3)},
                          {"/moved", 302, "Found", ""},
                          {"/missing", 404, "Not Found", "no such page"}};
    for (const Case& c : cases) {
        const HttpReply reply = ask({.url = url(c.path)});
        EXPECT_EQ(reply.status, c.status);
        EXPECT_EQ(reply.statusText, c.statusText);
        EXPECT_EQ(reply.body, c.body);
    }
}

TEST_F(HttpClient, SendsMethodHeadersAndBody) {
    for (const std::string method : {"post", "PUT", "DELETE"}) {
        const HttpReply reply =
            ask({.method = method, .url = url("/echo"), .body = "a=1&b=2", .headers = {{"X-Mine", "7"}}});
        EXPECT_EQ(reply.body, (method == "post" ? "POST" : method) + " 7 a=1&b=2");
    }
    EXPECT_EQ(ask({.method = "POST", .url = url("/echo")}).body, "POST  ");
}

// A window that is closed tells the game so, and what the game then sends still arrives.
TEST_F(HttpClient, LastWordsArriveAndNothingElseHoldsTheEndUp) {
    std::atomic<size_t> heard = 0;
    server_.Post("/slowly", [&](const httplib::Request& request, httplib::Response&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        heard = request.body.size();
    });
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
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
    Http::send({.url = url("/silent")}, {});
    for (const uint64_t first = Clock::ticks(); Clock::ticks() == first;) engine.runFrame();
    const auto began = std::chrono::steady_clock::now();
    engine.quit(3);
    EXPECT_EQ(engine.run(), 3);
    EXPECT_EQ(heard, 200000u);
    EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::milliseconds(900));
}

TEST_F(HttpClient, FailsWithStatusZero) {
    const HttpRequest requests[] = {{.url = "http://127.0.0.1:1/"},
                                    {.url = "file:///etc/hostname"},
                                    {.url = "ftp://127.0.0.1/x"},
                                    {.url = ""},
                                    {.url = "http://"},
                                    {.url = url("/cut")},
                                    {.url = url("/long"), .limit = 200000},
                                    {.url = url("/silent"), .idleTimeoutSeconds = 1}};
    for (const HttpRequest& request : requests) {
        const HttpReply reply = ask(request);
        EXPECT_EQ(reply.status, 0) << request.url;
        EXPECT_EQ(reply.body, "") << request.url;
        EXPECT_FALSE(reply.statusText.empty()) << request.url;
    }
}

// Somebody in between can pose as a server, but not with a certificate that the machine trusts.
TEST_F(HttpClient, RefusesACertificateThatNobodyVouchesFor) {
    const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    const std::unique_ptr<X509, void (*)(X509*)> certificate(X509_new(), X509_free);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key.get());
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    httplib::SSLServer server(certificate.get(), key.get());
    server.Get("/", [](const auto&, auto& reply) { reply.set_content("a pack", "application/zip"); });
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread thread([&] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::yield();

    httplib::SSLClient careless("127.0.0.1", port);
    careless.enable_server_certificate_verification(false);
    EXPECT_TRUE(careless.Get("/"));
    const HttpReply reply = ask({.url = "https://127.0.0.1:" + std::to_string(port) + "/"});
    EXPECT_EQ(reply.status, 0);
    EXPECT_EQ(reply.body, "");
    server.stop();
    thread.join();
}

TEST_F(HttpClient, AnswersManyAtOnceOnceEachAndNeverWhatWasCancelled) {
    constexpr int kMany = 30;
    std::map<int, int> answers;
    double share = 0;
    for (int i = 0; i < kMany; ++i) {
        const int id = Http::send(
            {.url = url("/long")}, [&, i](HttpReply r) { answers[i] += r.ok(); }, [&](double s) { share = s; });
        if (i % 3 == 0) Http::cancel(id);
    }
    EXPECT_TRUE(waitUntil([&] { return answers.size() == kMany * 2 / 3; }));
    for (int i = 0; i < 20; ++i) Loop::tick();
    for (const auto& [i, count] : answers) EXPECT_TRUE(count == 1 && i % 3 != 0) << i;
    EXPECT_EQ(answers.size(), size_t(kMany * 2 / 3));
    EXPECT_GT(share, 0);
}

TEST_F(HttpClient, GivesUpOnSilenceNotOnSlownessOrWaitingForItsTurn) {
    int good = 0, ended = 0;
    for (int i = 0; i < 12; ++i) {
        Http::send({.url = url("/slow"), .idleTimeoutSeconds = 1},
                   [&](HttpReply reply) { good += reply.body == "xxxxx", ++ended; });
    }
    EXPECT_TRUE(waitUntil([&] { return ended == 12; }));
    EXPECT_EQ(good, 12);
}

TEST_F(HttpClient, LetsServersInTheProgramAnswerFirst) {
    std::function<void(HttpReply)> later;
    Http::setRoute([&](const HttpRequest& request, std::function<void(HttpReply)> answer) {
        if (request.url != "http://local/x") return false;
        later = std::move(answer);
        return true;
    });
    std::vector<std::string> got;
    Http::send({.url = "http://local/x"}, [&](HttpReply reply) { got.push_back(reply.body); });
    later({.status = 200, .body = "first"});
    later({.status = 200, .body = "second"});
    EXPECT_TRUE(got.empty());
    Loop::tick();
    Loop::tick();
    EXPECT_EQ(got, std::vector<std::string>{"first"});
    EXPECT_EQ(ask({.url = url("/missing")}).status, 404);
}

TEST(Http, EscapesForAddressesAndForms) { EXPECT_EQ(Http::escape("a b&c=蛇~-_.+"), "a%20b%26c%3D%E8%9B%87~-_.%2B"); }
