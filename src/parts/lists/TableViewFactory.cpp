#include "src/parts/lists/TableViewFactory.h"

#include <stdexcept>

namespace {
class MultiColList : public TableViewEx {
public:
    MultiColList(TableViewPara para, int col, std::shared_ptr<int> recordCount)
        : TableViewEx(std::move(para)), col_(col), recordCount_(std::move(recordCount)) {}

    void updateData(int cellNum, UpdatePara para) override {
        *recordCount_ = cellNum;
        TableViewEx::updateData((cellNum + col_ - 1) / col_, std::move(para));
    }

private:
    int col_;
    std::shared_ptr<int> recordCount_;  // shared with the function that fills the rows
};

// Replaces the functions that create and fill a cell by functions for a whole row.
TableViewPara withRowFunctions(TableViewPara para, int col, std::shared_ptr<int> recordCount) {
    double width = (para.cellSize.width - para.rowLastCellPadding) / col;
    para.isVertical = true;
    para.cell = [createCell = para.cell, col, width](int row) {
        auto rowCell = make<TableViewCellBase>();
        for (int column = 0; column < col; ++column) {
            Ref<TableViewCellBase> cell = createCell(row * col + column);
            if (!cell) throw std::logic_error("invalid cell");
            cell->setPosition({column * width, 0});
            rowCell->addChild(cell);
        }
        return rowCell;
    };
    para.fill = [fillCell = para.fill, col, recordCount](TableViewCellBase& rowCell, int row) {
        int index = row * col;
        for (const Ref<Node>& child : std::vector(rowCell.children())) {
            bool hasRecord = index < *recordCount;
            child->setVisible(hasRecord);
            if (hasRecord) fillCell(static_cast<TableViewCellBase&>(*child), index);
            ++index;
        }
    };
    return para;
}

Ref<TableViewEx> addedToHost(Ref<TableViewEx> list) {
    list->addToHost();
    return list;
}
}  // namespace

Ref<TableViewEx> TableViewFactory::create(TableViewPara para) {
    return addedToHost(make<TableViewEx>(std::move(para)));
}

Ref<TableViewEx> TableViewFactory::createMultiCol(TableViewPara para, int col) {
    if (col < 1) throw std::invalid_argument("invalid param createMultiCol col:" + std::to_string(col));
    if (col == 1) return create(std::move(para));
    if (!para.cell || !para.fill) throw std::invalid_argument("Invalid param");
    auto recordCount = std::make_shared<int>(0);
    return addedToHost(make<MultiColList>(withRowFunctions(std::move(para), col, recordCount), col, recordCount));
}
