/*
 * Builds lists and adds each to its host before handing it back. For several cells in a row, it
 * wraps the caller's functions for one cell into functions for a row, so the list deals in rows
 * while the caller deals in records. The two sides share one integer with the number of records:
 * updateData writes it, and the row's fill reads it to hide places past the last record.
 */
#include "src/parts/lists/TableViewFactory.h"

#include <stdexcept>

namespace {
class MultiColList : public TableViewEx {
public:
    MultiColList(TableViewPara para, int col, std::shared_ptr<int> total)
        : TableViewEx(std::move(para)), col_(col), total_(std::move(total)) {}

    void updateData(int cellNum, UpdatePara para) override {
        *total_ = cellNum;
        // Rounds up, so that a partly full last row counts: 7 records in 3 columns give (7 + 2) /
        // 3 = 3 rows. The total is stored first, as any row filled from here on compares with it.
        TableViewEx::updateData((cellNum + col_ - 1) / col_, std::move(para));
    }

private:
    int col_;
    std::shared_ptr<int> total_;  // of records
};

// Makes of the functions for one cell those for a row.
TableViewPara inRows(TableViewPara para, int col, std::shared_ptr<int> total) {
    double width = (para.cellSize.width - para.rowLastCellPadding) / col;
    para.isVertical = true;
    para.cell = [single = para.cell, col, width](int row) {
        auto line = make<TableViewCellBase>();
        for (int k = 0; k < col; ++k) {
            // Also runs for places past the last record; `fill` hides those later.
            Ref<TableViewCellBase> cell = single(row * col + k);
            if (!cell) throw std::logic_error("invalid cell");
            cell->setPosition({k * width, 0});
            line->addChild(cell);
        }
        return line;
    };
    para.fill = [single = para.fill, col, total](TableViewCellBase& line, int row) {
        int index = row * col;
        // Relies on the children being in the order in which they were added. Copying them keeps
        // the loop valid if a fill changes the row.
        for (const Ref<Node>& child : std::vector(line.children())) {
            bool used = index < *total;
            child->setVisible(used);
            if (used) single(static_cast<TableViewCellBase&>(*child), index);
            ++index;
        }
    };
    return para;
}

Ref<TableViewEx> placed(Ref<TableViewEx> list) {
    list->addToHost();
    return list;
}
}  // namespace

Ref<TableViewEx> TableViewFactory::create(TableViewPara para) { return placed(make<TableViewEx>(std::move(para))); }

Ref<TableViewEx> TableViewFactory::createMultiCol(TableViewPara para, int col) {
    if (col < 1) throw std::invalid_argument("invalid param createMultiCol col:" + std::to_string(col));
    if (col == 1) return create(std::move(para));
    if (!para.cell || !para.fill) throw std::invalid_argument("Invalid param");
    auto total = std::make_shared<int>(0);
    return placed(make<MultiColList>(inRows(std::move(para), col, total), col, total));
}
