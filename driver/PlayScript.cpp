// Parses and executes the lines of play scripts.

#include <filesystem>
#include <istream>

#include "driver/Driver.h"
#include "driver/Finder.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/text/Utf8.h"

namespace {
// Driver::play takes the first word of a line as a command, finds its row in kCommands, checks the
// number of arguments, and runs the row's function with a Play and the remaining words. Such a
// function returns "" for success or the text of an error; a BadLine thrown while it reads its
// arguments becomes such a text too. Checks and taps let the game run on for a while before they
// fail, so a script needs few waits of its own. Both playAll overloads stop at the first error,
// whereas playInteractive prints it and goes on.
constexpr const char* kNotOwnServer = "this only works with the game's own server, not with --server";
// A tap on something that can't be reached, or an `expect` that doesn't come true, costs this much
// game time.
constexpr double kRetrySeconds = 3;   // game seconds that a line waits before it fails
constexpr double kLoginSeconds = 30;  // time that `open` waits for the login

// Reads a line word by word. A word may be in double quotes.
class WordReader {
public:
    // Trims at once, so that done() is already true for a blank line and next() finds a word at
    // position 0.
    explicit WordReader(std::string line) : rest_(std::move(line)) { trim(); }
    bool done() const { return rest_.empty(); }

    // Takes the next word and the blanks after it: from `"a b" c` it returns `a b` and leaves `c`.
    // At the end of the line it returns "", which number() then rejects.
    std::string next() {
        size_t end = rest_[0] == '"' ? closingQuote() : rest_.find_first_of(" \t");
        std::string word = rest_.substr(0, end);
        // Uses the size of the word and not `end`, because `end` is npos for the last word.
        rest_.erase(0, word.size());
        trim();
        return unquoted(word);
    }
    // Returns the remaining text with its inner blanks, so a last argument such as a JSON object
    // or a sentence needs no quotes. Afterwards done() is true.
    std::string rest() { return unquoted(std::exchange(rest_, {})); }
    std::string nextOr(const std::string& otherwise) { return done() ? otherwise : next(); }

private:
    // Returns the position behind the closing quote. If there is none, npos makes the word reach
    // to the end of the line, and it keeps its opening quote. A backslash doesn't escape a quote.
    size_t closingQuote() const {
        size_t end = rest_.find('"', 1);
        return end == std::string::npos ? end : end + 1;
    }
    static std::string unquoted(const std::string& word) {
        // The second quote must be the last character, so `"a" or "b"` stays as it is, and so does
        // a single quote character. `""` becomes an empty word.
        bool quoted = word.size() >= 2 && word.front() == '"' && word.find('"', 1) == word.size() - 1;
        return quoted ? word.substr(1, word.size() - 2) : word;
    }
    void trim() {
        // If there are only blanks, npos erases everything; the next line then computes npos + 1 =
        // 0, which is harmless on an empty string. "\r" is included for scripts with Windows line
        // ends.
        rest_.erase(0, rest_.find_first_not_of(" \t\r"));
        rest_.erase(rest_.find_last_not_of(" \t\r") + 1);
    }
    std::string rest_;
};

// Thrown if a line can't be understood.
struct BadLine {
    // Driver::play returns this text as the error of the line.
    std::string what;
};

double number(const std::string& word) {
    char* end = nullptr;
    double value = std::strtod(word.c_str(), &end);
    // `*end` rejects "3s", where strtod stops early. An empty word needs its own test, because
    // there `*end` is already the final zero. isfinite rejects "inf", "nan" and overflows such as
    // "1e999".
    if (word.empty() || *end || !std::isfinite(value)) throw BadLine{"'" + word + "' is not a number"};
    return value;
}

// Commands call this before they act, so a typing error in the JSON ends the line without any
// effect on the game.
Json json(const std::string& text) {
    Json value = Json::parse(text);
    if (!value.exists()) throw BadLine{"this is not valid JSON: " + text};
    return value;
}

// The objects that the commands use. Commands print to `out`.
struct Play {
    App& app;
    Driver& driver;
    // For results only. Errors are returned, so that the caller can add the script's name and line
    // number, or ignore them as `try` does.
    std::ostream& out;

