#pragma once
// Starts and ends everything in engine/, shows the window and turns the crank. One at a time; a test makes a new one
// for itself.

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/draw/Frame.h"

struct EngineOptions {
    int width = 1334, height = 750;  // the window, in pixels
    bool scaleWithScreen = false;    // it is larger on a larger screen
    bool headless = false;           // no window, drawing into memory, the clock moves with the ticks
    bool silent = false;
    std::string title = "Morvane";
    std::vector<std::string> searchPaths{"res"};
    std::string writablePath;          // "" : a folder of the user's
    std::string player;                // a second player on this machine: a folder of their own below the user's
    bool usesTemporaryFolder = false;  // its folder goes when it ends, as a headless one's does
    double startTime = 1766400000;     // headless only
    uint64_t seed = 1;                 // headless only; 0: from the clock
};

// Nowhere to open a window: also when a display is named, but does not answer.
struct NoDisplay : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Engine {
public:
    explicit Engine(EngineOptions options = {});  // throws NoDisplay, unless headless
    ~Engine();
    static Engine* instance();

    int run();        // until quit; the exit status
    void runFrame();  // one displayed frame: window events, the ticks that are due, drawing. `run` is this until quit
    void quit(int status = 0);
    bool quitting() const;
    void tick(int count = 1);                         // headless: game time without waiting
    void frame();                                     // draws what is on show
    bool saveScreenshot(const std::string& pngFile);  // false when the file cannot be written
    FrameRef captureFrame();  // the window's content; null headless, and when the card does not give it
    const EngineOptions& options() const { return options_; }
    struct SDL_Renderer* renderer() const;

private:
    struct Body;
    EngineOptions options_;
    std::unique_ptr<Body> body_;
};
