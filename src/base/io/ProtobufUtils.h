#pragma once
// Converts socket messages between JSON and the protocol-buffer format of proto/cs.proto. Loading the schema takes a
// while, so that happens after the first screens, or when a message first needs it.

#include <string>

#include "engine/io/Json.h"

namespace ProtobufUtils {
// The names in the schema: "cs.LoginIn", "cs.LoginInReq", "cs.LoginInResp". Empty if it doesn't have the message.
void importProtocol(const std::string& file = "proto/cs.proto");
std::string getProtocolById(int msgId);
std::string getReqProtocol(int msgId);
std::string getRespProtocol(int msgId);
bool encode(const std::string& messageName, const Json& record, std::string& bytes);
Json decode(const std::string& messageName, const std::string& bytes);  // absent if the bytes can't be decoded
}  // namespace ProtobufUtils
