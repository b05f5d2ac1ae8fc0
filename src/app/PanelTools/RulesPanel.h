#pragma once
// The rules of a feature, over its screen: a heading and a text that scrolls.

#include <string>

class Node;

void showRules(Node* screen, const std::string& title, const std::string& text);
