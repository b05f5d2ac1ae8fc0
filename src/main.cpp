// Reads the program's options, starts the game, and lets a player, a play script or the monkey play it.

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
constexpr const char* kDemo = SNAKE_HOME "/tests/plays/main-road.play";
constexpr const char* kDemoPictures = SNAKE_HOME "/build/tour";
constexpr const char* kHelp = R"(./run                        play the game in a window
  --size 1334x750            set the window's size; by default, it depends on the screen
  --platform android|ios|windows    behave like the game for this platform; by default, android
  --channel NAME             play the edition of an app store, such as huawei or tiktok
  --server HOST:PORT         play on another server; by default, the game starts its own
  --player NAME              play as a second player on this computer, with an account and settings of their own
  --play FILE|-              play a script, or the commands that you type, with a temporary account; "help" lists them
  --headless                 with --play: play without a window, faster than real time
  --second-taps SECONDS      with --play: print what an accidental second tap, SECONDS after each tap, would cost
  --monkey SECONDS           play with random input for SECONDS of game time, without a window
  --seed N                   the seed of all random numbers; only without a window
Without a display, ./run plays a demo and saves screenshots of it.
)";

// What the command line asks for. An empty `play` means no script, and 0 for `monkey` means no
// monkey.
struct Options {
    AppOptions app;
    std::string play;
    std::optional<double> secondTaps;
    double monkey = 0;
};

// Because it never returns, functions such as platform() can end with a call to it instead of a
// return value.
[[noreturn]] void exitWithError(const std::string& why) {
    std::cerr << why << "\n./run --help lists the options.\n";
    std::exit(2);
}

// Accepts a text only if strtod uses all of it, so "12s" is refused. The empty text needs its own
// test, as strtod reads it as 0 with nothing left over. The negated range also refuses NaN, for
// which each comparison is false.
double number(const std::string& option, const std::string& text) {
    char* end = nullptr;
    double value = std::strtod(text.c_str(), &end);
    if (text.empty() || *end || !(value >= 0 && value < 1e9))
        exitWithError(option + ": '" + text + "' is not a valid number");
    return value;
}

void readSize(const std::string& text, EngineOptions& engine) {
    // %n stores how many characters were used, and sscanf doesn't count it in its result. For
    // "1334x750px" it is 8 of 10, so the text is refused.
    int read = 0;
    bool isValid =
        std::sscanf(text.c_str(), "%dx%d%n", &engine.width, &engine.height, &read) == 2 && size_t(read) == text.size();
    if (!isValid || engine.width < 100 || engine.height < 100 || engine.width > 8000 || engine.height > 8000) {
        exitWithError("--size: expected a size such as 1334x750, not '" + text + "'");
    }
    // read() has switched this on as the default. A size chosen by the player must not be scaled
    // again.
    engine.scaleWithScreen = false;
}

std::string playerName(const std::string& name) {
    if (!Files::isPlainName(name)) exitWithError("--player: '" + name + "' can't be used as a name");
    return name;
}

Platform platform(const std::string& name) {
    if (name == "android") return Platform::android;
    if (name == "ios") return Platform::ios;
    if (name == "windows") return Platform::windows;
    exitWithError("--platform: expected android, ios or windows, not '" + name + "'");
}

std::string package(const std::string& channel) {
    const std::string& known = Parameters::package(channel);
    if (known.empty()) exitWithError("--channel: there is no channel '" + channel + "'");
    return known;
}

// Goes through the arguments from left to right. Help and --headless stand alone, and every other
// option takes the next argument as its value, even if that looks like an option. If an option is
// repeated, the last value counts.
Options read(int count, char** arguments) {
    Options options;
    EngineOptions& engine = options.app.engine;
    engine.searchPaths = {SNAKE_HOME "/res"};
    engine.scaleWithScreen = true;
    for (int i = 1; i < count; ++i) {
        std::string option = arguments[i];
        if (option == "--help" || option == "-h") {
            std::cout << kHelp;
            std::exit(0);
        }
        if (option == "--headless") {
            engine.headless = true;
            continue;
        }
        // An unknown word at the end also arrives here, which is why the message names both
        // causes.
        if (i + 1 == count) exitWithError("'" + option + "' is not an option, or its value is missing");
        std::string value = arguments[++i];
        if (option == "--play") options.play = value;
        else if (option == "--size") readSize(value, engine);
        else if (option == "--platform") options.app.platform = platform(value);
        else if (option == "--channel") options.app.package = package(value);
        else if (option == "--server") options.app.server = value;
        else if (option == "--player") engine.player = playerName(value);
        else if (option == "--seed") engine.seed = uint64_t(number(option, value));
        else if (option == "--second-taps") options.secondTaps = number(option, value);
        else if (option == "--monkey") {
            options.monkey = number(option, value);
            // The monkey never has a window, so --headless needn't be given with it.
            engine.headless = true;
        } else exitWithError("'" + option + "' is not an option");
    }
    return options;
}

