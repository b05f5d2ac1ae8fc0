#pragma once
// Two lists behind two tabs, which are loaded page by page. The layout has the tabs "tab_1" and "tab_2", and their
// pages "page_1" and "page_2". Each page has a node "empty", which is shown while its list is empty.

#include <array>
#include <functional>

#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Loading.h"
#include "src/player/Lists.h"

class TwoLists {
public:
    struct Source {
        PagedList* list = nullptr;
        void (*load)(int page, AM::PageLoaded onLoaded) = nullptr;
    };
    using Fill = std::function<void(ListCell& cell, const Json& record, int tab)>;  // tab: 0 or 1

    void build(const ByName& root, const std::string& layout, std::array<Source, 2> sources, Fill fill,
               bool silentTabs = false);
    void reload();  // loads both lists again, from their first pages
    void show();    // shows both lists again after their data have changed

private:
    void load(int tab, int page);
    void show(int tab);
    void choose(int tab);

    ByName root_{nullptr};
    std::array<Source, 2> sources_;
    std::array<ListOf<Json>, 2> lists_;
};
