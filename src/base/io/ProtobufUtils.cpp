/*
 * Keeps one schema and a map from message ids to names, both filled by importProtocol. An id
 * lookup loads them if the map is empty. encode and decode don't, so before any successful import
 * encode returns false, and decode gives an absent value unless the bytes are empty.
 */
#include "src/base/io/ProtobufUtils.h"

#include <map>

#include "engine/base/Log.h"
#include "engine/io/Fallback.h"
#include "engine/io/Files.h"
#include "engine/io/Schema.h"

namespace {
constexpr size_t kPrefix = 3;  // the values are named "ID_LoginIn"
std::shared_ptr<Schema> schema;
std::map<int, std::string> names;
}  // namespace

namespace ProtobufUtils {
void importProtocol(const std::string& file) {
    std::string error = "missing";
    std::shared_ptr<Schema> found;
    // Tries the file, then one fallback after another, until one parses. If none does, the
    // previous schema and names stay in use.
    for (std::string path = Files::fullPath(file); !path.empty(); path = Files::fallbackFor(path)) {
        if ((found = Schema::parse(Files::read(path).value_or(""), &error))) break;
    }
    if (!found) return Log::warnOnce(file, file + ": " + error);
    schema = std::move(found);
    names.clear();
    const Json enums = schema->enums();
    for (const Json& values : enums) {
        for (const auto& [name, number] : values.members()) {
            // "ID_LoginIn" becomes "cs.LoginIn". Names of three characters or fewer are skipped,
            // and if two enums share a number, the one read later wins.
            if (name.size() > kPrefix) names[int(number.integer())] = "cs." + name.substr(kPrefix);
        }
    }
}

std::string getProtocolById(int msgId) {
    if (names.empty()) importProtocol();
    auto found = names.find(msgId);
    return found == names.end() ? "" : found->second;
}
std::string getReqProtocol(int msgId) {
    std::string name = getProtocolById(msgId);
    return name.empty() ? name : name + "Req";
}
std::string getRespProtocol(int msgId) {
    std::string name = getProtocolById(msgId);
    return name.empty() ? name : name + "Resp";
}

bool encode(const std::string& messageName, const Json& record, std::string& bytes) {
    return schema && schema->encode(messageName, record, bytes);
}
Json decode(const std::string& messageName, const std::string& bytes) {
    // A protocol-buffer message without any set fields takes zero bytes, so empty input is a
    // valid, empty message.
    if (bytes.empty()) return Json::object();
    return schema ? schema->decode(messageName, bytes) : Json();
}
}  // namespace ProtobufUtils
