// The text side of the driver: one line, one verb.

#include <filesystem>
#include <istream>

#include "driver/Driver.h"
#include "driver/Finder.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/text/Utf8.h"

namespace {
constexpr const char* kElsewhere = "the server is elsewhere, and not ours to tell";
constexpr double kRetrySeconds = 3;  // seconds of the game that a line waits before it fails
constexpr double kLoginTakes = 30;

// What is left of a line, taken word by word.
class WordReader {
public:
    explicit WordReader(std::string line) : rest_(std::move(line)) { trim(); }
    bool done() const { return rest_.empty(); }

    std::string next() {
        size_t end = rest_[0] == '"' ? closing() : rest_.find_first_of(" \t");
        std::string word = rest_.substr(0, end);
        rest_.erase(0, word.size());
        trim();
        return bare(word);
    }
    std::string rest() { return bare(std::exchange(rest_, {})); }
    std::string nextOr(const std::string& otherwise) { return done() ? otherwise : next(); }

private:
    size_t closing() const {
        size_t end = rest_.find('"', 1);
        return end == std::string::npos ? end : end + 1;
    }
    static std::string bare(const std::string& word) {
        bool quoted = word.size() >= 2 && word.front() == '"' && word.find('"', 1) == word.size() - 1;
        return quoted ? word.substr(1, word.size() - 2) : word;
    }
    void trim() {
        rest_.erase(0, rest_.find_first_not_of(" \t\r"));
        rest_.erase(rest_.find_last_not_of(" \t\r") + 1);
    }
    std::string rest_;
};

struct BadLine {
    std::string what;
};

double number(const std::string& word) {
    char* end = nullptr;
    double value = std::strtod(word.c_str(), &end);
    if (word.empty() || *end || !std::isfinite(value)) throw BadLine{"'" + word + "' is no number"};
    return value;
}

Json json(const std::string& text) {
    Json value = Json::parse(text);
    if (!value.exists()) throw BadLine{"this is no JSON: " + text};
    return value;
}

struct Play {
    App& app;
    Driver& driver;
    std::ostream& out;

