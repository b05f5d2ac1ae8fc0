#include "server/Requests.h"

#include <stdexcept>

namespace {
constexpr int kDeepest = 64;

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

void readForm(std::string_view form, ordered& into) {
    while (!form.empty()) {
        // The public parameters travel last and as they are: their text holds "&", "=" and "+" of its own.
        constexpr std::string_view kRaw = "publicParams={";
        if (form.substr(0, kRaw.size()) == kRaw) {
            into["publicParams"] = std::string(form.substr(kRaw.size() - 1));
            return;
        }
        std::string_view pair = form.substr(0, form.find('&'));
        form.remove_prefix(std::min(form.size(), pair.size() + 1));
        size_t equals = pair.find('=');
        if (equals == std::string_view::npos || equals == 0) continue;
        into[urlDecoded(pair.substr(0, equals))] = urlDecoded(pair.substr(equals + 1));
    }
}

std::string firstOf(const ordered& object, std::initializer_list<const char*> keys) {
    for (const char* key : keys)
        if (std::string text = textOf(object, key); !text.empty()) return text;
    return {};
}

Caller callerIn(const ordered& publicParams) {
    return {firstOf(publicParams, {"ttaccid", "accid"}), firstOf(publicParams, {"login_token", "lt"})};
}

ordered publicParamsOf(const ordered& params) {
    auto found = params.find("publicParams");
    if (found == params.end()) return {};
    return found->is_string() ? parseJson(found->get_ref<const std::string&>()) : *found;
}
}  // namespace

ordered parseJson(std::string_view text) {
    // Writing JSON out again is recursive, so what is nested without end must not come in.
    auto shallow = [](int depth, ordered::parse_event_t, ordered&) {
        if (depth > kDeepest) throw std::length_error("nested too deeply");
        return true;
    };
    try {
        return ordered::parse(text, shallow);
    } catch (const std::exception&) {
        return ordered(ordered::value_t::discarded);
    }
}

std::string toText(const ordered& json, int indent) {
    return json.dump(indent, ' ', false, ordered::error_handler_t::replace);
}

std::string urlDecoded(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        int high = text[i] == '%' && i + 2 < text.size() ? hexDigit(text[i + 1]) : -1;
        int low = high >= 0 ? hexDigit(text[i + 2]) : -1;
        if (low >= 0) {
            out += char(high * 16 + low);
            i += 2;
        } else {
            out += text[i] == '+' ? ' ' : text[i];
        }
    }
    return out;
}

ordered readParams(std::string_view query, std::string_view body) {
    ordered params = ordered::object();
    readForm(query, params);
    size_t start = body.find_first_not_of(" \t\r\n");
    if (start == std::string_view::npos) return params;
    if (body[start] != '{' && body[start] != '[') {
        readForm(body, params);
        return params;
    }
    ordered sent = parseJson(body);
    if (sent.is_object()) params.update(sent);
    return sent.is_object() ? params : sent;
}

std::string textOf(const ordered& object, const char* key) {
    if (!object.is_object()) return {};
    auto found = object.find(key);
    if (found == object.end()) return {};
    if (found->is_string()) return found->get<std::string>();
    return found->is_number() ? found->dump() : std::string();
}

Caller callerOf(const ordered& params) {
    ordered publicParams = publicParamsOf(params);
    return callerIn(publicParams.is_object() ? publicParams : params);
}

Caller callerOfLogin(const ordered& body) {
    ordered known = publicParamsOf(body);
    if (!known.is_object()) known = ordered::object();
    if (auto list = body.find("parameter"); list != body.end() && list->is_array())
        for (auto& entry : *list) {
            if (std::string name = textOf(entry, "name"); !name.empty()) known[name] = textOf(entry, "info");
        }
    return {firstOf(body, {"accId", "accid"}), callerIn(known).token};
}
