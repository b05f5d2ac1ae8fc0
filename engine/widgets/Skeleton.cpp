/*
 * Runs clips against a time counter that the loop's ticks push forward from when the node enters
 * the scene until it exits. `play` and `queue` only record what to run; `step` adds the elapsed
 * time, detects the end of a clip, moves on to the next one and calls the handler, and `draw`
 * renders the current clip at the time reached. All of this state sits in `Impl`, so a copy of the
 * node continues from the same moment with the same queue.
 */
#include "engine/widgets/Skeleton.h"

#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/Animation.h"

namespace {
// Ten ticks of 0.1 add up to slightly less than 1, and would otherwise cost a clip of one second
// an extra tick.
constexpr double kTolerance = 1e-6;  // seconds, for rounding errors in the sum of the ticks
}

struct Skeleton::Impl {
    struct Playback {
        std::string clip;
        bool loop = false;
    };

    std::shared_ptr<Animation> animation;
    std::shared_ptr<const Animation::PartPictures> partPictures;
    std::string name;
    Playback current;
    std::deque<Playback> queued;
    double time = 0, timeScale = 1;
    uint64_t startTick = 0;  // the clip moves from the next tick on
    // True from the beginning, so that `queue` on a fresh skeleton plays at once.
    bool ended = true;
    std::function<void(const std::string&)> endHandler;

    const Animation::Clip* clip() const {
        auto found = animation->clips.find(current.clip);
        return found == animation->clips.end() ? nullptr : &found->second;
    }
    // An unknown clip has length 0, so the next `step` that runs ends it, even if it was to loop.
    double length() const { return clip() ? clip()->seconds : 0; }

    void start(Playback playback) {
        current = std::move(playback);
        time = 0;
        ended = false;
        if (!clip())
            Log::warnOnce("clip " + name + current.clip, "animation " + name + " has no clip \"" + current.clip + "\"");
    }
};

Skeleton::Skeleton() : impl_(std::make_unique<Impl>()) {}
Skeleton::~Skeleton() { Loop::removeMotion(this); }

bool Skeleton::exists(const std::string& name) { return !Animation::file(name).empty(); }
void Skeleton::preload(const std::string& name) { Animation::find(name); }
bool Skeleton::isLoaded(const std::string& name) { return Animation::isLoaded(name); }

Ref<Skeleton> Skeleton::create(const std::string& name) {
    auto animation = Animation::find(name);
    if (!animation) return nullptr;
    auto skeleton = make<Skeleton>();
    skeleton->impl_->name = name;
    skeleton->impl_->animation = animation;
    skeleton->impl_->partPictures = animation->partPictures();
    return skeleton;
}

void Skeleton::play(const std::string& clip, bool loop) {
    // Waiting clips are dropped, and the interrupted clip is not reported to the handler.
    impl_->queued.clear();
    impl_->start({clip, loop});
    impl_->startTick = Clock::ticks();
}

void Skeleton::queue(const std::string& clip, bool loop) {
    if (impl_->ended) return play(clip, loop);
    impl_->queued.push_back({clip, loop});
}

void Skeleton::onEnd(std::function<void(const std::string&)> fn) { impl_->endHandler = std::move(fn); }

std::vector<std::string> Skeleton::clips() const {
    std::vector<std::string> names;
    for (const auto& [name, clip] : impl_->animation->clips) names.push_back(name);
    return names;
}

double Skeleton::clipSeconds(const std::string& clip) const {
    auto found = impl_->animation->clips.find(clip);
    return found == impl_->animation->clips.end() ? 0 : found->second.seconds;
}

const std::string& Skeleton::currentClip() const { return impl_->current.clip; }
void Skeleton::setTimeScale(double factor) { impl_->timeScale = std::max(0.0, factor); }
// The seconds are not multiplied by the time scale. If this passes the end, the next `step` that
// runs notices it.
void Skeleton::advance(double seconds) { impl_->time += seconds; }

void Skeleton::onEnter() {
    Loop::addMotion(this, [this](double seconds) { step(seconds); });
}
void Skeleton::onExit() { Loop::removeMotion(this); }

void Skeleton::step(double seconds) {
    Impl& body = *impl_;
    if (body.ended || body.timeScale == 0 || body.startTick == Clock::ticks()) return;
    body.time += seconds * body.timeScale;
    double length = body.length();
    if (body.time < length - kTolerance) return;

    // Copied because `start` overwrites `current`.
    std::string finished = body.current.clip;
    if (!body.queued.empty()) {
        Impl::Playback next = body.queued.front();
        body.queued.pop_front();
        body.start(next);
    } else if (body.current.loop && length > 0) {
        // The excess carries over to keep the rhythm: at 2.1 seconds, a clip of 2 seconds
        // continues at 0.1. A queued clip starts at 0 instead.
        body.time = std::fmod(std::max(0.0, body.time - length), length);
    } else {
        body.time = length;
        body.ended = true;
    }
    // Called last, so that a `play` or `queue` in the handler acts on the finished state. The
    // local copy stays alive if the handler replaces itself.
    if (auto handler = body.endHandler) handler(finished);
}

void Skeleton::draw(Canvas& canvas) {
    if (impl_->animation) impl_->animation->draw(canvas, *impl_->partPictures, impl_->clip(), impl_->time);
}

Ref<Node> Skeleton::newInstance() const { return make<Skeleton>(); }

void Skeleton::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const Impl& other = *static_cast<const Skeleton&>(from).impl_;
    *impl_ = other;
    if (!handlers) impl_->endHandler = nullptr;
}
