// Measures how long players wait for replies when 1,000 of them use one server. They connect over real sockets, log in,
// open screens, play, claim rewards and chat for half a minute.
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
// Apart from `kTotalTime` and `kChatInterval`, these are averages for `pause`, which waits between
// half and one and a half times as long. So players arrive after 10 to 30 seconds, and the last of
// them still have about 5 seconds until the end.
constexpr milliseconds kArrivalTime{20'000}, kTotalTime{35'000}, kChatInterval{30'000}, kActionInterval{2000};
constexpr double kLateSeconds = 0.1;  // a reply that takes longer is late

// The links that the game requests between the login and the hall.
constexpr const char* kLoginLinks[] = {"cloudControlSwitch",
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
constexpr const char* kScreenLinks[] = {"daily_rank",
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
constexpr const char* kRewardLinks[] = {"sign_reward", "endless_daily_reward139", "txz_level_reward",
                                        "receive_box_rewards_all"};

// The state that all players share, and the results.
struct Crowd {
    ServerOptions server;
    asio::io_context context;
    std::mt19937 chance{1};
    // Counts from the construction of the crowd, so the crowd must be created after the accounts
    // are stored and the server has started. Otherwise that work would shorten the players' time.
    Moment end = std::chrono::steady_clock::now() + kTotalTime;
    std::vector<double> waits = {};  // seconds until each reply
    int unanswered = 0;

    void recordReply(Moment sentAt) {
        waits.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - sentAt).count());
    }
    // Waits for half of the average plus a random time from zero up to the whole average. For 2000
    // ms, that is 1000 + 0 to 2000, so 1 to 3 seconds. The spread keeps the players from acting in
    // step.
    asio::awaitable<void> pause(milliseconds averageTime) {
        const auto duration = averageTime / 2 + milliseconds(chance() % size_t(averageTime.count() + 1));
        asio::steady_timer timer(context, duration);
        co_await timer.async_wait(use_awaitable);
    }
    template <size_t N>
    const char* oneOf(const char* const (&names)[N]) {
        return names[chance() % N];
    }
};

// Each player is one coroutine, `play`, and one `receive` per socket. They share `awaited_`
// without a lock, because a single thread runs the context. The coroutines keep pointers to the
// player, so it must neither move nor be destroyed before they end.
class Player {
public:
    Player(Crowd& crowd, int number) : crowd_(crowd), name_("load" + std::to_string(number)) {}

    asio::awaitable<void> play() {
        co_await crowd_.pause(kArrivalTime);
        for (const char* link : kLoginLinks) co_await ask(link);
        co_await connect(game_, crowd_.server.gamePort, Messages::LoginIn);
        co_await connect(chat_, crowd_.server.chatPort, Messages::LoginInChat);
        // This moment is the origin of the clock, usually the start of the computer, so the first
        // pass sends a chat message. The loop lasts less than 30 seconds for each player, so
        // normally no second message follows.
        Moment lastMessage{};
        while (std::chrono::steady_clock::now() < crowd_.end) {
            co_await crowd_.pause(kActionInterval);
            if (std::chrono::steady_clock::now() - lastMessage > kChatInterval) {
                lastMessage = std::chrono::steady_clock::now();
                // Waits for the player's own message to come back from the chat. The text includes
                // the closing quote and bracket of the greeting's list, as "load1" alone would
                // also be found in the message of "load10".
                co_await send(chat_, Messages::SendChatMsg, greeting(), Messages::GetChatMsg, name_ + "\"]");
            }
            // Each case has a chance of about a quarter. A match lasts 2 to 6 seconds between its
            // two requests, as the average is doubled.
            switch (crowd_.chance() % 4) {
                case 0:
                    co_await ask("fight_start");
                    co_await crowd_.pause(2 * kActionInterval);
                    co_await ask("settleWJ");
                    break;
                case 1:
                    co_await ask(crowd_.oneOf(kRewardLinks));
                    break;
                case 2:
                    co_await send(game_, Messages::FAMILY_LIST, Json::object(), Messages::FAMILY_LIST);
                    break;
                default:
                    co_await ask(crowd_.oneOf(kScreenLinks));
            }
        }
        co_await crowd_.pause(kActionInterval);  // so that the last replies arrive
        // Closing a socket ends its pending read with an error. That lets `receive` finish, and
        // without it the context would never run out of work.
        game_.close();
        chat_.close();
    }

private:
    // A message that was sent over one of the two sockets and has no reply yet. It leaves the list
    // when a frame with this id and text arrives, or is counted as unanswered when a socket ends.
    struct ExpectedReply {
        int id;
        std::string text;  // part of the body
        Moment sentAt;
    };

    Json login() const {
        return {{"accId", name_}, {"parameter", Json::list({{{"name", "login_token"}, {"info", name_}}})}};
    }
    Json greeting() const {
        return {{"chatId", "server_1_1"}, {"msgId", "1001"}, {"content", Json::list({"大家好，我是" + name_})}};
    }
    // Uses the same name as `login`, so that the links and both sockets act for the same account.
    // The length is that of the dumped body in bytes.
    std::string request(const char* link) const {
        // The fields after `publicParams` are those that some of the links need.
        const Json params{{"publicParams", {{"ttaccid", name_}, {"login_token", name_}}},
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

    // Opens a new connection for each request, and the measured wait includes connecting. The
    // reply is complete when the server closes the connection. Each request ends up either in
    // `waits` or in `unanswered`.
    asio::awaitable<void> ask(const char* link) {
        const Moment sentAt = std::chrono::steady_clock::now();
        std::string text = request(link);
        tcp::socket socket(crowd_.context);
        try {
            co_await socket.async_connect(endpoint(crowd_.server.httpPort), use_awaitable);
            co_await asio::async_write(socket, asio::buffer(text), use_awaitable);
            // The buffer appends to the string, so the request must go first, or the check for the
            // status below would see "POST". If connecting or writing fails, the request is still
            // there and counts as unanswered.
            text.clear();
            std::error_code end;
            // The end of the stream is reported as an error, which is the normal end here.
            // `redirect_error` stores it instead of throwing.
            co_await asio::async_read(socket, asio::dynamic_buffer(text), asio::redirect_error(use_awaitable, end));
        } catch (const std::exception&) {
        }
        if (text.starts_with("HTTP/1.1 200")) crowd_.recordReply(sentAt);
        else ++crowd_.unanswered;
    }

    // Starts the reader before the login is sent, so that its reply can be noticed at once.
    // Returns when the login is sent, without waiting for the reply.
    asio::awaitable<void> connect(tcp::socket& socket, int port, int loginId) {
        co_await socket.async_connect(endpoint(port), use_awaitable);
        asio::co_spawn(crowd_.context, receive(socket), asio::detached);
        co_await send(socket, loginId, login(), loginId);
    }

    // Sends a message. The reply has the id `replyId`, and `text` in its body.
    asio::awaitable<void> send(tcp::socket& socket, int id, const Json& body, int replyId,
                               const std::string& text = "") {
        // Must come before the writing, because the reply can arrive while this coroutine is still
        // suspended there. The wait therefore includes the writing.
        awaited_.push_back({replyId, text, std::chrono::steady_clock::now()});
        // `asio::buffer` does not own the bytes, so they stay in a local variable until the
        // writing has ended.
        const std::string frame = writeFrame(id, 0, body.dump());
        co_await asio::async_write(socket, asio::buffer(frame), use_awaitable);
    }

    // Runs until the socket is closed or fails. A read can bring several frames or only a part of
    // one, so all complete frames are taken out before the next read.
    asio::awaitable<void> receive(tcp::socket& socket) {
        FrameReader frames;
        std::vector<char> bytes(64 * 1024);
        for (;;) {
            std::error_code end;
            const size_t size =
                co_await socket.async_read_some(asio::buffer(bytes), asio::redirect_error(use_awaitable, end));
            if (end) break;
            frames.add({bytes.data(), size});
            for (SocketFrame frame; frames.next(frame) == FrameReader::Result::complete;)
                for (auto expected = awaited_.begin(); expected != awaited_.end(); ++expected) {
                    // The search begins with the oldest entry, so if two equal requests are
                    // waiting, the first reply belongs to the first one. A frame that fits no
                    // entry is ignored.
                    if (expected->id != frame.id || frame.body.find(expected->text) == frame.body.npos) continue;
                    crowd_.recordReply(expected->sentAt);
                    awaited_.erase(expected);
                    // `erase` invalidates the iterator, so the loop must end here. It also lets
                    // one frame answer only one request.
                    break;
                }
        }
        // Both readers share the list. The first one to end counts what is left and empties it, so
        // the second one doesn't count the same requests again.
        crowd_.unanswered += int(std::exchange(awaited_, {}).size());
    }

    // The host must be a numeric address, as `make_address` doesn't look up names and throws if it
    // gets one.
    tcp::endpoint endpoint(int port) const { return {asio::ip::make_address(crowd_.server.host), uint16_t(port)}; }

    Crowd& crowd_;
    std::string name_;
    // Must be declared after `crowd_`, as the members are initialized in this order and the
    // sockets need its context.
    tcp::socket game_{crowd_.context}, chat_{crowd_.context};
    std::vector<ExpectedReply> awaited_;
};

// Fills the database with accounts of other players, who have played today and follow each other.
void createAccounts(const std::string& file, int64_t accounts) {
    Json account;
    {
        // Makes one account as the model for all. The loop below changes only some of its fields,
        // so the others are the same in each stored account.
        LocalServer server({.veterans = true});
        account = server.account("stored");
    }
    Store store(file);
    std::vector<Store::Entry> entries;
    for (int64_t i = 0; i < accounts; ++i) {
        const std::string accid = "stored" + std::to_string(i);
        // The remainder is taken before 100 is added, so lengths range from 100 to 30,099. For i =
        // 4, 31,676 % 30,000 + 100 gives 1776. The day is counted in UTC since 1970.
        const int64_t length = 100 + i * 7919 % 30'000, day = std::time(nullptr) / 86400;
        account.set("accid", accid).set("owner", sha256(accid));
        account.ensure("user").set("nickname", "老玩家" + std::to_string(i)).set("dress_val", i % 5000);
        account.ensure("endless").set("best", length).set("played", 20);
        account.set("scores", {{"endless", {{"day", Json::list({day, length, day - 1, length})}}}});
        account.set("follows",
                    Json::list({"stored" + std::to_string(i / 2), "stored" + std::to_string(i * 7 % accounts)}));
        entries.push_back({{accid, ""}, account.dump()});
        // Writes in batches of 1000, and the rest with the last account. `exchange` leaves an
        // empty list for the next batch.
        if (entries.size() == 1000 || i + 1 == accounts) store.write(std::exchange(entries, {}));
    }
}

// Returns the processor time of the server's thread, which doesn't depend on what else the computer does.
double serverSeconds(NetworkServer& network) {
    timespec time{};
    // This clock belongs to the thread that asks, so the call must run on the server's thread.
    network.runOnServer([&](LocalServer&) { clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time); });
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

double percentile(const std::vector<double>& sorted, double share) {
    return sorted.empty() ? 0 : sorted[size_t(share * double(sorted.size() - 1))];
}

// The argument is the number of accounts that are already stored.
void players(benchmark::State& state) {
    // Raises the limit of open files as far as the process may. Both ends of each connection are
    // in this process, so the two lasting sockets of 1000 players alone need 4000 files.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("snake-load-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    for (auto _ : state) {
        createAccounts((folder / "accounts.db").string(), state.range(0));
        ServerOptions options;
        options.accountFile = (folder / "accounts.db").string();
        const Moment start = std::chrono::steady_clock::now();
        NetworkServer network(options);
        state.counters["start_s"] = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        Crowd crowd{network.options()};
        // A deque doesn't move its elements when it grows at the end. The coroutines that have
        // been started already depend on that.
        std::deque<Player> players;
        for (int i = 0; i < kPlayers; ++i)
            asio::co_spawn(crowd.context, players.emplace_back(crowd, i).play(), asio::detached);
        // Runs all players in this thread and returns when the last coroutine has ended. Only then
        // are the results complete.
        crowd.context.run();
        // Both `upper_bound` and `percentile` need sorted waits.
        std::ranges::sort(crowd.waits);
        // Counts waits above the limit. Of 0.05, 0.1 and 0.3 seconds, only the last is late.
        const auto late = crowd.waits.end() - std::ranges::upper_bound(crowd.waits, kLateSeconds);
        // The reported time is the wait that 99% of the replies don't exceed, not the duration of
        // the run.
        state.SetIterationTime(percentile(crowd.waits, 0.99));
        state.counters["work_s"] = serverSeconds(network);
        state.counters["answers"] = double(crowd.waits.size());
        state.counters["unanswered"] = crowd.unanswered;
        state.counters["median_ms"] = percentile(crowd.waits, 0.5) * 1000;
        state.counters["99%_ms"] = percentile(crowd.waits, 0.99) * 1000;
        state.counters["worst_ms"] = percentile(crowd.waits, 1) * 1000;
        // The share refers to the replies that arrived. Unanswered requests have their own
        // counter.
        state.counters["late_%"] = 100 * double(late) / double(crowd.waits.size());
    }
    // The server is destroyed at the end of each iteration, so it no longer uses the file here.
    std::filesystem::remove_all(folder);
}
// The number of iterations is fixed because the library would otherwise choose it by the reported
// time. As that is only a short wait, it could repeat the run of more than half a minute many
// times.
BENCHMARK(players)
    ->Name("1000 players, stored accounts:")
    ->Arg(0)
    ->Arg(100'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace
