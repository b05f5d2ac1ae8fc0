#pragma once
// Plays the game through the road of real input, with the names that the layouts use. Play scripts and C++ tests use the same verbs.

#include <iosfwd>
#include <string>

#include "driver/House.h"
#include "engine/input/Touch.h"

class Driver {
public:
    explicit Driver(House& house);

    bool touch(const std::string& name, TouchPhase phase, Vec2 offset = {});  // on a named node's middle
    void touch(Vec2 point, TouchPhase phase, int finger = 0);
    bool tap(const std::string& name);
    void tapAt(Vec2 point);
    bool drag(const std::string& name, Vec2 by, double seconds = 0.2);
    bool hold(const std::string& name, double seconds);
    bool type(const std::string& name, const std::string& text);
    void key(const std::string& name);
    void wait(double seconds);
    bool waitFor(const std::string& name, double seconds = 10);  // until it is shown
    bool shot(const std::string& file);
    std::string tree(const std::string& name = {});
    std::string text(const std::string& name);  // all texts at or below the node, joined by blanks
    Node* node(const std::string& name);        // shown ones first

    // One line of a play script. Empty: it worked; else what went wrong.
    std::string play(const std::string& line, std::ostream& out);
    // A whole script; the exit status. A failed line is printed with its number, and the rest is not played.
    int playAll(std::istream& script, const std::string& name, std::ostream& out);

private:
    House& house_;
};