    // Waits until `works` returns true, but not longer than kRetrySeconds. Returns "" or the result of `why`.
    std::string retry(const std::function<bool()>& works, const std::function<std::string()>& why) const {
        // `why` is called after the time is up, so it describes the last state and not the first.
        return driver.waitUntil(works, kRetrySeconds) ? "" : why();
    }
    // Waits until the node can be tapped, but not longer than kRetrySeconds, and then acts. Doesn't wait for a point.
    std::string actWhenReachable(const std::string& name, const std::function<bool()>& act) const {
        // Looks the node up again on each call, because the game may remove or rebuild it during
        // the wait.
        auto reachable = [&] {
            Node* node = driver.node(name);
            return node && Finder::tapPoint(*node);
        };
        // A name that starts with a digit is a point such as 667,375, and an empty name means that
        // there is no node; neither needs a wait. The result is ignored on purpose: `act` runs
        // anyway, and its failure gives the reason.
        if (!name.empty() && !std::isdigit(name[0])) driver.waitUntil(reachable, kRetrySeconds);
        return act() ? "" : driver.why();
    }
};

std::string shortened(const std::string& line) {
    constexpr int kMostLetters = 160;
    // Counts letters and not bytes, so a Chinese text isn't cut inside a character. A line of 161
    // letters becomes its first 160 and " ...".
    return Utf8::length(line) <= kMostLetters ? line : Utf8::part(line, 0, kMostLetters) + " ...";
}

struct Command {
    const char* name;
    // Driver::play checks this before `run`, so `run` may call next() this often without asking
    // done().
    int minArguments;
    // Printed by `help` and when an argument is missing. It may have several lines, one for each
    // form of the command.
    const char* usage;
    // A plain function pointer, so the lambdas in kCommands can't capture anything; what they need
    // comes through Play.
    std::string (*run)(Play&, WordReader&);
};

Channel channel(const std::string& name) {
    if (name == "game") return Channel::game;
    if (name == "chat") return Channel::chat;
    if (name == "fight") return Channel::fight;
    throw BadLine{"there is no connection '" + name + "', only game, chat and fight"};
}

std::string wait(Play& play, WordReader& words) {
    std::string first = words.next();
    // The word "for" selects the second form. `wait for` alone passes the table's minimum of one
    // argument, so the name is checked below.
    if (first != "for") {
        play.driver.wait(number(first));
        return "";
    }
    if (words.done()) throw BadLine{"wait for what?"};
    std::string name = words.next();
    return play.driver.waitFor(name, number(words.nextOr("10"))) ? "" : play.driver.why();
}

std::string expectText(Play& play, WordReader& words) {
    std::string name = words.next(), wanted = words.rest();
    // Stays empty if the node has never been visible, which differs from a visible node with an
    // empty text. It outlives a node that vanishes during the wait, so the error can still quote
    // it.
    std::optional<std::string> seen;  // the last text of the node
    auto matches = [&] {
        Node* node = play.driver.node(name);
        if (!node || !node->visibleInTree()) return false;
        seen = Finder::allText(*node);
        // Tries the joined text first and then each text alone. In a panel with the labels "Gold"
        // and "100", both "Gold 100" and "100" match.
        if (App::matchesPattern(wanted, *seen)) return true;
        std::vector<std::string> texts = Finder::texts(*node);
        return std::any_of(texts.begin(), texts.end(),
                           [&](const std::string& text) { return App::matchesPattern(wanted, text); });
    };
    return play.retry(matches, [&] {
        const bool shown = play.driver.shown(name);
        if (seen)
            return "expected \"" + wanted + "\", seen \"" + *seen + "\"" + (shown ? "" : ", which has disappeared");
        // Reached if the node was never seen: it either exists but is hidden, or there is no such
        // node.
        return play.driver.node(name) ? "'" + name + "' is hidden" : Finder::notFoundText(name);
    });
}

std::string expectSent(Play& play, const std::string& pattern) {
    return play.retry([&] { return play.app.takeSent(pattern); },
                      [&] {
                          std::string seen;
                          // sent() returns what has been sent since the last call, so this list is
                          // used up by the error message.
                          for (const std::string& line : play.app.sent()) seen += "\n    " + line;
                          return "expected \"" + pattern + "\" to be sent, seen" +
                                 (seen.empty() ? " nothing" : ":" + seen);
                      });
}

std::string expect(Play& play, WordReader& words) {
    std::string subject = words.next();
    // `quiet` and `sums` take no argument, so they come before the check for a missing one. Both
    // look once, without a retry.
    if (subject == "quiet") {
        int warnings = Log::warningCount();
        return warnings ? "there have been warnings (see the log): " + std::to_string(warnings) : "";
    }
    // A game that offers no check passes.
    if (subject == "sums") return play.app.game.check ? play.app.game.check() : "";
    if (words.done()) throw BadLine{"expect " + subject + ": an argument is missing"};
    if (subject == "text") return expectText(play, words);
    if (subject == "sent") return expectSent(play, words.rest());
    std::string wanted = words.rest();
    if (subject == "no") {
        // Passes as soon as the node isn't shown, even if it has yet to appear. It doesn't prove
        // that the node stays away.
        return play.retry([&] { return !play.driver.shown(wanted); }, [&] { return "'" + wanted + "' is shown"; });
    }
    if (subject != "state") throw BadLine{"expected text, state, sent, no, quiet or sums, not '" + subject + "'"};
    return play.retry([&] { return play.app.state() == wanted; },
                      [&] { return "expected state \"" + wanted + "\", seen \"" + play.app.state() + "\""; });
}

std::string shot(Play& play, WordReader& words) {
    std::string file = words.next();
    std::error_code failed;
    // A bare file name has no folder to create. With the error code, create_directories doesn't
    // throw for a failure of the file system; if the folder can't be made, the failed shot below
    // reports it.
    if (auto folder = std::filesystem::path(file).parent_path(); !folder.empty()) create_directories(folder, failed);
    if (!play.driver.shot(file)) return "can't write the picture " + file;
    play.out << "picture " << file << "\n";
    return "";
}

std::string open(Play& play, WordReader& words) {
    std::string panel = words.next(), para = words.rest();
    // The panel gets the text itself. It is parsed here only to reject bad JSON before the wait
    // for the login.
    if (!para.empty()) json(para);
    if (!play.app.game.openPanel) return "this game can't open panels";
    const auto isLoggingIn = [&play] { return play.app.state() == "welcome" || play.app.state() == "login"; };
    // The result is ignored: after a login that takes too long, openPanel is still tried and
    // decides.
    if (isLoggingIn()) play.driver.waitUntil([&] { return !isLoggingIn(); }, kLoginSeconds);
    if (!play.app.game.openPanel(panel, para))
        return "no panel '" + panel + "' opened; to list all panels: grep -rh Panels::Entry src";
    // Lets the game run for a moment, so that the next line meets the opened panel.
    play.driver.wait(0.1);
    return "";
}

// Returns the value at a path such as "bag.0.count", or null if there is none. `create` adds fields that are missing.
Json* member(Json& top, const std::string& path, bool create) {
    Json* at = &top;
    // An empty path yields no keys, so the result is `top` itself; this is how `account` alone
    // prints everything.
    std::istringstream keys(path);
    for (std::string key; std::getline(keys, key, '.');) {
        if (at->kind() == Json::Kind::list) {
            const size_t index = std::strtoul(key.c_str(), nullptr, 10);
            // Lists don't grow, even with `create`: in a list of two, only items 0 and 1 can be
            // reached.
            if (index >= at->size()) return nullptr;
            at = &at->item(int(index));
        } else {
            // A value that isn't set may become an object, but a number or a text may not: with a
            // number in wallet.gold, the path "wallet.gold.x" gives null and the number survives.
            const bool canHoldFields = at->isObject() || !at->isSet();
            const bool isReachable = create ? canHoldFields : at->has(key);
            if (!isReachable) return nullptr;
            // Adds the field only with `create`; otherwise has() has just confirmed that it
            // exists, so reading leaves the account unchanged.
            at = &at->ensure(key);
        }
    }
    return at;
}

std::string account(Play& play, WordReader& words) {
    std::string path = words.nextOr(""), text = words.rest(), seen, error;
    Json value = Json::parse(text);
    // Text that isn't valid JSON is stored as a string, so a name needs no quotes, while 100
    // becomes a number. An empty text means that the value is printed and not changed.
    if (!value.exists()) value = text;
    // The function fills `seen` and `error` by reference, so it must have finished when
    // runOnServer returns.
    bool isOwnServer = play.app.runOnServer([&](LocalServer& server) {
        Json* at = member(server.account(play.app.phone().accid()), path, !text.empty());
        if (!at) {
            error = "the account has no " + path;
        } else if (text.empty()) {
            seen = at->dump(2);
        } else {
            *at = value;
            server.save();
        }
    });
    // Must come first: without an own server the function hasn't run, and `error` and `seen` say
    // nothing.
    if (!isOwnServer) return kNotOwnServer;
    if (!error.empty()) return error;
    if (text.empty()) play.out << seen << "\n";
    return "";
}

// Shared by reply, delay, fail and lose. Only the first two read a second argument, which is why
// their rows require two.
std::string scriptAnswer(Play& play, WordReader& words, ServerScript::Action action) {
    std::string name = words.next();
    ServerScript script{.action = action};
    if (action == ServerScript::Action::reply) script.body = json(words.rest());
    if (action == ServerScript::Action::delay) script.seconds = number(words.next());
    return play.app.script(name, script) ? "" : kNotOwnServer;
}

std::string native(Play& play, WordReader& words) {
    const std::string key = words.next(), value = words.rest();
    // A number is the ID of a notice, and its value is passed on as plain text. Other keys are
    // commands for the running match, and their value must be JSON if there is one.
    if (std::isdigit(key[0])) {
        play.app.nativeLayer().notify(int(number(key)), value);
        return "";
    }
    if (!value.empty()) json(value);
    return play.app.arena().runTestCommand(key, Json::parse(value))
               ? ""
               : "no match is running, or it has no command '" + key + "'";
}

// The order of the rows is the order in `help`. If a function reads more words unconditionally,
// its minimum must rise too.
const Command kCommands[] = {
    {"tap", 1, "tap NAME                   taps a node, or a point: tap 667,375",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         return play.actWhenReachable(name, [&] { return play.driver.tap(name); });
     }},
    {"drag", 3, "drag NAME DX DY [SECONDS]  drags from a node, by DX to the right and by DY up",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         // The braces matter: they guarantee that DX is read before DY. Arguments in parentheses
         // could be evaluated in either order.
         Vec2 by{number(words.next()), number(words.next())};
         double seconds = number(words.nextOr("0.2"));
         return play.actWhenReachable(name, [&] { return play.driver.drag(name, by, seconds); });
     }},
    {"hold", 2, "hold NAME SECONDS          keeps a finger on a node",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         double seconds = number(words.next());
         return play.actWhenReachable(name, [&] { return play.driver.hold(name, seconds); });
     }},
    {"type", 2, "type NAME TEXT             types into a text field",
     [](Play& play, WordReader& words) {
         std::string name = words.next(), text = words.rest();
         return play.actWhenReachable(name, [&] { return play.driver.type(name, text); });
     }},
    {"key", 1, "key NAME [SECONDS]         presses a key: back, return, space, left, right, up or down",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         double seconds = number(words.nextOr("0"));
         // The empty name skips the wait for a node, so the key is pressed at once.
         return play.actWhenReachable("", [&] { return play.driver.key(name, seconds); });
     }},
    {"wait", 1,
     "wait SECONDS               waits in game time\n"
     "wait for NAME [SECONDS]    waits until a node is visible, by default for up to 10 seconds",
     wait},
    {"expect", 1,
     "expect text NAME TEXT      fails if the node doesn't show this text; * matches any text\n"
     "expect state STATE         fails if the game is in another state\n"
     "expect sent PATTERN        fails if the game has not sent this; * matches any text\n"
     "expect no NAME             fails if the node is visible\n"
     "expect quiet               fails if there has been a warning\n"
     "expect sums                fails if the game shows other money, items or dress value than the server has",
     expect},
    {"shot", 1, "shot FILE.png              saves a screenshot", shot},
    {"tree", 0, "tree [NAME]                lists the nodes on the screen, and whether they can be tapped",
     [](Play& play, WordReader& words) -> std::string {
         std::string name = words.rest(), tree = play.driver.tree(name);
         if (tree.empty()) return name.empty() ? "the screen is empty" : Finder::notFoundText(name);
         play.out << tree;
         return "";
     }},
    {"text", 1, "text NAME                  prints all texts in a node",
     [](Play& play, WordReader& words) -> std::string {
         std::string name = words.rest();
         // Checked first, so that a wrong name is an error and not an empty line of output.
         if (!play.driver.node(name)) return Finder::notFoundText(name);
         play.out << play.driver.text(name) << "\n";
         return "";
     }},
    {"state", 0, "state                      prints the game's state: login, hall, fight ...",
     [](Play& play, WordReader&) -> std::string {
         play.out << play.app.state() << "\n";
         return "";
     }},
    {"sent", 0, "sent                       prints what the game has sent since the last time",
     [](Play& play, WordReader&) -> std::string {
         for (const std::string& line : play.app.sent()) play.out << shortened(line) << "\n";
         return "";
     }},
    {"open", 1, "open PANEL [JSON]          opens a panel once the player has logged in", open},
    {"account", 0,
     "account [PATH [VALUE]]     prints or changes the player's account on the server: account wallet.gold 100",
     account},
    {"newcomer", 0, "newcomer                   plays with a new player's account; must be the first line",
     [](Play& play, WordReader&) -> std::string {
         // The option is changed before the account is deleted, so an account that is created
         // afterwards already finds it off.
         const bool isOwnServer = play.app.runOnServer([&](LocalServer& server) {
             server.options().veterans = false;
             server.deleteAccount(play.app.phone().accid());
         });
         return isOwnServer ? "" : kNotOwnServer;
     }},
    {"reply", 2,
     "reply LINK JSON            sets what the server or the phone answers from now on; for a message, LINK is #ID",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::reply); }},
    {"delay", 2, "delay LINK SECONDS         delays the reply",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::delay); }},
    {"fail", 1, "fail LINK                  makes the request fail",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::fail); }},
    {"lose", 1, "lose LINK                  the server executes the request, but its reply gets lost",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::lose); }},
    {"clear", 0, "clear                      ends reply, delay, fail and lose",
     [](Play& play, WordReader&) -> std::string {
         play.app.clearScripts();
         return "";
     }},
    {"push", 2,
     "push ID JSON               sends the game a message from the server, or a notice of the phone by its name",
     [](Play& play, WordReader& words) -> std::string {
         std::string id = words.next();
         return play.app.push(id, json(words.rest())) ? "" : kNotOwnServer;
     }},
    {"neighbour", 2,
     "neighbour ID|LINK JSON     another player sends a message or a request to the server; \"ME\" is your player's id",
     [](Play& play, WordReader& words) -> std::string {
         std::string id = words.next();
         return play.app.actAsNeighbour(id, json(words.rest())) ? "" : kNotOwnServer;
     }},
    {"drop", 1, "drop game|chat|fight       breaks a connection",
     [](Play& play, WordReader& words) -> std::string {
         // Done outside the function for the server, so a wrong name ends the line before the
         // server is involved.
         Channel which = channel(words.next());
         return play.app.runOnServer([&](LocalServer& server) { server.disconnectAll(which); }) ? "" : kNotOwnServer;
     }},
    {"native", 1,
     "native KEY JSON            sends the game a notice of the native layer\n"
     "native die                 in a match: the snake dies, optionally by {\"killer\": \"name\"}\n"
     "native finish              the match ends, optionally with fields of its result\n"
     "native done                the guide's task is completed\n"
     "native auto                the computer steers your snake; without other players, it can't die",
     native},
    {"background", 1, "background SECONDS         puts the app into the background",
     [](Play& play, WordReader& words) -> std::string {
         play.driver.background(number(words.next()));
         return "";
     }},
    {"try", 1, "try LINE                   plays a line that may fail: try tap btn_close",
     [](Play& play, WordReader& words) -> std::string {
         // Drops the error, even that of an unknown command or a bad argument, but what the line
         // prints still appears.
         play.driver.play(words.rest(), play.out);
         return "";
     }},
    {"quit", 0, "quit                       ends the game",
     [](Play& play, WordReader&) -> std::string {
         // The loops that play lines test isQuitting before they read the next one, so the rest of
         // a script isn't played.
         play.app.engine().quit();
         return "";
     }},
    {"clock", 1, "clock TIME                 sets the game's clock: clock \"2026-12-22 23:59:58\"",
     [](Play&, WordReader& words) -> std::string {
         // Takes the whole rest, so date and time may stand with or without quotes.
         std::string moment = words.rest();
         return Clock::setLocalTime(moment) ? "" : "'" + moment + "' is not a date and time like 2026-12-22 23:59:58";
     }},
};

