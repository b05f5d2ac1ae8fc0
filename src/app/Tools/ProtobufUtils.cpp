/*
 * Translates between message ids and protobuf message names, and encodes and decodes records by a
 * schema read from a file. importProtocol fills both the schema and the table of names; the name
 * lookups call it themselves when the table is empty, while encode and decode need it to have run.
 */
#include "src/app/Tools/ProtobufUtils.h"

#include <map>

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Schema.h"

namespace {
constexpr size_t kPrefix = 3;  // the values are named "ID_LoginIn"
std::shared_ptr<Schema> schema;
std::map<int, std::string> names;
}  // namespace

namespace ProtobufUtils {
void importProtocol(const std::string& file) {
    auto text = Files::read(file);
    std::string error = "missing";
    if (text) schema = Schema::parse(*text, &error);
    if (!schema) return Log::warnOnce(file, file + ": " + error);
    names.clear();
    const Json enums = schema->enums();
    for (const Json& values : enums) {
        for (const auto& [name, number] : values.members()) {
            // "ID_LoginIn" becomes "cs.LoginIn", to which the lookups below add "Req" or "Resp".
            // Shorter names have nothing behind the prefix and are left out.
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
    // An unknown id stays an empty name, so callers can tell it from a real message.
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
    // A protobuf message with only default values takes no bytes, so this is a valid empty record
    // and not a failure.
    if (bytes.empty()) return Json::object();
    return schema ? schema->decode(messageName, bytes) : Json();
}
}  // namespace ProtobufUtils
