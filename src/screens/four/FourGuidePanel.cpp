// How the classic mode is played, on three pages.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kPages = 3;
constexpr double kReadSeconds = 1;  // before the last page can be closed

class FourGuidePanel : public BaseGame {
public:
    void onEnter() override {
        load("four/guide/guide.csb");
        AM::nodeAction(node("bg"));
        auto pages = node<PageView>("pages");
        const Ref<Node> drawn = Layouts::load("four/guide/pf_guide.csb");
        for (int page = 1; drawn && page <= kPages; ++page)
            pages->addPage(drawn->find("item" + std::to_string(page))->clone());
        AM::setPos(node("btn_back"), {-1, 0});
        AM::setPos(node("btn_next"), {1, 0});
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
        if (page < kPages - 1 || std::exchange(read_, true)) return;
        after(kReadSeconds, [this] { setVisible("btn_ok", true); });
    }
    bool read_ = false;
};
Panels::Entry entry("FourGuidePanel", [](const Json&) { return make<FourGuidePanel>(); });
}  // namespace
