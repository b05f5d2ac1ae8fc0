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
    std::vector<std::string> all;
    for (const Json& name : Files::readJson(kNames)) all.push_back(name.text());
    return all;
}
bool isAlive(const Weak<ArenaView>& view) { return view && view->isValid(); }
}  // namespace

arena::Match* NativeArena::match() const { return isAlive(view_) ? &view_->match() : nullptr; }

void NativeArena::enterFight(Json start) {
    const arena::Mode* mode = arena::Mode::of(int(start["fightModel"].integer()), int(start["baping_mode"].integer()));
    Node* panel = Stage::scene() ? Stage::scene()->find(kPanel) : nullptr;
    if (!mode || !panel) {
        return Log::warn(mode ? "the arena finds no FightPanel to stand in"
                              : "the arena does not know this fight mode");
    }
    if (isAlive(view_)) view_->remove();
    auto view = make<ArenaView>();
    view_ = view;
    const arena::Game game{.notify =
                               [this, look = Weak<ArenaView>(view)](int key, const Json& value) {
                                   if (key == arena::VibratorOneShot && !host_.vibrationOn()) return;
                                   host_.notify(key, value.isText() ? value.text() : value.dump(),
                                                [look] { return isAlive(look); });
                               },
                           .askNumber = [this](int key) { return host_.askNumber(key); },
                           .askText = [this](int key, const std::string& value) { return host_.askText(key, value); }};
    // A room belongs to the match that it was made for. Where the server leads none, or names nobody who plays in it, the
    // computer fills the seats.
    const Json room = mode->isRoomMode && room_["roomId"].text() == start["roomId"].text() ? room_ : Json();
    if (!room["match"]["players"].empty()) {
        auto feed = std::make_unique<arena::Feed>(*mode, room, start["accid"].text(),
                                                  [this](int id, const std::string& body) { host_.send(id, body); });
        view->show(
            std::make_unique<arena::Match>(*mode, start, game, std::move(feed), room["match"]["began"].integer()));
    } else {
        const arena::Roster cast{arena::Art::skins(), snakeNames(), room["battle"]};
        view->show(std::make_unique<arena::Match>(*mode, start, cast, game, uint64_t(Random::between(1, 1 << 30))));
    }
    panel->addChild(view);
}

// The match goes on where it was as soon as its server knows who is there again.
bool NativeArena::handleMessage(int id, const std::string& body) {
    enum { starting = 1, running };
    arena::Match* match = this->match();
    if (id == Messages::MatchTicks) {
        if (match) match->receiveTicks(Json::parse(body));
        return true;
    }
    if (id != Messages::CrossLogin || !match) return false;
    const int64_t state = Json::parse(body)["state"].integer();
    state == starting || state == running ? match->rejoin() : match->onRejoinRefused();
    return false;
}

void NativeArena::onRoomCreated(const std::string& room) { room_ = Json::parse(room); }

bool NativeArena::command(int id, const std::string& text) {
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
        case NativeCommand::surviveAdTime:  // of an advert: a revival's time has not been counted
            break;
        case NativeCommand::updateEndlessFuhuoTime:
            match->addRevivals();
            break;
        default:
            return false;
    }
    return true;
}

bool NativeArena::runTestCommand(const std::string& word, const Json& with) {
    arena::Match* match = this->match();
    if (!match) return false;
    if (!match->localField() && (word == "die" || word == "finish") &&
        !(runRoomTestCommand && runRoomTestCommand(word)))
        return false;
    if (word == "die") match->die(with["killer"].text());
    else if (word == "finish") match->finishWith(with);
    else if (word == "done") match->completeTask();
    else if (word == "auto") match->setAutopilot(with.flag(true));
    else return false;
    return true;
}
