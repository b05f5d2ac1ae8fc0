#pragma once
// A member of the family in a row. Each list adds its own buttons.

#include "src/features/family/FamilyRecords.h"
#include "src/parts/widgets/ByName.h"

void showMember(const ByName& row, const FamilyMemberVO& member, bool mayDismiss = false);

// Asks with two ways out, and a third.
void confirmFamilyAction(const std::string& markup, std::function<void()> agreed);
