/*
 * Turns markup into a flat list of tokens and converts between entities and plain characters.
 * Markup::read tries a TagReader at each "<"; what it accepts becomes a token, and what it refuses
 * stays in the running text. The halves of a pair find each other through indexes into the token
 * list, noted while the first half waits. Sources are views of the caller's string, so that string
 * must outlive the tokens, whereas names and attribute values are copies.
 */
#include "engine/text/Markup.h"

#include <algorithm>
#include <charconv>

#include "engine/text/Utf8.h"

namespace {
using Markup::Token;

constexpr std::string_view kPairs[] = {"font", "b", "i", "u", "del", "small", "big", "outline", "a"};
// Enough for "&#x10FFFF;", the highest Unicode character in hexadecimal. A ";" further off is not
// seen, and the "&" stays text.
constexpr size_t kLongestEntity = 10;
constexpr std::string_view kSingles[] = {"br", "img"};
constexpr std::pair<std::string_view, std::string_view> kEntities[] = {
    {"&amp;", "&"}, {"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "\""}, {"&apos;", "'"}, {"&nbsp;", "\u00A0"}};

template <size_t count>
bool contains(const std::string_view (&names)[count], std::string_view name) {
    return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// Reads one tag from its "<" on.
class TagReader {
public:
    explicit TagReader(std::string_view text) : text_(text) {}

    bool read(Token& tag) {
        bool closes = take('/');
        tag.name = word();
        bool single = contains(kSingles, tag.name);
        if (!single && !contains(kPairs, tag.name)) return false;
        // blanks() tells whether text is left, not whether it skipped something, so attributes may
        // also stand without a space between them.
        while (blanks() && !closes && readAttribute(tag)) {
        }
        bool ended = take('/');
        if (!take('>') || (closes && ended)) return false;
        tag.kind = single || ended ? Token::Kind::single : closes ? Token::Kind::close : Token::Kind::open;
        if (single && closes) tag.name.clear();  // "<br></br>": the second half says nothing
        tag.source = text_.substr(0, at_);
        return true;
    }

private:
    bool take(char c) {
        if (at_ >= text_.size() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    bool blanks() {
        while (at_ < text_.size() && (text_[at_] == ' ' || text_[at_] == '\t' || text_[at_] == '\n')) ++at_;
        return at_ < text_.size();
    }
    std::string word() {
        std::string letters;
        for (; at_ < text_.size() && std::isalpha(uint8_t(text_[at_])); ++at_)
            letters += char(std::tolower(text_[at_]));
        return letters;
    }
    bool readAttribute(Token& tag) {
        size_t start = at_;
        std::string key = word();
        blanks();
        bool named = !key.empty() && take('=');
        blanks();
        char quote = at_ < text_.size() ? text_[at_] : 0;
        size_t end = named && (quote == '\'' || quote == '"') ? text_.find(quote, at_ + 1) : text_.npos;
        // Also the usual end of the loop: at ">" there is no name, the position stays, and read()
        // goes on. After a broken attribute it meets something other than ">" and refuses the tag.
        if (end == text_.npos) {
            at_ = start;
            return false;
        }
        tag.attributes.emplace_back(std::move(key), Markup::unescaped(text_.substr(at_ + 1, end - at_ - 1)));
        at_ = end + 1;
        return true;
    }

    std::string_view text_;
    size_t at_ = 1;
};

// "&#20013;" and "&#x4E2D;": the character, or 0.
uint32_t numbered(std::string_view entity) {
    if (!entity.starts_with("&#") || !entity.ends_with(';')) return 0;
    entity = entity.substr(2, entity.size() - 3);
    int base = entity.starts_with('x') ? 16 : 10;
    if (base == 16) entity.remove_prefix(1);
    uint32_t letter = 0;
    auto [end, error] = std::from_chars(entity.data(), entity.data() + entity.size(), letter, base);
    // Digits must fill the entity to its end: "&#12a;" gives 0, as does a number too big for 32
    // bits.
    return error == std::errc() && end == entity.data() + entity.size() ? letter : 0;
}
}  // namespace

const std::string* Markup::Token::attribute(std::string_view key) const {
    for (const auto& [name, value] : attributes) {
        if (name == key) return &value;
    }
    return nullptr;
}

std::vector<Markup::Token> Markup::read(std::string_view markup) {
    std::vector<Token> tokens;
    std::vector<size_t> open;  // tags that wait for their other half
    size_t start = 0;          // of the text at hand
    auto endText = [&](size_t end) {
        if (end > start) tokens.push_back({.source = markup.substr(start, end - start)});
    };
    for (size_t at = markup.find('<'); at != markup.npos; at = markup.find('<', at)) {
        Token tag;
        auto partner = open.rend();
        bool sound = TagReader(markup.substr(at)).read(tag);
        if (sound && tag.kind == Token::Kind::close) {
            // Searches by name from the innermost tag outward, so pairs may cross: b, i, /b, /i
            // makes partners of tokens 0 and 2, and of 1 and 3.
            partner = std::find_if(open.rbegin(), open.rend(), [&](size_t i) { return tokens[i].name == tag.name; });
            sound = partner != open.rend();
        }
        if (!sound) {
            // Only the "<" is passed over; `start` stays, so it becomes part of the text around
            // it.
            ++at;
            continue;
        }
        endText(at);
        at = start = at + tag.source.size();
        // The index the tag is about to get, correct only because endText() has already added the
        // text before it.
        if (tag.kind == Token::Kind::open) open.push_back(tokens.size());
        if (tag.kind == Token::Kind::close) {
            tag.partner = *partner;
            tokens[*partner].partner = tokens.size();
            open.erase(std::next(partner).base());
        }
        tokens.push_back(std::move(tag));
    }
    endText(markup.size());
    // Their source is still the tag as written, so that is what shows.
    for (size_t lonely : open) tokens[lonely].kind = Token::Kind::text;
    return tokens;
}

std::string Markup::unescaped(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        size_t at = text.find('&');
        result += text.substr(0, at);
        if (at == text.npos) break;
        std::string_view entity = text.substr(at, kLongestEntity);
        entity = entity.substr(0, entity.find(';') + 1);  // empty without one
        auto known =
            std::find_if(std::begin(kEntities), std::end(kEntities), [&](auto& e) { return e.first == entity; });
        if (known != std::end(kEntities)) result += known->second;
        else if (uint32_t letter = numbered(entity)) result += Utf8::from(letter);
        else entity = "&", result += '&';
        // After an unknown entity only the "&" is removed and the rest is read as text. Results
        // are not read again: "&amp;lt;" gives "&lt;".
        text.remove_prefix(at + entity.size());
    }
    return result;
}

std::string Markup::escaped(std::string_view plain) {
    std::string result;
    for (char c : plain) {
        // The size test leaves out the no-break space, two bytes in UTF-8, so it passes through
        // unescaped.
        auto entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                                   [c](auto& e) { return e.second.size() == 1 && e.second[0] == c; });
        if (entity == std::end(kEntities)) result += c;
        else result += entity->first;
    }
    return result;
}
