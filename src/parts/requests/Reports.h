#pragma once
// Reports each step of finding and connecting the servers, so that connection problems can be traced.

#include "engine/io/Json.h"

namespace AM {
enum class ConnectReport { game = 1, chat, fight, noAddress };
void reportConnectSocketInfo(ConnectReport reportType, const Json& info, bool isConnect = true);
}  // namespace AM
