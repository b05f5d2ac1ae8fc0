#pragma once
// The market's clock tower has two shops with the same domes: the time shop and the time cabin. The space-time boxes stand before
// it, too.

#include "src/parts/lists/ListOf.h"
#include "src/screens/activityCenter/ActPage.h"

namespace ClockTower {
// Three domes in a row.
ListPara domeList(Node* host, const char* layout);
// What lies under a dome (layout actCenter/dome): dim when it was bought.
void showOffer(const ByName& cell, int64_t item, bool bought);
void turnHourglass(Node* hourglass, Node* button = nullptr);  // dead until the sand runs again
// A still preview of what can be worn, else the item's picture.
void showPreview(Node* stage, int64_t item, double scale);
void unloadPictures();  // the backdrop's, which are large
}  // namespace ClockTower
