#pragma once
// Converts socket messages between JSON and the protocol-buffer format of proto/cs.proto. That schema is loaded when it
// is first needed, since it takes a while.

#include <string>

#include "engine/io/Json.h"

namespace ProtobufUtils {
void importProtocol(const std::string& file = "proto/cs.proto");
// These return "cs.LoginIn", "cs.LoginInReq" and "cs.LoginInResp", for example, or an empty text for an unknown id.
std::string getProtocolById(int msgId);
std::string getReqProtocol(int msgId);
std::string getRespProtocol(int msgId);
bool encode(const std::string& messageName, const Json& record, std::string& bytes);
Json decode(const std::string& messageName, const std::string& bytes);  // absent if the bytes can't be decoded
}  // namespace ProtobufUtils
