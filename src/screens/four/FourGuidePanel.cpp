// Explains the classic mode, on three pages.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"

namespace {
// Shows the pages of a guide and lets the player close it only after the last one has been on
// view. The arrows and the swipes both change the page of the `PageView`, whose callback leads to
// `showPage`.
constexpr int kPages = 3;
constexpr double kReadSeconds = 1;  // how long the last page is shown before it can be closed

class FourGuidePanel : public BaseGame {
public:
    void onEnter() override {
        load("four/guide/guide.csb");
        AM::nodeAction(node("bg"));
        auto pages = node<PageView>("pages");
        const Ref<Node> layout = Layouts::load("four/guide/pf_guide.csb");
        // The pages are cloned, because their templates belong to `layout`, which is released when
        // this method ends.
        for (int page = 1; layout && page <= kPages; ++page)
            pages->addPage(layout->find("item" + std::to_string(page))->clone());
        AM::setPos(node("btn_back"), {-1, 0});
        AM::setPos(node("btn_next"), {1, 0});
        // Clamped, so the arrows do nothing on the first and the last page.
        node("btn_back")->onClick([pages] { pages->turnTo(std::max(0, pages->page() - 1)); });
        node("btn_next")->onClick([pages] { pages->turnTo(std::min(kPages - 1, pages->page() + 1)); });
        setVisible("btn_ok", false);
        onTap("btn_ok", [this] { close(); });
        pages->onPage([this](int page) { showPage(page); });
        showPage(0);
    }

private:
    void showPage(int page) {
        for (int i = 0; i < kPages; ++i) setVisible("at_" + std::to_string(i + 1) + "/on", i == page);
        // The timer starts once, on the first visit to the last page. Leafing back doesn't hide
        // the button again.
        if (page < kPages - 1 || lastPageSeen_) return;
        lastPageSeen_ = true;
        after(kReadSeconds, [this] { setVisible("btn_ok", true); });
    }
    bool lastPageSeen_ = false;
};
Panels::Entry entry("FourGuidePanel", [](const Json&) { return make<FourGuidePanel>(); });
}  // namespace
