#include "engine/widgets/Skeleton.h"

#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/Animation.h"

namespace {
constexpr double kTolerance = 1e-6;  // seconds; the steps are sums of fractions
}

struct Skeleton::Body {
    struct Play {
        std::string clip;
        bool loop = false;
    };

    std::shared_ptr<Animation> animation;
    std::shared_ptr<const Animation::PartPictures> partPictures;
    std::string name;
    Play now;
    std::deque<Play> next;
    double at = 0, timeScale = 1;
    uint64_t startTick = 0;  // the tick
    bool ended = true;
    std::function<void(const std::string&)> endHandler;

    const Animation::Clip* clip() const {
        auto found = animation->clips.find(now.clip);
        return found == animation->clips.end() ? nullptr : &found->second;
    }
    double length() const { return clip() ? clip()->seconds : 0; }

    void start(Play play) {
        now = std::move(play);
        at = 0;
        ended = false;
        if (!clip())
            Log::warnOnce("clip " + name + now.clip, "animation " + name + " has no clip \"" + now.clip + "\"");
    }
};

Skeleton::Skeleton() : body_(std::make_unique<Body>()) {}
Skeleton::~Skeleton() { Loop::removeMotion(this); }

bool Skeleton::exists(const std::string& name) { return !Animation::file(name).empty(); }
void Skeleton::preload(const std::string& name) { Animation::find(name); }
bool Skeleton::loaded(const std::string& name) { return Animation::loaded(name); }

Ref<Skeleton> Skeleton::create(const std::string& name) {
    auto animation = Animation::find(name);
    if (!animation) return nullptr;
    auto skeleton = make<Skeleton>();
    skeleton->body_->name = name;
    skeleton->body_->animation = animation;
    skeleton->body_->partPictures = animation->partPictures();
    return skeleton;
}

void Skeleton::play(const std::string& clip, bool loop) {
    body_->next.clear();
    body_->start({clip, loop});
    body_->startTick = Clock::ticks();
}

void Skeleton::queue(const std::string& clip, bool loop) {
    if (body_->ended) return play(clip, loop);
    body_->next.push_back({clip, loop});
}

void Skeleton::onEnd(std::function<void(const std::string&)> fn) { body_->endHandler = std::move(fn); }

std::vector<std::string> Skeleton::clips() const {
    std::vector<std::string> names;
    for (const auto& [name, clip] : body_->animation->clips) names.push_back(name);
    return names;
}

double Skeleton::clipSeconds(const std::string& clip) const {
    auto found = body_->animation->clips.find(clip);
    return found == body_->animation->clips.end() ? 0 : found->second.seconds;
}

const std::string& Skeleton::currentClip() const { return body_->now.clip; }
void Skeleton::setTimeScale(double k) { body_->timeScale = std::max(0.0, k); }
void Skeleton::advance(double seconds) { body_->at += seconds; }

void Skeleton::onEnter() {
    Loop::addMotion(this, [this](double seconds) { step(seconds); });
}
void Skeleton::onExit() { Loop::removeMotion(this); }

void Skeleton::step(double seconds) {
    Body& b = *body_;
    if (b.ended || b.timeScale == 0 || b.startTick == Clock::ticks()) return;
    b.at += seconds * b.timeScale;
    double length = b.length();
    if (b.at < length - kTolerance) return;

    std::string finished = b.now.clip;
    if (!b.next.empty()) {
        Body::Play next = b.next.front();
        b.next.pop_front();
        b.start(next);
    } else if (b.now.loop && length > 0) {
        b.at = std::fmod(std::max(0.0, b.at - length), length);
    } else {
        b.at = length;
        b.ended = true;
    }
    if (auto heard = b.endHandler) heard(finished);
}

void Skeleton::draw(Canvas& canvas) {
    if (body_->animation) body_->animation->draw(canvas, *body_->partPictures, body_->clip(), body_->at);
}

Ref<Node> Skeleton::newInstance() const { return make<Skeleton>(); }

void Skeleton::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const Body& other = *static_cast<const Skeleton&>(from).body_;
    *body_ = other;
    if (!handlers) body_->endHandler = nullptr;
}
