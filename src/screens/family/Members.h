#pragma once
// Shows a family member in a row of a list. Each list adds its own buttons to the row.

#include "src/features/family/FamilyRecords.h"
#include "src/parts/widgets/ByName.h"

// `canDismiss`: the member's profile gets a button to dismiss them from the family.
void showMember(const ByName& row, const FamilyMemberVO& member, bool canDismiss = false);

// Asks the player to confirm an action, in a dialog with markup. `onConfirm` is called only if the player agrees.
void confirmFamilyAction(const std::string& markup, std::function<void()> onConfirm);
