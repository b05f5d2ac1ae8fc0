#pragma once
// A skeletal animation by name ("spine/box/open"): its clips, their real durations and a simple motion stand in
// res/animations/. Content size 0; takes children, also behind its own picture.

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

class Skeleton : public Node {
public:
    static bool exists(const std::string& name);  // also asked as "NAME.skel", "NAME.json"
    static void preload(const std::string& name);
    static bool loaded(const std::string& name);
    static Ref<Skeleton> create(const std::string& name);  // null when missing; that is reported once

    void play(const std::string& clip, bool loop);
    void queue(const std::string& clip, bool loop);  // after the one that plays
    // Called at the end of a clip that plays once, and at each turn of a looping one; on the next tick for an unknown
    // clip. May replace or clear itself.
    void onEnd(std::function<void(const std::string& clip)> fn);
    std::vector<std::string> clips() const;
    double clipSeconds(const std::string& clip) const;
    const std::string& currentClip() const;
    void setTimeScale(double k);  // 0 freezes
    void advance(double seconds);

    void onEnter() override;
    void onExit() override;
    void draw(Canvas&) override;

protected:
    Skeleton();
    ~Skeleton() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    template <class T, class... Args>
    friend Ref<T> make(Args&&... args);

private:
    struct Body;
    void step(double seconds);
    std::unique_ptr<Body> body_;
};

// Decoration only: "particles/star" from res/animations, looping.
class Particles : public Node {
public:
    static bool exists(const std::string& name);
    static Ref<Particles> create(const std::string& name);  // null when missing
    void onEnter() override;
    void onExit() override;
    void draw(Canvas&) override;

protected:
    Particles();
    ~Particles() override;
    Ref<Node> newInstance() const override;
    void copyLook(const Node& from, bool handlers) override;
    template <class T, class... Args>
    friend Ref<T> make(Args&&... args);

private:
    struct Body;
    std::unique_ptr<Body> body_;
};
