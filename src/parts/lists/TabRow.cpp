/*
 * Collects the numbered tabs and pages of a layout and switches them together. A tap only reports
 * its tab to the function given to `build`; the look changes when that function calls `choose`.
 * `build` has to come first, since `choose` walks the nodes collected there.
 */
#include "src/parts/lists/TabRow.h"

#include "engine/text/Text.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"

void TabRow::build(Para para, std::function<void(int)> tapped) {
    para_ = std::move(para);
    tabs_.clear();
    pages_.clear();
    for (int i = 0; i < para_.count; ++i) {
        const std::string number = std::to_string(i + 1);
        // A node that is absent still takes its place in the list, so that index i keeps meaning
        // tab i + `firstTab`: with `firstTab` 0, "tab_1" is tab 0.
        tabs_.emplace_back(para_.host.node(para_.tabPrefix + number).get());
        if (!para_.pagePrefix.empty()) pages_.emplace_back(para_.host.node(para_.pagePrefix + number).get());
        if (!tabs_.back()) continue;
        tabs_.back()->onClick([this, tapped, tab = i + para_.firstTab] {
            if (tab == chosen_ || (para_.gap > 0 && !AM::getButtonState(para_.gap))) return;
            AM::playSound(TM::CLICK_BUT);
            tapped(tab);
        });
    }
}

void TabRow::choose(int chosen) {
    chosen_ = chosen;
    for (size_t i = 0; i < tabs_.size(); ++i) {
        const bool on = int(i) + para_.firstTab == chosen;
        if (i < pages_.size() && pages_[i]) pages_[i]->setVisible(on);
        if (!tabs_[i]) continue;
        for (auto [part, visible] : {std::pair{"on", on}, {"Image_select", on}, {"off", !on}, {"Image_normal", !on}})
            if (Node* node = tabs_[i]->child(part)) node->setVisible(visible);
        for (const char* name : {"title", "text", "Text_name"})
            if (auto title = tabs_[i]->child<Text>(name); title && para_.textColors)
                title->setColor(on ? para_.textColors->chosen : para_.textColors->other);
    }
}
