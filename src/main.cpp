// Starts the program: reads its options, builds the house, puts the game on show, and hands over to a player, a play
// script or the monkey.

#include <poll.h>
#include <SDL.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>

#include "driver/Monkey.h"
#include "driver/SecondTaps.h"
#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "server/Accounts.h"
#include "src/base/settings/ParMg.h"
#include "src/Game.h"

namespace {
constexpr const char* kTour = SNAKE_HOME "/tests/plays/main-road.play";
constexpr const char* kTourPictures = SNAKE_HOME "/build/tour";
constexpr const char* kHelp = R"(./run                        play the game in a window
  --size 1334x750            the window's size; else it grows with the screen
  --platform android|ios|windows
  --channel NAME             the build of one store, such as huawei or tiktok; else the base package
  --server HOST:PORT         play at a server elsewhere; else the game brings its own
  --player NAME              a second player on this machine, with an account and settings of their own
  --play FILE|-              play a script, or what is typed ("help" lists the verbs), in an account that begins anew
  --headless                 no window; the game's time costs no real time
  --second-taps SECONDS      with --play: tells what a second tap so long after each tap would cost
  --monkey SECONDS           play at random for so long, headless
  --seed N                   of all chance when headless
Without a display the tour is played headless, and its pictures are saved.
)";

struct Options {
    AppOptions app;
    std::string play;
    std::optional<double> secondTaps;
    double monkey = 0;
};

[[noreturn]] void exitWithError(const std::string& why) {
    std::cerr << why << "\n./run --help lists the options.\n";
    std::exit(2);
}

double number(const std::string& option, const std::string& text) {
    char* end = nullptr;
    double value = std::strtod(text.c_str(), &end);
    if (text.empty() || *end || !(value >= 0 && value < 1e9))
        exitWithError(option + ": '" + text + "' is no sensible number");
    return value;
}

void readSize(const std::string& text, EngineOptions& engine) {
    int read = 0;
    bool sound =
        std::sscanf(text.c_str(), "%dx%d%n", &engine.width, &engine.height, &read) == 2 && size_t(read) == text.size();
    if (!sound || engine.width < 100 || engine.height < 100 || engine.width > 8000 || engine.height > 8000) {
        exitWithError("--size: like 1334x750, not '" + text + "'");
    }
    engine.scaleWithScreen = false;
}

std::string playerName(const std::string& name) {
    if (!Files::isPlainName(name)) exitWithError("--player: a plain name, not '" + name + "'");
    return name;
}

Platform platform(const std::string& name) {
    if (name == "android") return Platform::android;
    if (name == "ios") return Platform::ios;
    if (name == "windows") return Platform::windows;
    exitWithError("--platform: android, ios or windows, not '" + name + "'");
}

std::string package(const std::string& channel) {
    const std::string& known = Parameters::package(channel);
    if (known.empty()) exitWithError("--channel: there is no channel '" + channel + "'");
    return known;
}

Options read(int count, char** words) {
    Options options;
    EngineOptions& engine = options.app.engine;
    engine.searchPaths = {SNAKE_HOME "/res"};
    engine.scaleWithScreen = true;
    for (int i = 1; i < count; ++i) {
        std::string option = words[i];
        if (option == "--help" || option == "-h") std::cout << kHelp, std::exit(0);
        if (option == "--headless") {
            engine.headless = true;
            continue;
        }
        if (i + 1 == count) exitWithError("'" + option + "' is no option, or its value is missing");
        std::string value = words[++i];
        if (option == "--play") options.play = value;
        else if (option == "--size") readSize(value, engine);
        else if (option == "--platform") options.app.platform = platform(value);
        else if (option == "--channel") options.app.package = package(value);
        else if (option == "--server") options.app.server = value;
        else if (option == "--player") engine.player = playerName(value);
        else if (option == "--seed") engine.seed = uint64_t(number(option, value));
        else if (option == "--second-taps") options.secondTaps = number(option, value);
        else if (option == "--monkey") options.monkey = number(option, value), engine.headless = true;
        else exitWithError("'" + option + "' is no option");
    }
    return options;
}

// Lines from the keyboard or a pipe; the window lives on while none has come.
bool nextTyped(Engine& engine, std::string& line) {
    static std::string typed;  // what has come so far: several lines may come at once, or half a one
    if (isatty(STDIN_FILENO)) std::cout << "> " << std::flush;
    size_t end;
    while ((end = typed.find('\n')) == std::string::npos) {
        pollfd input{STDIN_FILENO, POLLIN, 0};
        while (!engine.options().headless && poll(&input, 1, 0) == 0) {
            if (engine.quitting()) return false;
            engine.runFrame();
        }
        char more[4096];
        const ssize_t count = ::read(STDIN_FILENO, more, sizeof more);
        if (count > 0) typed.append(more, size_t(count));
        else if (typed.empty()) return false;
        else typed += '\n';  // the last line had no end
    }
    line = typed.substr(0, end);
    typed.erase(0, end + 1);
    return true;
}

