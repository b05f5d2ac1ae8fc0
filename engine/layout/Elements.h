#pragma once
// Creates the elements of layout files that consist of one widget. docs/content.md lists them with their attributes.

#include "engine/layout/Attributes.h"
#include "engine/scene/Node.h"

// Returns a new widget that has read its own attributes, or null if there is no such element.
Ref<Node> makeWidget(std::string_view element, const Attributes& attributes);
bool fillsParent(std::string_view element);  // true if an element without a size fills its parent
bool holdsMarkup(std::string_view element);  // true if the element contains text with markup instead of child nodes
