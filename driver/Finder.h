#pragma once
// Finds nodes of the running scene by the names that people use, says where to tap them, and why a tap would not work.
//
// A name is a node's own name or its class ("btn_buy", "BuyLevelPanel"), also with names of nodes around it
// ("bg/btn_buy"). One that is met several times means the one that can be seen; "btn_buy#2" is the second of those.
// A row or a card, whose place may change, goes by a Chinese text on it, too: "购买等级/btn_buy".

#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

namespace Finder {
Node* find(const std::string& name);
std::string notFoundText(const std::string& name);  // "there is no 'btn_by'; similar: btn_buy"

// Where a tap reaches the node: its middle, or else another spot of it. None, and `why` says what is in the way.
std::optional<Vec2> tapPoint(const Node& node, std::string* why = nullptr);
std::vector<Node*> touchables();        // all shown nodes that take touches, also those that something covers
Vec2 middle(const Node& node);          // in the world's points
std::string path(const Node& node);     // the shortest that a person would recognise: "BuyLevelPanel/btn_buy"
std::string kind(const Node& node);     // its class
std::string ownText(const Node& node);  // what is written on it
std::string allText(const Node& node);  // and on all shown nodes below it, joined by blanks
std::vector<std::string> texts(const Node& node);  // the same one by one

// An indented outline of all nodes at and below `top`, with what matters for tapping them.
std::string outline(const Node& top);
}  // namespace Finder
