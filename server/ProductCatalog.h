#pragma once
// What the features sell (Products.h), as the server sees it when it starts.

#include <string>
#include <vector>

void clearProductCatalogue();                           // before they list anything
const std::vector<std::string>& catalogueDuplicates();  // once they have listed all
