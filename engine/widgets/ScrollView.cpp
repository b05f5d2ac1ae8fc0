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
constexpr double kFlingLook = 0.1;     // seconds before the finger let go that count for the fling
constexpr double kFingerRests = 0.05;  // seconds without a move
constexpr double kSlowestFling = 60;   // points a second
constexpr double kFastestFling = 9000;
constexpr double kFastGlide = 200;  // nobody aims at what goes by so fast
constexpr double kTick = 1.0 / Clock::kTicksPerSecond;
constexpr double kWheelPull = 40;    // points at most past an end
constexpr double kTolerance = 1e-6;  // seconds and points
constexpr int kDeepest = 5;          // reports inside reports

double limited(double value, double low, double high) {
    return value > low ? std::min(value, high) : low;  // also for what is no number
}
double percentOf(double part, double range) { return range > kTolerance ? limited(part / range * 100, 0, 100) : 0; }
}  // namespace

// What moves the content: the finger that holds it, or what it does by itself.
struct ScrollView::Motion {
    struct Trace {
        double time;
        Vec2 offset;
    };

    Vec2 finger, wanted;  // where the finger is, in own points, and the offset that it asks for
    double downAt = 0;
    std::deque<Trace> trace;  // of the drag, as far as it counts for a fling

    int timer = 0;  // 0: it does not move by itself
    Vec2 speed;     // of a glide, in points a second
    Vec2 from, to;  // of a timed scroll
    double seconds = 0, passed = 0;
    bool slowing = false;
    unsigned codeMoves = 0;  // how often code has said where to go

    Handler<void(Event)> handler;

