#pragma once
// The tasks of the families' event: a lantern each, and what a player may do with one.

#include "src/app/Player/FamilyEvent.h"

class Node;

namespace ZdyTasks {
void showCell(Node* cell, const FamilyZdyTaskVO& task, Node* screen);  // a tap opens it over the screen
void buyAccept();  // one more task may be accepted; not while the event is over
}  // namespace ZdyTasks
