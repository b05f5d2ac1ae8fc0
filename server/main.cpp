// The servers alone, so that several players can meet.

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
const std::string kUsage =
    "snake-server [--host ADDRESS] [--port PORT] [--accounts FILE] [--packs FOLDER]\n"
    "  --host      the address that it listens on and that players connect to (127.0.0.1)\n"
    "  --port      the first of four ports, all of which a firewall must let in (" +
    kPort +
    ")\n"
    "  --accounts  the file that keeps the players' accounts (server.db in the folder that the game keeps, too)\n"
    "  --packs     a folder with resource packs (res/packs)\n";

std::string defaultAccountFile() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    const std::string folder = data && *data ? data : std::string(home ? home : ".") + "/.local/share";
    return folder + "/" + FileOwner::kDataFolder + "/server.db";
}

int portFrom(const std::string& text) {
    char* end = nullptr;
    long port = std::strtol(text.c_str(), &end, 10);
    return !text.empty() && !*end && port > 0 && port <= 65532 ? int(port) : 0;
}
}  // namespace

int main(int count, char** words) {
    std::map<std::string, std::string> given{{"--host", "127.0.0.1"},
                                             {"--port", kPort},
                                             {"--accounts", defaultAccountFile()},
                                             {"--packs", SNAKE_HOME "/res/packs"}};
    for (int i = 1; i < count; i += 2) {
        if (std::string(words[i]) == "--help") {
            std::cout << kUsage;
            return 0;
        }
        if (i + 1 >= count || !given.count(words[i])) {
            std::cerr << kUsage;
            return 2;
        }
        given[words[i]] = words[i + 1];
    }
    int port = portFrom(given["--port"]);
    if (port == 0) {
        std::cerr << "no port: " << given["--port"] << "\n";
        return 2;
    }
    if (!isReachableHost(given["--host"])) {
        std::cerr << "--host: players cannot reach this machine by '" << given["--host"]
                  << "'. `hostname -I` prints its addresses in the network.\n";
        return 2;
    }

    // Taken here alone, so the server's threads never see them.
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    struct sigaction closed {};  // the terminal; under `nohup` that is ignored, and the server goes on
    sigaction(SIGHUP, nullptr, &closed);
    if (closed.sa_handler != SIG_IGN) sigaddset(&ends, SIGHUP);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);

    // Three connections a player soon reach the usual limit.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);

    ServerOptions options;
    options.host = given["--host"];
    options.accountFile = given["--accounts"];
    options.unlockSharedModes = true;
    options.resetIfUnreadable = false;  // many would lose all, for a file that somebody may still mend
    options.packFolder = given["--packs"];
    options.log = [](const std::string& line) { std::cerr << line << std::endl; };
    options.httpPort = port;
    options.gamePort = port + 1;
    options.chatPort = port + 2;
    options.fightPort = port + 3;
    try {
        NetworkServer network(std::move(options));
        std::cout << "players connect to " << hostAndPort(given["--host"], port);
        if (given["--host"].starts_with("127."))
            std::cout << ", only from this machine; for others: --host and an address that `hostname -I` prints";
        std::cout << "\nthe accounts are in " << given["--accounts"] << std::endl;
        int signal = 0;
        sigwait(&ends, &signal);
    } catch (const std::exception& e) {
        std::cerr << "the server cannot start: " << e.what() << "\n";
        return 1;
    }
    return 0;
}
