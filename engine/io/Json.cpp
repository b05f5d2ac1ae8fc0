/*
 * Implements a JSON value, its parser and its writer. Numbers and booleans lie in the value
 * itself, while texts, lists and objects have a `Body` whose subclass must match `kind_`, since
 * the casts rely on it. Reading something missing gives `kAbsent` or the caller's fallback, so
 * lookups can be chained without checks. Writing by key goes through `ensure`, which refuses to
 * overwrite a filled container of another kind and tells `Undo` about a watched value before
 * changing it. `parse` lets `Reader` build the value with the same `set` and `push` that callers
 * use, and `dump` walks it with `Writer`.
 */
#include "engine/io/Json.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <functional>
#include <limits>
#include <stdexcept>

#include "engine/base/Whole.h"
#include "engine/io/Undo.h"

namespace {
// Holds a part at a fixed address, so that references to it stay valid when other parts are added.
template <class T>
class Boxed {
public:
    explicit Boxed(T value) : value_(std::make_unique<T>(std::move(value))) {}
    // Copies the part itself, so a copied list or object shares no boxes with its source. A box
    // that was moved from is null and may only be assigned or destroyed.
    Boxed(const Boxed& o) : value_(std::make_unique<T>(*o.value_)) {}
    Boxed(Boxed&&) = default;
    Boxed& operator=(Boxed&&) = default;
    // A const box still gives a changeable part, which lets the const `MemberTable::find` return a
    // `Json*`.
    T& operator*() const { return *value_; }
    T* operator->() const { return value_.get(); }

private:
    std::unique_ptr<T> value_;
};
}  // namespace

// The content of a text, a list or an object. Each has its own subclass.
struct Json::Body {
    struct Text;
    struct Items;
    struct MemberTable;
    class Writer;
    static std::string& text(Body& body);
    static std::vector<Boxed<Json>>& items(Body& body);
    static MemberTable& memberTable(Body& body);
};

// `Body` has no virtual destructor. Each body is made with `std::make_shared` of its subclass, and
// that pointer remembers how to destroy it.
struct Json::Body::Text : Body {
    explicit Text(std::string text) : value(std::move(text)) {}
    std::string value;
};

struct Json::Body::Items : Body {
    std::vector<Boxed<Json>> values;
};

// `members` keeps the order in which members were added, and `slots` only refers to positions in
// it. Whatever moves members must therefore call `rebuildSlots`.
struct Json::Body::MemberTable : Body {
    std::vector<Boxed<Member>> members;
    std::vector<uint32_t> slots;  // hash table of the members' numbers, from 1; empty for few members

    Json* find(std::string_view key) const {
        if (slots.empty()) {
            auto found = std::ranges::find(members, key, [](const auto& m) -> const std::string& { return m->first; });
            return found == members.end() ? nullptr : &(*found)->second;
        }
        // The search ends at a free slot, which holds 0. One is always there, because `add` keeps
        // the table at most half full.
        for (size_t slot = firstSlot(key); slots[slot]; slot = nextSlot(slot))
            if (Member& member = *members[slots[slot] - 1]; member.first == key) return &member.second;
        return nullptr;
    }
    // Doesn't look for the key, so the caller must have made sure with `find` that it is new. The
    // returned reference outlives later additions.
    Json& add(std::string_view key) {
        members.emplace_back(Member(key, Json()));
        // With up to 16 members this runs each time but leaves `slots` empty. The 17th member
        // creates 128 slots, which last until the 65th needs more than half of them and the table
        // grows to 512.
        if (slots.size() < 2 * members.size()) rebuildSlots();
        else addSlot(members.size());
        return members.back()->second;
    }
    void erase(std::string_view key) {
        // A copy, since `key` may be the erased member's own name.
        std::erase_if(members, [key = std::string(key)](const auto& m) { return m->first == key; });
        // The members behind the erased one have moved up, so their numbers in the slots are out
        // of date.
        rebuildSlots();
    }