std::string unknownCommand(const std::string& name) {
    std::string all;
    for (const Command& command : kCommands) all += std::string(all.empty() ? "" : " ") + command.name;
    // `help` is added by hand, because Driver::play handles it without a row in the table.
    return "there is no command '" + name + "', only " + all + " help";
}
}  // namespace

// Returns "" if the line succeeded, was blank or was a comment. Words beyond those that a command
// reads are ignored, which lets the monkey append "# path" to its taps.
std::string Driver::play(const std::string& line, std::ostream& out) {
    WordReader words(line);
    // The order matters: for a blank line, find_first_not_of gives npos, which must not be used as
    // an index.
    if (words.done() || line[line.find_first_not_of(" \t")] == '#') return "";
    std::string name = words.next();
    if (name == "help") {
        for (const Command& command : kCommands) out << command.usage << "\n";
        return "";
    }
    // Comparing a std::string with the `const char*` of the row compares the letters, not the
    // pointers.
    const auto command = std::ranges::find(kCommands, name, &Command::name);
    if (command == std::end(kCommands)) return unknownCommand(name);
    // Counts on a copy, so that `run` still gets the words from the first argument on. A quoted
    // text counts as one: `type field "a b"` has two arguments.
    WordReader arguments = words;
    for (int i = 0; i < command->minArguments; ++i) {
        if (arguments.done()) return "an argument is missing: " + std::string(command->usage);
        arguments.next();
    }
    std::string error;
    // `try` calls this method again from inside a command. Restoring the old value keeps the flag
    // true for the outer line when the inner one ends.
    bool wasPlaying = std::exchange(playingLine_, true);
    try {
        Play play{app_, *this, out};
        error = command->run(play, words);
    } catch (const BadLine& bad) {
        error = bad.what;
    }
    playingLine_ = wasPlaying;
    return error;
}

// Returns 1 after the first error, and 0 if the lines end or the game quits.
int Driver::playAll(const NextLine& next, const std::string& name, std::ostream& out) {
    int number = 0;
    for (std::string line; !app_.engine().isQuitting() && next(line);) {
        // Blank lines and comments count too, so the number in the message matches the one in an
        // editor.
        ++number;
        std::string error = play(line, out);
        out.flush();
        if (error.empty()) continue;
        out << name << ":" << number << ": " << line << "\n    " << error << std::endl;
        return 1;
    }
    return 0;
}

// A mistyped line costs nothing but its message; the loop ends when the input does or the game
// quits.
void Driver::playInteractive(const NextLine& next, std::ostream& out) {
    for (std::string line; !app_.engine().isQuitting() && next(line);) {
        std::string error = play(line, out);
        if (!error.empty()) out << error << "\n";
        out.flush();
    }
}

// Turns the stream into a NextLine; getline's failure at the end of the stream ends the loop.
int Driver::playAll(std::istream& script, const std::string& name, std::ostream& out) {
    return playAll([&](std::string& line) { return bool(std::getline(script, line)); }, name, out);
}
