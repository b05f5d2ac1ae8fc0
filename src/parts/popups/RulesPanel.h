#pragma once
// A window with the rules of a feature: headings and texts that scroll.

#include <functional>
#include <string>
#include <vector>

class Node;

struct RulesPart {
    std::string title, text;
};
void showRules(Node* screen, std::vector<RulesPart> parts, std::function<void()> closed = {});
void showRules(Node* screen, const std::string& title, const std::string& text);
