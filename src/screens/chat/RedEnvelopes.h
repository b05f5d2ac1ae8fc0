#pragma once
// Grabbing shares of the red envelopes in the chat. The windows stand in `layer`.

#include "src/player/ChatEntry.h"

class Node;

// Asks the server for the share and shows what came of it. The envelope stands in this conversation.
void openRedEnvelope(Node* layer, int channel, const std::string& id, const ChatEntry& entry);
// All that wait in this conversation, one after the other.
void autoOpenRedEnvelope(Node* layer, int channel, const std::string& id);