    bool timed() const { return timer && seconds > 0; }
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
            keepMoving();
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
    bounce_ = other.bounce_, draggable_ = other.draggable_;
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

// --- Measures

Size ScrollView::contentSizeFor(Size inner) const {
    return {std::max(inner.width, width()), std::max(inner.height, height())};
}

void ScrollView::setSize(Size s) {
    if (s == size()) return;
    double taller = s.height - height();
    Node::setSize(s);
    bar_->setSize(s);
    reshape(requestedSize_, {0, taller - growthTo(requestedSize_)});  // what is on top stays on top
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

// --- By code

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
    Motion& m = *motion_;
    m.from = this->offset();
    m.to = clampedOffset(offset);
    m.seconds = seconds;
    m.passed = 0;
    m.slowing = slowing;
    keepMoving();
}

void ScrollView::setPercent(Vec2 percent) { setOffset(offsetAt(percent)); }
void ScrollView::scrollToPercent(Vec2 percent, double seconds, bool slowing) {
    scrollTo(offsetAt(percent), seconds, slowing);
}

void ScrollView::shift(Vec2 by) { reshape(requestedSize_, by); }

void ScrollView::reshape(Size inner, Vec2 by) {
    requestedSize_ = inner;
    content_->setSize(contentSizeFor(inner));
    Motion& m = *motion_;
    m.from += by;
    m.to += by;
    for (Motion::Trace& trace : m.trace) trace.offset += by;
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

// The one place where the offset changes while the game listens.
void ScrollView::moveContent(Vec2 offset) {
    if (offset == this->offset()) return;
    content_->setPosition(offset);
    bar_->wake();
    contentMoved();
    notify(Event::moved);
}

// Code says where to go: whatever moved the content has no more say.
void ScrollView::interruptMotion() {
    ++motion_->codeMoves;
    motion_->trace.clear();
    stopMoving();
}

// --- By finger

bool ScrollView::canDrag(const Touch&) { return draggable_; }

bool ScrollView::takesDrag(Vec2 moved) {
    return (axis_ != Axis::horizontal && std::abs(moved.y) >= kDragThreshold) ||
           (axis_ != Axis::vertical && std::abs(moved.x) >= kDragThreshold);
}

bool ScrollView::touchDown(const Touch&) {
    fingerDown_ = true;
    motion_->downAt = Clock::uptime();
    // Not where it springs back from an end.
    const bool fast = motion_->speed.length() > kFastGlide && offset() == clampedOffset(offset());
    if (!motion_->timed()) stopMoving();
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
    motion_->trace = {{motion_->downAt, offset()}};
    grabContent();
    notify(Event::dragBegan);
}

// A finger that drags has hold of the content as it stands now.
void ScrollView::grabContent() {
    if (dragging_) {
        motion_->wanted = {ScrollPhysics::wantedAt(rangeX(), offset().x),
                           ScrollPhysics::wantedAt(rangeY(), offset().y)};
    }
}

void ScrollView::dragMoved(const Touch& touch) {
    if (!dragging_) return;
    if (moving()) {  // a timed scroll was started under the finger
        stopMoving();
        grabContent();
    }
    Motion& m = *motion_;
    Vec2 finger = localPoint(touch.point), by = finger - m.finger, to = offset();
    m.finger = finger;
    auto follow = [](const ScrollRange& range, double by, double& wanted, double& to) {
        wanted += by;
        to = ScrollPhysics::pulled(range, wanted);
        if (range.maxOverscroll <= 0) wanted = to;  // turning back moves the content at once
    };
    if (axis_ != Axis::vertical) follow(rangeX(), by.x, m.wanted.x, to.x);
    if (axis_ != Axis::horizontal) follow(rangeY(), by.y, m.wanted.y, to.y);
    if (to == offset()) return;
    double now = Clock::uptime();
    while (!m.trace.empty() && now - m.trace.front().time > kFlingLook + kTolerance) m.trace.pop_front();
    m.trace.push_back({now, to});
    moveContent(to);
}

void ScrollView::dragEnded(const Touch& touch, bool cancelled) {
    if (!dragging_) return;
    if (!cancelled && !moving()) dragMoved(touch);
    Vec2 speed = cancelled ? Vec2{} : flingSpeed();
    unsigned orders = motion_->codeMoves;
    dragging_ = false;
    notify(Event::dragEnded);
    if (orders == motion_->codeMoves && !moving()) finishDrag(speed);
}

// Nothing where all is in view.
std::optional<Vec2> ScrollView::wheelDistance(Vec2 notches) {
    const Vec2 at = dragging_ ? motion_->wanted : offset(), low = minOffset(), high = maxOffset();
    if (axis_ == Axis::vertical || high.x - low.x < kTolerance) notches.x = 0;
    if (axis_ == Axis::horizontal || high.y - low.y < kTolerance) notches.y = 0;
    if (!draggable_ || notches == Vec2{}) return {};
    auto way = [](double by, double at, double low, double high) {
        return std::clamp(at + by, low - kWheelPull, high + kWheelPull) - at;
    };
    const Vec2 own{way(-notches.x * wheelStep() * width(), at.x, low.x, high.x),
                   way(notches.y * wheelStep() * height(), at.y, low.y, high.y)};
    return worldPoint(own) - worldPoint({});
}

// The content's speed as the finger lets go. One that rested before it did so flings nothing.
Vec2 ScrollView::flingSpeed() const {
    const auto& trace = motion_->trace;
    double now = Clock::uptime();
    if (trace.empty() || now - trace.back().time > kFingerRests) return {};
    return (trace.back().offset - trace.front().offset) * (1 / std::max(now - trace.front().time, kTick));
}

void ScrollView::finishDrag(Vec2 speed) { glide(speed); }

// --- By itself

void ScrollView::glide(Vec2 speed) {
    auto fit = [](double v) { return std::abs(v) < kSlowestFling ? 0 : std::clamp(v, -kFastestFling, kFastestFling); };
    speed = {fit(speed.x), fit(speed.y)};
    if (speed == Vec2{} && offset() == clampedOffset(offset())) return notifyAtRest();
    motion_->speed = speed;
    keepMoving();
}

bool ScrollView::moving() const { return motion_->timer != 0; }

void ScrollView::keepMoving() {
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
    Motion& m = *motion_;
    Vec2 to = offset();
    bool more = false;
    if (m.timed()) {
        m.passed += seconds;
        more = m.passed + kTolerance < m.seconds;
        Vec2 goal = clampedOffset(m.to);
        to =
            more ? m.from + (goal - m.from) * eased(m.slowing ? Ease::out2 : Ease::linear, m.passed / m.seconds) : goal;
    } else {
        more = ScrollPhysics::step(rangeX(), seconds, to.x, m.speed.x);
        more = ScrollPhysics::step(rangeY(), seconds, to.y, m.speed.y) || more;
    }
    if (!more) stopMoving();
    moveContent(to);
    notifyAtRest();
}

void ScrollView::notifyAtRest() {
    if (!movedSinceRest_ || fingerDown_ || !settled()) return;
    movedSinceRest_ = false;
    notify(Event::atRest);
}

void ScrollView::notify(Event event) {
    if (event == Event::moved && !reportsMoves()) return;
    if (notifyDepth_ == kDeepest)
        return Log::warnOnce("scroll reports", "A scroll handler moves the view each time it is told of a move");
    ++notifyDepth_;
    motion_->handler.call("scroll", event);
    --notifyDepth_;
}

// --- Switches

void ScrollView::setBounce(bool on) { bounce_ = on; }
void ScrollView::setDraggable(bool on) { draggable_ = on; }
void ScrollView::setBar(bool on) { bar_->setVisible(on); }
void ScrollView::onScroll(std::function<void(Event)> fn) { motion_->handler.set(std::move(fn)); }
