// The scroll view of Scroll.h.
#include <algorithm>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/input/TouchPart.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/ScrollBar.h"
#include "engine/widgets/ScrollPhysics.h"

namespace {
constexpr double kFlingSeconds = 0.1;        // the part of a drag that counts for the speed of a fling
constexpr double kFingerRestSeconds = 0.05;  // no fling if the finger rested this long before it let go
constexpr double kMinFlingSpeed = 60;        // points per second; slower drags end at rest
constexpr double kMaxFlingSpeed = 9000;
// Points a second. A tap that stops a faster glide clicks no costly button (TapWindow.h), as nobody can aim then.
constexpr double kFastGlide = 200;
constexpr double kTick = 1.0 / Clock::kTicksPerSecond;
constexpr double kMaxWheelOverscroll = 40;  // points
constexpr double kTolerance = 1e-6;         // seconds and points
constexpr int kMaxNotifyDepth = 5;          // how deeply a handler may cause events within events

// Returns `low` if the value is not a number.
double limited(double value, double low, double high) { return value > low ? std::min(value, high) : low; }
double percentOf(double part, double range) { return range > kTolerance ? limited(part / range * 100, 0, 100) : 0; }
}  // namespace

// The state of what moves the content: a drag, a glide or a timed scroll.
struct ScrollView::Motion {
    struct Sample {
        double time;
        Vec2 offset;
    };

    // The finger in the view's coordinates, and the offset that the content would have if it didn't resist past its
    // ends.
    Vec2 finger, wanted;
    double touchDownTime = 0;
    std::deque<Sample> samples;

    int timer = 0;  // 0: the content doesn't move by itself
    Vec2 speed;     // of a glide, in points per second
    Vec2 from, to;  // of a timed scroll
    double seconds = 0, elapsed = 0;
    bool slowing = false;
    unsigned codeMoves = 0;  // counts the calls that set the offset or start a timed scroll

    Handler<void(Event)> handler;

    bool isTimedScroll() const { return timer && seconds > 0; }
};

ScrollView::ScrollView(Axis axis) : motion_(std::make_unique<Motion>()), axis_(axis) {
    setClipping(true);
    auto content = make<Node>();
    content->setAnchor({0, 0});
    bar_ = make<ScrollBar>(*this);
    addChild(content);
    addChild(bar_);
    content_ = content;
    whenEntered([this] {
        if (moving()) {
            startMoving();
        } else if (movedSinceRest_) {
            finishDrag({});
        }
    });
    whenExited([this] { dragging_ = fingerDown_ = false; });
    registerDragArea(this);
}

ScrollView::~ScrollView() { unregisterDragArea(this); }

Ref<Node> ScrollView::newInstance() const { return make<ScrollView>(axis_); }

void ScrollView::copyLook(const Node& from, bool handlers) {
    auto& other = static_cast<const ScrollView&>(from);
    axis_ = other.axis_;
    Node::copyLook(from, handlers);
    bounce_ = other.bounce_;
    draggable_ = other.draggable_;
    bar_->copyFrom(*other.bar_);
    if (handlers) motion_->handler.copy(other.motion_->handler);
}

void ScrollView::copyChildren(const Node& from, bool handlers) {
    auto& other = static_cast<const ScrollView&>(from);
    setInnerSize(other.requestedSize_);
    for (const Ref<Node>& child : other.content_->children()) addChild(child->clone(handlers));
    setOffset(other.offset());
}

Node* ScrollView::contentNode() { return content_ ? content_.get() : this; }

void ScrollView::syncChildren(std::vector<Ref<Node>>& children) const {
    std::erase_if(children, [this](const Ref<Node>& child) { return child->parent() != content_; });
    if (children.size() == content_->children().size()) return;
    for (const Ref<Node>& child : content_->children()) {
        if (std::find(children.begin(), children.end(), child) == children.end()) children.push_back(child);
    }
}

// --- Sizes and ranges

Size ScrollView::contentSizeFor(Size inner) const {
    return {std::max(inner.width, width()), std::max(inner.height, height())};
}

void ScrollView::setSize(Size s) {
    if (s == size()) return;
    double growth = s.height - height();
    Node::setSize(s);
    bar_->setSize(s);
    // The view's top edge continues to show the same part of the content.
    reshape(requestedSize_, {0, growth - growthTo(requestedSize_)});
}

void ScrollView::setInnerSize(Size s) {
    bool showsTop = settled() && offset().y <= minOffset().y + kTolerance;
    reshape(s, {0, showsTop ? -growthTo(s) : 0});
}

double ScrollView::growthTo(Size inner) const { return contentSizeFor(inner).height - innerSize().height; }

Vec2 ScrollView::minOffset() const {
    return {std::min(0.0, width() - innerSize().width), height() - innerSize().height};
}
Vec2 ScrollView::maxOffset() const { return {0, std::max(0.0, minOffset().y)}; }

Vec2 ScrollView::clampedOffset(Vec2 offset) const {
    Vec2 low = minOffset(), high = maxOffset();
    return {limited(offset.x, low.x, high.x), limited(offset.y, low.y, high.y)};
}

