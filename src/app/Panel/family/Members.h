#pragma once
// A member of the family in a row. Each list adds its own buttons.

#include "src/app/Player/FamilyRecords.h"
#include "src/ui_extends/ByName.h"

void showMember(const ByName& row, const FamilyMemberVO& member, bool mayDismiss = false);

// Asks with two ways out, and a third.
void askFamily(const std::string& markup, std::function<void()> agreed);
