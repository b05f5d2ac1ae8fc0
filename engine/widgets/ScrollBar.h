#pragma once
// The scroll bar: a thin line at the edge of a scroll view. It appears when the content moves, and fades out at rest.

#include "engine/scene/Node.h"

class ScrollView;

class ScrollBar : public Node {
public:
    explicit ScrollBar(const ScrollView& view);
    void wake();  // shows the bar; called when the content has moved
    void copyFrom(const ScrollBar& other);
    void draw(Canvas&) override;

private:
    double currentOpacity() const;
    void drawLine(Canvas& canvas, bool vertical) const;

    const ScrollView& view_;
    double movedAt_ = -1e9;  // as Clock::uptime()
};
