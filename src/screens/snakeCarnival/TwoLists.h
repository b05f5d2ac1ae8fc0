#pragma once
// Two lists behind two tabs, each coming page by page: the layout's "tab_1" and "tab_2" with "page_1" and "page_2", in each of
// them "empty" for a list that has nothing.

#include <array>
#include <functional>

#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Loading.h"
#include "src/player/Lists.h"

class TwoLists {
public:
    struct Source {
        PagedList* list = nullptr;
        void (*load)(int page, AM::PageLoaded loaded) = nullptr;
    };
    using Fill = std::function<void(ListCell& cell, const Json& record, int tab)>;  // tab: 0 or 1

    void build(const ByName& in, const std::string& layout, std::array<Source, 2> sources, Fill fill,
               bool silentTabs = false);
    void reload();  // both, from their first pages
    void show();    // both, after a change of what is there

private:
    void load(int tab, int page);
    void show(int tab);
    void choose(int tab);

    ByName in_{nullptr};
    std::array<Source, 2> sources_;
    std::array<ListOf<Json>, 2> lists_;
};
