/*
 * Starts matches and links them with the game and the server. enterFight builds a view with its
 * match, led either by the server through a feed or by this device, and hangs it into the scene.
 * From then on, commands, server messages and test commands reach the match through match(), which
 * gives null once the view is gone, so each of these paths checks for it. A room arrives
 * separately and has to be there before the match that uses it starts.
 */
#include "native/arena/NativeArena.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/scene/Stage.h"
#include "native/arena/ArenaView.h"
#include "native/arena/Art.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"

namespace {
constexpr const char* kPanel = "FightPanel";
constexpr const char* kNames = "tables/arenaNames.json";

std::vector<std::string> snakeNames() {
    std::vector<std::string> names;
    for (const Json& name : Files::readJson(kNames)) names.push_back(name.text());
    return names;
}
// A weak reference can still lead to a view that is no longer valid, so both are checked.
bool isAlive(const Weak<ArenaView>& view) { return view && view->isValid(); }
}  // namespace

arena::Match* NativeArena::match() const { return isAlive(view_) ? &view_->match() : nullptr; }

void NativeArena::enterFight(Json start) {
    const arena::Mode* mode = arena::Mode::of(int(start["fightModel"].integer()), int(start["baping_mode"].integer()));
    if (!mode) return Log::warn("cannot start a match: unknown fight mode");
    Node* panel = Stage::scene() ? Stage::scene()->find(kPanel) : nullptr;
    if (!panel) return Log::warn("cannot start a match: the scene has no FightPanel");
    // Removed only after the checks above, so that a start that fails leaves the running match
    // alone.
    if (isAlive(view_)) view_->remove();
    auto view = make<ArenaView>();
    view_ = view;
    // The callbacks hold the view weakly: the view owns the match, and a strong reference from
    // there would keep both alive forever. They also capture this specific view, not view_, which
    // may belong to a later match by then.
    const arena::GameCallbacks game{
        .notify = [this, weakView = Weak<ArenaView>(view)](int key,
                                                           const Json& value) { notify(weakView, key, value); },
        .askNumber = [this](int key) { return host_.askNumber(key); },
        .askText = [this](int key, const std::string& value) { return host_.askText(key, value); }};
    // A room belongs to the match that it was created for. If the server leads no match in it, the match runs here, and
    // the computer steers all other snakes.
    const Json room = mode->isRoomMode && room_["roomId"].text() == start["roomId"].text() ? room_ : Json();
    // Players in the room's match mean that the server leads it. The feed then passes messages on
    // through the host, and no roster of computer snakes is needed.
    if (!room["match"]["players"].empty()) {
        auto feed = std::make_unique<arena::Feed>(*mode, room, start["accid"].text(),
                                                  [this](int id, const std::string& body) { host_.send(id, body); });
        view->show(
            std::make_unique<arena::Match>(*mode, start, game, std::move(feed), room["match"]["began"].integer()));
    } else {
        const arena::Roster roster{arena::Art::skins(), snakeNames(), room["battle"]};
        view->show(std::make_unique<arena::Match>(*mode, start, roster, game, uint64_t(Random::between(1, 1 << 30))));
    }
    // view_ is weak, so from the end of this function on it is the panel that keeps the view
    // alive.
    panel->addChild(view);
}

void NativeArena::notify(const Weak<ArenaView>& view, int key, const Json& value) {
    if (key == arena::VibratorOneShot && !host_.isVibrationOn()) return;
    // Text goes out as it is, without the quotes that dump() would add; other values go out as
    // JSON. The host gets a check with which it can tell whether the view still exists.
    host_.notify(key, value.isText() ? value.text() : value.dump(), [view] { return isAlive(view); });
}

// CrossLogin answers a login at the match's server. The game handles it, too, so this returns false.
bool NativeArena::handleMessage(int id, const std::string& body) {
    enum { starting = 1, running };
    arena::Match* match = this->match();
    // Ticks count as handled even without a match, so that late ones go no further.
    if (id == Messages::MatchTicks) {
        if (match) match->receiveTicks(Json::parse(body));
        return true;
    }
    if (id != Messages::CrossLogin || !match) return false;
    const int64_t state = Json::parse(body)["state"].integer();
    if (state == starting || state == running) match->rejoin();
    else match->onRejoinRefused();
    return false;
}

void NativeArena::onRoomCreated(const std::string& room) { room_ = Json::parse(room); }

bool NativeArena::command(int id, const std::string& text) {
    // Comes before the check for a match, as this is the one command that needs none.
    if (id == NativeCommand::enterFight) {
        enterFight(Json::parse(text));
        return true;
    }
    arena::Match* match = this->match();
    if (!match) return false;
    switch (id) {
        case NativeCommand::guideNextStep:
            match->guideStep(text);
            break;
        case NativeCommand::leaveFight:
            match->onLeaveDialog(text);
            break;
        case NativeCommand::reConnectGame:
            match->reload();
            break;
        case NativeCommand::DbpRankFinish:
            match->endDressContest();
            break;
        case NativeCommand::startLupingCallback:
            match->onFilmingStarted();
            break;
        case NativeCommand::updateEndlessFuhuoAdd:
            match->setBonus(Json::parse(text));
            break;
        case NativeCommand::surviveAdTime:  // the time spent on an ad needs no correction: it doesn't count as played
            break;
        case NativeCommand::updateEndlessFuhuoTime:
            match->addRevivals();
            break;
        default:
            return false;
    }
    return true;
}

bool NativeArena::runTestCommand(const std::string& command, const Json& args) {
    arena::Match* match = this->match();
    if (!match) return false;
    // In a match without a local field, the server has to carry out these two commands first. If
    // it refuses, or no function is set, nothing happens here; if it agrees, the command also runs
    // below.
    if (!match->localField() && (command == "die" || command == "finish") &&
        !(runRoomTestCommand && runRoomTestCommand(command)))
        return false;
    if (command == "die") match->die(args["killer"].text());
    else if (command == "finish") match->finishWith(args);
    else if (command == "done") match->completeTask();
    else if (command == "auto") match->setAutopilot(args.flag(true));
    else return false;
    return true;
}
