#pragma once
// The ladder of a run in the divination house: a snake whose head is on the level that is played, and whose body is what has
// been passed.

#include <vector>

class Node;

class Ladder {
public:
    void build(Node* root, int levels, int fullMoon);  // each so many levels the moon is full
    void climbTo(int level, bool animate);

private:
    void paint(Node* label, int index, int level, bool arrived) const;
    std::vector<Node*> levels_;
    Node* light_ = nullptr;
    int fullMoon_ = 1;
};
