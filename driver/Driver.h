#pragma once
// Plays the game like a person, through the same code as real input. Play scripts and C++ tests use the same commands.
// Finder.h explains the names of nodes. A point such as "667,375" can replace a name.
//
// Game time passes only during these calls. Headless, it takes no real time.

#include <functional>
#include <iosfwd>
#include <string>

#include "driver/App.h"
#include "engine/input/Touch.h"

class Driver {
public:
    // Prepares the account as that of a player who has played before, so that no guide covers the hall. The script line
    // `account user.is_new true` makes the player new again.
    explicit Driver(App& app);

    // These return false if the node can't be reached, for example because something covers it. `why` then returns the
    // reason.
    bool tap(const std::string& name);
    bool drag(const std::string& name, Vec2 by, double seconds = 0.2);
    bool hold(const std::string& name, double seconds);
    // Types into a text field, which stays active until the next tap.
    bool type(const std::string& name, const std::string& text);
    const std::string& why() const { return why_; }
    std::function<void(Vec2 point)> beforeTap;  // called before each tap

    bool touch(const std::string& name, TouchPhase phase, Vec2 offset = {});  // `offset` from the node's centre
    void touch(Vec2 point, TouchPhase phase, int finger = 0);
    void tapAt(Vec2 point);
    bool key(const std::string& name, double seconds = 0);  // back, return, space, left, right, up, down

    void wait(double seconds);
    bool waitFor(const std::string& name, double seconds = 10);  // until the node is visible
    bool waitUntil(const std::function<bool()>& done, double seconds = 10);
    void background(double seconds);  // puts the app into the background for so long

    Node* node(const std::string& name);  // prefers nodes that can be seen; null if there is none
    bool shown(const std::string& name);
    std::string text(const std::string& name);       // all texts in the node, joined by blanks
    std::string tree(const std::string& name = {});  // Finder::outline, of the whole scene if there is no name
    bool shot(const std::string& file);              // saves a screenshot

    // Plays one line of a play script. Returns "" if it worked, or the reason why it failed. A line that would fail
    // waits up to three seconds of game time before it does.
    std::string play(const std::string& line, std::ostream& out);
    // Plays a whole script and returns the exit status. Stops at the first line that fails, and prints it with its
    // number.
    int playAll(std::istream& script, const std::string& name, std::ostream& out);
    using NextLine = std::function<bool(std::string&)>;
    int playAll(const NextLine& next, const std::string& name, std::ostream& out);
    void playInteractive(const NextLine& next, std::ostream& out);  // continues after a failed line

private:
    bool fail(std::string why);
    std::optional<Vec2> tapPoint(const std::string& name);
    void runTicks(int ticks);

    App& app_;
    std::string why_;
    bool playingLine_ = false;  // a failure is the line's result and isn't logged
};
