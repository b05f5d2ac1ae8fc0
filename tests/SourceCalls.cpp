/*
 * Finds the string literals in C++ source and tells for each in which call, argument and member it
 * stands. It is no parser: it walks once through the text, keeps a stack of open brackets and
 * remembers the last character that is not a blank. A literal is stored in the innermost bracket
 * and moves outwards when braces or square brackets close, until it reaches a call. Comments,
 * character constants and raw strings are skipped.
 */
#include "tests/SourceCalls.h"

#include <algorithm>
#include <cctype>
#include <set>

namespace {
constexpr std::string_view kMayBeAbsent = "may be absent";
constexpr int kInBraces = -1;  // the literal is only a part of its argument

bool inName(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

class Scanner {
public:
    explicit Scanner(std::string_view source) : text_(source) {}

    // Can be used once per Scanner, because it moves the result out. Literals outside of calls end
    // up in a call with an empty function name.
    std::vector<SourceCall> calls() {
        open_.push_back({'(', {}, {}});  // for literals outside of all calls
        while (at_ < text_.size()) step();
        while (!open_.empty()) close();
        // Waits until the end, because the comment that excuses a line stands after the literals
        // on it.
        for (SourceCall& call : done_) {
            std::erase_if(call.literals, [&](const auto& literal) { return ignoredLines_.contains(literal.line); });
        }
        return std::move(done_);
    }

private:
    struct Bracket {
        char kind;
        SourceCall call;
        std::string member;  // name before the last "="
        bool array = false;  // in a list of rows, such as `rows[] = {{"a", 1}, {"b", 2}}`, at any depth
        bool row = false;    // braces directly in other braces: `{"a", 1}`
    };

    void step() {
        char c = text_[at_];
        if (text_.substr(at_, 2) == "//") return comment();
        if (text_.substr(at_, 2) == "/*") return skipTo(text_.find("*/", at_ + 2), 2);
        // An apostrophe after a digit is a separator, as in 1'000.
        if (c == '\'' && !(at_ > 0 && std::isdigit(static_cast<unsigned char>(text_[at_ - 1])))) return character();
        if (text_.substr(at_, 3) == "R\"(") return skipTo(text_.find(")\"", at_), 2);
        if (c == '"') return literal();
        if (c == '(' || c == '{' || c == '[') open(c);
        // The lowest bracket stays open even if the source has too many closing ones, so
        // open_.back() is valid throughout the scan.
        if ((c == ')' || c == '}' || c == ']') && open_.size() > 1) close();
        if (c == ',') next();
        if (c == ';') open_.back().member.clear();
        if (c == '=' && at_ > 0) {
            // In `a == "x"`, the second "=" has no name before it and so clears the member that
            // the first one set.
            const Name name = nameBefore(at_);
            open_.back().member = name.name;
            afterArray_ = before_ == ']' || name.ofMany;
        }
        if (!std::isspace(static_cast<unsigned char>(c))) before_ = c;
        if (c == '\n') ++line_;
        ++at_;
    }

    // Counts the lines it jumps over, so that `line_` stays right. If no end was found, it goes to
    // the end of the text.
    void skipTo(size_t end, size_t length) {
        end = std::min(end == std::string_view::npos ? text_.size() : end + length, text_.size());
        line_ += int(std::count(text_.begin() + long(at_), text_.begin() + long(end), '\n'));
        at_ = end;
    }
    void comment() {
        size_t end = std::min(text_.find('\n', at_), text_.size());
        if (text_.substr(at_, end - at_).find(kMayBeAbsent) != std::string_view::npos) ignoredLines_.insert(line_);
        // Stops at the line break, which step() then counts.
        at_ = end;
    }
    void character() {
        at_ += text_.substr(at_, 2) == "'\\" ? 3 : 2;
        skipTo(text_.find('\'', at_ - 1), 1);
    }

    void literal() {
        SourceCall::Literal found;
        found.line = line_;
        for (++at_; at_ < text_.size() && text_[at_] != '"'; ++at_) {
            // Keeps the character after a backslash and drops the backslash, so an escaped quote
            // doesn't end the literal.
            if (text_[at_] == '\\') ++at_;
            found.text += text_[at_];
        }
        ++at_;
        // Clamped to the last character, so that reading text_[after] is valid when the literal
        // ends the source.
        size_t after = std::min(text_.find_first_not_of(" \t\r\n", at_), text_.size() - 1);
        // A literal that is joined to something by "+", or to a neighbouring literal, is just a
        // part of a text.
        found.whole = before_ != '+' && text_[after] != '+' && text_[after] != '"' && before_ != '"';
        Bracket& top = open_.back();
        found.index = before_ == '[' && text_[after] == ']';
        // The first entry of a pair such as `{"a", 1}` inside other braces counts as a key, except
        // in a list of rows.
        found.key = top.row && !top.array && before_ == '{' && text_[after] == ',';
        before_ = '"';
        found.argument = top.call.arguments;
        found.member = top.member;
        top.call.literals.push_back(std::move(found));
    }

    struct Name {
        std::string name;
        bool onPointer = false;
        bool ofMany = false;  // declared with template arguments: `std::vector<Row> rows`
    };
    // Reads backwards from `end`. For `make<Panel>(` it steps over the template arguments and
    // gives "make"; for `a->b(` it gives "b" with onPointer set.
    Name nameBefore(size_t end) const {
        while (end > 0 && std::isspace(static_cast<unsigned char>(text_[end - 1]))) --end;
        if (end > 0 && text_[end - 1] == '>') {  // skips template arguments
            size_t open = text_.rfind('<', end);
            if (open != std::string_view::npos && end - open < 60) end = open;
        }
        size_t from = end;
        while (from > 0 && (inName(text_[from - 1]) || text_[from - 1] == ':')) --from;
        return {std::string(text_.substr(from, end - from)), from > 1 && text_.substr(from - 2, 2) == "->",
                from > 1 && text_.substr(from - 2, 2) == "> "};
    }

    void open(char bracket) {
        Bracket next{bracket, {}, {}};
        if (bracket == '(') {
            Name name = nameBefore(at_);
            next.call.function = name.name;
            next.call.onPointer = name.onPointer;
        }
        next.call.arguments = 0;
        next.row = bracket == '{' && open_.back().kind == '{' && (before_ == '{' || before_ == ',');
        // Covers both spellings, `rows[] = {` and `std::vector<Row> rows{`. Brackets inside
        // inherit the mark in the next line.
        const bool rows = before_ == '=' ? afterArray_ : inName(before_) && nameBefore(at_).ofMany;
        next.array = bracket == '{' && (open_.back().array || rows);
        open_.push_back(std::move(next));
        before_ = bracket;
    }
    void next() {
        // The count of commas so far is also the index of the current argument, from 0.
        ++open_.back().call.arguments;
        open_.back().member.clear();
    }
    // Ends a call. Literals in braces or square brackets belong to the call around them.
    void close() {
        Bracket inner = std::move(open_.back());
        open_.pop_back();
        if (inner.kind != '(' && !open_.empty()) {
            for (auto& literal : inner.call.literals) {
                // A literal with a member name, as in `f(a, {.name = "x"})`, takes the index of
                // the surrounding argument, here 1. Without a name it gets kInBraces.
                literal.argument = literal.member.empty() ? kInBraces : open_.back().call.arguments;
                open_.back().call.literals.push_back(std::move(literal));
            }
            return;
        }
        // Two commas mean three arguments. After "(" directly there are none, so `f()` stays at 0.
        if (before_ != '(') ++inner.call.arguments;
        if (!inner.call.literals.empty()) done_.push_back(std::move(inner.call));
    }

    std::string_view text_;
    size_t at_ = 0;
    int line_ = 1;
    char before_ = ' ';        // the last character that is not a blank
    bool afterArray_ = false;  // the last "=" belongs to an array or a container
    std::vector<Bracket> open_;
    std::vector<SourceCall> done_;
    std::set<int> ignoredLines_;
};
}  // namespace

// Skips parts of a text and literals given to a named member; gives null if the argument has no
// plain literal. The pointer is valid as long as `literals` is unchanged.
const SourceCall::Literal* SourceCall::literal(int argument) const {
    for (const Literal& literal : literals) {
        if (literal.argument == argument && literal.whole && literal.member.empty()) return &literal;
    }
    return nullptr;
}

std::vector<SourceCall> callsIn(std::string_view source) { return Scanner(source).calls(); }