    // Members that `names` doesn't list go to the end and keep their order, thanks to the stable
    // sort: with the names b, a, the members a, x, b become b, a, x.
    void sort(const std::vector<std::string>& names) {
        const auto place = [&](const auto& m) { return std::ranges::find(names, m->first); };
        std::ranges::stable_sort(members, {}, place);
        rebuildSlots();
    }

private:
    size_t firstSlot(std::string_view key) const { return nextSlot(std::hash<std::string_view>()(key)); }
    // The mask replaces a remainder, which needs a power of two as the size. In a table of 128,
    // slot 127 is followed by slot 0.
    size_t nextSlot(size_t slot) const { return (slot + 1) & (slots.size() - 1); }
    // The member must already be in `members`, since its key is read from there.
    void addSlot(size_t number) {
        size_t slot = firstSlot(members[number - 1]->first);
        while (slots[slot]) slot = nextSlot(slot);
        slots[slot] = uint32_t(number);
    }
    void rebuildSlots() {
        constexpr size_t kMaxWithoutSlots = 16;
        // `bit_ceil` gives the power of two that `nextSlot` relies on: 17 members need 68 and get
        // 128. At least three quarters of the slots are free after this.
        slots.assign(members.size() > kMaxWithoutSlots ? std::bit_ceil(4 * members.size()) : 0, 0);
        for (size_t i = 1; !slots.empty() && i <= members.size(); ++i) addSlot(i);
    }
};

std::string& Json::Body::text(Body& body) { return static_cast<Text&>(body).value; }
std::vector<Boxed<Json>>& Json::Body::items(Body& body) { return static_cast<Items&>(body).values; }
Json::Body::MemberTable& Json::Body::memberTable(Body& body) { return static_cast<MemberTable&>(body); }

namespace {
// `constinit` makes it ready before any code runs, so that other static objects can already use
// it. All failed lookups return a reference to this one value.
constinit const Json kAbsent;
// Limits the recursion of `Reader`, so that a text of many open brackets fails instead of using up
// the stack. The outermost value has depth 0.
constexpr int kMaxDepth = 200;
constexpr double kWholeLimit = 9.2e18;  // larger whole numbers don't fit into 64 bits

bool parseNumber(std::string_view text, double& value) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    // `std::from_chars` accepts a minus sign but no plus sign.
    if (!text.empty() && text.front() == '+') text.remove_prefix(1);
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The number must fill the whole text, so "12px" fails. The last test is needed because
    // `std::from_chars` also reads "inf" and "nan". `value` may have changed even if the result is
    // false.
    return error == std::errc() && end == text.data() + text.size() && std::isfinite(value);
}

// Clamps first, since converting a double that doesn't fit is undefined. Fractions are cut towards
// zero: -2.7 gives -2, and 1e19 gives the largest integer.
int64_t toInteger(double v) {
    if (std::isnan(v)) return 0;
    if (v >= kWholeLimit) return std::numeric_limits<int64_t>::max();
    if (v <= -kWholeLimit) return std::numeric_limits<int64_t>::min();
    return int64_t(v);
}

// Whole numbers get all digits and no fraction, so that they read back as the same value. Others get 14 digits.
std::string decimalText(double v) {
    // JSON has no notation for infinity or NaN.
    if (!std::isfinite(v)) return "0";
    // The largest double has 309 digits before the point, so every whole value fits.
    char buffer[400];
    // Negative zero equals 0 and would otherwise be printed as "-0".
    if (v == std::floor(v)) std::snprintf(buffer, sizeof buffer, "%.0f", v == 0 ? 0.0 : v);
    else std::snprintf(buffer, sizeof buffer, "%.14g", v);
    return buffer;
}

// Throws if `value` has items or members, because writing `part` would replace it by a value of another kind.
void requireReplaceable(const Json& value, std::string_view part) {
    if (value.empty()) return;
    throw std::logic_error("writing " + std::string(part) + " would delete the " + std::to_string(value.size()) +
                           (value.isObject() ? " members of an object" : " items of a list"));
}

// Without the cast, the bytes of UTF-8 letters would be negative where `char` is signed, and would
// count as control characters.
bool isPlain(char c) { return uint8_t(c) >= 0x20 && c != '"' && c != '\\'; }

void writeText(std::string& out, std::string_view text) {
    out += '"';
    while (!text.empty()) {
        const size_t size = size_t(std::ranges::find_if_not(text, isPlain) - text.begin());
        out += text.substr(0, size);
        text.remove_prefix(size);
        if (text.empty()) break;
        const char c = text.front();
        text.remove_prefix(1);
        // The two strings run in parallel: a line feed is at index 2 of the first, and index 2 of
        // the second is the letter n.
        const size_t escapeIndex = std::string_view("\"\\\n\r\t").find(c);
        if (escapeIndex != std::string_view::npos) {
            out += '\\';
            out += "\"\\nrt"[escapeIndex];
        } else {
            char escape[8];
            std::snprintf(escape, sizeof escape, "\\u%04x", uint8_t(c));
            out += escape;
        }
    }
    out += '"';
}

