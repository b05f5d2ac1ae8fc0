#pragma once
// The elements of the layout files that stand for one widget each. docs/content.md lists them with their attributes.

#include "engine/layout/Attributes.h"
#include "engine/scene/Node.h"

// A new widget with its own attributes read; null for an element that does not exist.
Ref<Node> makeWidget(std::string_view element, const Attributes& attributes);
bool fillsParent(std::string_view element);  // when it has no size of its own
bool holdsMarkup(std::string_view element);  // what stands inside it is text, not nodes
