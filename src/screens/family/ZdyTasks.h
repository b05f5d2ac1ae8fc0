#pragma once
// The tasks of the families' event: a lantern each, and what a player may do with one. FamilyZdyTaskDetail shows one.

#include "src/features/family/FamilyEvent.h"
#include "src/parts/widgets/ByName.h"

namespace ZdyTasks {
std::string lantern(const FamilyZdyTaskVO& task);                  // its picture, in the colour of the quality
void showAcceptor(const ByName& at, const FamilyZdyTaskVO& task);  // who does it, and how far it is
void buyExtraTask();  // one more task may be accepted; not while the event is over
}  // namespace ZdyTasks
