#pragma once
// PD: the family that the player is in, and FM: whether its season runs.

#include <string>

namespace PD {
void setOwnFamilyId(const std::string& id);  // "": none
const std::string& getOwnFamilyId();
bool ownFamily();
}  // namespace PD

namespace FM {
// Asks for the season again and again while the player is in the family; "": no longer.
void reqfamilySession(const std::string& familyId);
}  // namespace FM
