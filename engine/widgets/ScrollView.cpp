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
double share(double part, double range) { return range > kTolerance ? limited(part / range * 100, 0, 100) : 0; }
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
    unsigned orders = 0;  // how often code has said where to go

    Handler<void(Event)> heard;

    bool timed() const { return timer && seconds > 0; }
};

ScrollView::ScrollView(Axis axis) : motion_(std::make_unique<Motion>()), axis_(axis) {
    setClips(true);
    auto content = make<Node>();
    content->setAnchor({0, 0});
    bar_ = make<ScrollBar>(*this);
    addChild(content);
    addChild(bar_);
    content_ = content;
    whenEntered([this] {
        if (moving()) {
            keepMoving();
        } else if (restless_) {
            letGo({});
        }
    });
    whenExited([this] { dragging_ = held_ = false; });
    enlist(this);
}

ScrollView::~ScrollView() { delist(this); }

Ref<Node> ScrollView::fresh() const { return make<ScrollView>(axis_); }

void ScrollView::copyLook(const Node& from, bool handlers) {
    auto& other = static_cast<const ScrollView&>(from);
    axis_ = other.axis_;
    Node::copyLook(from, handlers);
    bounce_ = other.bounce_, draggable_ = other.draggable_;
    bar_->copyFrom(*other.bar_);
    if (handlers) motion_->heard.copy(other.motion_->heard);
}

void ScrollView::copyChildren(const Node& from, bool handlers) {
    auto& other = static_cast<const ScrollView&>(from);
    setInnerSize(other.asked_);
    for (const Ref<Node>& child : other.content_->children()) addChild(child->clone(handlers));
    setOffset(other.offset());
}

Node* ScrollView::inside() { return content_ ? content_.get() : this; }

void ScrollView::keepUp(std::vector<Ref<Node>>& children) const {
    std::erase_if(children, [this](const Ref<Node>& child) { return child->parent() != content_; });
    if (children.size() == content_->children().size()) return;
    for (const Ref<Node>& child : content_->children()) {
        if (std::find(children.begin(), children.end(), child) == children.end()) children.push_back(child);
    }
}

// --- Measures

Size ScrollView::fitted(Size inner) const { return {std::max(inner.width, width()), std::max(inner.height, height())}; }

void ScrollView::setSize(Size s) {
    if (s == size()) return;
    double taller = s.height - height();
    Node::setSize(s);
    bar_->setSize(s);
    reshape(asked_, {0, taller - growthTo(asked_)});  // what is on top stays on top
}

void ScrollView::setInnerSize(Size s) {
    bool showsTop = settled() && offset().y <= minOffset().y + kTolerance;
    reshape(s, {0, showsTop ? -growthTo(s) : 0});
}

double ScrollView::growthTo(Size inner) const { return fitted(inner).height - innerSize().height; }

Vec2 ScrollView::minOffset() const {
    return {std::min(0.0, width() - innerSize().width), height() - innerSize().height};
}
Vec2 ScrollView::maxOffset() const { return {0, std::max(0.0, minOffset().y)}; }

Vec2 ScrollView::within(Vec2 offset) const {
    Vec2 low = minOffset(), high = maxOffset();
    return {limited(offset.x, low.x, high.x), limited(offset.y, low.y, high.y)};
}

Vec2 ScrollView::percent() const {
    Vec2 low = minOffset(), high = maxOffset();
    return {share(-offset().x, -low.x), share(offset().y - low.y, high.y - low.y)};
}

Vec2 ScrollView::offsetAt(Vec2 percent) {
    tidy();
    Vec2 low = minOffset(), high = maxOffset();
    return {low.x * limited(percent.x, 0, 100) / 100, low.y + (high.y - low.y) * limited(percent.y, 0, 100) / 100};
}