    // Tries until it works or patience ends.
    std::string retry(const std::function<bool()>& works, const std::function<std::string()>& why) const {
        return driver.waitUntil(works, kRetrySeconds) ? "" : why();
    }
    std::string actWhenReachable(const std::string& name, const std::function<bool()>& act) const {
        auto free = [&] {
            Node* node = driver.node(name);
            return node && Finder::tapPoint(*node);
        };
        if (!name.empty() && !std::isdigit(name[0])) driver.waitUntil(free, kRetrySeconds);
        return act() ? "" : driver.why();
    }
};

std::string shortened(const std::string& line) {
    constexpr int kMostLetters = 160;
    return Utf8::length(line) <= kMostLetters ? line : Utf8::part(line, 0, kMostLetters) + " ...";
}

using Verb = std::string (*)(Play&, WordReader&);
struct Entry {
    const char* verb;
    int words;  // needed after the verb
    const char* usage;
    Verb run;
};

Channel channel(const std::string& name) {
    if (name == "game") return Channel::game;
    if (name == "chat") return Channel::chat;
    if (name == "fight") return Channel::fight;
    throw BadLine{"there is no connection '" + name + "'; game, chat or fight"};
}

std::string wait(Play& play, WordReader& words) {
    std::string first = words.next();
    if (first != "for") return play.driver.wait(number(first)), "";
    if (words.done()) throw BadLine{"wait for what?"};
    std::string name = words.next();
    return play.driver.waitFor(name, number(words.nextOr("10"))) ? "" : play.driver.why();
}

std::string expectText(Play& play, WordReader& words) {
    std::string name = words.next(), wanted = words.rest();
    std::optional<std::string> seen;  // at last
    auto fits = [&] {
        Node* node = play.driver.node(name);
        if (!node || !node->visibleInTree()) return false;
        seen = Finder::allText(*node);
        if (App::matchesPattern(wanted, *seen)) return true;
        std::vector<std::string> texts = Finder::texts(*node);
        return std::any_of(texts.begin(), texts.end(),
                           [&](const std::string& text) { return App::matchesPattern(wanted, text); });
    };
    return play.retry(fits, [&] {
        const bool shown = play.driver.shown(name);
        if (seen)
            return "expected \"" + wanted + "\", seen \"" + *seen + "\"" + (shown ? "" : ", which has gone by now");
        return play.driver.node(name) ? "'" + name + "' is there, but hidden" : Finder::notFoundText(name);
    });
}

std::string expectSent(Play& play, const std::string& pattern) {
    return play.retry([&] { return play.app.takeSent(pattern); },
                      [&] {
                          std::string seen;
                          for (const std::string& line : play.app.sent()) seen += "\n    " + line;
                          return "expected \"" + pattern + "\" to be sent, seen" +
                                 (seen.empty() ? " nothing" : ":" + seen);
                      });
}

std::string expect(Play& play, WordReader& words) {
    std::string what = words.next();
    if (what == "quiet") {
        int warnings = Log::warnings();
        return warnings ? "warnings since the start, each told as it came: " + std::to_string(warnings) : "";
    }
    if (what == "sums") return play.app.game.check ? play.app.game.check() : "";
    if (words.done()) throw BadLine{"expect " + what + ": something is missing"};
    if (what == "text") return expectText(play, words);
    if (what == "sent") return expectSent(play, words.rest());
    std::string wanted = words.rest();
    if (what == "no") {
        return play.retry([&] { return !play.driver.shown(wanted); }, [&] { return "'" + wanted + "' is shown"; });
    }
    if (what != "state") throw BadLine{"expect text, state, sent, no or quiet, not '" + what + "'"};
    return play.retry([&] { return play.app.state() == wanted; },
                      [&] { return "expected state \"" + wanted + "\", seen \"" + play.app.state() + "\""; });
}

std::string shot(Play& play, WordReader& words) {
    std::string file = words.next();
    std::error_code failed;
    if (auto folder = std::filesystem::path(file).parent_path(); !folder.empty()) create_directories(folder, failed);
    if (!play.driver.shot(file)) return "the picture " + file + " cannot be written";
    play.out << "picture " << file << "\n";
    return "";
}

std::string open(Play& play, WordReader& words) {
    std::string panel = words.next(), para = words.rest();
    if (!para.empty()) json(para);
    if (!play.app.game.openPanel) return "the game has not said how panels are opened";
    const auto onTheWay = [&play] { return play.app.state() == "welcome" || play.app.state() == "login"; };
    if (onTheWay()) play.driver.waitUntil([&] { return !onTheWay(); }, kLoginTakes);
    if (!play.app.game.openPanel(panel, para))
        return "no panel '" + panel + "' opened; grep -rh Panels::Entry src names all";
    play.driver.wait(0.1);
    return "";
}

// "bag.0.count"; null when the path leads nowhere. `make`: objects get what they lack of it.
Json* member(Json& top, const std::string& path, bool make) {
    Json* at = &top;
    std::istringstream keys(path);
    for (std::string key; std::getline(keys, key, '.');) {
        const bool list = at->kind() == Json::Kind::list, open = at->isObject() || !at->isSet();
        const size_t index = std::strtoul(key.c_str(), nullptr, 10);
        if (list ? index >= at->size() : make ? !open : !at->has(key)) return nullptr;
        at = list ? &at->item(int(index)) : &at->ensure(key);
    }
    return at;
}

std::string account(Play& play, WordReader& words) {
    std::string path = words.nextOr(""), text = words.rest(), seen, wrong;
    Json value = Json::parse(text);
    if (!value.exists()) value = text;
    bool ours = play.app.runOnServer([&](LocalServer& server) {
        Json* at = member(server.account(play.app.phone().accid()), path, !text.empty());
        if (!at) wrong = "the account has no " + path;
        else if (text.empty()) seen = at->dump(2);
        else *at = value, server.save();
    });
    if (!ours) return kElsewhere;
    if (!wrong.empty()) return wrong;
    if (text.empty()) play.out << seen << "\n";
    return "";
}

std::string scriptAnswer(Play& play, WordReader& words, ServerScript::Action what) {
    std::string name = words.next();
    ServerScript script{.action = what};
    if (what == ServerScript::Action::reply) script.body = json(words.rest());
    if (what == ServerScript::Action::delay) script.seconds = number(words.next());
    return play.app.script(name, script) ? "" : kElsewhere;
}

std::string native(Play& play, WordReader& words) {
    const std::string key = words.next(), value = words.rest();
    if (std::isdigit(key[0])) return play.app.nativeLayer().notify(int(number(key)), value), "";
    if (!value.empty()) json(value);
    return play.app.arena().runTestCommand(key, Json::parse(value))
               ? ""
               : "no match is running, or it does not know '" + key + "'";
}

const Entry kVerbs[] = {
    {"tap", 1, "tap NAME                   also a point: tap 667,375",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         return play.actWhenReachable(name, [&] { return play.driver.tap(name); });
     }},
    {"drag", 3, "drag NAME DX DY [SECONDS]",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         Vec2 by{number(words.next()), number(words.next())};
         double seconds = number(words.nextOr("0.2"));
         return play.actWhenReachable(name, [&] { return play.driver.drag(name, by, seconds); });
     }},
    {"hold", 2, "hold NAME SECONDS",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         double seconds = number(words.next());
         return play.actWhenReachable(name, [&] { return play.driver.hold(name, seconds); });
     }},
    {"type", 2, "type NAME TEXT             into a text field",
     [](Play& play, WordReader& words) {
         std::string name = words.next(), text = words.rest();
         return play.actWhenReachable(name, [&] { return play.driver.type(name, text); });
     }},
    {"key", 1, "key back [SECONDS]         also return, space, left, right, up, down",
     [](Play& play, WordReader& words) {
         std::string name = words.next();
         double seconds = number(words.nextOr("0"));
         return play.actWhenReachable("", [&] { return play.driver.key(name, seconds); });
     }},
    {"wait", 1, "wait SECONDS | wait for NAME [SECONDS]", wait},
    {"expect", 1,
     "expect text NAME TEXT | expect state STATE | expect sent PATTERN | expect no NAME    (* stands for anything)\n"
     "expect quiet               no warnings so far\n"
     "expect sums                money and goods are what the server says",
     expect},
    {"shot", 1, "shot FILE.png", shot},
    {"tree", 0, "tree [NAME]                what is on show, and what can be touched",
     [](Play& play, WordReader& words) -> std::string {
         std::string name = words.rest(), tree = play.driver.tree(name);
         if (tree.empty()) return name.empty() ? "nothing is on show" : Finder::notFoundText(name);
         play.out << tree;
         return "";
     }},
    {"text", 1, "text NAME                  all that is written on it",
     [](Play& play, WordReader& words) -> std::string {
         std::string name = words.rest();
         if (!play.driver.node(name)) return Finder::notFoundText(name);
         play.out << play.driver.text(name) << "\n";
         return "";
     }},
    {"state", 0, "state                      of the game: login, hall, fight ...",
     [](Play& play, WordReader&) -> std::string { return play.out << play.app.state() << "\n", ""; }},
    {"sent", 0, "sent                       what left the game since the last time",
     [](Play& play, WordReader&) -> std::string {
         for (const std::string& line : play.app.sent()) play.out << shortened(line) << "\n";
         return "";
     }},
    {"open", 1, "open PANEL [JSON]          once the player has logged in", open},
    {"account", 0, "account [PATH [VALUE]]     of the player's record at the server: account coin 100", account},
    {"newcomer", 0, "newcomer                   first of all: the account begins anew, as a player's own does",
     [](Play& play, WordReader&) -> std::string {
         const bool ours = play.app.runOnServer([&](LocalServer& server) {
             server.options().veterans = false;
             server.deleteAccount(play.app.phone().accid());
         });
         return ours ? "" : kElsewhere;
     }},
    {"reply", 2, "reply LINK JSON            what the server or the phone answers from now on; messages as #ID",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::reply); }},
    {"delay", 2, "delay LINK SECONDS",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::delay); }},
    {"fail", 1, "fail LINK",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::fail); }},
    {"lose", 1, "lose LINK                  the server does what it is asked, but nobody hears its answer",
     [](Play& play, WordReader& words) { return scriptAnswer(play, words, ServerScript::Action::lose); }},
    {"clear", 0, "clear                      the server and the phone answer as usual again",
     [](Play& play, WordReader&) -> std::string { return play.app.clearScripts(), ""; }},
    {"push", 2, "push ID JSON               a message from the server, or a notice of the phone by its name",
     [](Play& play, WordReader& words) -> std::string {
         std::string id = words.next();
         return play.app.push(id, json(words.rest())) ? "" : kElsewhere;
     }},
    {"neighbour", 2, "neighbour ID|LINK JSON     what another player of the same server does; \"ME\" is this player",
     [](Play& play, WordReader& words) -> std::string {
         std::string id = words.next();
         return play.app.actAsNeighbour(id, json(words.rest())) ? "" : kElsewhere;
     }},
    {"drop", 1, "drop game|chat|fight       the connection breaks",
     [](Play& play, WordReader& words) -> std::string {
         Channel which = channel(words.next());
         return play.app.runOnServer([&](LocalServer& server) { server.disconnectAll(which); }) ? "" : kElsewhere;
     }},
    {"native", 1,
     "native KEY JSON            a notice of the native layer\n"
     "native die | finish | done | auto    in the arena: the snake dies ({\"killer\": \"name\"}), the match ends "
     "(fields of its\n"
     "                           report), the guide's task is done, the snake steers itself and lives",
     native},
    {"background", 1, "background SECONDS         the app is away",
     [](Play& play, WordReader& words) -> std::string { return play.driver.background(number(words.next())), ""; }},
    {"try", 1, "try LINE                   a line that may fail: try tap btn_close",
     [](Play& play, WordReader& words) -> std::string { return play.driver.play(words.rest(), play.out), ""; }},
    {"quit", 0, "quit", [](Play& play, WordReader&) -> std::string { return play.app.engine().quit(), ""; }},
    {"clock", 1, "clock \"2026-12-22 23:59:58\"",
     [](Play&, WordReader& words) -> std::string {
         std::string moment = words.rest();
         return Clock::set(moment) ? "" : "'" + moment + "' is no date and time like 2026-12-22 23:59:58";
     }},
};