// Reads by recursive descent, without copying the input, which must outlive the reader. After a
// success `at_` is behind what was read, and after a failure it stays near the fault, where
// `parse` takes the line number from.
class Reader {
public:
    explicit Reader(std::string_view text) : at_(text.data()), end_(text.data() + text.size()) {}

    bool readAll(Json& value) {
        if (!readValue(value, 0)) return false;
        skipBlanks();
        // Anything but blanks after the value is an error, so "1 2" is refused.
        return at_ == end_;
    }
    const char* position() const { return at_; }

private:
    void skipBlanks() {
        while (at_ < end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
    }
    // Skips blanks even if the character doesn't follow. `readString` and `acceptWord` don't skip
    // any.
    bool accept(char c) {
        skipBlanks();
        if (at_ == end_ || *at_ != c) return false;
        ++at_;
        return true;
    }
    // Doesn't look at what follows the word. In "truex" the word is accepted, and the x then fails
    // in the caller.
    bool acceptWord(std::string_view w) {
        if (size_t(end_ - at_) < w.size() || std::string_view(at_, w.size()) != w) return false;
        at_ += w.size();
        return true;
    }

    bool readValue(Json& value, int depth) {
        skipBlanks();
        if (at_ == end_ || depth > kMaxDepth) return false;
        switch (*at_) {
            case '{':
                return readObject(value, depth);
            case '[':
                return readList(value, depth);
            case '"': {
                std::string text;
                if (!readString(text)) return false;
                value = Json(std::move(text));
                return true;
            }
            case 't':
                value = Json(true);
                return acceptWord("true");
            case 'f':
                value = Json(false);
                return acceptWord("false");
            case 'n':
                value = Json(nullptr);
                return acceptWord("null");
            default:
                return readNumber(value);
        }
    }

    // Expects `at_` on the brace. If a key comes twice, `set` writes to the same member, so
    // {"a":1,"a":2} gives 2. A comma must be followed by another key, so {"a":1,} fails.
    bool readObject(Json& value, int depth) {
        ++at_;
        value = Json::object();
        if (accept('}')) return true;
        do {
            std::string key;
            Json member;
            skipBlanks();
            if (!readString(key) || !accept(':') || !readValue(member, depth + 1)) return false;
            value.set(key, std::move(member));
        } while (accept(','));
        return accept('}');
    }

    bool readList(Json& value, int depth) {
        ++at_;
        value = Json::list();
        if (accept(']')) return true;
        do {
            Json item;
            if (!readValue(item, depth + 1)) return false;
            value.push(std::move(item));
        } while (accept(','));
        return accept(']');
    }

    // Collects all characters that can occur in a number and lets `std::from_chars` judge them.
    // Something like "1-2" fails because the conversion stops before the collected end.
    bool readNumber(Json& value) {
        const char* begin = at_;
        bool whole = true;
        if (at_ < end_ && *at_ == '-') ++at_;
        const char* digits = at_;
        for (; at_ < end_ &&
               (std::isdigit(uint8_t(*at_)) || std::string_view(".eE+-").find(*at_) != std::string_view::npos);
             ++at_) {
            if (!std::isdigit(uint8_t(*at_))) whole = false;
        }
        // Refuses what JSON forbids but `std::from_chars` would accept: "-.5" has no digit after
        // the sign and "01" has a leading zero. "0.5" passes.
        if (digits == at_ || !std::isdigit(uint8_t(*digits)) ||
            (*digits == '0' && at_ - digits > 1 && std::isdigit(uint8_t(digits[1]))))
            return false;
        int64_t i = 0;
        if (whole) {
            auto [end, error] = std::from_chars(begin, at_, i);
            // A whole number too large for 64 bits isn't an error but is read again as a double:
            // 9223372036854775808 becomes a decimal value.
            if (error == std::errc() && end == at_) {
                value = Json(i);
                return true;
            }
        }
        double d = 0;
        auto [end, error] = std::from_chars(begin, at_, d);
        if (end != at_ || error != std::errc()) return false;
        value = Json(d);
        return true;
    }

    bool readHex(unsigned& code) {
        if (end_ - at_ < 4) return false;
        auto [end, error] = std::from_chars(at_, at_ + 4, code, 16);
        // All four characters must be hex digits: "12g4" stops at the g and fails.
        if (error != std::errc() || end != at_ + 4) return false;
        at_ += 4;
        return true;
    }

    // `c` must not be half of a surrogate pair, which `readString` ensures. The first byte tells
    // the length and each further byte carries six bits: 0x20AC becomes E2 82 AC.
    static void appendUtf8(std::string& out, unsigned c) {
        if (c < 0x80) {
            out += char(c);
        } else if (c < 0x800) {
            out += char(0xC0 | c >> 6);
            out += char(0x80 | (c & 63));
        } else if (c < 0x10000) {
            out += char(0xE0 | c >> 12);
            out += char(0x80 | (c >> 6 & 63));
            out += char(0x80 | (c & 63));
        } else {
            out += char(0xF0 | c >> 18);
            out += char(0x80 | (c >> 12 & 63));
            out += char(0x80 | (c >> 6 & 63));
            out += char(0x80 | (c & 63));
        }
    }

    // Expects `at_` on the opening quote and fails otherwise, which also refuses keys without
    // quotes.
    bool readString(std::string& out) {
        if (at_ == end_ || *at_ != '"') return false;
        ++at_;
        for (;;) {
            const char* plain = std::find_if_not(at_, end_, isPlain);
            out.append(at_, plain);
            at_ = plain;
            if (at_ == end_ || *at_ == '"') break;
            // What is left here besides a backslash is a raw control character, such as a line
            // break inside the quotes, which JSON forbids.
            if (*at_ != '\\') return false;
            if (++at_ == end_) return false;
            char c = *at_++;
            // Parallel strings again: the letter n is at index 5, where `to` has the line feed.
            constexpr std::string_view from = "\"\\/bfnrt", to = "\"\\/\b\f\n\r\t";
            if (size_t i = from.find(c); i != from.npos) {
                out += to[i];
            } else if (c == 'u') {
                unsigned code = 0, low = 0;
                if (!readHex(code)) return false;
                // Characters above 0xFFFF are written as two escapes, a high half and a low half.
                bool high = code >= 0xD800 && code < 0xDC00;
                if (high && end_ - at_ >= 6 && at_[0] == '\\' && at_[1] == 'u') {
                    at_ += 2;
                    if (!readHex(low)) return false;
                    if (low >= 0xDC00 && low < 0xE000) {
                        // Each half carries ten bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200
                        // = 0x1F600.
                        code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
                    } else {
                        // The second escape doesn't complete the pair. The first half becomes a
                        // replacement character, and the second is then handled as a character of
                        // its own.
                        appendUtf8(out, 0xFFFD);
                        code = low;
                    }
                }
                // A single half has no valid UTF-8 form, so it is replaced too.
                appendUtf8(out, code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
            } else {
                return false;
            }
        }
        if (at_ == end_) return false;
        ++at_;
        return true;
    }

    const char* at_;
    const char* end_;
};
}  // namespace

class Json::Body::Writer {
public:
    // A negative indent puts everything on one line, without blanks after the colons.
    explicit Writer(int indent) : indent_(indent) {}

