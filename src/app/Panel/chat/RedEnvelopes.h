#pragma once
// Grabbing a share of a red envelope in the chat.

#include "src/app/Player/ChatEntry.h"

class Node;

// Asks the server for the share and shows in `layer` what came of it. The envelope stands in this conversation.
void openRedEnvelope(Node* layer, int channel, const std::string& id, const ChatEntry& entry);
