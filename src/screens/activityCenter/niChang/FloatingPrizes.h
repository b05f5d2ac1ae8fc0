#pragma once
// Shows up to six prizes that float up and down, the first ones the largest. Used by the page of the reward ladders and
// by posters in the hall.

#include <cstdint>
#include <vector>

class Node;

// A tap on a prize opens its details over `screen`. With `overChest`, there are at most three prizes, in an arc.
void showFloatingPrizes(Node* host, const std::vector<int64_t>& items, Node* screen, bool overChest = false);
// Moves a node up and down without end, starting after `delay` seconds. `quarterSeconds`: a quarter of the time for
// going up, down and back.
void floatOnAir(Node* node, double delay = 0, double quarterSeconds = 0.5);
