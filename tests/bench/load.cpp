// A thousand players on one server, over real sockets of this machine: they log in, open things, play, claim and chat, for
// half a minute. What counts is how long each of them waits for an answer.
#define ASIO_STANDALONE
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <asio.hpp>
#include <filesystem>
#include <random>

#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/NetworkServer.h"
#include "server/SocketFrames.h"
#include "server/Store.h"

namespace {
using asio::use_awaitable;
using asio::ip::tcp;
using Moment = std::chrono::steady_clock::time_point;
using std::chrono::milliseconds;

constexpr int kPlayers = 1000;
constexpr milliseconds kArriving{20'000}, kAll{35'000}, kTalksEach{30'000}, kActsEach{2000};
constexpr double kLate = 0.1;  // seconds

// What the game asks for between its login and its hall.
constexpr const char* kAtLogin[] = {"cloudControlSwitch",
                                    "big_fight_basicConf",
                                    "userInfo",
                                    "manghe_main",
                                    "friendAttentionList",
                                    "friendFansList",
                                    "teamFriendsList",
                                    "skinThemeList",
                                    "suitAddition",
                                    "divination_page",
                                    "mail_index",
                                    "headBoxList",
                                    "giftList",
                                    "colorful_list",
                                    "txz_levelreward_list",
                                    "snake_feed_index",
                                    "special_gift_bag",
                                    "fight_ai_config",
                                    "fight_list",
                                    "getPackbackShowIds",
                                    "backpack",
                                    "chat_package_list",
                                    "devour_info",
                                    "txz_task_list",
                                    "sign_index",
                                    "getConf",
                                    "refresh_hall",
                                    "latest_news",
                                    "treasure_index",
                                    "skin_lottery_index"};
constexpr const char* kOpened[] = {"daily_rank",
                                   "total_rank",
                                   "meili_shouhu_rank",
                                   "centIndex",
                                   "friendAttentionList",
                                   "mail_index",
                                   "txz_task_list",
                                   "dress_up_rank",
                                   "endless_daily_list139",
                                   "refresh_hall",
                                   "backpack",
                                   "visitor_record"};
constexpr const char* kClaimed[] = {"sign_reward", "endless_daily_reward139", "txz_level_reward",
                                    "receive_box_rewards_all"};

struct Crowd {
    ServerOptions server;
    asio::io_context context;
    std::mt19937 chance{1};
    Moment end = std::chrono::steady_clock::now() + kAll;
    std::vector<double> waits = {};  // seconds, for each answer
    int unanswered = 0;

    void answered(Moment asked) {
        waits.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - asked).count());
    }
    asio::awaitable<void> pause(milliseconds about) {
        const auto time = about / 2 + milliseconds(chance() % size_t(about.count() + 1));
        asio::steady_timer clock(context, time);
        co_await clock.async_wait(use_awaitable);
    }
    template <size_t N>
    const char* oneOf(const char* const (&names)[N]) {
        return names[chance() % N];
    }
};

class Player {
public:
    Player(Crowd& crowd, int number) : crowd_(crowd), name_("load" + std::to_string(number)) {}

    asio::awaitable<void> live() {
        co_await crowd_.pause(kArriving);
        for (const char* link : kAtLogin) co_await ask(link);
        co_await connect(game_, crowd_.server.gamePort, Messages::LoginIn);
        co_await connect(chat_, crowd_.server.chatPort, Messages::LoginInChat);
        Moment talked{};
        while (std::chrono::steady_clock::now() < crowd_.end) {
            co_await crowd_.pause(kActsEach);
            if (std::chrono::steady_clock::now() - talked > kTalksEach) {
                talked = std::chrono::steady_clock::now();
                co_await send(chat_, Messages::SendChatMsg, greeting(), Messages::GetChatMsg, name_ + "\"]");
            }
            switch (crowd_.chance() % 4) {
                case 0:
                    co_await ask("fight_start");
                    co_await crowd_.pause(2 * kActsEach);
                    co_await ask("settleWJ");
                    break;
                case 1:
                    co_await ask(crowd_.oneOf(kClaimed));
                    break;
                case 2:
                    co_await send(game_, Messages::FAMILY_LIST, Json::object(), Messages::FAMILY_LIST);
                    break;
                default:
                    co_await ask(crowd_.oneOf(kOpened));
            }
        }
        co_await crowd_.pause(kActsEach);  // for the last answers
        game_.close();
        chat_.close();
    }

private:
    struct Awaited {
        int id;
        std::string with;  // in its text
        Moment asked;
    };

    Json login() const {
        return {{"accId", name_}, {"parameter", Json::list({{{"name", "login_token"}, {"info", name_}}})}};
    }
    Json greeting() const {
        return {{"chatId", "server_1_1"}, {"msgId", "1001"}, {"content", Json::list({"大家好，我是" + name_})}};
    }
    std::string request(const char* link) const {
        const Json params{
            {"publicParams", {{"ttaccid", name_}, {"login_token", name_}}},  // and what some links ask for
            {"id", 1},
            {"page", 1},
            {"rank_type", "daily"},
            {"len", 40},
            {"kill", 0},
            {"rank", 20}};
        const std::string body = params.dump();
        return std::string("POST /link/") + link + " HTTP/1.1\r\nContent-Length: " + std::to_string(body.size()) +
               "\r\n\r\n" + body;
    }

