#pragma once
// The root view. It lives as long as the program, holds the one panel of the current scene state, and above it
// what covers any of them or outlives them: windows, overlays, toasts, app-wide timers and listeners. Windows go with the
// place over which they were opened.
//
// State switches go through `gotoScene` alone. A handler that switches does it from a delayed action (`switchLater`),
// never while the panel that goes is running its own code.

#include <functional>
#include <string>

#include "engine/scene/Node.h"

class MainScene final : public Node {
public:
    enum State { none, welcome, login, hall, skip, fight, mini };

    static MainScene* root();  // null only before the program has begun
    static inline State status = none;

    static void gotoScene(State to);  // does nothing when `to` is the current state
    // From inside handlers. `then` finds the new panel there.
    static void switchLater(State to, double seconds = 0, std::function<void()> then = {});
    static void closeWindows();    // whoever asked something in them hears that nothing was decided
    static Node* panel(State of);  // the panel of a state; only the current one has any
    static Node* panel() { return panel(status); }

    static const char* stateName(State state);  // "hall"; for the driver and logs

    MainScene();
    void onEnter() override;

    // Each state's panel is made by the feature that owns it.
    struct StatePanel {
        StatePanel(State state, Ref<Node> (*make)());
    };
    // Runs as the place is about to change, while the old one is still there.
    struct BeforeLeaving {
        explicit BeforeLeaving(void (*fn)());
    };

    // What is opened over a place, on the root view: screens are such.
    class Window {
    public:
        virtual bool survivesStateChange() const { return false; }  // it stays when the scene state changes
        virtual void closeUndecided() = 0;                          // it closes, and nothing was decided in it

    protected:
        ~Window() = default;
    };

protected:
    ~MainScene() override;
};
