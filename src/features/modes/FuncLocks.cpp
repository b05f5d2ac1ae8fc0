/*
 * Keeps the lock state of the game's functions by id and tells the server and the screens about
 * changes. At login initLockData fills the table from the server's data. Later changes go through
 * setFuncState, whether a caller makes them or checkFuncLockState fetches them, and its notify
 * bits choose who is told. recordFirstSkin uses it to move two functions on together.
 */
#include "src/features/modes/FuncLocks.h"

#include <map>

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
using Notify = PD::funcLockNotifyEnums;
// Ids run from 1 to this one; initLockData and notifyFuncState pass over a higher id.
constexpr int kFuncs = Func::CLASSICS;

std::map<int, PD::FuncLock> locks;
PD::ResetAtLogin resetState([] { locks.clear(); });
PD::LoginPart unlockInfo("unlock_info", [](const Json& data) { PD::initLockData(data["unlock_info"]); });

// Searches without inserting. `locks[id]` would add a missing id and so make it known.
const PD::FuncLock* lockOf(int id) {
    auto found = locks.find(id);
    return found == locks.end() ? nullptr : &found->second;
}
}  // namespace

namespace PD {
void initLockData(const Json& unlockInfo) {
    locks.clear();
    // The default entry stays for an id that the list doesn't name, and for all of them if
    // totalUnlock is set.
    for (int id = 1; id <= kFuncs; ++id) locks[id] = {};
    if (!unlockInfo["totalUnlock"].flag()) {
        const Json& list = unlockInfo["unlockList"];
        for (int i = int(list.size()) - 1; i >= 0; --i) {  // backwards, so that the first row of an id wins
            const Json& row = list[i];
            const int id = int(row["id"].integer());
            if (id < 1 || id > kFuncs) continue;
            locks[id] = {int(row["state"].integer(State::End)), row["desc"].text(), int(row["unlockType"].integer(1))};
        }
    }
    AM::printLog(unlockInfo, "initLockData");
}

void setFuncState(int id, int state, const FuncChange& change) {
    // Has to be asked before `locks[id]` inserts the entry. A new id is thus announced even if its
    // default state equals `state`.
    const bool known = lockOf(id);
    FuncLock& lock = locks[id];
    if (change.tip) lock.lockTip = *change.tip;
    if (change.unlockType) lock.unlockType = *change.unlockType;
    // The tip and the unlock type are stored by now, so they can change without a notification.
    if (known && lock.lockState == state) return;
    lock.lockState = state;
    const std::string transition = " " + std::to_string(id) + " -> " + std::to_string(state);
    if (change.notify & Notify::NotifyServer) {
        AM::printLog("通知服务器功能锁状态" + transition);
        AM::sendUntilAnswered("guide_set_status", {{"moduleId", id}, {"status", state}}, change.onReply);
    }
    if (change.notify & Notify::NotifyClient) {
        AM::printLog("通知客户端功能锁状态" + transition);
        Events::dispatch(TM::UPDATE_FUNC_LOCK_STATE, id);
    }
}

void notifyFuncState() {
    for (int id = 1; id <= kFuncs; ++id) Events::dispatch(TM::UPDATE_FUNC_LOCK_STATE, id);
}

int getFuncState(int id) {
    const FuncLock* lock = lockOf(id);
    // An id without an entry counts as End, so it holds nothing back.
    return lock ? lock->lockState : int(State::End);
}

std::string getFuncLockTip(int id) {
    const FuncLock* lock = lockOf(id);
    return lock ? lock->lockTip : "";
}

bool recordFirstSkin(int64_t skin) {
    // Only the first skin gets past this line, because FuncGetSkin is moved to End below.
    if (getFuncState(Func::FuncGetSkin) >= State::End) return false;
    lockShinId = skin;
    setFuncState(Func::FuncGetSkin, State::End);
    // Moves on only from Locked, so a later state isn't set back to Guide.
    if (getFuncState(Func::ActSkinHouse) == State::Locked) setFuncState(Func::ActSkinHouse, State::Guide);
    return true;
}

std::vector<int> getAllFuncUnlockIds() {
    std::vector<int> ids;
    for (const auto& [id, lock] : locks) {
        if (lock.lockState < State::End) ids.push_back(id);
    }
    return ids;
}
}  // namespace PD

void AM::checkFuncLockState(bool notifyPop) {
    std::string ids;
    for (int id : PD::getAllFuncUnlockIds()) ids += (ids.empty() ? "" : ",") + std::to_string(id);
    // With nothing below End there is no request, and showNextPop isn't called even if notifyPop
    // is true. Otherwise ids 3 and 7 are sent as "3,7".
    if (ids.empty()) return;
    Machine::requestMsg("guide_unlock_status", {{"moduleIds", ids}},
                        [notifyPop](const Reply& reply) {
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            for (const Json& row : reply.data()["unlockList"]) {
                                // The state came from the server, so only the client is notified
                                // and it isn't sent back.
                                PD::setFuncState(int(row["id"].integer()), int(row["state"].integer()),
                                                 {.tip = PD::given::text(row["desc"]), .notify = Notify::NotifyClient});
                            }
                            // Comes after the loop, so that whoever handles the event sees all the
                            // new states.
                            if (notifyPop) showNextPop();
                        },
                        {.withAnimi = false});
}

void AM::showNextPop() { Events::dispatch(TM::UDPATE_POPS); }