    asio::awaitable<void> ask(const char* link) {
        const Moment asked = std::chrono::steady_clock::now();
        std::string text = request(link);
        tcp::socket socket(crowd_.context);
        try {
            co_await socket.async_connect(place(crowd_.server.httpPort), use_awaitable);
            co_await asio::async_write(socket, asio::buffer(text), use_awaitable);
            text.clear();
            std::error_code end;
            co_await asio::async_read(socket, asio::dynamic_buffer(text), asio::redirect_error(use_awaitable, end));
        } catch (const std::exception&) {
        }
        if (text.starts_with("HTTP/1.1 200")) crowd_.answered(asked);
        else ++crowd_.unanswered;
    }

    asio::awaitable<void> connect(tcp::socket& socket, int port, int door) {
        co_await socket.async_connect(place(port), use_awaitable);
        asio::co_spawn(crowd_.context, hear(socket), asio::detached);
        co_await send(socket, door, login(), door);
    }

    // `with`: what the answer has in it.
    asio::awaitable<void> send(tcp::socket& socket, int id, const Json& body, int answer,
                               const std::string& with = "") {
        awaited_.push_back({answer, with, std::chrono::steady_clock::now()});
        const std::string frame = writeFrame(id, 0, body.dump());
        co_await asio::async_write(socket, asio::buffer(frame), use_awaitable);
    }

    asio::awaitable<void> hear(tcp::socket& socket) {
        FrameReader frames;
        std::vector<char> bytes(64 * 1024);
        for (;;) {
            std::error_code end;
            const size_t size =
                co_await socket.async_read_some(asio::buffer(bytes), asio::redirect_error(use_awaitable, end));
            if (end) break;
            frames.add({bytes.data(), size});
            for (SocketFrame frame; frames.next(frame) == FrameReader::Result::complete;)
                for (auto one = awaited_.begin(); one != awaited_.end(); ++one) {
                    if (one->id != frame.id || frame.body.find(one->with) == frame.body.npos) continue;
                    crowd_.answered(one->asked);
                    awaited_.erase(one);
                    break;
                }
        }
        crowd_.unanswered += int(std::exchange(awaited_, {}).size());
    }

    tcp::endpoint place(int port) const { return {asio::ip::make_address(crowd_.server.host), uint16_t(port)}; }

    Crowd& crowd_;
    std::string name_;
    tcp::socket game_{crowd_.context}, chat_{crowd_.context};
    std::vector<Awaited> awaited_;
};

// Who has ever been here: they have played today, follow each other, and some are in families.
void fill(const std::string& file, int64_t accounts) {
    Json one, family;
    {
        LocalServer server({.veterans = true});
        one = server.account("stored");
    }
    Store store(file);
    std::vector<Store::Entry> entries;
    for (int64_t i = 0; i < accounts; ++i) {
        const std::string accid = "stored" + std::to_string(i);
        const int64_t length = 100 + i * 7919 % 30'000, day = std::time(nullptr) / 86400;
        one.set("accid", accid).set("owner", sha256(accid));
        one.ensure("user").set("nickname", "老玩家" + std::to_string(i)).set("dress_val", i % 5000);
        one.ensure("endless").set("best", length).set("played", 20);
        one.set("scores", {{"endless", {{"day", Json::list({day, length, day - 1, length})}}}});
        one.set("follows", Json::list({"stored" + std::to_string(i / 2), "stored" + std::to_string(i * 7 % accounts)}));
        entries.push_back({{accid, ""}, one.dump()});
        if (entries.size() == 1000 || i + 1 == accounts) store.write(std::exchange(entries, {}));
    }
}

// Of the server's thread: it doesn't depend on what else the machine does.
double secondsOfWork(NetworkServer& network) {
    timespec time{};
    network.runOnServer([&](LocalServer&) { clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time); });
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

double at(const std::vector<double>& sorted, double share) {
    return sorted.empty() ? 0 : sorted[size_t(share * double(sorted.size() - 1))];
}

// By the number of stored accounts.
void players(benchmark::State& state) {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("snake-load-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    for (auto _ : state) {
        fill((folder / "accounts.db").string(), state.range(0));
        ServerOptions options;
        options.accountFile = (folder / "accounts.db").string();
        const Moment start = std::chrono::steady_clock::now();
        NetworkServer network(options);
        state.counters["start_s"] = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        Crowd crowd{network.options()};
        std::deque<Player> all;
        for (int i = 0; i < kPlayers; ++i)
            asio::co_spawn(crowd.context, all.emplace_back(crowd, i).live(), asio::detached);
        crowd.context.run();
        std::ranges::sort(crowd.waits);
        const auto late = crowd.waits.end() - std::ranges::upper_bound(crowd.waits, kLate);
        state.SetIterationTime(at(crowd.waits, 0.99));
        state.counters["work_s"] = secondsOfWork(network);
        state.counters["answers"] = double(crowd.waits.size());
        state.counters["none"] = crowd.unanswered;
        state.counters["half_ms"] = at(crowd.waits, 0.5) * 1000;
        state.counters["99%_ms"] = at(crowd.waits, 0.99) * 1000;
        state.counters["worst_ms"] = at(crowd.waits, 1) * 1000;
        state.counters["late_%"] = 100 * double(late) / double(crowd.waits.size());
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(players)
    ->Name("1000 players, stored accounts:")
    ->Arg(0)
    ->Arg(100'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace
