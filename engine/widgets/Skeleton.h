#pragma once
// Plays an animation of res/animations/ by its name, such as "spine/chat/meme_big". The node's size is 0: it draws the
// animation around its position. Children with a negative order are drawn behind the animation.

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

class Skeleton : public Node {
public:
    static bool exists(const std::string& name);  // `name` may end in ".skel", ".json" and the like
    static void preload(const std::string& name);
    static bool isLoaded(const std::string& name);
    static Ref<Skeleton> create(const std::string& name);  // null if missing, which is logged once

    void play(const std::string& clip, bool loop);
    // Starts the clip after the current one, or after the current repetition of a looping one.
    void queue(const std::string& clip, bool loop);
    // Called when a clip ends, and after each repetition of a looping one. For an unknown clip, it is called in the
    // next tick. The handler may replace or remove itself.
    void onEnd(std::function<void(const std::string& clip)> fn);
    std::vector<std::string> clips() const;
    double clipSeconds(const std::string& clip) const;
    const std::string& currentClip() const;
    void setTimeScale(double factor);  // 0 pauses
    // Skips part of the current clip.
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
    struct Impl;
    void step(double seconds);
    std::unique_ptr<Impl> impl_;
};

// A looping particle effect of res/animations/, such as "hall/bubbles".
class Particles : public Node {
public:
    static bool exists(const std::string& name);
    static Ref<Particles> create(const std::string& name);  // null if missing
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
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
