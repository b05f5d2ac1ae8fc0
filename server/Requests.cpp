/*
 * Turns the bytes of requests and logins into Json parameters and finds the caller in them.
 * `readParams` merges query and body, where `readForm` splits forms and `urlDecoded` decodes names
 * and values. `callerOf` and `callerOfLogin` look into `publicParams`, which `publicParamsOf`
 * parses if it is still text.
 */
#include "server/Requests.h"

#include <sstream>

namespace {
int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

void readForm(std::string_view form, Json& into) {
    while (!form.empty()) {
        // `publicParams` comes last and is not encoded, so it can contain "&", "=" and "+".
        constexpr std::string_view kRaw = "publicParams={";
        if (form.substr(0, kRaw.size()) == kRaw) {
            // Cuts one character less than `kRaw` has, so that the value keeps its "{".
            into.set("publicParams", std::string(form.substr(kRaw.size() - 1)));
            return;
        }
        std::string_view pair = form.substr(0, form.find('&'));
        // The last pair has no "&" after it: with "a=1" left, this removes 3 characters, not 4.
        form.remove_prefix(std::min(form.size(), pair.size() + 1));
        size_t equals = pair.find('=');
        if (equals == std::string_view::npos || equals == 0) continue;
        into.set(urlDecoded(pair.substr(0, equals)), urlDecoded(pair.substr(equals + 1)));
    }
}

// An empty text counts as absent, so the next key gets its turn.
std::string firstOf(const Json& object, std::initializer_list<const char*> keys) {
    for (const char* key : keys)
        if (std::string text = object[key].text(); !text.empty()) return text;
    return {};
}

Caller callerIn(const Json& publicParams) {
    return {firstOf(publicParams, {"ttaccid", "accid"}), firstOf(publicParams, {"login_token", "lt"}),
            firstOf(publicParams, {"nickname"})};
}

Json publicParamsOf(const Json& params) {
    const Json& value = params["publicParams"];
    return value.isText() ? Json::parse(value.text()) : value;
}
}  // namespace

std::string urlDecoded(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        // Both digits must exist. "%41" gives 4 * 16 + 1 = 65, an "A", while "%4" and "%4G" stay
        // as they are.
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

Json readParams(std::string_view query, std::string_view body) {
    Json params = Json::object();
    readForm(query, params);
    size_t start = body.find_first_not_of(" \t\r\n");
    if (start == std::string_view::npos) return params;
    if (body[start] != '{' && body[start] != '[') {
        readForm(body, params);
        return params;
    }
    Json sent = Json::parse(body);
    // A list gets this far too but has no names, so it counts as unreadable, and the parameters of
    // the query are dropped with it.
    if (!sent.isObject()) return {};
    if (params.empty()) return sent;
    for (const auto& [name, value] : sent.members()) params.set(name, value);
    return params;
}

Caller callerOf(const Json& params) {
    const Json& publicParams = params["publicParams"];
    if (publicParams.isObject()) return callerIn(publicParams);  // avoids the copy that `publicParamsOf` makes
    const Json parsed = publicParamsOf(params);
    return callerIn(parsed.isObject() ? parsed : params);
}

Caller callerOfLogin(const Json& body) {
    Json publicParams = publicParamsOf(body);
    if (!publicParams.isObject()) publicParams = Json::object();
    // Entries of the list replace fields of the same name in `publicParams`.
    for (const Json& entry : body["parameter"])
        if (std::string name = entry["name"].text(); !name.empty()) publicParams.set(name, entry["info"].text());
    return {firstOf(body, {"accId", "accid"}), callerIn(publicParams).token};
}

std::vector<std::string> splitIds(const Json& text) {
    std::vector<std::string> ids;
    std::istringstream rest(text.text());
    // "1,,2" gives three ids, the middle one empty, and "1,2," gives two.
    for (std::string id; ids.size() < kMaxIds && std::getline(rest, id, ',');) ids.push_back(id);
    return ids;
}
