#pragma once
// The root view. It lives as long as the game runs, and holds the panel of the current state. Above the panel are the
// nodes that cover it or outlive it: windows, overlays, toasts, app-wide timers and listeners. Windows close with the
// state in which they were opened.
//
// Only `gotoScene` changes the state. Event handlers and callbacks call `switchLater` instead, so that no panel is
// removed while its own code runs.

#include <functional>
#include <string>

#include "engine/scene/Node.h"

class MainScene final : public Node {
public:
    enum State { none, welcome, login, hall, skip, fight, mini };

    static MainScene* root();  // null if no game runs
    static inline State status = none;

    static void gotoScene(State to);  // does nothing if `to` is the current state
    // Changes the state after a delay, at the earliest in the next tick. Then it calls `then`, which finds the new
    // panel. Does nothing if the player has been sent to the login meanwhile.
    static void switchLater(State to, double seconds = 0, std::function<void()> then = {});
    // Closes all windows, except those that survive a change of state. If a window was asking the player something, its
    // caller gets no decision.
    static void closeWindows();
    static Node* panel(State of);  // null unless `of` is the current state
    static Node* panel() { return panel(status); }

    static const char* stateName(State state);  // "hall"; for the driver and logs

    MainScene();
    void onEnter() override;

    // Registers the panel of a state. The feature that owns the panel does this.
    struct StatePanel {
        StatePanel(State state, Ref<Node> (*make)());
    };
    // Runs `fn` before the state changes, while the old panel still exists.
    struct BeforeLeaving {
        explicit BeforeLeaving(void (*fn)());
    };

    // A window on the root view. All screens are windows (BaseGame).
    class Window {
    public:
        virtual bool survivesStateChange() const { return false; }  // true: stays open when the state changes
        virtual void closeUndecided() = 0;                          // closes without a decision by the player

    protected:
        ~Window() = default;
    };

protected:
    ~MainScene() override;
};
