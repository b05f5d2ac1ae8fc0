/*
 * Delivers match records to the server one at a time and keeps them in local storage until they
 * are accepted. A new record gets the context of the running match, joins the queue of the current
 * account and is stored before sending starts. Each reply either removes the record and sends the
 * next one, or moves it to the end and retries after a pause. FightLog::init has to run first,
 * which happens at login: without a current queue, records are dropped.
 */
#include "src/screens/fight/MatchLog.h"

#include <map>
#include <vector>

#include "engine/scene/Action.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Events.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr double kRetrySeconds = 3;
constexpr const char* kLeftStatus = "2";  // the status of a match that the player has left; its delays aren't reported

std::vector<double> delays;  // of each heartbeat in the running match, in milliseconds

// The unsent match records of one account. They are also in storage until the server has confirmed them.
struct Queue {
    std::string accid;
    Json records = Json::list();
    // Allows one request at a time. New records are only appended, so the first one is still the
    // record on its way when the reply comes.
    bool sending = false;

    std::string key() const { return "GAME_LOG_" + accid; }
    void store() const { AM::saveLocalData(key(), records.dump()); }
};
using QueueRef = std::shared_ptr<Queue>;
QueueRef currentQueue;
// If the same account logs in again during a request, init finds the live queue here. Loading a
// second copy from storage would send the same record twice.
std::map<std::string, std::weak_ptr<Queue>> queuesByAccount;  // a running request keeps its queue alive

void onReply(const QueueRef& queue, const Reply& reply);

void sendNextRecord(const QueueRef& queue) {
    if (queue->sending || queue->records.size() == 0) return;
    queue->sending = true;
    Machine::requestMsg("game_log", queue->records[0], [queue](const Reply& reply) { onReply(queue, reply); },
                        {.withAnimi = false, .forceCallBack = true, .anyLogin = true});
}

void onReply(const QueueRef& queue, const Reply& reply) {
    queue->sending = false;
    const Json sent = queue->records[0];
    queue->records.erase(0);
    // A reply without a status counts as a refusal, so the record is kept.
    const bool accepted = reply["status"].exists() && reply["status"].integer(-1) == 0;
    // If A is refused in the queue A, B, C, the order becomes B, C, A, and one bad record can't
    // block the rest.
    if (!accepted) queue->records.push(sent);  // the other records are sent first
    queue->store();
    if (accepted) return sendNextRecord(queue);
    auto retry = [queue] {
        // After a change of account, the old queue stops retrying. Its records wait in storage for
        // that account's next login.
        if (queue == currentQueue) sendNextRecord(queue);
    };
    if (Node* root = MainScene::root()) root->run(Act::sequence({Act::wait(kRetrySeconds), Act::call(retry)}));
}

// Joins the delays with bars, such as 35.5|40.5. Modes other than team and devour get the text
// null, as does a match that the player has left.
std::string latency(const Json& record) {
    const bool room = PM.fightMode == fightMode_team || PM.fightMode == fightMode_devour;
    if (!room || record["status"].text() == kLeftStatus) return "null";
    std::string joined;
    for (double delay : delays) joined += (joined.empty() ? "" : "|") + Json(delay).text();
    return joined;
}

// Adds data about the running match, because the record may be sent much later.
Json withMatchContext(Json record) {
    record.set("latency", latency(record));
    Json& info = record.ensure("userinfo");
    info.set("findKey", PM.findKey).set("configId", PM.configId);
    if (PM.fightMode == fightMode_devour) info.set("mapId", Json(PM.devMapId).integer());
    if (record.has("skinid")) {
        auto skin = PD::skinDatas.find(record["skinid"].integer());
        if (skin != PD::skinDatas.end() && skin->second.limitId.exists()) record.set("limited", skin->second.limitId);
    }
    return record;
}
}  // namespace

namespace FightLog {
void init() {
    currentQueue.reset();
    // An account seen for the first time gets an empty entry, for which lock() returns null.
    std::weak_ptr<Queue>& cached = queuesByAccount[PD::user.accid];
    currentQueue = cached.lock();
    if (currentQueue) return sendNextRecord(currentQueue);
    currentQueue = std::make_shared<Queue>(Queue{.accid = PD::user.accid});
    cached = currentQueue;
    const Json stored = Json::parse(AM::getLocalData(currentQueue->key()));
    // Anything but a list in storage leaves the new queue empty.
    if (stored.kind() == Json::Kind::list) currentQueue->records = stored;
    sendNextRecord(currentQueue);
}

// Has to run at the start of each match, or the delays of the previous one would end up in the
// next record's latency.
void initGameLog() { delays.clear(); }
void recordNetDelayTime() { delays.push_back(PD::heart_delay_time); }

void sendNativeGameLog(const std::string& content) {
    if (!currentQueue) return;
    const Json record = Json::parse(content);
    if (record.isObject()) {
        currentQueue->records.push(withMatchContext(record));
        currentQueue->store();
    }
    // Runs even if the content wasn't an object, which gives records still waiting another chance.
    sendNextRecord(currentQueue);
}
}  // namespace FightLog

static PD::LoginPart unsent("fightLog", [](const Json&) { FightLog::init(); });
