/*
 * Returns a reply as it is if it parses; otherwise rewrites it in one pass and keeps the result
 * only if that parses. Outside strings, the repairer drops commas before closing brackets; inside
 * them, it mends quotes, escapes and control characters. Its output is moved out at the end, so an
 * object serves for one call.
 */
#include "native/JsonRepair.h"

#include "engine/io/Json.h"

namespace {
// Copies a text and repairs what a JSON reader would refuse.
class JsonRepairer {
public:
    explicit JsonRepairer(std::string_view text) : text_(text) {}

    // Returns only the first value of the text, without any characters before and after it.
    std::string repaired() {
        at_ = std::min(text_.find_first_of("{["), text_.size());
        int depth = 0;
        while (at_ < text_.size()) {
            const char c = text_[at_++];
            if (c == '"' || c == '\'') {
                repairString(c);
            } else if (c != ',' || !isBeforeClosingBracket()) {
                // Without the cast, the bytes of UTF-8 letters would be negative where `char` is
                // signed, and would turn into spaces.
                out_ += uint8_t(c) < ' ' ? ' ' : c;
            }
            if (c == '{' || c == '[') ++depth;
            if ((c == '}' || c == ']') && --depth == 0) break;
        }
        return std::move(out_);
    }

private:
    bool isBeforeClosingBracket() const {
        // `at_` is already past the comma. [1, ] loses its comma, but [1,,] loses just the second
        // one and still fails to parse.
        const size_t next = text_.find_first_not_of(" \t\r\n", at_);
        return next != text_.npos && (text_[next] == '}' || text_[next] == ']');
    }

    void repairString(char quote) {
        out_ += '"';
        while (at_ < text_.size() && text_[at_] != quote) {
            const char c = text_[at_++];
            if (c == '\\' && at_ < text_.size()) repairEscape(text_[at_++]);
            else if (c == '"') out_ += "\\\"";
            else if (uint8_t(c) < ' ') escapeControl(c);
            else out_ += c;
        }
        ++at_;
        out_ += '"';
    }

    void repairEscape(char c) {
        // \n stays, \' becomes a plain quote, and \d becomes \\d, which keeps the backslash as a
        // character.
        if (std::string_view("\"\\/bfnrtu").find(c) == std::string_view::npos) {
            if (c != '\'') out_ += "\\\\";
        } else {
            out_ += '\\';
        }
        out_ += c;
    }

    void escapeControl(char c) {
        const std::string escaped = Json(std::string(1, c)).dump();
        // A line break is dumped as \n between double quotes, four characters in all; the middle
        // two are kept.
        out_.append(escaped, 1, escaped.size() - 2);
    }

    std::string_view text_;
    std::string out_;
    size_t at_ = 0;
};
}  // namespace

std::string repairedJson(const std::string& reply) {
    if (Json::parse(reply).exists()) return reply;
    std::string repaired = JsonRepairer(reply).repaired();
    return Json::parse(repaired).exists() ? repaired : reply;
}
