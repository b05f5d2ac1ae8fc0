// The particles of Skeleton.h: small pictures that appear again and again, fly and fade.
#include <algorithm>
#include <cmath>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/Animation.h"
#include "engine/widgets/Skeleton.h"

// Has its own random numbers, so that decoration doesn't change those of the game.
struct Particles::Impl {
    struct Range {
        double from = 0, to = 0;
    };
    struct Particle {
        Vec2 position, velocity;
        double age = 0, life = 1, size = 1, rotation = 0, rotationSpeed = 0;
    };

    FrameRef picture;
    double rate = 10, gravity = 0;
    Range life, speed, angle, size, rotationSpeed;
    Size area;
    bool additive = false;
    std::vector<Particle> particles;
    // The part of a particle left over from earlier steps. At a rate of 10, a step of 1/60 second
    // adds 1/6, so one particle appears about every sixth step.
    double toSpawn = 0;
    // The fixed start gives each newly created effect the same sequence.
    uint32_t randomState = 1;

    // Steps a linear congruential generator, which wraps at 32 bits. Its low bits repeat soon, so
    // only the upper 24 are used; divided by 2^24 they give a share from 0 to just below 1. A
    // range with equal ends gives that value but still uses up a number.
    double pick(Range range) {
        randomState = randomState * 1664525u + 1013904223u;
        return range.from + (range.to - range.from) * (randomState >> 8) / double(1 << 24);
    }

    void read(const Json& json) {
        // One number fixes the value, two give the ends, and anything else leaves the default.
        auto range = [&](const char* name, Range defaultRange) {
            const Json& value = json[name];
            if (value.isNumber()) return Range{value.number(), value.number()};
            return value.size() == 2 ? Range{value[0].number(), value[1].number()} : defaultRange;
        };
        constexpr double kEmojiHeight = 32;
        picture = json.has("emoji") ? Pictures::emoji(json["emoji"].text(), kEmojiHeight)
                                    : Pictures::find(json["picture"].text());
        rate = json["rate"].number(10);
        gravity = json["gravity"].number();
        life = range("life", {1, 2});
        speed = range("speed", {40, 80});
        angle = range("angle", {0, 360});
        size = range("size", {0.5, 1});
        rotationSpeed = range("turn", {0, 0});
        area = {json["area"][0].number(), json["area"][1].number()};
        additive = json["blend"].text() == "add";
    }

    void spawn() {
        Particle particle;
        double direction = pick(angle) * kPi / 180, pointsPerSecond = pick(speed);
        particle.position = {pick({-area.width / 2, area.width / 2}), pick({-area.height / 2, area.height / 2})};
        particle.velocity = {std::cos(direction) * pointsPerSecond, std::sin(direction) * pointsPerSecond};
        // A life above 0 keeps the division of age by life in draw valid.
        particle.life = std::max(0.05, pick(life));
        particle.size = pick(size);
        particle.rotationSpeed = pick(rotationSpeed);
        particles.push_back(particle);
    }

    void step(double seconds) {
        for (Particle& particle : particles) {
            particle.age += seconds;
            particle.velocity.y -= gravity * seconds;
            particle.position += particle.velocity * seconds;
            particle.rotation += particle.rotationSpeed * seconds;
        }
        std::erase_if(particles, [](const Particle& particle) { return particle.age >= particle.life; });
        constexpr size_t kMaxParticles = 300;
        // The count goes down even at the limit, so no burst of overdue particles follows when
        // room gets free. New ones start at age 0 and first move in the next step.
        for (toSpawn += seconds * rate; toSpawn >= 1; toSpawn -= 1) {
            if (particles.size() < kMaxParticles) spawn();
        }
    }
};

Particles::Particles() : impl_(std::make_unique<Impl>()) {}
// The motion's function holds a bare `this`, so it must not outlive the node.
Particles::~Particles() { Loop::removeMotion(this); }

// Looks only for the file; create still returns null if that file has no "particles" entry.
bool Particles::exists(const std::string& name) { return !Animation::file(name).empty(); }

Ref<Particles> Particles::create(const std::string& name) {
    std::string file = Animation::file(name);
    Json json = file.empty() ? Json() : Files::readJson(file)["particles"];
    if (!json.exists()) return nullptr;
    auto particles = make<Particles>();
    particles->impl_->read(json);
    constexpr int kTicksAhead = 120;  // so that the effect has already begun when the screen opens
    // Runs 2 seconds in advance, which at a rate of 10 makes about 20 particles.
    for (int i = 0; i < kTicksAhead; ++i) particles->impl_->step(1.0 / 60);
    return particles;
}

void Particles::onEnter() {
    Loop::addMotion(this, [this](double seconds) { impl_->step(seconds); });
}
void Particles::onExit() { Loop::removeMotion(this); }

void Particles::draw(Canvas& canvas) {
    if (!impl_->picture) return;
    const DrawState baseState = canvas.state();
    const Size natural = impl_->picture->size;
    canvas.setAdditive(impl_->additive);
    for (const Impl::Particle& particle : impl_->particles) {
        double t = particle.age / particle.life, cosine = std::cos(particle.rotation * kPi / 180),
               sine = std::sin(particle.rotation * kPi / 180);
        // Each particle starts from the saved state, so opacity and transforms don't add up from
        // one to the next.
        DrawState state = baseState;
        // Full opacity lasts from 1/6 to 5/6 of the life, with a fade at either end.
        state.opacity *= std::min(1.0, std::sin(kPi * t) * 2);
        state.toWorld =
            baseState.toWorld * Transform{cosine, -sine, sine, cosine, particle.position.x, particle.position.y};
        canvas.setState(state);
        Size size{natural.width * particle.size, natural.height * particle.size};
        canvas.drawPicture(*impl_->picture, {-size.width / 2, -size.height / 2, size.width, size.height});
    }
    canvas.setAdditive(false);
    canvas.setState(baseState);
}

Ref<Node> Particles::newInstance() const { return make<Particles>(); }

// Copies the state itself, not the pointer: the copy begins with the same particles and random
// state, then runs on its own.
void Particles::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    *impl_ = *static_cast<const Particles&>(from).impl_;
}
