#pragma once
// Creates lists whose cells do more than show a record in a layout. For other lists, use ListOf.

#include "src/parts/lists/TableViewEx.h"

namespace TableViewFactory {
Ref<TableViewEx> create(TableViewPara para);

// Creates a vertical list with several cells in each row. `cellSize` is the size of a row. `cell` and `fill` create and
// fill a single cell, for the index of its record. `updateData` takes the number of records, but its `jumpTo` is a row.
// For the list, the rows are its cells: it selects rows, and a single cell must handle its own clicks.
Ref<TableViewEx> createMultiCol(TableViewPara para, int col);
}  // namespace TableViewFactory