Vec2 ScrollView::percent() const {
    Vec2 low = minOffset(), high = maxOffset();
    return {percentOf(-offset().x, -low.x), percentOf(offset().y - low.y, high.y - low.y)};
}

Vec2 ScrollView::offsetAt(Vec2 percent) {
    updateContentSize();
    Vec2 low = minOffset(), high = maxOffset();
    return {low.x * limited(percent.x, 0, 100) / 100, low.y + (high.y - low.y) * limited(percent.y, 0, 100) / 100};
}

ScrollRange ScrollView::rangeX() const {
    return {minOffset().x, maxOffset().x, axis_ == Axis::vertical || !bounce_ ? 0 : width()};
}
ScrollRange ScrollView::rangeY() const {
    return {minOffset().y, maxOffset().y, axis_ == Axis::horizontal || !bounce_ ? 0 : height()};
}

// --- Scrolled by code

void ScrollView::setOffset(Vec2 offset) {
    updateContentSize();
    interruptMotion();
    moveContent(clampedOffset(offset));
    grabContent();
    notifyAtRest();
}

void ScrollView::scrollTo(Vec2 offset, double seconds, bool slowing) {
    if (!(seconds > 0)) return setOffset(offset);
    updateContentSize();
    interruptMotion();
    Motion& motion = *motion_;
    motion.from = this->offset();
    motion.to = clampedOffset(offset);
    motion.seconds = seconds;
    motion.elapsed = 0;
    motion.slowing = slowing;
    startMoving();
}

void ScrollView::setPercent(Vec2 percent) { setOffset(offsetAt(percent)); }
void ScrollView::scrollToPercent(Vec2 percent, double seconds, bool slowing) {
    scrollTo(offsetAt(percent), seconds, slowing);
}

void ScrollView::shift(Vec2 by) { reshape(requestedSize_, by); }

void ScrollView::reshape(Size inner, Vec2 by) {
    requestedSize_ = inner;
    content_->setSize(contentSizeFor(inner));
    Motion& motion = *motion_;
    motion.from += by;
    motion.to += by;
    for (Motion::Sample& sample : motion.samples) sample.offset += by;
    moveContent(settled() ? clampedOffset(offset() + by) : offset() + by);
    grabContent();
}

void ScrollView::showStart(Size inner) {
    interruptMotion();
    requestedSize_ = inner;
    content_->setSize(contentSizeFor(inner));
    content_->setPosition({0, minOffset().y});
    grabContent();
}

// Changes the offset and calls the handler of `onScroll`.
void ScrollView::moveContent(Vec2 offset) {
    if (offset == this->offset()) return;
    content_->setPosition(offset);
    bar_->wake();
    contentMoved();
    notify(Event::moved);
}

// Called when code sets the offset or starts a timed scroll.
void ScrollView::interruptMotion() {
    ++motion_->codeMoves;
    motion_->samples.clear();
    stopMoving();
}

// --- Dragged by a finger

bool ScrollView::canDrag(const Touch&) { return draggable_; }

bool ScrollView::shouldTakeDrag(Vec2 moved) {
    return (axis_ != Axis::horizontal && std::abs(moved.y) >= kDragThreshold) ||
           (axis_ != Axis::vertical && std::abs(moved.x) >= kDragThreshold);
}

bool ScrollView::touchDown(const Touch&) {
    fingerDown_ = true;
    motion_->touchDownTime = Clock::uptime();
    // Springing back from an end doesn't count as a glide.
    const bool fast = motion_->speed.length() > kFastGlide && offset() == clampedOffset(offset());
    if (!motion_->isTimedScroll()) stopMoving();
    return fast;
}

void ScrollView::touchUp(const Touch&) {
    fingerDown_ = false;
    if (!moving()) glide({});
}

void ScrollView::dragBegan(const Touch& touch) {
    fingerDown_ = false;
    dragging_ = movedSinceRest_ = true;
    stopMoving();
    motion_->finger = localPoint(touch.start);
    motion_->samples = {{motion_->touchDownTime, offset()}};
    grabContent();
    notify(Event::dragBegan);
}

// Makes a running drag continue from the present offset.
void ScrollView::grabContent() {
    if (dragging_) {
        motion_->wanted = {ScrollPhysics::wantedAt(rangeX(), offset().x),
                           ScrollPhysics::wantedAt(rangeY(), offset().y)};
    }
}

void ScrollView::dragMoved(const Touch& touch) {
    if (!dragging_) return;
    if (moving()) {  // a timed scroll was started during the drag
        stopMoving();
        grabContent();
    }
    Motion& motion = *motion_;
    Vec2 finger = localPoint(touch.point), distance = finger - motion.finger, newOffset = offset();
    motion.finger = finger;
    auto follow = [](const ScrollRange& range, double distance, double& wanted, double& newOffset) {
        wanted += distance;
        newOffset = ScrollPhysics::pulled(range, wanted);
        if (range.maxOverscroll <= 0) wanted = newOffset;  // so that turning back moves the content at once
    };
    if (axis_ != Axis::vertical) follow(rangeX(), distance.x, motion.wanted.x, newOffset.x);
    if (axis_ != Axis::horizontal) follow(rangeY(), distance.y, motion.wanted.y, newOffset.y);
    if (newOffset == offset()) return;
    double now = Clock::uptime();
    while (!motion.samples.empty() && now - motion.samples.front().time > kFlingSeconds + kTolerance)
        motion.samples.pop_front();
    motion.samples.push_back({now, newOffset});
    moveContent(newOffset);
}

