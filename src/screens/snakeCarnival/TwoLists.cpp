/*
 * Runs two paged lists on two tabs. `build` connects each list to its source, shows rows that are
 * already there, then requests the first pages and opens the first tab. Data take one path: `load`
 * lets the source fill its `PagedList`, and `show` hands those rows to the visible list. The
 * callbacks keep a pointer to this object, so it must stay at its address while the lists and tabs
 * are in use.
 */
#include "src/screens/snakeCarnival/TwoLists.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"

#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"

namespace {
// Tabs count from 0 in the code and from 1 in the layout: tab 0 has "page_1" and "tab_1".
std::string numbered(const char* name, int tab) { return name + std::to_string(tab + 1); }
}  // namespace

void TwoLists::build(const ByName& root, const std::string& layout, std::array<Source, 2> sources, Fill fill,
                     bool silentTabs) {
    root_ = root;
    sources_ = sources;
    for (int tab : {0, 1}) {
        auto page = root.node(numbered("page_", tab));
        // Taken out and added again after the host, so that the hint lies above the rows. The Ref
        // keeps it alive in between.
        Ref<Node> empty = page->child("empty")->detach();
        Node* host = page->add<Node>();
        host->setSize(page->size());
        host->setAnchor({0, 0});
        page->addChild(empty);
        lists_[size_t(tab)].build({.host = host,
                                   .layout = layout,
                                   .muted = true,
                                   .emptyHint = empty,
                                   .window = root.maybe("bg"),
                                   .onPastEnd = [this, tab] { load(tab, sources_[size_t(tab)].list->nextPage()); }},
                                  [fill, tab](ListCell& cell, const Json& record) { fill(cell, record, tab); });
        root.node(numbered("tab_", tab))->onClick([this, tab, silentTabs] {
            if (!silentTabs) AM::playSound(TM::CLICK_BUT);
            choose(tab);
        });
        show(tab);  // shows the rows of the last visit until the new ones have been loaded
    }
    reload();
    // Comes after `reload`, so that `choose` can see a first page that is already loading and
    // doesn't request it again.
    choose(0);
}

void TwoLists::reload() {
    for (int tab : {0, 1}) load(tab, 1);
}

void TwoLists::show() {
    for (int tab : {0, 1}) show(tab);
}
void TwoLists::show(int tab) {
    const PagedList& list = *sources_[size_t(tab)].list;
    // A list that hasn't loaded yet isn't shown, as it would look like an empty one.
    if (list.hasLoaded) lists_[size_t(tab)].show(list.data);
}

void TwoLists::load(int tab, int page) {
    const Source& source = sources_[size_t(tab)];
    // The end of the list stops just the later pages; page 1 can still be requested, which
    // `reload` needs.
    if (page > 1 && source.list->loadOver) return;
    auto host = root_.node(numbered("page_", tab));
    auto loadPage = [this, tab, page, host = host.get()] {
        sources_[size_t(tab)].load(page, ifValid(host, [this, tab](int) { show(tab); }));
    };
    Node* screen = host->parent();
    while (screen->parent() && !dynamic_cast<BaseGame*>(screen)) screen = screen->parent();
    loadWithRetry(screen, loadPage, host->name(), [list = source.list] { return list->hasLoaded; });
}

void TwoLists::choose(int chosen) {
    for (int tab : {0, 1}) {
        root_.setVisible(numbered("page_", tab), tab == chosen);
        root_.setVisible(numbered("tab_", tab) + "/on", tab == chosen);
        // The open tab can't be tapped again.
        root_.node(numbered("tab_", tab))->setTouchEnabled(tab != chosen);
    }
    show(chosen);
    const PagedList& list = *sources_[size_t(chosen)].list;
    if (list.page == 0 && !list.isLoading) load(chosen, 1);  // the first page failed to load
}
