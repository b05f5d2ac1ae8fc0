#pragma once
// A developer's tool that shows all layouts, one at a time, as they are before code fills them. The left and right
// arrow keys turn one page, up and down turn ten. A tap on a node shows its name. The back key closes the window.
// In a play script: open Gallery {"layout": "kit/window"}

#include <string>
#include <vector>

#include "src/parts/windows/BaseGame.h"

class Panel;

class Gallery final : public BaseGame {
public:
    explicit Gallery(std::string first = "gallery/kit");
    void onEnter() override;
    void show(const std::string& layout);
    const std::string& shownLayout() const { return layout_; }

private:
    void turn(int pages);
    void showNamesOnTap(Node& node);
    void showPageCaption();
    void showCaption(const std::string& text);

    std::string layout_;
    std::vector<std::string> layouts_;
    Ref<Node> page_;
    Panel* caption_ = nullptr;
};
