#pragma once
// A list that loads its items page by page, and can load the next page in advance. It replaces a node of a layout, and
// makes a cell for every item. For long lists use ListOf, which makes only the cells in view.
//
//     auto tiers = ScrollViewBase<Tier>::create(node("list"), {.cellSize = {756, 136}}, {
//         .getDataFunc = [this](auto callback) { callback(allTiers()); },
//         .createCell = [] { return Layouts::load("rank/tier.csb"); },
//         .updateCell = [](Node& cell, const Tier& tier) { ByName(&cell).setText("name", tier.name); }});
//     tiers->start();

#include "engine/widgets/Scroll.h"

struct PagesPara {
    Size cellSize;
    int row = 1;                                // cells side by side
    double row_sub_width = 10, subHeight = 10;  // gaps between cells and between rows
    double height_add = 0;                      // space below the last row
    bool autohideBar = true;                    // hides the scroll bar if all items are in view
    bool autoGetNextData = false;  // loads the next page in advance, and adds it when the player reaches the end
};

// The part of ScrollViewBase that doesn't depend on the type of the items. Items count from 1; the tag of a cell is the
// number of its item.
class PagedScroll : public ScrollView {
public:
    void start();  // requests a page and adds it
    void clean();  // removes all items; call `start` to fill the list again
    bool isEmptyList() const { return count_ == 0; }
    const PagesPara& para() const { return para_; }

protected:
    struct Page {
        int size = 0;
        std::function<void()> append;  // adds the page's items to the list's
    };
    PagedScroll(const Node& tempView, PagesPara para);
    virtual void getData(std::function<void(Page)> callback) = 0;
    virtual Ref<Node> newCell() = 0;
    virtual void fillCell(Node& cell, int number) = 0;
    virtual void forgetItems() = 0;
    void updateLevelList(const Page& page);
    static void warnMissing(const std::string& function);

private:
    int rowCount(int items) const { return (items + para_.row - 1) / para_.row; }
    void resetInnerContainerSize();
    void resetPosition();
    void showNewPage(int items);
    void prefetchPage();
    void request(std::function<void(Page)> arrived);
    void reachedEnd();

    PagesPara para_;
    int nextPage_ = 1, count_ = 0;
    std::optional<Page> nextData_;
    bool requesting_ = false, mayLoadMore_ = true;
    int cleanCount_ = 0;  // a page requested before the last `clean` is dropped
};

template <class T>
class ScrollViewBase final : public PagedScroll {
public:
    using Items = std::vector<T>;
    struct Source {
        // Passes a page to the callback, at once or later.
        std::function<void(std::function<void(Items)> callback)> getDataFunc;
        std::function<Ref<Node>()> createCell;
        std::function<void(Node& cell, const T& item)> updateCell;
    };
    // Replaces `tempView` in its parent, which then owns the list.
    static Ref<ScrollViewBase> create(Node* tempView, PagesPara para, Source source) {
        if (!tempView || !tempView->parent()) return nullptr;
        auto list = Ref<ScrollViewBase>(new ScrollViewBase(*tempView, para, std::move(source)));
        Ref<Node> parent = tempView->parent();
        tempView->remove();
        parent->addChild(list);
        return list;
    }
    void updateLevelList(Items items) { PagedScroll::updateLevelList(page(std::move(items))); }
    const Items& items() const { return items_; }

private:
    ScrollViewBase(const Node& tempView, PagesPara para, Source source)
        : PagedScroll(tempView, para), source_(std::move(source)) {}

    Page page(Items items) {
        int size = int(items.size());
        return {size, [this, items = std::move(items)] { items_.insert(items_.end(), items.begin(), items.end()); }};
    }
    void getData(std::function<void(Page)> callback) override {
        if (!source_.getDataFunc) return warnMissing("getDataFunc");
        source_.getDataFunc(ifValid(this, [this, callback](Items items) { callback(page(std::move(items))); }));
    }
    Ref<Node> newCell() override {
        if (source_.createCell) return source_.createCell();
        warnMissing("createCell");
        return nullptr;
    }
    void fillCell(Node& cell, int number) override {
        if (!source_.updateCell) return warnMissing("updateCell");
        source_.updateCell(cell, items_[size_t(number) - 1]);
    }
    void forgetItems() override { items_.clear(); }

    Source source_;
    Items items_;
};
