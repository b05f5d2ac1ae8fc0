#pragma once
// Finds nodes of the running scene by name, says where to tap them, and why a tap would not work.
//
// A name is a node's own name or its class ("btn_buy", "BuyLevelPanel"). Names of nodes around it may stand in front
// ("bg/btn_buy"). If several nodes match, those that can be seen come first. "btn_buy#2" is the second match. A row or
// a card can also be named by a Chinese text on it ("购买等级/btn_buy"), because its position may change.

#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

namespace Finder {
Node* find(const std::string& name);
std::string notFoundText(const std::string& name);  // "there is no 'btn_by'; similar: btn_buy"

// Returns a point where a tap reaches the node, preferably its centre. Returns nothing if there is none, and sets `why`
// to the reason.
std::optional<Vec2> tapPoint(const Node& node, std::string* why = nullptr);
std::vector<Node*> touchables();        // all visible nodes that accept touches, including covered ones
Vec2 middle(const Node& node);          // in the scene's coordinates
std::string path(const Node& node);     // a short name that a person recognises: "BuyLevelPanel/btn_buy"
std::string kind(const Node& node);     // the name of its class
std::string ownText(const Node& node);  // the text that the node itself shows
std::string allText(const Node& node);  // the texts of the node and all visible nodes below it, joined by blanks
std::vector<std::string> texts(const Node& node);  // the same texts, as a list

// Returns an indented list of `top` and the nodes below it, with their positions and whether they can be tapped.
std::string outline(const Node& top);
}  // namespace Finder
