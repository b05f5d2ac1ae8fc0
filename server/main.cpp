// Runs the servers without the game, so that several players can meet.

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <iostream>
#include <map>
#include <string>

#include "engine/base/FileOwner.h"
#include "server/NetworkServer.h"

namespace {
const std::string kPort = std::to_string(kServerPort);
// Built from `kPort`, which must therefore stay above it: constants of one file are initialized in
// the order in which they are written.
const std::string kUsage =
    "snake-server [--host ADDRESS] [--port PORT] [--accounts FILE] [--packs FOLDER]\n"
    "  --host      this machine's address, to which players connect (default: 127.0.0.1)\n"
    "  --port      the first of four ports in a row, which a firewall must let in (default: " +
    kPort +
    ")\n"
    "  --accounts  the file with the players' accounts (default: server.db in the game's data folder)\n"
    "  --packs     the folder with the resource packs (default: res/packs)\n";

// An empty `XDG_DATA_HOME` counts as unset, and the folder then lies below `HOME`. Without `HOME`,
// it lies below the current folder.
std::string defaultAccountFile() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    const std::string folder = data && *data ? data : std::string(home ? home : ".") + "/.local/share";
    return folder + "/" + FileOwner::kDataFolder + "/server.db";
}

// Returns 0 for anything that can't be used. The limit is 65532 because the server takes three
// more ports after this one, up to 65535. "80x" fails because `end` stops at the "x", and a number
// too big for `long` comes back as its maximum, which is above the limit.
int portFrom(const std::string& text) {
    char* end = nullptr;
    long port = std::strtol(text.c_str(), &end, 10);
    return !text.empty() && !*end && port > 0 && port <= 65532 ? int(port) : 0;
}
}  // namespace

int main(int argc, char** argv) {
    // Serves as the defaults and also as the list of known options: a key that isn't in here is
    // refused below.
    std::map<std::string, std::string> arguments{{"--host", "127.0.0.1"},
                                                 {"--port", kPort},
                                                 {"--accounts", defaultAccountFile()},
                                                 {"--packs", SNAKE_HOME "/res/packs"}};
    // Goes in steps of two, an option and its value. `--help` is tested first because it has no
    // value. If an option is repeated, the last value counts.
    for (int i = 1; i < argc; i += 2) {
        if (std::string(argv[i]) == "--help") {
            std::cout << kUsage;
            return 0;
        }
        if (i + 1 >= argc || !arguments.count(argv[i])) {
            std::cerr << kUsage;
            return 2;
        }
        arguments[argv[i]] = argv[i + 1];
    }
    int port = portFrom(arguments["--port"]);
    if (port == 0) {
        std::cerr << "--port: this is no port: " << arguments["--port"] << "\n";
        return 2;
    }
    if (!isReachableHost(arguments["--host"])) {
        std::cerr << "--host: players can't reach this machine by '" << arguments["--host"]
                  << "'. `hostname -I` prints its addresses.\n";
        return 2;
    }

    // Blocks these signals before the server starts its threads. Then only `sigwait` below receives them.
    sigset_t stopSignals;
    sigemptyset(&stopSignals);
    sigaddset(&stopSignals, SIGINT);
    sigaddset(&stopSignals, SIGTERM);
    struct sigaction hangup {};  // when the terminal closes; `nohup` ignores this signal, and then the server continues
    // With a null pointer for the new action, this only reads the current one.
    sigaction(SIGHUP, nullptr, &hangup);
    if (hangup.sa_handler != SIG_IGN) sigaddset(&stopSignals, SIGHUP);
    pthread_sigmask(SIG_BLOCK, &stopSignals, nullptr);

    // Allows more open files. Each player needs three connections, which soon exceed the limit.
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    // A process may raise its soft limit up to the hard one without special rights. If that fails,
    // the server runs on with the old limit.
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);

    ServerOptions options;
    options.host = arguments["--host"];
    options.accountFile = arguments["--accounts"];
    options.unlockSharedModes = true;
    // Otherwise, all players would lose their accounts because of a file that could still be repaired.
    options.resetIfUnreadable = false;
    options.packFolder = arguments["--packs"];
    options.log = [](const std::string& line) { std::cerr << line << std::endl; };
    // The ports are consecutive: `--port 8000` also takes 8001, 8002 and 8003. `portFrom` has made
    // sure that the last one exists.
    options.httpPort = port;
    options.gamePort = port + 1;
    options.chatPort = port + 2;
    options.fightPort = port + 3;
    try {
        NetworkServer network(std::move(options));
        std::cout << "players connect to " << hostAndPort(arguments["--host"], port);
        if (arguments["--host"].starts_with("127."))
            std::cout << " from this machine only.\n"
                         "To let others in, use --host with an address that `hostname -I` prints";
        // `endl` flushes the output, so that these lines are visible while the main thread waits
        // below, even if they go to a file.
        std::cout << "\nthe accounts are in " << arguments["--accounts"] << std::endl;
        int signal = 0;
        // Holds the main thread until a stop signal comes. Leaving the block then destroys
        // `network` before the program returns 0.
        sigwait(&stopSignals, &signal);
    } catch (const std::exception& e) {
        std::cerr << "the server cannot start: " << e.what() << "\n";
        return 1;
    }
    return 0;
}