std::string unknownVerb(const std::string& verb) {
    std::string all;
    for (const Entry& entry : kVerbs) all += std::string(all.empty() ? "" : " ") + entry.verb;
    return "there is no verb '" + verb + "'; " + all + " help";
}
}  // namespace

std::string Driver::play(const std::string& line, std::ostream& out) {
    WordReader words(line);
    if (words.done() || line[line.find_first_not_of(" \t")] == '#') return "";
    std::string verb = words.next();
    if (verb == "help") {
        for (const Entry& entry : kVerbs) out << entry.usage << "\n";
        return "";
    }
    auto entry = std::find_if(std::begin(kVerbs), std::end(kVerbs), [&](const Entry& e) { return verb == e.verb; });
    if (entry == std::end(kVerbs)) return unknownVerb(verb);
    WordReader counted = words;
    for (int i = 0; i < entry->words; ++i) {
        if (counted.done()) return "something is missing: " + std::string(entry->usage);
        counted.next();
    }
    std::string wrong;
    bool inside = std::exchange(playingLine_, true);
    try {
        Play play{app_, *this, out};
        wrong = entry->run(play, words);
    } catch (const BadLine& bad) {
        wrong = bad.what;
    }
    playingLine_ = inside;
    return wrong;
}

int Driver::playAll(const NextLine& next, const std::string& name, std::ostream& out) {
    int number = 0;
    for (std::string line; !app_.engine().quitting() && next(line);) {
        ++number;
        std::string wrong = play(line, out);
        out.flush();
        if (wrong.empty()) continue;
        out << name << ":" << number << ": " << line << "\n    " << wrong << std::endl;
        return 1;
    }
    return 0;
}

void Driver::playInteractive(const NextLine& next, std::ostream& out) {
    for (std::string line; !app_.engine().quitting() && next(line);) {
        std::string wrong = play(line, out);
        if (!wrong.empty()) out << wrong << "\n";
        out.flush();
    }
}

int Driver::playAll(std::istream& script, const std::string& name, std::ostream& out) {
    return playAll([&](std::string& line) { return bool(std::getline(script, line)); }, name, out);
}
