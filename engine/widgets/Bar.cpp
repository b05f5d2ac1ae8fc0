// The progress bar of Widgets.h.
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/widgets/WidgetParts.h"

void Bar::setPicture(const std::string& picture, bool sliced) {
    frame_ = WidgetParts::findFrame(picture);
    sliced_ = sliced;
    WidgetParts::setDefaultSize(*this, frame_);
}

void Bar::setPercent(double percent) {
    stop(animation_);
    animation_ = nullptr;
    percent_ = std::clamp(percent, 0.0, 100.0);
}

void Bar::animateTo(double percent, double seconds, std::function<void()> reached) {
    stop(animation_);
    auto update = [this](double percent) { percent_ = std::clamp(percent, 0.0, 100.0); };
    auto finish = [this, reached = std::move(reached)] {
        animation_ = nullptr;
        if (reached) reached();
    };
    animation_ = Act::sequence(
        {Act::change(seconds, percent_, std::clamp(percent, 0.0, 100.0), update), Act::call(std::move(finish))});
    run(animation_);
}

void Bar::draw(Canvas& canvas) {
    if (!frame_ || !Atlas::isDrawn(*frame_) || percent_ <= 0) return;
    if (shape_ == Shape::pie) return drawPie(canvas);
    double share = percent_ / 100, length = width() * share;
    if (sliced_) length = std::min(std::max(length, height()), width());  // at least a round dot
    bool fromRight = shape_ == Shape::rightToLeft;
    Rect area{fromRight ? width() - length : 0, 0, length, height()};
    double roundEnds = frame_->size.width - frame_->centreSlice.width;
    if (sliced_ && length >= roundEnds) return canvas.drawNineSlice(*frame_, area, frame_->centreSlice);
    if (sliced_) {  // too short for both round ends: draws the outer half of each
        // The first half reaches a little under the second, so that no gap shows between them.
        constexpr double kSeam = 1;
        Rect half{area.x, 0, length / 2, height()}, overlapped{half.x, 0, half.width + kSeam, height()};
        const double halfShare = half.width / frame_->size.width;
        drawPart(canvas, 0, overlapped.width / frame_->size.width, overlapped);
        half.x += half.width;
        return drawPart(canvas, 1 - halfShare, 1, half);
    }
    drawPart(canvas, fromRight ? 1 - share : 0, fromRight ? 1 : share, area);
}

// Draws the part of the picture between two shares of its width.
void Bar::drawPart(Canvas& canvas, double from, double to, const Rect& target) const {
    Frame part{{}, frame_->texture, frame_->area, frame_->size, {}};
    part.area.x += frame_->area.width * from;
    part.area.width *= to - from;
    canvas.drawPicture(part, target);
}

// Draws a fan of triangles around the centre. Its edge goes from twelve o'clock over the corners that have been passed
// to the end of the filled part.
void Bar::drawPie(Canvas& canvas) const {
    if (percent_ >= 100) return canvas.drawPicture(*frame_, {0, 0, width(), height()});
    const Rect& area = frame_->area;
    auto corner = [&](double x, double y) {  // x and y: from the centre, -1 to 1
        double right = (x + 1) / 2, up = (y + 1) / 2;
        return Corner{
            {right * width(), up * height()}, {area.x + right * area.width, area.y + (1 - up) * area.height}, {}};
    };
    double angle = percent_ / 100 * 2 * kPi, x = std::sin(angle), y = std::cos(angle);
    double reach = 1 / std::max(std::abs(x), std::abs(y));
    std::vector<Corner> corners{corner(0, 0), corner(0, 1)};
    constexpr Vec2 kCorners[] = {{1, 1}, {1, -1}, {-1, -1}, {-1, 1}};
    for (int i = 0; i < 4 && angle > (2 * i + 1) * kPi / 4; ++i)
        corners.push_back(corner(kCorners[i].x, kCorners[i].y));
    corners.push_back(corner(x * reach, y * reach));
    std::vector<int> indices;
    for (int i = 2; i < int(corners.size()); ++i) indices.insert(indices.end(), {0, i - 1, i});
    canvas.drawTriangles(frame_->texture.get(), corners, indices);
}

void Bar::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& bar = static_cast<const Bar&>(from);
    frame_ = bar.frame_;
    shape_ = bar.shape_;
    sliced_ = bar.sliced_;
    percent_ = bar.percent_;
}
