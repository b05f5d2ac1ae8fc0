// What pays or takes anything carries a number, so that it is done once however often it is asked for (requests/IdempotentRequest.h). This
// holds the game's requests against what the server does for them, by the sources of both: a new link needs no line here.
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

namespace {
const std::set<std::string> kMoves{"reward", "charge", "handOut", "sendMail", "addFoodValue", "payFoodValue"};
// What is due is handed out as the player looks: once for each month, step or guide, however often that is.
const std::set<std::string> kHandsOutWhatIsDue{"center_vip_info", "invite_activity", "pig_getInfo"};
const char* const kAsks[] = {"requestMsg(\"", "requestEvent(\"", "loadData(\"", "loadPage(\""};

bool inName(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

std::vector<std::string> sourcesIn(const char* folder) {
    std::vector<std::string> all;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        if (file.path().extension() != ".cpp") continue;
        std::ifstream lines(file.path());
        std::string text;
        for (std::string line; std::getline(lines, line);) text += line.substr(0, line.find("// ")) + "\n";
        all.push_back(text);
    }
    return all;
}

// From a bracket to its partner.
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

std::string nameAt(const std::string& text, size_t from) {
    return text.substr(from,
                       size_t(std::find_if_not(text.begin() + long(from), text.end(), inName) - text.begin()) - from);
}

// The functions that a piece of code calls; or all that it `names`.
std::set<std::string> calledIn(const std::string& code, bool names) {
    std::set<std::string> found;
    for (size_t at = 0; at < code.size(); ++at) {
        if (!inName(code[at])) continue;
        const std::string name = nameAt(code, at);
        const bool member = at > 0 && std::string_view(".:>\"").find(code[at - 1]) != std::string_view::npos;
        at += name.size();
        if (!member && (names || code[at] == '(')) found.insert(name);
    }
    return found;
}

class ServerSource {
public:
    explicit ServerSource(const std::string& text) : text_(text) {
        for (size_t line = 0; line < text.size(); line = text.find('\n', line) + 1) {
            const size_t end = text.find('\n', line), open = text.find('(', line);
            if (open > end || !std::isalpha(static_cast<unsigned char>(text[line])) || text[end - 1] != '{') continue;
            size_t name = open;
            while (name > line && inName(text[name - 1])) --name;
            bodies_[text.substr(name, open - name)] += inside(text, end - 1);
        }
    }
    void findPaying(std::set<std::string>& links) const {
        for (const std::string before : {"on.link(\"", "farmLink(on, \""}) {
            for (size_t at = text_.find(before); at != text_.npos; at = text_.find(before, at + 1)) {
                std::set<std::string> seen;
                const std::string answer = inside(text_, text_.find('(', at));  // a function, or the name of one
                if (moves(answer, seen, answer.find('{') == answer.npos))
                    links.insert(nameAt(text_, at + before.size()));
            }
        }
    }

private:
    bool moves(const std::string& code, std::set<std::string>& seen, bool names = false) const {
        for (const std::string& name : calledIn(code, names)) {
            if (kMoves.contains(name)) return true;
            const auto body = bodies_.find(name);
            if (body != bodies_.end() && seen.insert(name).second && moves(body->second, seen)) return true;
        }
        return false;
    }
    const std::string& text_;
    std::map<std::string, std::string> bodies_;
};
}  // namespace

TEST(Numbers, NothingIsPaidOrTakenWithoutOne) {
    std::set<std::string> paying;
    for (const std::string& source : sourcesIn("server")) ServerSource(source).findPaying(paying);
    for (const char* known : {"sign_reward", "buy_prop", "superBox", "upgrade"})
        EXPECT_TRUE(paying.contains(known)) << known;

    std::string without;
    for (const std::string& source : sourcesIn("src")) {
        for (const std::string asks : kAsks) {
            for (size_t at = source.find(asks); at != source.npos; at = source.find(asks, at + 1)) {
                const std::string link = nameAt(source, at + asks.size());
                const bool numbered = inside(source, at + asks.size() - 2).find(".books = true") != std::string::npos;
                if (paying.contains(link) && !numbered && !kHandsOutWhatIsDue.contains(link)) without += link + " ";
            }
        }
    }
    EXPECT_EQ(without, "");
}
