#pragma once
// How the hub's files bind their handlers to the root view. Inside MainAssist*.cpp only.

#include <initializer_list>

#include "engine/io/Json.h"

struct MessageHandler {
    int message;
    void (*handle)(const Json& body);
    const char* note = nullptr;  // with one, the message goes to the debug log
};
void hear(std::initializer_list<MessageHandler> handlers);  // a text that does not decode reaches no handler

void hearLogin();
void hearErrors();
void hearTeams();
void hearTimeAway();
void hearSwitches();
void hearChat();
void hearFightServer();
