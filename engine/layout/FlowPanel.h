#pragma once
// A panel that places its children in a row, a column or a grid. Hidden children take no room. It looks again whenever
// one of them is shown, hidden, added, removed or resized; a child that is only moved or scaled, by an animation say,
// is left alone.

#include "engine/widgets/Widgets.h"

class FlowPanel : public Panel {
public:
    enum class Flow : uint8_t { row, column, grid };

    explicit FlowPanel(Flow flow = Flow::row) : flow_(flow) {}
    void setGap(Vec2 gap) { gap_ = gap; }
    void setAlignment(Vec2 lean) {
        alignment_ = lean;
    }  // where spare room goes: (0, 0) children at the left top, (1, 1) right bottom
    void setColumns(int columns) { columns_ = columns; }  // of a grid; 0: as many as its width takes
    void setFitsContent(bool on) { fitsContent_ = on; }   // takes the size of its content
    void arrange();

    void onEnter() override { requestLayout(); }
    void layoutTick() override;

protected:
    Ref<Node> newInstance() const override { return make<FlowPanel>(); }
    void copyLook(const Node& from, bool handlers) override;

private:
    struct Line;
    std::vector<Line> lines() const;
    size_t signature() const;

    Flow flow_;
    bool fitsContent_ = false;
    int columns_ = 0;
    Vec2 gap_, alignment_{0.5, 0.5};
    size_t arrangedSignature_ = 0;  // the signature of the last look
};
