// Masks secrets in log lines. It goes through the words of a text once. If a word is the name of a secret field, the
// value beside it is masked. The text may be JSON, JSON inside the texts of JSON (where quotes are escaped once more
// for each level), a form, an address or a printed table.

#include <array>

#include "engine/base/Log.h"

namespace {
constexpr std::string_view kMask = "***";
constexpr std::string_view kSecrets[] = {"login_token", "lt",           "tsid",          "token",
                                         "publicParam", "publicParams", "open_password", "mobile_num"};

constexpr std::array<bool, 256> characterSet(std::string_view others) {
    std::array<bool, 256> set{};
    for (int c = 0; c < 128; ++c) set[c] = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    for (const char c : others) set[uint8_t(c)] = true;
    return set;
}
constexpr auto kIsWordCharacter = characterSet("_");
constexpr auto kIsTokenCharacter = characterSet("_+/=-.~%:|");  // characters of a token in a form or an address

class Masker {
public:
    Masker(std::string_view text, std::string_view extraKeys) : text_(text), extra_(extraKeys) {}

    std::string masked() {
        for (size_t at = 0; at < text_.size();) {
            for (; at < text_.size() && !kIsWordCharacter[uint8_t(text_[at])]; ++at) {
                if (text_[at] == '{') valueFields_.clear();
                if (text_[at] == '}') isSecretNamed_ = false;
            }
            size_t begin = at;
            while (at < text_.size() && kIsWordCharacter[uint8_t(text_[at])]) ++at;
            // Skip the hex digits of a percent-encoded character.
            if (begin > 0 && text_[begin - 1] == '%') begin = std::min(begin + 2, at);
            const std::string_view word = text_.substr(begin, at - begin);
            const bool extra = !extra_.empty() && isExtra(word);
            const bool isValueField = !extra && (word.ends_with("info") || word.ends_with("value"));
            if (isValueField && !isSecretNamed_) valueFields_.push_back(at);
            else if (isValueField) hideValueField(at);
            else if (extra || isSecret(word)) at = hide(at, extra);
        }
        return withoutSecrets();
    }

private:
    struct Range {
        size_t begin = 0, end = 0;
    };

    static bool isSecret(std::string_view word) {
        return std::find(std::begin(kSecrets), std::end(kSecrets), word) != std::end(kSecrets);
    }

    bool isExtra(std::string_view word) const {
        for (size_t at = extra_.find(word); !word.empty() && at != extra_.npos; at = extra_.find(word, at + 1)) {
            const size_t end = at + word.size();
            if ((at == 0 || extra_[at - 1] == ' ') && (end == extra_.size() || extra_[end] == ' ')) return true;
        }
        return false;
    }

    char at(size_t i) const { return i < text_.size() ? text_[i] : '\0'; }
    bool hasAt(size_t i, std::string_view expected) const {
        return i <= text_.size() && text_.substr(i, expected.size()) == expected;
    }
    size_t countSlashes(size_t i) const {
        return std::min(text_.find_first_not_of('\\', i), text_.size()) - std::min(i, text_.size());
    }
    size_t afterBlanks(size_t i) const {
        while (at(i) == ' ' || at(i) == '\t') ++i;
        return i;
    }

    // Hides the value of the field whose name ends at `end`. Returns where to continue. A value field (see
    // `hideValueFields`) has no value fields of its own.
    size_t hide(size_t end, bool isExtraKey, bool isValueField = false) {
        if (hasAt(end, "%22%3A%22") || hasAt(end, "%22%3a%22")) {
            const size_t value = end + std::string_view("%22%3A%22").size();
            return hideRange(value, text_.find("%22", value));
        }
        size_t next = end;
        const size_t level = countSlashes(next);
        const bool quoted = at(next + level) == '"';
        if (quoted) next += level + 1;
        if (at(next) == ']') ++next;
        next = afterBlanks(next);
        if (at(next) == ':' || at(next) == '=') return hideValue(afterBlanks(next + 1), at(next) == '=', isExtraKey);
        if (quoted && !isValueField) hideValueFields(isExtraKey);
        return end;
    }

    size_t hideValue(size_t value, bool form, bool isExtraKey) {
        const size_t level = countSlashes(value);
        if (at(value + level) == '"') return hideRange(value + level + 1, textEnd(value + level + 1, level));
        if (at(value) == '{' || at(value) == '[') return hideRange(value, bracketEnd(value));
        size_t end = value;
        if (isExtraKey && form) end = std::min(text_.find_first_of("&\"\\\r\n", value), text_.size());
        else if (isExtraKey || form || !std::isdigit(uint8_t(at(value)))) {
            while (kIsTokenCharacter[uint8_t(at(end))]) ++end;
        }
        const std::string_view plain = text_.substr(std::min(value, text_.size()), end - value);
        return plain == "null" || plain == "true" || plain == "false" ? end : hideRange(value, end);
    }

    // In {"name": "lt", "info": "..."}, the name of the secret is itself a value. The secret is in the value field
    // (`info` or `value`) beside it, before or after the name. Each value field is searched only once, because
    // strangers may send thousands of such names.
    void hideValueFields(bool isExtraKey) {
        isExtraKeyNamed_ = isExtraKey || (isSecretNamed_ && isExtraKeyNamed_);
        isSecretNamed_ = true;
        for (const size_t field : std::exchange(valueFields_, {})) hideValueField(field);
    }
    void hideValueField(size_t end) {
        if (end >= hiddenFieldsEnd_) hiddenFieldsEnd_ = hide(end, isExtraKeyNamed_, true);
    }

    // Returns the position of the closing quote of a text whose opening quote has `level` backslashes before it.
    size_t textEnd(size_t i, size_t level) const {
        while (i < text_.size()) {
            const size_t run = countSlashes(i);
            if (at(i + run) == '"' && run % (2 * (level + 1)) == level) return i + run - level;
            i += run + 1;
        }
        return text_.size();
    }

    size_t bracketEnd(size_t i) const {
        int depth = 0;
        while (i < text_.size()) {
            const size_t run = countSlashes(i);
            const char c = at(i += run);
            ++i;
            if (c == '"') i = textEnd(i, run) + run + 1;
            if (c == '{' || c == '[') ++depth;
            if ((c == '}' || c == ']') && --depth == 0) return i;
        }
        return text_.size();
    }

    size_t hideRange(size_t begin, size_t end) {
        end = std::min(end, text_.size());
        if (begin < end) hidden_.push_back({begin, end});
        return end;
    }

    std::string withoutSecrets() {
        std::sort(hidden_.begin(), hidden_.end(), [](Range a, Range b) { return a.begin < b.begin; });
        std::string out;
        size_t copied = 0;
        for (const Range& secret : hidden_) {
            if (secret.begin >= copied) out.append(text_, copied, secret.begin - copied).append(kMask);
            copied = std::max(copied, secret.end);
        }
        return out.append(text_.substr(copied));
    }

    std::string_view text_, extra_;
    std::vector<Range> hidden_;
    std::vector<size_t> valueFields_;  // ends of the value fields' names since the last "{"
    bool isSecretNamed_ = false;       // since the last "}", a value was the name of a secret
    bool isExtraKeyNamed_ = false;
    size_t hiddenFieldsEnd_ = 0;  // end of the last value field that was hidden
};
}  // namespace

namespace Log {
std::string masked(std::string_view text, std::string_view extraKeys) { return Masker(text, extraKeys).masked(); }
}  // namespace Log
