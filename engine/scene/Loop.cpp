#include "engine/scene/Loop.h"

#include <algorithm>
#include <mutex>
#include <ranges>
#include <unordered_set>
#include <vector>

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/input/Touch.h"
#include "engine/scene/Events.h"
#include "engine/scene/NodeRuntime.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"

struct LoopParts {
    static void enterWaiting() { Stage::enterWaiting(); }
    static void clear() { Stage::clear(); }
};

namespace {
struct DelayedCall {
    double due;
    std::function<void()> fn;
};
struct Motion {
    const RefCounted* owner;
    std::function<void(double)> fn;
    uint64_t startTick;
    bool ended = false;
};

uint64_t currentTick = 0;
bool suspended = false, programClosing = false;
constexpr int kLastTicks = 6;
double leftAt = 0;
std::function<void(double)> page;
std::function<void()> onPageBack;  // from the page
std::mutex postLock;               // other threads hand their results over here
std::vector<std::function<void()>> posted;
std::vector<DelayedCall> delayedCalls;  // by due time, then in order of asking
std::vector<std::function<void()>> inputs;
std::vector<std::shared_ptr<Motion>> motions;
std::vector<Weak<Node>> layouts;
std::vector<Ref<RefCounted>> removed;

void runAll(const char* where, std::vector<std::function<void()>>& calls) {
    auto now = std::exchange(calls, {});
    for (auto& call : now) guarded(where, call);
}

// The replies that are there when a tick begins. What the game asks for in this tick is answered in a later one.
std::vector<std::function<void()>> takeReplies() {
    std::vector<std::function<void()>> replies;
    {
        std::lock_guard lock(postLock);
        replies.swap(posted);
    }
    constexpr double kTolerance = 1e-6;
    auto due = delayedCalls.begin();
    for (; due != delayedCalls.end() && due->due <= Clock::uptime() + kTolerance; ++due)
        replies.push_back(std::move(due->fn));
    delayedCalls.erase(delayedCalls.begin(), due);
    return replies;
}

void runMotions(double seconds) {
    for (const auto& motion : std::vector(motions)) {
        if (!motion->ended && motion->startTick != currentTick) guarded("animation", [&] { motion->fn(seconds); });
    }
    std::erase_if(motions, [](const auto& motion) { return motion->dead; });
}

// Nodes ask for it as they enter, parents first. What stands inside is placed first: its size counts further out.
void runLayouts() {
    auto now = std::exchange(layouts, {});
    std::unordered_set<const Node*> done;  // one that left and came back has asked twice
    for (auto next = now.rbegin(); next != now.rend(); ++next) {
        const Weak<Node>& node = *next;
        if (node && node->running() && done.insert(node.get()).second) guarded("layout", [&] { node->layoutTick(); });
    }
    std::reverse(layouts.begin(), layouts.end());
}

void tickPage(double seconds) {
    ++currentTick;
    runAll("input", inputs);
    if (auto run = page) guarded("page", [&] { run(seconds); });
    runLayouts();
}

void freeRemoved() {
    // What goes may hold more that goes.
    while (!removed.empty()) std::exchange(removed, {});
}
}  // namespace

namespace Loop {
uint64_t tickNumber() { return currentTick; }

void tick(double seconds) {
    if (suspended && page) tickPage(seconds);
    if (suspended) return;
    ++currentTick;
    Clock::countTick(seconds);
    auto replies = takeReplies();
    LoopParts::enterWaiting();
    runAll("input", inputs);
    Actions::tick(seconds);
    Timers::tick(seconds);
    runAll("reply", replies);
    runMotions(seconds);
    runLayouts();
    freeRemoved();
}

void post(std::function<void()> fn) {
    std::lock_guard lock(postLock);
    posted.push_back(std::move(fn));
}

void postAfter(double seconds, std::function<void()> fn) {
    double due = Clock::uptime() + std::max(seconds, 0.0);
    auto place = std::upper_bound(delayedCalls.begin(), delayedCalls.end(), due,
                                  [](double d, const DelayedCall& l) { return d < l.due; });
    delayedCalls.insert(place, {due, std::move(fn)});
}

void postInput(std::function<void()> fn) { inputs.push_back(std::move(fn)); }

void addMotion(const RefCounted* owner, std::function<void(double)> fn) {
    removeMotion(owner);
    motions.push_back(std::make_shared<Motion>(Motion{owner, std::move(fn), currentTick}));
}
void removeMotion(const RefCounted* owner) {
    for (const auto& motion : motions) {
        if (motion->owner == owner) motion->ended = true;
    }
}

void requestLayout(Node& node) { layouts.push_back(Weak<Node>(&node)); }
void freeLater(Ref<RefCounted> node) { removed.push_back(std::move(node)); }

void enterBackground(double ago) {
    if (suspended) return;
    leftAt = Clock::now() - ago;
    Input::cancelAll();
    Events::dispatch("APP_ENTER_BACKGROUND_EVENT");
    Sound::pause(true);
    suspended = true;
}
void enterForeground() {
    if (!suspended || page) return;
    suspended = false;
    Sound::pause(false);
    Events::dispatch("APP_ENTER_FOREGROUND_EVENT", std::max(0.0, Clock::now() - leftAt));
}
bool inBackground() { return suspended; }

void close() {
    programClosing = true;
    suspended = false;
    page = nullptr;
    Events::dispatch("APP_CLOSE_EVENT");
    for (int i = 0; i < kLastTicks; ++i) tick();
    enterBackground();
}
bool closing() { return programClosing; }

void openPage(std::function<void(double)> tick, std::function<void()> back) {
    enterBackground();
    page = std::move(tick);
    onPageBack = std::move(back);
}
void closePage() {
    if (!std::exchange(page, nullptr)) return;
    Input::cancelAll();
    enterForeground();
}
bool isPageOpen() { return page != nullptr; }
void pageBack() {
    if (auto back = onPageBack; page && back) back();
}

void reset() {
    suspended = programClosing = false;
    page = nullptr;
    LoopParts::clear();
    inputs.clear();
    {
        std::lock_guard lock(postLock);
        posted.clear();
    }
    delayedCalls.clear();
    motions.clear();
    layouts.clear();
    Events::reset();
    Timers::reset();
    Actions::reset();
    freeRemoved();
}
}  // namespace Loop
