#pragma once
// How messages of the game, chat and fight servers reach their handlers, whatever screen is open.

#include <initializer_list>

#include "engine/io/Json.h"

struct MessageHandler {
    int message;
    void (*handle)(const Json& body);
    const char* note = nullptr;  // with one, the message goes to the debug log
};
// Binds them to the root view, for the run. A text that does not decode reaches no handler.
void registerHandlers(std::initializer_list<MessageHandler> handlers);
