#pragma once
// The ladder of a run in the divination house. It looks like a snake: its head is at the current level, and its body at
// the levels below.

#include <vector>

#include "engine/scene/CheckedPtr.h"

class Node;

class Ladder {
public:
    void build(Node* root, int levels, int fullMoonInterval);  // the moon is full at every `fullMoonInterval`th level
    void climbTo(int level, bool animate);

private:
    void paint(Node* label, int index, int level, bool arrived) const;
    std::vector<Node*> levels_;
    CheckedPtr<Node> light_;
    int fullMoonInterval_ = 1;
};
