#pragma once
// Shared by the family's lists: a member's row, and a confirmation.

#include "src/features/family/FamilyRecords.h"
#include "src/parts/widgets/ByName.h"

// `canDismiss`: the member's profile has a button to dismiss them.
void showMember(const ByName& row, const FamilyMemberVO& member, bool canDismiss = false);

// `onConfirm` is called only if the player agrees.
void confirmFamilyAction(const std::string& markup, std::function<void()> onConfirm);
