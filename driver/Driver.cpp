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
constexpr int kTapTicks = 3;           // how long a finger rests on a button
constexpr double kTapWaitSeconds = 3;  // seconds until what is in a tap's way has gone

int ticksOf(double seconds) { return std::max(0, int(std::lround(seconds * Clock::kTicksPerSecond))); }

std::optional<Vec2> pointIn(const std::string& text) {
    Vec2 point;
    int read = 0;
    if (std::sscanf(text.c_str(), "%lf,%lf%n", &point.x, &point.y, &read) != 2 || size_t(read) != text.size())
        return {};
    return point;
}
}  // namespace

// In a window the ticks come as the display goes; headless they are simply done.
void Driver::runTicks(int ticks) {
    Engine& engine = app_.engine();
    if (engine.options().headless) return engine.tick(ticks);
    // The game stands still while a page of the phone is open; the script goes on.
    for (int64_t left = ticks; left > 0 && !engine.quitting();) {
        const uint64_t before = Clock::ticks();
        engine.runFrame();
        left -= Loop::inBackground() ? 1 : int64_t(Clock::ticks() - before);
    }
}

Driver::Driver(App& house) : app_(house) {
    house.runOnServer([&](LocalServer& server) {
        Json& account = server.account(house.phone().accid());
        account.ensure("user").set("is_new", false);
        account.ensure("endless").set("played", 12).set("best", 3600);
        // Signed in today: that window would stand over the hall.
        account.set("sign", {{"day", gameDay(server.now())}, {"days", 1}, {"claimed", 2}});
    });
    // The finger has pointed at the families' event before.
    Storage::setFlag("familyDzyGuide_" + house.phone().accid() + "1", false);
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

// A name is tapped by somebody who has seen it, so never too soon after another tap. A point is tapped at once.
bool Driver::tap(const std::string& name) {
    auto point = tapPoint(name);
    if (point && !pointIn(name) && Input::isClickBlocked(*point)) {
        waitUntil(
            [&] {
                Node* found = node(name);
                const auto free = found ? Finder::tapPoint(*found) : std::nullopt;
                return free && !Input::isClickBlocked(*free);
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
    if (!TextField::active()) return fail("'" + name + "' is no text field, or a read-only one");
    Input::text(text);
    runTicks(1);
    return true;
}

bool Driver::key(const std::string& name, double seconds) {
    static const std::map<std::string, int> kKeys{{"back", keyBack}, {"return", keyReturn}, {"space", keySpace},
                                                  {"left", keyLeft}, {"right", keyRight},   {"up", keyUp},
                                                  {"down", keyDown}};
    auto found = kKeys.find(name);
    if (found == kKeys.end()) return fail("there is no key '" + name + "'; back, return, space, left, right, up, down");
    Input::key(found->second, true);
    runTicks(std::max(1, ticksOf(seconds)));
    Input::key(found->second, false);
    runTicks(1);
    return true;
}

// --- Time

void Driver::wait(double seconds) { runTicks(ticksOf(seconds)); }

bool Driver::waitUntil(const std::function<bool()>& done, double seconds) {
    for (int left = ticksOf(seconds); !done(); --left) {
        if (left <= 0 || app_.engine().quitting()) return false;
        runTicks(1);
    }
    return true;
}

bool Driver::waitFor(const std::string& name, double seconds) {
    if (waitUntil([&] { return shown(name); }, seconds)) return true;
    return fail(node(name) ? "'" + name + "' is there, but hidden" : Finder::notFoundText(name));
}

void Driver::background(double seconds) {
    Loop::enterBackground();
    Clock::advance(seconds);
    Loop::enterForeground();
    runTicks(1);
}

// --- Looking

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