// Reads a line from the keyboard or a pipe. Meanwhile, the window goes on running. Returns false at the end of the
// input.
bool nextTyped(Engine& engine, std::string& line) {
    static std::string typed;  // input that has not been returned yet: several lines, or part of one
    if (isatty(STDIN_FILENO)) std::cout << "> " << std::flush;
    size_t end;
    // One read can bring several lines or half a line, so input is only read when `typed` holds no
    // complete line.
    while ((end = typed.find('\n')) == std::string::npos) {
        pollfd input{STDIN_FILENO, POLLIN, 0};
        // With a timeout of 0, poll returns at once, and a frame runs each time nothing has been
        // typed. Without a window, this loop is skipped and the read below simply waits.
        while (!engine.options().headless && poll(&input, 1, 0) == 0) {
            if (engine.isQuitting()) return false;
            engine.runFrame();
        }
        char part[4096];
        const ssize_t count = ::read(STDIN_FILENO, part, sizeof part);
        // A count of 0 is the end of the input. Text left over then gets a line break and is
        // returned as a line. The next call finds `typed` empty and returns false.
        if (count > 0) typed.append(part, size_t(count));
        else if (typed.empty()) return false;
        else typed += '\n';  // the last line had no line break
    }
    line = typed.substr(0, end);
    // Also removes the line break: of "ab\ncd", "ab" is returned and "cd" stays for the next call.
    typed.erase(0, end + 1);
    return true;
}

// Returns the exit status of the program: 2 if the script can't be opened, 1 if the second taps
// found something, and otherwise what the driver reports.
int playScript(App& app, const std::string& file, std::optional<double> secondTaps) {
    Driver driver(app);
    // Declared after the driver that it is given, so it is destroyed before it.
    std::optional<SecondTaps> secondTapTest;
    if (secondTaps) secondTapTest.emplace(app, driver, *secondTaps);
    if (file == "-") {
        auto next = [&](std::string& line) { return nextTyped(app.engine(), line); };
        // Commands from a pipe are played like a script and give a status. Only a person at a
        // terminal gets the interactive mode.
        if (!isatty(STDIN_FILENO)) return driver.playAll(next, "typed", std::cout);
        driver.playInteractive(next, std::cout);
        return 0;
    }
    std::ifstream script(file);
    // On Linux, opening a directory as a stream can succeed, so this has to be tested separately.
    if (!script || std::filesystem::is_directory(file)) {
        std::cerr << file << ": there is no such play script\n";
        return 2;
    }
    const int status = driver.playAll(script, file, std::cout);
    return secondTapTest && secondTapTest->found() ? 1 : status;
}

// --- The monkey plays in a separate process, so that its last lines can be printed even after a crash.

constexpr std::string_view kSeedLine = "# seed ";

int letMonkeyPlay(const Options& options, const std::string& file) {
    double secondsLeft = options.monkey;
    // If the monkey ends the game, the game starts again.
    for (uint64_t seed = options.app.engine.seed; secondsLeft > 0; ++seed) {
        AppOptions appOptions = options.app;
        // Each restart takes the next seed, such as 7, 8 and 9, so that it doesn't repeat the
        // previous play.
        appOptions.engine.seed = seed;
        App app(appOptions);
        startGame(app);
        // Opening the file again empties it. So it holds only the latest game, and its first line
        // is the seed of that game, not the one from the command line.
        std::ofstream lines(file);
        lines << kSeedLine << seed << std::endl;
        Monkey monkey(app, seed);
        // std::endl flushes every line to the file. Lines kept in a buffer would be lost in a
        // crash.
        monkey.beforeLine = [&](const std::string& line) { lines << line << std::endl; };
        uint64_t began = Clock::ticks();
        std::string error = monkey.play(secondsLeft);
        // At least one second is taken off, so the loop ends even if each game is over at once: 60
        // seconds allow at most 60 games.
        secondsLeft -= std::max(1.0, double(Clock::ticks() - began) / Clock::kTicksPerSecond);
        // No error means that the game was ended in the normal way, so the next one may start.
        if (error.empty()) continue;
        std::cout << error << std::endl;
        return 1;
    }
    return 0;
}

