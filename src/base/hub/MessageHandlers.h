#pragma once
// Registers functions that handle messages of the game, chat and match servers, whatever screen is open.

#include <initializer_list>

#include "engine/io/Json.h"

struct MessageHandler {
    int message;
    void (*handle)(const Json& body);
    const char* note = nullptr;  // if set, the debug log shows the message under this title
};
// The handlers stay registered for the whole run. They don't get messages that can't be parsed.
void registerHandlers(std::initializer_list<MessageHandler> handlers);
