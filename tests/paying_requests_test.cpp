// Checks in the source code that all requests that give or take something carry a number, so that the server executes
// them only once (src/parts/requests/IdempotentRequest.h). Finds these links in the server's sources, and requests
// without a number in the game's sources. New links need no change here.
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

namespace {
// The server's functions that give or take money and items.
const std::set<std::string> kPayingFunctions{"reward",   "charge",       "grantPrizes",
                                             "sendMail", "addFoodValue", "payFoodValue"};
// Links that pay what is due when the player opens a screen. However often that happens, each reward is paid once.
const std::set<std::string> kNeedNoNumber{"center_vip_info", "invite_activity", "pig_getInfo"};
// How the game sends requests.
const char* const kRequestCalls[] = {"requestMsg(\"", "requestEvent(\"", "loadData(\""};

bool inName(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// Returns the texts of all .cpp files in a folder, without comments.
std::vector<std::string> sourcesIn(const char* folder) {
    std::vector<std::string> texts;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        if (file.path().extension() != ".cpp") continue;
        std::ifstream lines(file.path());
        std::string text;
        for (std::string line; std::getline(lines, line);) text += line.substr(0, line.find("// ")) + "\n";
        texts.push_back(text);
    }
    return texts;
}

// Whether a source in the folder contains this text. If not, the function may have been renamed, and this test would no
// longer find its calls.
bool isCalledIn(const char* folder, const std::string& call) {
    return std::ranges::any_of(sourcesIn(folder),
                               [&call](const std::string& text) { return text.find(call) != std::string::npos; });
}

// Returns the text from the bracket at `at` to its partner.
std::string inside(const std::string& text, size_t at) {
    const size_t from = at + 1;
    for (int depth = 1; depth > 0 && ++at < text.size();) {
        if (text[at] == '"')
            while (++at < text.size() && text[at] != '"') at += text[at] == '\\';
        else
            depth += (std::string_view("({[").find(text[at]) != std::string_view::npos) -
                     (std::string_view(")}]").find(text[at]) != std::string_view::npos);
    }
    return text.substr(from, at - from);
}

// Returns the C++ name that begins at `from`.
std::string nameAt(const std::string& text, size_t from) {
    return text.substr(from,
                       size_t(std::find_if_not(text.begin() + long(from), text.end(), inName) - text.begin()) - from);
}

// Returns the functions that a piece of code calls. With `allNames`, returns all names in it.
std::set<std::string> calledIn(const std::string& code, bool allNames) {
    std::set<std::string> found;
    for (size_t at = 0; at < code.size(); ++at) {
        if (!inName(code[at])) continue;
        const std::string name = nameAt(code, at);
        const bool member = at > 0 && std::string_view(".:>\"").find(code[at - 1]) != std::string_view::npos;
        at += name.size();
        if (!member && (allNames || code[at] == '(')) found.insert(name);
    }
    return found;
}

// One file of the server, with the bodies of its functions.
class ServerSource {
public:
    explicit ServerSource(const std::string& text) : text_(text) {
        for (size_t line = 0; line < text.size(); line = text.find('\n', line) + 1) {
            const size_t open = text.find('(', line);
            if (open > text.find('\n', line) || !std::isalpha(static_cast<unsigned char>(text[line]))) continue;
            const size_t close = open + 1 + inside(text, open).size(), body = text.find_first_of("{;", close);
            if (body == text.npos || text[body] == ';') continue;  // no function
            size_t name = open;
            while (name > line && inName(text[name - 1])) --name;
            bodies_[text.substr(name, open - name)] += inside(text, body);
        }
    }
    // Adds the links whose handlers give or take something.
    void findPaying(std::set<std::string>& links) const {
        for (const std::string prefix : {"on.link(\"", "farmLink(on, \""}) {
            for (size_t at = text_.find(prefix); at != text_.npos; at = text_.find(prefix, at + 1)) {
                std::set<std::string> seen;
                // the code of a function, or a function's name
                const std::string handler = inside(text_, text_.find('(', at));
                if (isPaying(handler, seen, handler.find('{') == handler.npos))
                    links.insert(nameAt(text_, at + prefix.size()));
            }
        }
    }

private:
    // Whether the code gives or takes something, also through other functions of the file.
    bool isPaying(const std::string& code, std::set<std::string>& seen, bool allNames = false) const {
        for (const std::string& name : calledIn(code, allNames)) {
            if (kPayingFunctions.contains(name)) return true;
            const auto body = bodies_.find(name);
            if (body != bodies_.end() && seen.insert(name).second && isPaying(body->second, seen)) return true;
        }
        return false;
    }
    const std::string& text_;
    std::map<std::string, std::string> bodies_;
};
}  // namespace

TEST(PayingRequests, CarryANumber) {
    std::set<std::string> paying;
    for (const std::string& source : sourcesIn("server")) ServerSource(source).findPaying(paying);
    for (const char* known : {"sign_reward", "buy_prop", "superBox", "upgrade"})
        EXPECT_TRUE(paying.contains(known)) << known;
    for (const std::string& function : kPayingFunctions) EXPECT_TRUE(isCalledIn("server", function + "(")) << function;
    for (const char* call : kRequestCalls) EXPECT_TRUE(isCalledIn("src", call)) << call;

    std::string linksWithoutNumber;
    for (const std::string& source : sourcesIn("src")) {
        for (const std::string call : kRequestCalls) {
            for (size_t at = source.find(call); at != source.npos; at = source.find(call, at + 1)) {
                const std::string link = nameAt(source, at + call.size());
                const bool hasNumber =
                    inside(source, at + call.size() - 2).find(".changesAccount = true") != std::string::npos;
                if (paying.contains(link) && !hasNumber && !kNeedNoNumber.contains(link))
                    linksWithoutNumber += link + " ";
            }
        }
    }
    EXPECT_EQ(linksWithoutNumber, "");
}
