#pragma once
// A developer's tool: shows the layouts one after the other, as they are before any code fills them. The left and right
// arrow keys turn the pages, up and down turn ten at a time; what is tapped is named below. The back key closes it.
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
    void turn(int by);
    void showNamesOnTap(Node& node);
    void sayPage();
    void say(const std::string& text);

    std::string layout_;
    std::vector<std::string> all_;
    Ref<Node> page_;
    Panel* caption_ = nullptr;
};