int watchMonkey(const Options& options) {
    constexpr size_t kLinesPrinted = 20;
    // The name is made before the fork, so both processes use the same file, while the process id
    // keeps simultaneous runs apart.
    std::string file =
        (std::filesystem::temp_directory_path() / ("monkey-" + std::to_string(getpid()) + ".play")).string();
    pid_t monkey = fork();
    if (monkey == 0) {
        int status = letMonkeyPlay(options, file);
        // The child must end here, or it would go on with the parent's part below.
        std::exit(status);
    }
    int status = 0;
    waitpid(monkey, &status, 0);
    // The status is 0 only after a normal exit with 0. A crash by a signal gives another value, as
    // does the 1 from letMonkeyPlay.
    if (status == 0) {
        std::filesystem::remove(file);
        std::cout << "The monkey has played " << options.monkey << " seconds, seed " << options.app.engine.seed
                  << ".\n";
        return 0;
    }
    std::deque<std::string> lastLines;
    std::ifstream lines(file);
    std::string seed;
    std::getline(lines, seed);
    for (std::string line; std::getline(lines, line);) {
        lastLines.push_back(line);
        // Drops the oldest line, so that after 25 lines the numbers 6 to 25 are left.
        if (lastLines.size() > kLinesPrinted) lastLines.pop_front();
    }
    std::cout << (WIFSIGNALED(status) ? std::string("It crashed: ") + strsignal(WTERMSIG(status)) + "." : "It failed.")
              << " The monkey's last lines:\n";
    for (const std::string& line : lastLines) std::cout << "    " << line << "\n";
    // The minimum matters if the monkey crashed before writing its seed: the line is then empty,
    // and substr would throw for a start beyond its end. The file is kept, because the printed
    // command plays it.
    std::cout << "To repeat the run: ./run --headless --seed " << seed.substr(std::min(seed.size(), kSeedLine.size()))
              << " --play " << file << "\n";
    return 1;
}

// Returns null if there is no display.
std::unique_ptr<App> openWindow(const AppOptions& options) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return nullptr;
    // Only a missing display becomes null. Other errors go on to main, which shows them to the
    // player.
    try {
        return std::make_unique<App>(options);
    } catch (const NoDisplay&) {
        return nullptr;
    }
}

// Also shows the error to players who have started the game without a terminal.
int showError(const std::string& why) {
    std::cerr << why << "\n";
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, "Morvane", why.c_str(), nullptr);
    return 1;
}
}  // namespace

int main(int count, char** arguments) {
    Options options = read(count, arguments);
    // Comes before the check for --headless below, which would refuse a monkey without a script.
    if (options.monkey > 0) return watchMonkey(options);
    options.app.scripted = !options.play.empty();
    // A script never plays with the player's own account. It may only use that of a named player on another server.
    options.app.engine.usesTemporaryFolder =
        options.app.scripted && (options.app.server.empty() || options.app.engine.player.empty());
    if (options.app.engine.headless && options.play.empty())
        exitWithError("--headless needs --play FILE, or --play - to type commands.");
    std::unique_ptr<App> app;
    try {
        if (!options.app.engine.headless) app = openWindow(options.app);
    } catch (const AccountsInUse&) {
        return showError(
            "The game is already running. To start it for a second player on this computer, use --player NAME.");
    } catch (const std::exception& e) {
        return showError(std::string("The game cannot start: ") + e.what());
    }
    if (!options.app.engine.headless && !app) {
        // The later steps read this option, so from here on the game behaves as if --headless had
        // been given. A script from the command line is still played, and the demo only fills in
        // if there is none.
        options.app.engine.headless = true;
        std::cout << "There is no display, so the game plays without a window.\n";
        if (options.play.empty()) {
            options.play = kDemo;
            std::filesystem::create_directories(kDemoPictures);
            std::filesystem::current_path(kDemoPictures);
            std::cout << "This is a demo. Its screenshots are saved in " << kDemoPictures << "\n";
        }
    }
    // Comes after the search for a display, so that it also stops a game that has just lost its
    // window.
    if (options.app.engine.headless && !options.app.server.empty()) {
        exitWithError("--server needs a window, because a game on another server runs in real time");
    }
    // Still null if there is no window, whether by choice or for lack of a display.
    if (!app) app = std::make_unique<App>(options.app);
    startGame(*app);
    // Without a script there is always a window here, because a game without one was either
    // refused above or given the demo.
    return options.play.empty() ? app->engine().run() : playScript(*app, options.play, options.secondTaps);
}
