/*
 * Turns the server's records into the shared state of the classic mode and sends the requests that
 * load a chapter or start a run. A chapter reply replaces powerDes and chapterInfo, then announces
 * stamina and skin through events, and last calls the waiting callbacks. A start reply sets the
 * stamina and, if it is complete, stores the stage and the game id before the caller goes on. The
 * chosen hand is kept in local data instead, so init does not touch it.
 */
#include "src/screens/four/FourPlayer.h"

#include "src/base/texts/Text.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Events.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/Texts.h"

namespace {
constexpr const char* kHandKey = "D_JDHAND";
// The number of the newest chapter request. init does not reset it, so numbers are not reused when
// the mode is entered again.
int lastRequest = 0;
std::vector<std::function<void(bool)>> chapterCallbacks;  // get the result of the last request
}  // namespace

namespace FourPlayer {
Stage::Stage(const Json& record)
    : id(record["id"].integer()),
      reward(record["reward"].text()),
      passCondition(int(record["passCondition"].integer())),
      length(int(record["length"].integer())),
      stepTime(record["speed"].number() / timeRatio),
      rank(record["rank"].integer(-1)),
      score(record["score"].integer()),
      status(Status(record["status"].integer())),
      firstPass(record["firstPass"].integer() == 1) {
    // Missing costs stay 0 and extra ones are ignored. With the single value 5, the first pass
    // costs 5 and later runs are free.
    const auto cost = AM::splitStrI(record["costPower"].text());
    for (size_t i = 0; i < std::size(costs) && i < cost.size(); ++i) costs[i] = int64_t(cost[i].value_or(0));
    if (!record["first"]["nickname"].text().empty()) first.emplace(record["first"]);
}

ReviveInfo::ReviveInfo(const Json& record)
    : total(int(record["total"].integer())),
      adPram(record["adPram"].integer() == 1),
      vip(int(record["vip"].integer())),
      vvip(int(record["vvip"].integer())),
      isVip(record["isVip"].integer(1) != 0) {
    // The member starts with default prices, so without this the server's prices would be appended
    // after them.
    diaPram.clear();
    for (const Json& price : record["diaPram"]) diaPram.push_back(int(price.integer()));
}

// Revivals past the end of the list cost as much as the last one: with the default prices, 0 gives
// 20 and 7 gives 100. The empty case comes first because size() - 1 would wrap around.
int ReviveInfo::priceOf(int revive) const {
    return diaPram.empty() ? 0 : diaPram[std::min(size_t(std::max(0, revive)), diaPram.size() - 1)];
}

PowerInfo::Free::Free(const Json& record)
    : hour(int(record["hour"].integer())),
      power(record["power"].integer()),
      claimable(record["status"].integer() == 1) {}

PowerInfo::PowerInfo(const Json& record)
    : buyPower(record["buy"]["power"].integer()),
      price(record["buy"]["price"].integer()),
      times(int(record["buy"]["times"].integer())),
      buyTimes(int(record["buyTimes"].integer())) {
    if (record["freeStatus"].integer() == 1) nextFree.emplace(record["nextFree"]);
}

// Assigns the values directly, so no update events are sent. Callbacks still waiting for a chapter
// are dropped without being called.
void init() {
    skin = defaultSkin;
    chapter = 1;
    layer = 1;
    power = 0;
    gameId.clear();
    reviveInfo = {};
    stage = Stage();
    powerDes = {};
    chapterInfo = {};
    run = {};
    layerProgress.reset();
    newestSeen = 0;
    chapterCallbacks.clear();
}

void setSkin(int64_t id) {
    skin = id;
    Events::dispatch(TM::UPDATE_FOURSKIN);
}

void setPower(int64_t count) {
    power = count;
    Events::dispatch(TM::UPDATE_POWER, std::to_string(power));
}

Json result() { return {{"stage", layer}, {"gameId", gameId}, {"score", run.score}, {"time", run.gameTimeIndex}}; }

// Only the reply to the newest request counts. If requests 1 and 2 overlap, reply 1 is ignored
// even if it succeeded, and reply 2 calls both callbacks.
void requestChapter(int number, std::function<void(bool)> callback) {
    if (callback) chapterCallbacks.push_back(std::move(callback));
    auto onReply = [number, request = ++lastRequest](const Reply& reply) {
        if (request != lastRequest) return;  // a newer request will call all callbacks
        const Json& data = reply.data();
        if (!reply.ok()) {
            TipMg::showTip(reply.message());
        } else {
            // Must be set before setPower below, whose event makes the stamina window redraw from
            // powerDes.
            powerDes = PowerInfo(data["power"]);
            const Json& reward = data["chapterReward"];
            chapterInfo = {number,
                           {ChapterReward::Status(reward["status"].integer()), reward["video"].integer() == 1,
                            reward["reward"].text()},
                           {}};
            // The order of the stages comes from stageIds; the records themselves are looked up by
            // id.
            for (const Json& id : data["stageIds"]) chapterInfo.stages.emplace_back(data["stages"][id.text()]);
            setPower(data["power"]["power"].integer());
            setSkin(data["fighting"].integer(defaultSkin));
        }
        // The list is emptied before the calls, so a callback may request a chapter again without
        // changing the list being walked. After a failure the callbacks get false and the old
        // chapter stays.
        for (const auto& callback : std::exchange(chapterCallbacks, {})) callback(reply.ok());
    };
    Machine::requestMsg("classic_index", {{"chapter", number}}, onReply);
}
}  // namespace FourPlayer

namespace FourUtils {
void saveHand(Hand hand) {
    // With unchanged, a stored choice is kept and no event is sent. If nothing is stored, the
    // right hand is saved.
    if (hand == unchanged && !AM::getLocalData(kHandKey).empty()) return;
    AM::saveLocalData(kHandKey, hand == left ? "left" : "right");
    Events::dispatch(TM::UPDATE_FOURHAND);
}

bool isLeftHand() { return AM::getLocalData(kHandKey) == "left"; }

void requestStart(CheckedPtr<Node> button, int64_t layer, std::function<void()> onStarted) {
    if (!FourData::classicStage[layer] || !FourData::map(layer)) return TipMg::showTip(LG::four::noStage);
    auto isComplete = [](const Reply& reply) {
        // A successful reply without a stage or a game id does not count as a start.
        return reply.ok() && reply.data().has("stage") && !reply.data()["gameId"].text().empty();
    };
    auto apply = [isComplete](const Reply& reply) {
        // The server may have taken the stamina all the same, so ask how much is left.
        if (reply.unanswered()) FourPlayer::requestChapter(FourPlayer::chapterInfo.id);
        if (isComplete(reply)) FourPlayer::setPower(reply.data()["curPower"].integer());
    };
    auto show = [isComplete, layer, onStarted = std::move(onStarted)](const Reply& reply) {
        if (!isComplete(reply)) return TipMg::showTip(reply.message());
        const Json& data = reply.data();
        FourPlayer::layer = layer;
        FourPlayer::stage = FourPlayer::Stage(data["stage"]);
        FourPlayer::gameId = data["gameId"].text();
        // Without this field, the revival rules from before stay in force.
        if (data.has("reviveInfo")) FourPlayer::reviveInfo = FourPlayer::ReviveInfo(data["reviveInfo"]);
        // Comes last so that the next scene finds the new stage, layer and game id in FourPlayer.
        onStarted();
    };
    Machine::claim(button, "classic_start", {{"stage", layer}},
                   {.apply = apply, .show = show, .alsoDisabled = button->parent()});
}
}  // namespace FourUtils
