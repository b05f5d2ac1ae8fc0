#include "native/JsonRepair.h"

#include "engine/io/Json.h"

namespace {
class JsonRepairer {
public:
    explicit JsonRepairer(std::string_view text) : text_(text) {}

    std::string repaired() {
        at_ = std::min(text_.find_first_of("{["), text_.size());
        int depth = 0;
        while (at_ < text_.size()) {
            const char c = text_[at_++];
            if (c == '"' || c == '\'') {
                takeText(c);
            } else if (c != ',' || !closesNext()) {
                out_ += uint8_t(c) < ' ' ? ' ' : c;
            }
            if (c == '{' || c == '[') ++depth;
            if ((c == '}' || c == ']') && --depth == 0) break;
        }
        return std::move(out_);
    }

private:
    bool closesNext() const {
        const size_t next = text_.find_first_not_of(" \t\r\n", at_);
        return next != text_.npos && (text_[next] == '}' || text_[next] == ']');
    }

    void takeText(char quote) {
        out_ += '"';
        while (at_ < text_.size() && text_[at_] != quote) {
            const char c = text_[at_++];
            if (c == '\\' && at_ < text_.size()) takeEscape(text_[at_++]);
            else if (c == '"') out_ += "\\\"";
            else if (uint8_t(c) < ' ') takeControl(c);
            else out_ += c;
        }
        ++at_;
        out_ += '"';
    }

    void takeEscape(char c) {
        if (std::string_view("\"\\/bfnrtu").find(c) == std::string_view::npos) {
            if (c != '\'') out_ += "\\\\";
        } else {
            out_ += '\\';
        }
        out_ += c;
    }

    void takeControl(char c) {
        const std::string written = Json(std::string(1, c)).dump();
        out_.append(written, 1, written.size() - 2);
    }

    std::string_view text_;
    std::string out_;
    size_t at_ = 0;
};
}  // namespace

std::string repairedJson(const std::string& reply) {
    if (Json::parse(reply).exists()) return reply;
    std::string mended = JsonRepairer(reply).repaired();
    return Json::parse(mended).exists() ? mended : reply;
}
