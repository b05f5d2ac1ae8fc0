#pragma once
// The player's consent to tracking by ads. iOS asks for it, and an event rewards it. Android needs no consent.

namespace AM {
void getTrackAuthorizedStatus();     // dispatches UPDATE_TRACK_STATUS when the phone has answered
void reqTrackAuthorizedData();       // loads the event's reward
void reqAuditTrackAuthorizedData();  // shows the phone's own question, for the review of the app store
void getTrackAuthorizedRewards();
}  // namespace AM
