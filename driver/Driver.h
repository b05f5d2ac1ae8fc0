#pragma once
// Plays the game through the road of real input, with the names that the layouts use (Finder.h says how names are read;
// a point such as "667,375" stands for whatever is there). Play scripts and C++ tests use the same verbs.
//
// Game time passes only inside these calls. Headless it costs no real time.

#include <functional>
#include <iosfwd>
#include <string>

#include "driver/App.h"
#include "engine/input/Touch.h"

class Driver {
public:
    // Who is driven has been here before: no guide stands between the login and the hall. `account user.is_new true`
    // makes a new player again.
    explicit Driver(App& house);

    // False when it cannot be done, say because something covers the node: `why` tells, and so does the log.
    bool tap(const std::string& name);
    bool drag(const std::string& name, Vec2 by, double seconds = 0.2);
    bool hold(const std::string& name, double seconds);
    bool type(const std::string& name, const std::string& text);  // into a text field; it stays open until another tap
    const std::string& why() const { return why_; }
    std::function<void(Vec2 point)> beforeTap;  // hears where

    bool touch(const std::string& name, TouchPhase phase, Vec2 offset = {});  // on a named node's middle
    void touch(Vec2 point, TouchPhase phase, int finger = 0);
    void tapAt(Vec2 point);
    bool key(const std::string& name, double seconds = 0);  // back, return, space, left, right, up, down

    void wait(double seconds);
    bool waitFor(const std::string& name, double seconds = 10);  // until it is shown
    bool waitUntil(const std::function<bool()>& done, double seconds = 10);
    void background(double seconds);  // the app is away for so long

    Node* node(const std::string& name);  // shown ones first
    bool shown(const std::string& name);
    std::string text(const std::string& name);  // all texts at or below the node, joined by blanks
    std::string tree(const std::string& name = {});
    bool shot(const std::string& file);

    // One line of a play script. Empty: it worked; else what went wrong. What would fail at once, but holds within the
    // next three seconds of the game, is waited for.
    std::string play(const std::string& line, std::ostream& out);
    // A whole script; the exit status. A failed line is printed with its number, and the rest is not played.
    int playAll(std::istream& script, const std::string& name, std::ostream& out);
    using NextLine = std::function<bool(std::string&)>;
    int playAll(const NextLine& next, const std::string& name, std::ostream& out);
    void playInteractive(const NextLine& next, std::ostream& out);  // with a person, who goes on after a mistake

private:
    bool fail(std::string why);
    std::optional<Vec2> tapPoint(const std::string& name);
    void runTicks(int ticks);

    App& app_;
    std::string why_;
    bool playingLine_ = false;  // a line is being played, and what went wrong is its answer
};
