#pragma once
// Being tracked by adverts: iOS asks the player, and an event rewards the consent. Other phones know no such thing.

namespace AM {
void getTrackAuthorizedStatus();     // answered as UPDATE_TRACK_STATUS
void reqTrackAuthorizedData();       // what the event offers
void reqAuditTrackAuthorizedData();  // the phone's own question, for the store's reviewers
void getTrackAuthorizedRewards();
}  // namespace AM
