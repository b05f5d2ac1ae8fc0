#include <algorithm>
#include <cmath>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/widgets/Animation.h"
#include "engine/widgets/Skeleton.h"

// Small pictures that are born over and over, fly, and fade. Chance is their own: decoration leaves the game's random
// numbers alone.
struct Particles::Body {
    struct Range {
        double from = 0, to = 0;
    };
    struct Speck {
        Vec2 at, speed;
        double age = 0, life = 1, size = 1, turn = 0, turning = 0;
    };

    FrameRef picture;
    double rate = 10, gravity = 0;
    Range life, speed, angle, size, turning;
    Size area;
    bool additive = false;
    std::vector<Speck> specks;
    double due = 0;
    uint32_t chance = 1;

    double pick(Range range) {
        chance = chance * 1664525u + 1013904223u;
        return range.from + (range.to - range.from) * (chance >> 8) / double(1 << 24);
    }

    void read(const Json& json) {
        auto range = [&](const char* name, Range otherwise) {
            const Json& value = json[name];
            if (value.isNumber()) return Range{value.number(), value.number()};
            return value.size() == 2 ? Range{value[0].number(), value[1].number()} : otherwise;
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
        turning = range("turn", {0, 0});
        area = {json["area"][0].number(), json["area"][1].number()};
        additive = json["blend"].text() == "add";
    }

    void spawn() {
        Speck speck;
        double way = pick(angle) * kPi / 180, fast = pick(speed);
        speck.at = {pick({-area.width / 2, area.width / 2}), pick({-area.height / 2, area.height / 2})};
        speck.speed = {std::cos(way) * fast, std::sin(way) * fast};
        speck.life = std::max(0.05, pick(life));
        speck.size = pick(size);
        speck.turning = pick(turning);
        specks.push_back(speck);
    }

    void step(double seconds) {
        for (Speck& speck : specks) {
            speck.age += seconds;
            speck.speed.y -= gravity * seconds;
            speck.at += speck.speed * seconds;
            speck.turn += speck.turning * seconds;
        }
        std::erase_if(specks, [](const Speck& speck) { return speck.age >= speck.life; });
        constexpr size_t kMost = 300;
        for (due += seconds * rate; due >= 1; due -= 1) {
            if (specks.size() < kMost) spawn();
        }
    }
};

Particles::Particles() : body_(std::make_unique<Body>()) {}
Particles::~Particles() { Loop::removeMotion(this); }

bool Particles::exists(const std::string& name) { return !Animation::file(name).empty(); }

Ref<Particles> Particles::create(const std::string& name) {
    std::string file = Animation::file(name);
    Json json = file.empty() ? Json() : Files::readJson(file)["particles"];
    if (!json.exists()) return nullptr;
    auto particles = make<Particles>();
    particles->body_->read(json);
    constexpr int kWarmTicks = 120;  // they have been there for a while when the screen opens
    for (int i = 0; i < kWarmTicks; ++i) particles->body_->step(1.0 / 60);
    return particles;
}

void Particles::onEnter() {
    Loop::addMotion(this, [this](double seconds) { body_->step(seconds); });
}
void Particles::onExit() { Loop::removeMotion(this); }

void Particles::draw(Canvas& canvas) {
    if (!body_->picture) return;
    const DrawState rest = canvas.state();
    const Size natural = body_->picture->size;
    canvas.setAdditive(body_->additive);
    for (const Body::Speck& speck : body_->specks) {
        double t = speck.age / speck.life, c = std::cos(speck.turn * kPi / 180), s = std::sin(speck.turn * kPi / 180);
        DrawState state = rest;
        state.opacity *= std::min(1.0, std::sin(kPi * t) * 2);
        state.toWorld = rest.toWorld * Transform{c, -s, s, c, speck.at.x, speck.at.y};
        canvas.setState(state);
        Size size{natural.width * speck.size, natural.height * speck.size};
        canvas.picture(*body_->picture, {-size.width / 2, -size.height / 2, size.width, size.height});
    }
    canvas.setAdditive(false);
    canvas.setState(rest);
}

Ref<Node> Particles::newInstance() const { return make<Particles>(); }

void Particles::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    *body_ = *static_cast<const Particles&>(from).body_;
}
