#pragma once
// Socket messages in protocol-buffer form, by the schema in proto/cs.proto. It is read when first needed, since that
// takes a while.

#include <string>

#include "engine/io/Json.h"

namespace ProtobufUtils {
void importProtocol(const std::string& file = "proto/cs.proto");
std::string getProtocolById(int msgId);  // "cs.LoginIn"; "" for an id without an entry, as below
std::string getReqProtocol(int msgId);
std::string getRespProtocol(int msgId);
bool encode(const std::string& messageName, const Json& record, std::string& bytes);
Json decode(const std::string& messageName, const std::string& bytes);  // absent when it does not decode
}  // namespace ProtobufUtils
