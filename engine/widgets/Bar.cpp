#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/widgets/WidgetParts.h"

void Bar::setPicture(const std::string& picture, bool sliced) {
    frame_ = WidgetParts::frame(picture);
    sliced_ = sliced;
    WidgetParts::takeSize(*this, frame_);
}

void Bar::setPercent(double percent) {
    stop(animation_);
    animation_ = nullptr;
    percent_ = std::clamp(percent, 0.0, 100.0);
}

void Bar::animateTo(double percent, double seconds, std::function<void()> reached) {
    stop(animation_);
    auto show = [this](double now) { percent_ = std::clamp(now, 0.0, 100.0); };
    auto end = [this, reached = std::move(reached)] {
        animation_ = nullptr;
        if (reached) reached();
    };
    animation_ = Act::sequence(
        {Act::change(seconds, percent_, std::clamp(percent, 0.0, 100.0), show), Act::call(std::move(end))});
    run(animation_);
}

void Bar::draw(Canvas& canvas) {
    if (!frame_ || !Atlas::isDrawn(*frame_) || percent_ <= 0) return;
    if (shape_ == Shape::pie) return drawPie(canvas);
    double share = percent_ / 100, length = width() * share;
    if (sliced_) length = std::min(std::max(length, height()), width());  // a round dot is the least
    bool fromRight = shape_ == Shape::rightToLeft;
    Rect where{fromRight ? width() - length : 0, 0, length, height()};
    double rims = frame_->size.width - frame_->centreSlice.width;
    if (sliced_ && length >= rims) return canvas.sliced(*frame_, where, frame_->centreSlice);
    if (sliced_) {  // too short for both round ends: the outer half of each, so that it stays inside its track
        constexpr double kSeam = 1;  // the first half goes on below the second, so that no gap shows between pixels
        Rect half{where.x, 0, length / 2, height()}, first{half.x, 0, half.width + kSeam, height()};
        const double cut = half.width / frame_->size.width;
        drawPart(canvas, 0, first.width / frame_->size.width, first);
        half.x += half.width;
        return drawPart(canvas, 1 - cut, 1, half);
    }
    drawPart(canvas, fromRight ? 1 - share : 0, fromRight ? 1 : share, where);
}

// The picture between two shares of its width.
void Bar::drawPart(Canvas& canvas, double from, double to, const Rect& where) const {
    Frame part{{}, frame_->texture, frame_->area, frame_->size, {}};
    part.area.x += frame_->area.width * from;
    part.area.width *= to - from;
    canvas.picture(part, where);
}

// A fan around the middle: from twelve o'clock by way of the corners that have been passed to the
// end of the filled part.
void Bar::drawPie(Canvas& canvas) const {
    if (percent_ >= 100) return canvas.picture(*frame_, {0, 0, width(), height()});
    const Rect& area = frame_->area;
    auto at = [&](double x, double y) {  // from the middle, -1 to 1
        double right = (x + 1) / 2, up = (y + 1) / 2;
        return Corner{
            {right * width(), up * height()}, {area.x + right * area.width, area.y + (1 - up) * area.height}, {}};
    };
    double angle = percent_ / 100 * 2 * kPi, across = std::sin(angle), up = std::cos(angle);
    double reach = 1 / std::max(std::abs(across), std::abs(up));
    std::vector<Corner> corners{at(0, 0), at(0, 1)};
    constexpr Vec2 kCorners[] = {{1, 1}, {1, -1}, {-1, -1}, {-1, 1}};
    for (int i = 0; i < 4 && angle > (2 * i + 1) * kPi / 4; ++i) corners.push_back(at(kCorners[i].x, kCorners[i].y));
    corners.push_back(at(across * reach, up * reach));
    std::vector<int> indices;
    for (int i = 2; i < int(corners.size()); ++i) indices.insert(indices.end(), {0, i - 1, i});
    canvas.triangles(frame_->texture.get(), corners, indices);
}

void Bar::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& bar = static_cast<const Bar&>(from);
    frame_ = bar.frame_;
    shape_ = bar.shape_;
    sliced_ = bar.sliced_;
    percent_ = bar.percent_;
}
