#pragma once
// A panel that places its children in a row, a column or a grid. Hidden children take no space. It arranges them again
// after one is shown, hidden, added, removed or resized, but not when one is only moved or scaled, for example by an
// animation.

#include "engine/widgets/Widgets.h"

class FlowPanel : public Panel {
public:
    enum class Flow : uint8_t { row, column, grid };

    explicit FlowPanel(Flow flow = Flow::row) : flow_(flow) {}
    void setGap(Vec2 gap) { gap_ = gap; }
    // Sets where the children are if there is more space than they need: (0, 0) is the top left, (1, 1) the bottom
    // right.
    void setAlignment(Vec2 alignment) { alignment_ = alignment; }
    void setColumns(int columns) { columns_ = columns; }  // of a grid; 0: as many as fit into its width
    void setFitsContent(bool on) { fitsContent_ = on; }   // the panel takes the size of its content
    void arrange();

    void onEnter() override { requestLayout(); }
    void layoutTick() override;

protected:
    Ref<Node> newInstance() const override { return make<FlowPanel>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    struct Line;
    std::vector<Line> lines() const;
    size_t signature() const;  // a hash of all that `arrange` depends on

    Flow flow_;
    bool fitsContent_ = false;
    int columns_ = 0;
    Vec2 gap_, alignment_{0.5, 0.5};
    size_t arrangedSignature_ = 0;  // at the last call of `arrange`
};
