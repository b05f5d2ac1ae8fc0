#pragma once
// Shared by the screens about the tasks of the families' event. Each task is shown as a lantern. FamilyZdyTaskDetail
// shows the details of one.

#include "src/features/family/FamilyEvent.h"
#include "src/parts/widgets/ByName.h"

namespace ZdyTasks {
std::string lantern(const FamilyZdyTaskVO& task);  // the task's picture; its colour shows the quality
// Shows who does the task, and the progress.
void showAcceptor(const ByName& view, const FamilyZdyTaskVO& task);
void buyExtraTask();  // offers to accept one more task, for diamonds
}  // namespace ZdyTasks