int playScript(App& house, const std::string& file, std::optional<double> secondTaps) {
    Driver driver(house);
    std::optional<SecondTaps> trial;
    if (secondTaps) trial.emplace(house, driver, *secondTaps);
    if (file == "-") {
        auto next = [&](std::string& line) { return nextTyped(house.engine(), line); };
        if (!isatty(STDIN_FILENO)) return driver.playAll(next, "typed", std::cout);
        return driver.playInteractive(next, std::cout), 0;
    }
    std::ifstream script(file);
    if (!script || std::filesystem::is_directory(file))
        return std::cerr << file << ": there is no such play script\n", 2;
    const int status = driver.playAll(script, file, std::cout);
    return trial && trial->found() ? 1 : status;
}

// --- The monkey plays in a process of its own, so that its last lines can be told even after a crash.

constexpr std::string_view kSeedLine = "# seed ";

int letMonkeyPlay(const Options& options, const std::string& file) {
    double left = options.monkey;
    for (uint64_t seed = options.app.engine.seed; left > 0; ++seed) {  // it may end the game; then it starts anew
        AppOptions fresh = options.app;
        fresh.engine.seed = seed;
        App house(fresh);
        startGame(house);
        std::ofstream lines(file);
        lines << kSeedLine << seed << std::endl;
        Monkey monkey(house, seed);
        monkey.beforeLine = [&](const std::string& line) { lines << line << std::endl; };
        uint64_t began = Clock::ticks();
        std::string wrong = monkey.play(left);
        left -= std::max(1.0, double(Clock::ticks() - began) / Clock::kTicksPerSecond);
        if (wrong.empty()) continue;
        std::cout << wrong << std::endl;
        return 1;
    }
    return 0;
}

int watchMonkey(const Options& options) {
    constexpr size_t kLinesTold = 20;
    std::string file =
        (std::filesystem::temp_directory_path() / ("monkey-" + std::to_string(getpid()) + ".play")).string();
    pid_t monkey = fork();
    if (monkey == 0) {
        int status = letMonkeyPlay(options, file);
        std::exit(status);
    }
    int status = 0;
    waitpid(monkey, &status, 0);
    if (status == 0) {
        std::filesystem::remove(file);
        std::cout << "The monkey has played " << options.monkey << " seconds, seed " << options.app.engine.seed
                  << ".\n";
        return 0;
    }
    std::deque<std::string> last;
    std::ifstream lines(file);
    std::string seed;
    std::getline(lines, seed);
    for (std::string line; std::getline(lines, line);) {
        last.push_back(line);
        if (last.size() > kLinesTold) last.pop_front();
    }
    std::cout << (WIFSIGNALED(status) ? std::string("It crashed: ") + strsignal(WTERMSIG(status)) + "." : "It failed.")
              << " The last lines that the monkey played:\n";
    for (const std::string& line : last) std::cout << "    " << line << "\n";
    std::cout << "All of them: ./run --headless --seed " << seed.substr(std::min(seed.size(), kSeedLine.size()))
              << " --play " << file << "\n";
    return 1;
}

// Null without a display.
std::unique_ptr<App> openWindow(const AppOptions& options) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return nullptr;
    try {
        return std::make_unique<App>(options);
    } catch (const NoDisplay&) {
        return nullptr;
    }
}

// Also to those who started it without a terminal.
int showError(const std::string& why) {
    std::cerr << why << "\n";
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, "Morvane", why.c_str(), nullptr);
    return 1;
}
}  // namespace

int main(int count, char** words) {
    Options options = read(count, words);
    if (options.monkey > 0) return watchMonkey(options);
    options.app.scripted = !options.play.empty();
    // Nobody's account is played with, but that of a named player who is sent to a server elsewhere.
    options.app.engine.usesTemporaryFolder =
        options.app.scripted && (options.app.server.empty() || options.app.engine.player.empty());
    if (options.app.engine.headless && options.play.empty())
        exitWithError("--headless: nobody would see or play the game. Add --play FILE, or --play - to type.");
    std::unique_ptr<App> house;
    try {
        if (!options.app.engine.headless) house = openWindow(options.app);
    } catch (const AccountsInUse&) {
        return showError("The game runs already. Another player on this machine starts it with --player NAME.");
    } catch (const std::exception& e) {
        return showError(std::string("The game cannot start: ") + e.what());
    }
    if (!options.app.engine.headless && !house) {
        options.app.engine.headless = true;
        std::cout << "There is no display here, so the game is played without a window.\n";
        if (options.play.empty()) {
            options.play = kTour;
            std::filesystem::create_directories(kTourPictures);
            std::filesystem::current_path(kTourPictures);
            std::cout << "This is the tour; its pictures go to " << kTourPictures << "\n";
        }
    }
    if (options.app.engine.headless && !options.app.server.empty()) {
        exitWithError("--server: other players live in real time, so this needs a window");
    }
    if (!house) house = std::make_unique<App>(options.app);
    startGame(*house);
    return options.play.empty() ? house->engine().run() : playScript(*house, options.play, options.secondTaps);
}
