#include "driver/Driver.h"

#include "driver/Finder.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Storage.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"
#include "server/Calendar.h"

namespace {
constexpr int kTapTicks = 3;           // how long a finger touches a button
constexpr double kTapWaitSeconds = 3;  // how long a tap waits until it no longer counts as accidental

int ticksOf(double seconds) { return std::max(0, int(std::lround(seconds * Clock::kTicksPerSecond))); }

std::optional<Vec2> pointIn(const std::string& text) {
    Vec2 point;
    int read = 0;
    if (std::sscanf(text.c_str(), "%lf,%lf%n", &point.x, &point.y, &read) != 2 || size_t(read) != text.size())
        return {};
    return point;
}
}  // namespace

// In a window, the display sets the pace. Headless, the ticks run at once.
void Driver::runTicks(int ticks) {
    Engine& engine = app_.engine();
    if (engine.options().headless) return engine.tick(ticks);
    // While a page of the phone is open, there are no game ticks. Each frame then counts as a tick, so that the script
    // continues.
    for (int64_t remaining = ticks; remaining > 0 && !engine.isQuitting();) {
        const uint64_t before = Clock::ticks();
        engine.runFrame();
        remaining -= Loop::isInBackground() ? 1 : int64_t(Clock::ticks() - before);
    }
}

Driver::Driver(App& app) : app_(app) {
    app.runOnServer([&](LocalServer& server) {
        Json& account = server.account(app.phone().accid());
        account.ensure("user").set("is_new", false);
        account.ensure("endless").set("played", 12).set("best", 3600);
        // The player has already signed in today. Otherwise, the sign-in window would cover the hall.
        account.set("sign", {{"day", gameDay(server.now())}, {"days", 1}, {"claimed", 2}});
    });
    // The player has already seen the guide to the family event.
    Storage::setFlag("familyDzyGuide_" + app.phone().accid() + "1", false);
}

bool Driver::fail(std::string why) {
    why_ = std::move(why);
    if (!playingLine_) Log::info("driver: " + why_);
    return false;
}

std::optional<Vec2> Driver::tapPoint(const std::string& name) {
    if (auto point = pointIn(name)) return point;
    Node* found = node(name);
    std::string reason;
    std::optional<Vec2> point;
    if (!found) fail(Finder::notFoundText(name));
    else if (point = Finder::tapPoint(*found, &reason); !point) fail("'" + name + "' cannot be touched: " + reason);
    return point;
}

// --- Touches and keys

void Driver::touch(Vec2 point, TouchPhase phase, int finger) {
    Input::touch(finger, phase, point);
    runTicks(1);
}

bool Driver::touch(const std::string& name, TouchPhase phase, Vec2 offset) {
    Node* found = node(name);
    if (!found) return fail(Finder::notFoundText(name));
    touch(Finder::middle(*found) + offset, phase);
    return true;
}

void Driver::tapAt(Vec2 point) {
    if (beforeTap) beforeTap(point);
    touch(point, TouchPhase::began);
    runTicks(kTapTicks);
    touch(point, TouchPhase::ended);
}

// A tap on a name is that of a player who has seen the node. So it waits as long as the engine would ignore it as an
// accidental second tap. A tap at a point happens at once.
bool Driver::tap(const std::string& name) {
    auto point = tapPoint(name);
    if (point && !pointIn(name) && Input::isClickBlocked(*point)) {
        waitUntil(
            [&] {
                Node* found = node(name);
                const auto reachable = found ? Finder::tapPoint(*found) : std::nullopt;
                return reachable && !Input::isClickBlocked(*reachable);
            },
            kTapWaitSeconds);
        point = tapPoint(name);
    }
    if (point) tapAt(*point);
    return point.has_value();
}

bool Driver::hold(const std::string& name, double seconds) {
    auto point = tapPoint(name);
    if (!point) return false;
    touch(*point, TouchPhase::began);
    runTicks(ticksOf(seconds));
    touch(*point, TouchPhase::ended);
    return true;
}

bool Driver::drag(const std::string& name, Vec2 by, double seconds) {
    auto from = tapPoint(name);
    if (!from) return false;
    touch(*from, TouchPhase::began);
    int steps = std::max(1, ticksOf(seconds));
    for (int step = 1; step <= steps; ++step) touch(*from + by * (double(step) / steps), TouchPhase::moved);
    touch(*from + by, TouchPhase::ended);
    return true;
}

bool Driver::type(const std::string& name, const std::string& text) {
    if (!tap(name)) return false;
    if (!TextField::focused()) return fail("'" + name + "' is not a text field, or it is read-only");
    Input::text(text);
    runTicks(1);
    return true;
}

bool Driver::key(const std::string& name, double seconds) {
    static const std::map<std::string, int> kKeys{{"back", keyBack}, {"return", keyReturn}, {"space", keySpace},
                                                  {"left", keyLeft}, {"right", keyRight},   {"up", keyUp},
                                                  {"down", keyDown}};
    auto found = kKeys.find(name);
    if (found == kKeys.end())
        return fail("there is no key '" + name + "', only back, return, space, left, right, up and down");
    Input::key(found->second, true);
    runTicks(std::max(1, ticksOf(seconds)));
    Input::key(found->second, false);
    runTicks(1);
    return true;
}

// --- Time

void Driver::wait(double seconds) { runTicks(ticksOf(seconds)); }

bool Driver::waitUntil(const std::function<bool()>& done, double seconds) {
    for (int remaining = ticksOf(seconds); !done(); --remaining) {
        if (remaining <= 0 || app_.engine().isQuitting()) return false;
        runTicks(1);
    }
    return true;
}

bool Driver::waitFor(const std::string& name, double seconds) {
    if (waitUntil([&] { return shown(name); }, seconds)) return true;
    return fail(node(name) ? "'" + name + "' is hidden" : Finder::notFoundText(name));
}

void Driver::background(double seconds) {
    Loop::enterBackground();
    Clock::advance(seconds);
    Loop::enterForeground();
    runTicks(1);
}

// --- Nodes, texts and pictures

Node* Driver::node(const std::string& name) { return Finder::find(name); }

bool Driver::shown(const std::string& name) {
    Node* found = node(name);
    return found && found->visibleInTree();
}

std::string Driver::text(const std::string& name) {
    Node* found = node(name);
    return found ? Finder::allText(*found) : "";
}

std::string Driver::tree(const std::string& name) {
    Node* top = name.empty() ? Stage::scene() : node(name);
    return top ? Finder::outline(*top) : "";
}

bool Driver::shot(const std::string& file) { return app_.engine().saveScreenshot(file); }