void ScrollView::dragEnded(const Touch& touch, bool cancelled) {
    if (!dragging_) return;
    if (!cancelled && !moving()) dragMoved(touch);
    Vec2 speed = cancelled ? Vec2{} : flingSpeed();
    unsigned codeMoves = motion_->codeMoves;
    dragging_ = false;
    notify(Event::dragEnded);
    if (codeMoves == motion_->codeMoves && !moving()) finishDrag(speed);
}

// Returns world coordinates, or nothing if everything is in view.
std::optional<Vec2> ScrollView::wheelDistance(Vec2 notches) {
    const Vec2 position = dragging_ ? motion_->wanted : offset(), low = minOffset(), high = maxOffset();
    if (axis_ == Axis::vertical || high.x - low.x < kTolerance) notches.x = 0;
    if (axis_ == Axis::horizontal || high.y - low.y < kTolerance) notches.y = 0;
    if (!draggable_ || notches == Vec2{}) return {};
    auto distance = [](double notchDistance, double position, double low, double high) {
        return std::clamp(position + notchDistance, low - kMaxWheelOverscroll, high + kMaxWheelOverscroll) - position;
    };
    const Vec2 local{distance(-notches.x * wheelStep() * width(), position.x, low.x, high.x),
                     distance(notches.y * wheelStep() * height(), position.y, low.y, high.y)};
    return worldPoint(local) - worldPoint({});
}

// Returns the content's speed as the finger lets go, or 0 if the finger rested before that.
Vec2 ScrollView::flingSpeed() const {
    const auto& samples = motion_->samples;
    double now = Clock::uptime();
    if (samples.empty() || now - samples.back().time > kFingerRestSeconds) return {};
    return (samples.back().offset - samples.front().offset) * (1 / std::max(now - samples.front().time, kTick));
}

void ScrollView::finishDrag(Vec2 speed) { glide(speed); }

// --- Glides and timed scrolls

void ScrollView::glide(Vec2 speed) {
    auto limitedSpeed = [](double value) {
        return std::abs(value) < kMinFlingSpeed ? 0 : std::clamp(value, -kMaxFlingSpeed, kMaxFlingSpeed);
    };
    speed = {limitedSpeed(speed.x), limitedSpeed(speed.y)};
    if (speed == Vec2{} && offset() == clampedOffset(offset())) return notifyAtRest();
    motion_->speed = speed;
    startMoving();
}

bool ScrollView::moving() const { return motion_->timer != 0; }

void ScrollView::startMoving() {
    movedSinceRest_ = true;
    cancel(motion_->timer);
    motion_->timer = every(0, [this](double seconds) { step(seconds); });
}

void ScrollView::stopMoving() {
    cancel(motion_->timer);
    motion_->timer = 0;
    motion_->speed = {};
    motion_->seconds = 0;
}

void ScrollView::step(double seconds) {
    Motion& motion = *motion_;
    Vec2 newOffset = offset();
    bool unfinished = false;
    if (motion.isTimedScroll()) {
        motion.elapsed += seconds;
        unfinished = motion.elapsed + kTolerance < motion.seconds;
        Vec2 target = clampedOffset(motion.to);
        const Ease ease = motion.slowing ? Ease::out2 : Ease::linear;
        const double progress = unfinished ? eased(ease, motion.elapsed / motion.seconds) : 1;
        newOffset = unfinished ? motion.from + (target - motion.from) * progress : target;
    } else {
        unfinished = ScrollPhysics::step(rangeX(), seconds, newOffset.x, motion.speed.x);
        unfinished = ScrollPhysics::step(rangeY(), seconds, newOffset.y, motion.speed.y) || unfinished;
    }
    if (!unfinished) stopMoving();
    moveContent(newOffset);
    notifyAtRest();
}

void ScrollView::notifyAtRest() {
    if (!movedSinceRest_ || fingerDown_ || !settled()) return;
    movedSinceRest_ = false;
    notify(Event::atRest);
}

void ScrollView::notify(Event event) {
    if (event == Event::moved && !reportsMoves()) return;
    if (notifyDepth_ == kMaxNotifyDepth)
        return Log::warnOnce("scroll reports", "A scroll handler moves the view each time it is notified of a move");
    ++notifyDepth_;
    motion_->handler.call("scroll", event);
    --notifyDepth_;
}

// --- Settings

void ScrollView::setBounce(bool on) { bounce_ = on; }
void ScrollView::setDraggable(bool on) { draggable_ = on; }
void ScrollView::setScrollBarVisible(bool on) { bar_->setVisible(on); }
void ScrollView::onScroll(std::function<void(Event)> fn) { motion_->handler.set(std::move(fn)); }
