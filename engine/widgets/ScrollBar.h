#pragma once
// The line at the edge of a scroll view that shows which part of the content is in view. It appears when the content
// moves and fades out at rest.

#include "engine/scene/Node.h"

class ScrollView;

class ScrollBar : public Node {
public:
    explicit ScrollBar(const ScrollView& view);
    void wake();  // the content has moved
    void copyFrom(const ScrollBar& other);
    void draw(Canvas&) override;

private:
    double strength() const;
    void drawLine(Canvas& canvas, bool upright) const;

    const ScrollView& view_;
    double movedAt_ = -1e9;
};
