#pragma once
// Checks the product catalogue (Products.h) when the server starts.

#include <string>
#include <vector>

void clearProductCatalogue();  // call it before the features register their products
// Returns products with the same id, after all features have registered theirs.
const std::vector<std::string>& catalogueDuplicates();
