#pragma once
// Starts and ends all parts of the engine, opens the window and runs the game loop. Only one Engine can exist at a
// time. Each test creates its own.

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/draw/Frame.h"

struct EngineOptions {
    int width = 1334, height = 750;  // the window, in pixels
    bool scaleWithScreen = false;    // the window is larger on a larger screen
    bool headless = false;           // has no window, draws into memory, and the clock advances with the ticks
    bool silent = false;
    std::string title = "Morvane";
    std::vector<std::string> searchPaths{"res"};
    std::string writablePath;          // for saved files; "": the user's data folder, or a temporary one if headless
    std::string player;                // name of a second player on this computer, who gets a folder of his own
    bool usesTemporaryFolder = false;  // uses a folder that is deleted at the end, as headless runs do
    double startTime = 1766400000;     // seconds since 1970; headless only
    uint64_t seed = 1;                 // headless only; 0: a new one for each run
};

// Thrown if no window can be opened.
struct NoDisplay : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Engine {
public:
    explicit Engine(EngineOptions options = {});  // throws NoDisplay if it can't open its window
    ~Engine();
    static Engine* instance();

    int run();        // runs until `quit`; returns the exit status
    void runFrame();  // one displayed frame: handles the events of the window, runs the ticks that are due, and draws
    void quit(int status = 0);
    bool isQuitting() const;
    void tick(int count = 1);                         // runs ticks without waiting; for headless runs
    void drawFrame();                                 // draws the scene
    bool saveScreenshot(const std::string& pngFile);  // false if the file can't be written
    // Returns the content of the window. Null if there is no window, or if the graphics card doesn't return it.
    FrameRef captureFrame();
    const EngineOptions& options() const { return options_; }
    struct SDL_Renderer* renderer() const;

private:
    struct Impl;
    EngineOptions options_;
    std::unique_ptr<Impl> impl_;
};
