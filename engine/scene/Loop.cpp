/*
 * Drives the game tick by tick and holds the queues that feed it. A `tick` collects the replies
 * that are due, then runs inputs, actions, timers, replies, motions and layouts in this order, and
 * finally frees removed nodes. The queues are filled between ticks or by the callbacks themselves.
 * Only `posted` has a lock, so the other queues must be used on the thread that ticks. While the
 * game is suspended, only an open page gets ticks.
 */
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

struct StageAccess {
    static void enterFirstScene() { Stage::enterFirstScene(); }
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
constexpr int kClosingTicks = 6;
double backgroundSince = 0;
std::function<void(double)> pageTick;  // null: no page is open
std::function<void()> onPageBack;
std::mutex postLock;  // for `posted`
std::vector<std::function<void()>> posted;
std::vector<DelayedCall> delayedCalls;  // by due time, then in the order of the calls
std::vector<std::function<void()>> inputs;
std::vector<std::shared_ptr<Motion>> motions;
std::vector<Weak<Node>> layoutRequests;
std::vector<Ref<RefCounted>> removedNodes;

void runAll(const char* where, std::vector<std::function<void()>>& calls) {
    // The list is emptied first, so calls that are added by a callback wait for the next run
    // instead of prolonging this one.
    auto current = std::exchange(calls, {});
    for (auto& call : current) guarded(where, call);
}

// Takes the replies that have arrived when a tick begins. Requests that the game sends in this tick are answered in a
// later one.
std::vector<std::function<void()>> takeReplies() {
    std::vector<std::function<void()>> replies;
    {
        std::lock_guard lock(postLock);
        // The lock is held only for the swap. The replies run without it, so they can call `post`
        // themselves.
        replies.swap(posted);
    }
    constexpr double kTolerance = 1e-6;
    auto due = delayedCalls.begin();
    // The list is sorted by due time, so the first call that isn't due ends the search.
    for (; due != delayedCalls.end() && due->due <= Clock::uptime() + kTolerance; ++due)
        replies.push_back(std::move(due->fn));
    delayedCalls.erase(delayedCalls.begin(), due);
    return replies;
}

void runMotions(double seconds) {
    // The copy allows callbacks to add motions. It shares the `Motion` objects, so a motion ended
    // by an earlier callback is still seen as ended and skipped.
    for (const auto& motion : std::vector(motions)) {
        if (!motion->ended && motion->startTick != currentTick) guarded("animation", [&] { motion->fn(seconds); });
    }
    std::erase_if(motions, [](const auto& motion) { return motion->ended; });
}

// Nodes request their layout when they enter, parents first. Children are laid out first, because a parent's layout
// depends on their sizes.
void runLayouts() {
    // Requests made during the layouts go into the emptied list and are served in the next tick.
    auto requests = std::exchange(layoutRequests, {});
    std::unordered_set<const Node*> done;  // a node that left and came back has requested it twice
    for (auto next = requests.rbegin(); next != requests.rend(); ++next) {
        const Weak<Node>& node = *next;
        if (node && node->isInScene() && done.insert(node.get()).second) guarded("layout", [&] { node->layoutTick(); });
    }
    // Requests that were made in `layoutTick` are in the reverse order, children first.
    std::reverse(layoutRequests.begin(), layoutRequests.end());
}

void tickPage(double seconds) {
    // Actions, timers, replies and motions stand still while a page is open, but the tick number
    // goes on.
    ++currentTick;
    runAll("input", inputs);
    // Runs a copy, because the page may close itself, which destroys the function in `pageTick`.
    if (auto run = pageTick) guarded("page", [&] { run(seconds); });
    runLayouts();
}

void freeRemoved() {
    // Freeing an object may add others to the list.
    while (!removedNodes.empty()) {
        std::vector<Ref<RefCounted>> freed;
        // Objects are destroyed with the local list. What their destructors pass to `freeLater`
        // goes into `removedNodes` and is freed in the next round.
        freed.swap(removedNodes);
    }
}
}  // namespace

namespace Loop {
uint64_t tickNumber() { return currentTick; }

void tick(double seconds) {
    if (suspended && pageTick) tickPage(seconds);
    // If the page has closed itself just now, the game is no longer suspended and goes on with a
    // normal tick at once.
    if (suspended) return;
    ++currentTick;
    Clock::countTick(seconds);
    auto replies = takeReplies();
    StageAccess::enterFirstScene();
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
    // Finds the place behind all calls with the same or an earlier due time, so calls due at the
    // same time keep their order.
    auto position = std::upper_bound(delayedCalls.begin(), delayedCalls.end(), due,
                                     [](double time, const DelayedCall& call) { return time < call.due; });
    delayedCalls.insert(position, {due, std::move(fn)});
}

void postInput(std::function<void()> fn) { inputs.push_back(std::move(fn)); }

void addMotion(const RefCounted* owner, std::function<void(double)> fn) {
    removeMotion(owner);
    motions.push_back(std::make_shared<Motion>(Motion{owner, std::move(fn), currentTick}));
}
void removeMotion(const RefCounted* owner) {
    for (const auto& motion : motions) {
        // Only marks the motion, since its function may be running right now. `runMotions` erases
        // it later.
        if (motion->owner == owner) motion->ended = true;
    }
}

void requestLayout(Node& node) { layoutRequests.push_back(Weak<Node>(&node)); }
void freeLater(Ref<RefCounted> object) { removedNodes.push_back(std::move(object)); }

void enterBackground(double ago) {
    if (suspended) return;
    // `ago` covers time that had already passed: with 5 s here and a return 10 s later, the
    // foreground event reports 15 s.
    backgroundSince = Clock::now() - ago;
    Input::cancelAll();
    Events::dispatch("APP_ENTER_BACKGROUND_EVENT");
    Sound::pause(true);
    suspended = true;
}
void enterForeground() {
    if (!suspended || pageTick) return;
    suspended = false;
    Sound::pause(false);
    Events::dispatch("APP_ENTER_FOREGROUND_EVENT", std::max(0.0, Clock::now() - backgroundSince));
}
bool isInBackground() { return suspended; }

void close() {
    programClosing = true;
    // Lifts the suspension, because `tick` would otherwise return early and what the close event
    // sets off would get no ticks.
    suspended = false;
    pageTick = nullptr;
    Events::dispatch("APP_CLOSE_EVENT");
    for (int i = 0; i < kClosingTicks; ++i) tick();
    enterBackground();
}
bool isClosing() { return programClosing; }

void openPage(std::function<void(double)> tick, std::function<void()> back) {
    enterBackground();
    pageTick = std::move(tick);
    onPageBack = std::move(back);
}
void closePage() {
    if (!pageTick) return;
    // Must be cleared before `enterForeground`, which does nothing while a page is open.
    pageTick = nullptr;
    onPageBack = nullptr;
    Input::cancelAll();
    enterForeground();
}
bool isPageOpen() { return pageTick != nullptr; }
void pageBack() {
    // Calls a copy, since going back may close the page and so clear `onPageBack`.
    if (auto back = onPageBack; pageTick && back) back();
}

void reset() {
    suspended = programClosing = false;
    pageTick = nullptr;
    onPageBack = nullptr;
    StageAccess::clear();
    inputs.clear();
    {
        std::lock_guard lock(postLock);
        posted.clear();
    }
    delayedCalls.clear();
    motions.clear();
    layoutRequests.clear();
    Events::reset();
    Timers::reset();
    Actions::reset();
    // Comes last, because the resets above still reach nodes through their listeners and action
    // runs.
    freeRemoved();
}
}  // namespace Loop
