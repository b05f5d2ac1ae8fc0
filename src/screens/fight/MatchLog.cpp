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
constexpr const char* kUnfinished = "2";  // a match that did not end in the regular way has no delays

std::vector<double> delays;

// The queue of one account. The record on its way stays in the store until the server has it.
struct Queue {
    std::string accid;
    Json records = Json::list();
    bool sending = false;

    std::string key() const { return "GAME_LOG_" + accid; }
    void store() const { AM::saveLocalData(key(), records.dump()); }
};
using QueueRef = std::shared_ptr<Queue>;
QueueRef queue;
std::map<std::string, std::weak_ptr<Queue>> queues;  // a record on its way holds its account's queue

void drain(QueueRef from) {
    if (from->sending || from->records.size() == 0) return;
    from->sending = true;
    const Json record = from->records[0];
    Machine::requestMsg("game_log", record,
                        [from](Reply reply) {
                            from->sending = false;
                            const Json sent = from->records[0];
                            from->records.erase(0);
                            const bool taken = reply["status"].exists() && reply["status"].integer(-1) == 0;
                            if (!taken) from->records.push(sent);  // others take their turn first
                            from->store();
                            if (taken) return drain(from);
                            if (Node* root = MainScene::root()) {
                                root->run(Act::sequence({Act::wait(kRetrySeconds), Act::call([from] {
                                                             if (from == queue) drain(from);
                                                         })}));
                            }
                        },
                        {.withAnimi = false, .forceCallBack = true, .anyLogin = true});
}

std::string latency(const Json& record) {
    const bool room = PM.fightMode == fightMode_team || PM.fightMode == fightMode_devour;
    if (!room || record["status"].text() == kUnfinished) return "null";
    std::string joined;
    for (double delay : delays) joined += (joined.empty() ? "" : "|") + Json(delay).text();
    return joined;
}

// What belongs to this match is written into its record now, whenever it may leave.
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
    queue.reset();
    std::weak_ptr<Queue>& known = queues[PD::user.accid];
    if ((queue = known.lock())) return drain(queue);
    known = queue = std::make_shared<Queue>(Queue{.accid = PD::user.accid});
    const Json stored = Json::parse(AM::getLocalData(queue->key()));
    if (stored.kind() == Json::Kind::list) queue->records = stored;
    drain(queue);
}

void initGameLog() { delays.clear(); }
void recordNetDelayTime() { delays.push_back(PD::heart_delay_time); }

void sendNativeGameLog(const std::string& content) {
    if (!queue) return;
    const Json record = Json::parse(content);
    if (record.isObject()) {
        queue->records.push(withMatchContext(record));
        queue->store();
    }
    drain(queue);
}
}  // namespace FightLog

static PD::LoginPart unsent("fightLog", [](const Json&) { FightLog::init(); });