    void write(const Json& value, int depth = 0) {
        switch (value.kind_) {
            // An absent value is written as null when it stands alone or in a list, because
            // leaving out an item would shift the others. Absent members of objects are left out.
            case Kind::absent:
            case Kind::null:
                text_ += "null";
                break;
            case Kind::boolean:
                text_ += value.number_.integer ? "true" : "false";
                break;
            case Kind::integer:
            case Kind::decimal:
                text_ += value.text();
                break;
            case Kind::text:
                writeText(text_, text(*value.body_));
                break;
            case Kind::list:
            case Kind::object:
                if (value.size() == 0) text_ += "{}";  // also an empty list, since the servers expect this form
                else if (value.kind_ == Kind::list) writeItems(value, depth);
                else writeMembers(value, depth);
        }
    }
    std::string take() { return std::move(text_); }

private:
    void writeItems(const Json& list, int depth) {
        char separator = '[';
        for (const auto& item : items(*list.body_)) {
            // The first item gets the opening bracket as its separator, and the others get a
            // comma. This needs at least one item, which `write` ensures.
            startItem(std::exchange(separator, ','), depth + 1);
            write(*item, depth + 1);
        }
        breakLine(depth);
        text_ += ']';
    }
    void writeMembers(const Json& object, int depth) {
        char separator = '{';
        for (const auto& member : memberTable(*object.body_).members) {
            if (!member->second.exists()) continue;
            startItem(std::exchange(separator, ','), depth + 1);
            writeText(text_, member->first);
            text_ += indent_ >= 0 ? ": " : ":";
            write(member->second, depth + 1);
        }
        // All members were absent, so no item has written the opening brace.
        if (separator == '{') text_ += separator;
        breakLine(depth);
        text_ += '}';
    }
    void startItem(char separator, int depth) {
        text_ += separator;
        breakLine(depth);
    }
    void breakLine(int depth) {
        if (indent_ >= 0) text_.append(1, '\n').append(size_t(indent_ * depth), ' ');
    }

