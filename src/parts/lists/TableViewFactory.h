#pragma once
// Makes lists whose cells are more than records in a layout; for those see ListOf.

#include "src/parts/lists/TableViewEx.h"

namespace TableViewFactory {
Ref<TableViewEx> create(TableViewPara para);

// An upright list whose rows hold several cells. `cellSize` is that of a row; `cell` and `fill` make and fill a single
// cell for the index of its record. `updateData` counts records, its `jumpTo` counts rows. The rows are the list's
// cells: what is chosen there is a row, and a single cell tells of a click by its own handler only.
Ref<TableViewEx> createMultiCol(TableViewPara para, int col);
}  // namespace TableViewFactory
