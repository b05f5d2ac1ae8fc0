#pragma once
// Takes shares of the red envelopes in the chat. `layer` is the parent of the windows. `channel` and `id` name the
// conversation with the envelope.

#include "src/player/ChatEntry.h"

class Node;

// Asks the server for a share and shows the result.
void openRedEnvelope(Node* layer, int channel, const std::string& id, const ChatEntry& entry);
// Opens the unopened envelopes of the conversation, one after the other.
void autoOpenRedEnvelope(Node* layer, int channel, const std::string& id);
