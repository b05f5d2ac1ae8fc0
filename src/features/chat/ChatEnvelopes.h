#pragma once
// ChatHistory: what the player knows of the red envelopes in the chat. An entry carries its own state (`over`); here is what
// outlives it: the states that were learned, kept on disk, and the queue of those that wait to be opened.

#include <string>

#include "src/player/ChatEntry.h"

namespace ChatHistory {
struct EnvelopeState {
    enum : int { open, grabbed, allTaken, expired };  // as in ChatEntry::over; grabbed: by the player, others still can
};
int checkRedEnvelopeState(const std::string& envelopeId);
void updateRedEnvelopeStateListToFile(const std::string& envelopeId, int state);
void setRedEnvelopeState(int channel, const std::string& id, const std::string& envelopeId, int state);  // and shows it

// --- Those that wait, by conversation: the first that came is the first
void recordNewRedEnvelope(int channel, const std::string& id, const ChatEntry& entry);  // unless it can't be opened
int getNewRedEnvelopeCount(int channel, const std::string& id = {});  // without an id: of all conversations
const ChatEntry* nextRedEnvelope(int channel, const std::string& id);
void removeNewRedEnvelope(int channel, const std::string& id, const std::string& envelopeId);
void removeAllRedEnvelopeById(int channel, const std::string& id);

// --- What the server knows
void confirmRedEnvelope(const std::string& envelopeId, bool again = false);  // that a friend's has arrived
void reqNeedCheckRedEnvelopeConfirmList();  // those that friends have sent while the player was away
void checkServerRedEnveloperState();        // which of the whole server's are still open; once an hour

void openRedEnvelopeFiles(const std::string& folder);  // of the account that has logged in
}  // namespace ChatHistory
