#pragma once
// Up to six prizes that float before the moon, the first ones the largest. The page of the ladders and its poster show them.

#include <cstdint>
#include <vector>

class Node;

// A tap tells what it is, over the screen. Over a chest there are three at most, in an arc.
void showFloatingPrizes(Node* place, const std::vector<int64_t>& items, Node* screen, bool overChest = false);
void floatOnAir(Node* node, double delay = 0, double rises = 0.5);  // up and down, for ever; a quarter lasts `rises`
