#pragma once
// Up to six prizes that float before the moon, the first ones the largest. The page of the ladders and its poster show them.

#include <cstdint>
#include <vector>

class Node;

void showPrizes(Node* place, const std::vector<int64_t>& items,
                Node* screen);                  // a tap tells what it is, over the screen
void floatOnAir(Node* node, double delay = 0);  // up and down, for ever
