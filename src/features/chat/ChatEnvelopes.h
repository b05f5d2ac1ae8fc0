#pragma once
// Tracks the red envelopes in the chat: their known states, which are kept on disk, and a queue of unopened envelopes
// for each conversation. A ChatEntry also holds its envelope's state (`over`).

#include <string>

#include "src/player/ChatEntry.h"

namespace ChatHistory {
struct EnvelopeState {
    // Values of ChatEntry::over. `grabbed`: the player has a share, others can still get one.
    enum : int { open, grabbed, allTaken, expired };
};
int checkRedEnvelopeState(const std::string& envelopeId);
void updateRedEnvelopeStateListToFile(const std::string& envelopeId, int state);
// Updates the entry on the screen, and stores the state.
void setRedEnvelopeState(int channel, const std::string& id, const std::string& envelopeId, int state);

// --- Unopened envelopes, a queue for each conversation
// Ignores envelopes that the player can't open.
void recordNewRedEnvelope(int channel, const std::string& id, const ChatEntry& entry);
int getNewRedEnvelopeCount(int channel, const std::string& id = {});   // empty id: all of the channel
const ChatEntry* nextRedEnvelope(int channel, const std::string& id);  // null if there is none
void removeNewRedEnvelope(int channel, const std::string& id, const std::string& envelopeId);
void removeAllRedEnvelopeById(int channel, const std::string& id);

// --- Requests to the server
// Reports that a friend's envelope has arrived. `reportAgain`: even if that was reported before.
void confirmRedEnvelope(const std::string& envelopeId, bool reportAgain = false);
void reqNeedCheckRedEnvelopeConfirmList();  // loads what friends sent while the player was away
void checkServerRedEnveloperState();        // asks which envelopes for everybody are still open; at most once an hour

void openRedEnvelopeFiles(const std::string& folder);  // loads the files of the logged-in account
}  // namespace ChatHistory