ScrollRange ScrollView::rangeX() const {
    return {minOffset().x, maxOffset().x, axis_ == Axis::upright || !bounce_ ? 0 : width()};
}
ScrollRange ScrollView::rangeY() const {
    return {minOffset().y, maxOffset().y, axis_ == Axis::sideways || !bounce_ ? 0 : height()};
}

// --- By code

void ScrollView::setOffset(Vec2 offset) {
    tidy();
    takeOver();
    place(within(offset));
    hold();
    rest();
}

void ScrollView::scrollTo(Vec2 offset, double seconds, bool slowing) {
    if (!(seconds > 0)) return setOffset(offset);
    tidy();
    takeOver();
    Motion& m = *motion_;
    m.from = this->offset();
    m.to = within(offset);
    m.seconds = seconds;
    m.passed = 0;
    m.slowing = slowing;
    keepMoving();
}

void ScrollView::setPercent(Vec2 percent) { setOffset(offsetAt(percent)); }
void ScrollView::scrollToPercent(Vec2 percent, double seconds, bool slowing) {
    scrollTo(offsetAt(percent), seconds, slowing);
}

void ScrollView::shift(Vec2 by) { reshape(asked_, by); }

void ScrollView::reshape(Size inner, Vec2 by) {
    asked_ = inner;
    content_->setSize(fitted(inner));
    Motion& m = *motion_;
    m.from += by;
    m.to += by;
    for (Motion::Trace& trace : m.trace) trace.offset += by;
    place(settled() ? within(offset() + by) : offset() + by);
    hold();
}

void ScrollView::showStart(Size inner) {
    takeOver();
    asked_ = inner;
    content_->setSize(fitted(inner));
    content_->setPosition({0, minOffset().y});
    hold();
}

// The one place where the offset changes while the game listens.
void ScrollView::place(Vec2 offset) {
    if (offset == this->offset()) return;
    content_->setPosition(offset);
    bar_->wake();
    contentMoved();
    tell(Event::moved);
}

// Code says where to go: whatever moved the content has no more say.
void ScrollView::takeOver() {
    ++motion_->orders;
    motion_->trace.clear();
    stopMoving();
}

// --- By finger

bool ScrollView::canDrag(const Touch&) { return draggable_; }

bool ScrollView::takesDrag(Vec2 moved) {
    return (axis_ != Axis::sideways && std::abs(moved.y) >= kDragStart) ||
           (axis_ != Axis::upright && std::abs(moved.x) >= kDragStart);
}

bool ScrollView::touchDown(const Touch&) {
    held_ = true;
    motion_->downAt = Clock::running();
    // Not where it springs back from an end.
    const bool fast = motion_->speed.length() > kFastGlide && offset() == within(offset());
    if (!motion_->timed()) stopMoving();
    return fast;
}

void ScrollView::touchUp(const Touch&) {
    held_ = false;
    if (!moving()) glide({});
}

void ScrollView::dragBegan(const Touch& touch) {
    held_ = false;
    dragging_ = restless_ = true;
    stopMoving();
    motion_->finger = ownPoint(touch.start);
    motion_->trace = {{motion_->downAt, offset()}};
    hold();
    tell(Event::dragBegan);
}

// A finger that drags has hold of the content as it stands now.
void ScrollView::hold() {
    if (dragging_) {
        motion_->wanted = {ScrollPhysics::wantedAt(rangeX(), offset().x),
                           ScrollPhysics::wantedAt(rangeY(), offset().y)};
    }
}

void ScrollView::dragMoved(const Touch& touch) {
    if (!dragging_) return;
    if (moving()) {  // a timed scroll was started under the finger
        stopMoving();
        hold();
    }
    Motion& m = *motion_;
    Vec2 finger = ownPoint(touch.point), by = finger - m.finger, to = offset();
    m.finger = finger;
    auto follow = [](const ScrollRange& range, double by, double& wanted, double& to) {
        wanted += by;
        to = ScrollPhysics::pulled(range, wanted);
        if (range.give <= 0) wanted = to;  // turning back moves the content at once
    };
    if (axis_ != Axis::upright) follow(rangeX(), by.x, m.wanted.x, to.x);
    if (axis_ != Axis::sideways) follow(rangeY(), by.y, m.wanted.y, to.y);
    if (to == offset()) return;
    double now = Clock::running();
    while (!m.trace.empty() && now - m.trace.front().time > kFlingLook + kTolerance) m.trace.pop_front();
    m.trace.push_back({now, to});
    place(to);
}

