#pragma once
// Shared by the time shop, the time cabin and the space-time boxes. The shop and the cabin show their goods under glass
// domes in the same clock tower.

#include "src/parts/lists/ListOf.h"
#include "src/screens/activityCenter/ActPage.h"

namespace ClockTower {
// Settings for a list with three domes in a row.
ListPara domeList(Node* host, const char* layout);
// Fills a dome (layout actCenter/dome) with an item. It is grey if the player has bought the item.
void showOffer(const ByName& cell, int64_t item, bool bought);
// Turns the hourglass once. `button` is disabled meanwhile.
void turnHourglass(Node* hourglass, Node* button = nullptr);
// Shows a skin or a pendant on a snake, or else the picture of the item.
void showPreview(Node* stage, int64_t item, double scale);
void unloadPictures();  // of the background, because they are large
}  // namespace ClockTower
