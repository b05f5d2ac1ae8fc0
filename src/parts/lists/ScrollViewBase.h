#pragma once
// A list that comes page by page: it stands in the place of a node of the layout, makes a cell for every item, and can
// ask for the next page in advance. For long lists take ListOf, which makes the cells in view only.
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
    double row_sub_width = 10, subHeight = 10;  // between them, and between lines
    double height_add = 0;                      // space below the last line
    bool autohideBar = true;                    // no bar while all is in view
    bool autoGetNextData = false;               // at the end of the list, the next page follows
};

// What ScrollViewBase does whatever it lists. Items count from 1, and a cell's tag is the number of its item.
class PagedScroll : public ScrollView {
public:
    void start();  // asks for a page and adds it
    void clean();  // the next page starts the list afresh
    bool isEmptyList() const { return count_ == 0; }
    const PagesPara& para() const { return para_; }

protected:
    struct Page {
        int size = 0;
        std::function<void()> append;  // its items to those that are there
    };
    PagedScroll(const Node& tempView, PagesPara para);
    virtual void getData(std::function<void(Page)> callback) = 0;
    virtual Ref<Node> newCell() = 0;
    virtual void fillCell(Node& cell, int number) = 0;
    virtual void forgetItems() = 0;
    void updateLevelList(const Page& page);
    static void warnMissing(const std::string& function);

private:
    int lines(int items) const { return (items + para_.row - 1) / para_.row; }
    void resetInnerContainerSize();
    void resetPosition();
    void showNewPage(int items);
    void request(std::function<void(Page)> arrived);
    void reachedEnd();

    PagesPara para_;
    int page_ = 1, count_ = 0;
    std::optional<Page> nextData_;
    bool asking_ = false, gateOpen_ = true;
    int restarts_ = 0;  // counts the fresh starts: a page that was asked for before one is dropped
};

template <class T>
class ScrollViewBase final : public PagedScroll {
public:
    using Items = std::vector<T>;
    struct Source {
        std::function<void(std::function<void(Items)> callback)> getDataFunc;  // brings a page, at once or later
        std::function<Ref<Node>()> createCell;
        std::function<void(Node& cell, const T& item)> updateCell;
    };
    // Takes the template's place. The list belongs to the layout and goes with it.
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
        return warnMissing("createCell"), nullptr;
    }
    void fillCell(Node& cell, int number) override {
        if (!source_.updateCell) return warnMissing("updateCell");
        source_.updateCell(cell, items_[size_t(number) - 1]);
    }
    void forgetItems() override { items_.clear(); }

    Source source_;
    Items items_;
};