void ScrollView::dragEnded(const Touch& touch, bool cancelled) {
    if (!dragging_) return;
    if (!cancelled && !moving()) dragMoved(touch);
    Vec2 speed = cancelled ? Vec2{} : fling();
    unsigned orders = motion_->orders;
    dragging_ = false;
    tell(Event::dragEnded);
    if (orders == motion_->orders && !moving()) letGo(speed);
}

// Nothing where all is in view.
std::optional<Vec2> ScrollView::wheelWay(Vec2 notches) {
    const Vec2 at = dragging_ ? motion_->wanted : offset(), low = minOffset(), high = maxOffset();
    if (axis_ == Axis::upright || high.x - low.x < kTolerance) notches.x = 0;
    if (axis_ == Axis::sideways || high.y - low.y < kTolerance) notches.y = 0;
    if (!draggable_ || notches == Vec2{}) return {};
    auto way = [](double by, double at, double low, double high) {
        return std::clamp(at + by, low - kWheelPull, high + kWheelPull) - at;
    };
    const Vec2 own{way(-notches.x * notch() * width(), at.x, low.x, high.x),
                   way(notches.y * notch() * height(), at.y, low.y, high.y)};
    return worldPoint(own) - worldPoint({});
}

// The content's speed as the finger lets go. One that rested before it did so flings nothing.
Vec2 ScrollView::fling() const {
    const auto& trace = motion_->trace;
    double now = Clock::running();
    if (trace.empty() || now - trace.back().time > kFingerRests) return {};
    return (trace.back().offset - trace.front().offset) * (1 / std::max(now - trace.front().time, kTick));
}

void ScrollView::letGo(Vec2 speed) { glide(speed); }

// --- By itself

void ScrollView::glide(Vec2 speed) {
    auto fit = [](double v) { return std::abs(v) < kSlowestFling ? 0 : std::clamp(v, -kFastestFling, kFastestFling); };
    speed = {fit(speed.x), fit(speed.y)};
    if (speed == Vec2{} && offset() == within(offset())) return rest();
    motion_->speed = speed;
    keepMoving();
}

bool ScrollView::moving() const { return motion_->timer != 0; }

void ScrollView::keepMoving() {
    restless_ = true;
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
        Vec2 goal = within(m.to);
        to =
            more ? m.from + (goal - m.from) * eased(m.slowing ? Ease::out2 : Ease::linear, m.passed / m.seconds) : goal;
    } else {
        more = ScrollPhysics::step(rangeX(), seconds, to.x, m.speed.x);
        more = ScrollPhysics::step(rangeY(), seconds, to.y, m.speed.y) || more;
    }
    if (!more) stopMoving();
    place(to);
    rest();
}

void ScrollView::rest() {
    if (!restless_ || held_ || !settled()) return;
    restless_ = false;
    tell(Event::atRest);
}

void ScrollView::tell(Event event) {
    if (event == Event::moved && !tellsMoves()) return;
    if (telling_ == kDeepest)
        return Log::warnOnce("scroll reports", "A scroll handler moves the view each time it is told of a move");
    ++telling_;
    motion_->heard.call("scroll", event);
    --telling_;
}

// --- Switches

void ScrollView::setBounce(bool on) { bounce_ = on; }
void ScrollView::setDraggable(bool on) { draggable_ = on; }
void ScrollView::setBar(bool on) { bar_->setVisible(on); }
void ScrollView::onScroll(std::function<void(Event)> fn) { motion_->heard.set(std::move(fn)); }