    int indent_;
    std::string text_;
};

// Lists and objects are copied with all their parts, while copies of a text share one body.
// `watched_` is not taken over, so changes to the copy are not reported to `Undo`.
Json::Json(const Json& other) : kind_(other.kind_), number_(other.number_) {
    if (!other.body_) return;
    if (kind_ == Kind::list) body_ = std::make_shared<Body::Items>(static_cast<Body::Items&>(*other.body_));
    else if (kind_ == Kind::object) body_ = std::make_shared<Body::MemberTable>(Body::memberTable(*other.body_));
    else body_ = other.body_;
}

// Moves a part out of a temporary value, which is not const.
Json Json::moved(const Json& part) { return part.exists() ? std::move(const_cast<Json&>(part)) : Json(); }

Json::Json(unsigned long v) : Json(static_cast<unsigned long long>(v)) {}
Json::Json(unsigned long long v) {
    // Larger values don't fit into the signed integer and are kept as a double, which rounds their
    // last digits.
    if (v <= uint64_t(std::numeric_limits<int64_t>::max())) *this = Json(int64_t(v));
    else *this = Json(double(v));
}
// Whole values are stored as integers, so 3.0 and 3 are the same kind and print alike. NaN and
// infinity fail the test and stay decimal.
Json::Json(double v) {
    if (v == std::floor(v) && std::abs(v) < kWholeLimit) {
        kind_ = Kind::integer;
        number_.integer = int64_t(v);
    } else {
        kind_ = Kind::decimal;
        number_.decimal = v;
    }
}
Json::Json(std::string v) : kind_(Kind::text), body_(std::make_shared<Body::Text>(std::move(v))) {}
Json::Json(std::initializer_list<Named> members) : kind_(Kind::object) {
    // The test avoids creating a body for an empty object, which needs none.
    if (members.size() > 0) Body::memberTable(body()).members.reserve(members.size());
    for (const Named& member : members) set(member.name, std::move(member.value));
}

Json Json::list(std::initializer_list<Json> items) {
    Json l;
    l.kind_ = Kind::list;
    if (items.size() > 0) Body::items(l.body()).reserve(items.size());
    for (const Json& item : items) l.push(item);
    return l;
}

// Nothing of a faulty text is returned, not even the part that was read. `badLine` is written only
// on failure.
Json Json::parse(std::string_view text, int* badLine) {
    // Skips the byte order mark that some editors put before UTF-8 text.
    if (text.substr(0, 3) == "\xEF\xBB\xBF") text.remove_prefix(3);
    Json value;
    Reader reader(text);
    if (reader.readAll(value)) return value;
    // Counts the line breaks before the fault: after two of them, the line is 3.
    if (badLine) *badLine = 1 + int(std::count(text.data(), reader.position(), '\n'));
    return {};
}

// Booleans, null, lists and objects give `otherwise`, as does a text that isn't entirely a number.
// Integers beyond 2^53 may be rounded, so use `integer` for exact values.
double Json::number(double otherwise) const {
    double v = 0;
    switch (kind_) {
        case Kind::integer:
            return double(number_.integer);
        case Kind::decimal:
            return number_.decimal;
        case Kind::text:
            return parseNumber(Body::text(*body_), v) ? v : otherwise;
        default:
            return otherwise;
    }
}

int64_t Json::integer(int64_t otherwise) const {
    if (kind_ == Kind::integer) return number_.integer;
    if (kind_ == Kind::text) {
        // A text is first read as an integer, since a double would turn "9007199254740993" into a
        // number ending in 2. A text like "2.7" fails here and becomes 2 below.
        int64_t exact = 0;
        const std::string& t = Body::text(*body_);
        auto [end, error] = std::from_chars(t.data(), t.data() + t.size(), exact);
        if (error == std::errc() && end == t.data() + t.size()) return exact;
    }
    // NaN serves as the sign for "no number", because any other fallback could also be a real
    // value.
    double v = number(std::numeric_limits<double>::quiet_NaN());
    return std::isnan(v) ? otherwise : toInteger(v);
}

std::string Json::text(std::string otherwise) const {
    switch (kind_) {
        case Kind::integer:
            return std::to_string(number_.integer);
        case Kind::decimal:
            return decimalText(number_.decimal);
        case Kind::text:
            return Body::text(*body_);
        default:
            return otherwise;
    }
}

// Numbers count as true unless they are 0, also when written as text: "0" is false. A text like
// "yes" is neither and gives `otherwise`.
bool Json::flag(bool otherwise) const {
    if (kind_ == Kind::boolean) return number_.integer != 0;
    if (kind_ == Kind::text && Body::text(*body_) == "true") return true;
    if (kind_ == Kind::text && Body::text(*body_) == "false") return false;
    double v = number(std::numeric_limits<double>::quiet_NaN());
    return std::isnan(v) ? otherwise : v != 0;
}

// Counts items or members, including absent members. It is 0 for a text of any length.
size_t Json::size() const {
    if (!body_) return 0;
    if (kind_ == Kind::list) return Body::items(*body_).size();
    if (kind_ == Kind::object) return Body::memberTable(*body_).members.size();
    return 0;
}

// The kind is checked before the cast, as a list or a text also has a body. The reference stays
// valid until the member is erased or the object goes away.
const Json& Json::operator[](std::string_view key) const& {
    if (kind_ != Kind::object || !body_) return kAbsent;
    const Json* found = Body::memberTable(*body_).find(key);
    return found ? *found : kAbsent;
}

const Json& Json::operator[](int index) const& {
    if (index < 0 || size_t(index) >= size()) return kAbsent;
    return kind_ == Kind::list ? *Body::items(*body_)[size_t(index)] : kAbsent;
}

// Follows steps separated by dots: "items.0.name" takes the member `items`, its first item and
// that item's `name`. An empty path gives the value itself, and a step that leads nowhere makes
// the result absent.
const Json& Json::at(std::string_view path) const& {
    const Json* value = this;
    while (!path.empty()) {
        size_t cut = std::min(path.find('.'), path.size());
        std::string_view step = path.substr(0, cut);
        path.remove_prefix(std::min(cut + 1, path.size()));
        int index = 0;
        bool isIndex = std::from_chars(step.data(), step.data() + step.size(), index).ptr == step.data() + step.size();
        // Digits are an index only in a list. In an object, the step "3" looks for a member with
        // that name.
        value = value->kind_ == Kind::list && isIndex ? &(*value)[index] : &(*value)[step];
    }
    return *value;
}

// Creates the body at the first write, so empty lists and objects need no allocation. Set `kind_`
// first: everything but a list gets a member table.
Json::Body& Json::body() {
    if (!body_ && kind_ == Kind::list) body_ = std::make_shared<Body::Items>();
    else if (!body_) body_ = std::make_shared<Body::MemberTable>();
    return *body_;
}

Json& Json::ensure(std::string_view key) {
    if (kind_ != Kind::object) requireReplaceable(*this, key);
    // Must come before the change, while the old state can still be seen. The check above comes
    // first, so a refused write is not noted.
    if (watched_) Undo::noteWrite(*this, key);
    if (kind_ != Kind::object) *this = object();
    Body::MemberTable& memberTable = Body::memberTable(body());
    Json* found = memberTable.find(key);
    // A new member starts absent, and `Writer` leaves it out until something is assigned.
    return found ? *found : memberTable.add(key);
}

// `value` is a copy or was moved in, so it survives even if it came from a part that `ensure`
// replaces.
Json& Json::set(std::string_view key, Json value) & {
    ensure(key) = std::move(value);
    return *this;
}

Json& Json::addTo(std::string_view key, int64_t more) {
    // `ensure` checks only this value, not the member. Without this line, a filled list or object
    // under `key` would be replaced by a number.
    requireReplaceable((*this)[key], key);
    Json& member = ensure(key);
    member = Whole::clampedSum(member.integer(), more);
    return *this;
}

// Any value without items or members turns into a list, so a caller can push to a member that
// doesn't exist yet.
Json& Json::push(Json item) {
    if (kind_ != Kind::list) {
        requireReplaceable(*this, "a new item");
        *this = list();
    }
    Body::items(body()).emplace_back(std::move(item));
    return *this;
}

Json& Json::item(int index) {
    if (kind_ != Kind::list) throw std::out_of_range("item() needs a list");
    // A wrong index throws as well. A negative one becomes a huge `size_t`, which `at` refuses.
    return *Body::items(body()).at(size_t(index));
}

// Returns the first match or null. An item without the key has an absent value there, so searching
// for an absent value finds the first such item.
Json* Json::find(std::string_view key, const Json& value) {
    for (int i = 0; kind_ == Kind::list && i < int(size()); ++i) {
        if ((*this)[i][key] == value) return &item(i);
    }
    return nullptr;
}

void Json::erase(std::string_view key) {
    // Returns before `Undo` hears of it if there is nothing to erase.
    if (kind_ != Kind::object || !body_ || !Body::memberTable(*body_).find(key)) return;
    if (watched_) Undo::noteErase(*this, key);
    Body::memberTable(body()).erase(key);
}
void Json::sortMembers(const std::vector<std::string>& names) {
    if (kind_ == Kind::object && body_) Body::memberTable(*body_).sort(names);
}
void Json::erase(int index) {
    if (kind_ == Kind::list && index >= 0 && size_t(index) < size())
        Body::items(body()).erase(Body::items(*body_).begin() + index);
}
// Compares addresses, not contents, so `item` must point into this list; otherwise nothing
// happens. The pointer is invalid afterwards.
void Json::erase(const Json* item) {
    for (int i = 0; kind_ == Kind::list && i < int(size()); ++i) {
        if (&(*this)[i] == item) return erase(i);
    }
}

bool Json::contains(const Json& item) const { return isList() && std::ranges::find(*this, item) != end(); }

template <>
const Json::Member& Json::Each<Json::Member>::operator*() const {
    return *Body::memberTable(*container_->body_).members[index_];
}
// Goes over the values of an object without their names, where the version above gives both. The
// index isn't checked, so stop at `end()`. An empty container may have no body, but then `begin()`
// equals `end()` and this is never called.
template <>
const Json& Json::Each<Json>::operator*() const {
    return container_->isObject() ? Body::memberTable(*container_->body_).members[index_]->second
                                  : *Body::items(*container_->body_)[index_];
}
Json::Iterator Json::begin() const { return {this, 0}; }
Json::Iterator Json::end() const { return {this, size()}; }

std::string Json::dump(int indent) const {
    Body::Writer writer(indent);
    writer.write(*this);
    return writer.take();
}

bool Json::operator==(const Json& other) const {
    // Needs both comparisons: as doubles, 2^53 and 2^53 + 1 are equal, and as integers, 1.2 and
    // 1.9 are. An integer and a decimal value can be compared in this way.
    if (isNumber() && other.isNumber()) return number() == other.number() && integer() == other.integer();
    // Copies of a text share their body, so they are equal without comparing characters.
    if (body_ && body_ == other.body_ && kind_ == other.kind_) return true;
    if (size() == 0 && other.size() == 0 && isList() && other.isList()) return true;
    if (kind_ != other.kind_ || size() != other.size()) return false;
    if (kind_ == Kind::boolean) return number_.integer == other.number_.integer;
    if (kind_ == Kind::text) return Body::text(*body_) == Body::text(*other.body_);
    for (size_t i = 0; kind_ == Kind::object && i < size(); ++i) {  // equal objects mostly have the same order
        const Member& mine = *Body::memberTable(*body_).members[i];
        const Member& theirs = *Body::memberTable(*other.body_).members[i];
        // Searches by name only where the names at this position differ, so {"a":1,"b":2} also
        // equals {"b":2,"a":1}.
        if (!(mine.second == (mine.first == theirs.first ? theirs.second : other[mine.first]))) return false;
    }
    for (size_t i = 0; kind_ == Kind::list && i < size(); ++i) {
        if (!((*this)[int(i)] == other[int(i)])) return false;
    }
    // Two nulls or two absent values also end here, having no content to compare. Null and absent
    // differ in kind and are not equal.
    return true;
}
