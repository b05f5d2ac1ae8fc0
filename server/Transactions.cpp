#include "server/Transactions.h"

#include <utility>

#include "engine/io/Undo.h"
#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/Bag.h"
#include "server/Residents.h"
#include "server/ResidentWriteCount.h"

namespace {
// How long written data may wait before it is moved to the disk, in seconds. After a power failure, about one second of
// play is lost, including the time that the disk needs. A crash of the program loses nothing.
constexpr double kCheckpointDelay = 0.5;

bool isLoginMessage(int id) {
    return id == Messages::LoginIn || id == Messages::LoginInChat || id == Messages::CrossLogin;
}
}  // namespace

bool Transactions::run(Call& call, const std::string& name, const std::function<void()>& handler) {
    if (depth_ == 0) {
        hasDatabaseFailed = !accounts_.ensureConsistent();
        if (hasDatabaseFailed) return false;
    }
    Undo undo(call.account, [&] {
        if (!call.accid.empty()) markChanged(call.accid);
    });
    const size_t unsentBefore = unsent_.size();
    int64_t& residentWrites = server_.runtimeState<ResidentWriteCount>().count;
    const int64_t writesBefore = residentWrites;
    bool succeeded = false;
    ++depth_;
    try {
        handler();
        completeChanges(call, undo);
        succeeded = depth_ > 1 || commit();
        hasDatabaseFailed = !succeeded;
    } catch (const std::exception& e) {
        log_(name + " failed: " + e.what());
    } catch (...) {
        log_(name + " failed");
    }
    if (!succeeded) {
        undo.rollBack();
        if (depth_ == 1) {
            accounts_.rollBack();
            // The handler may have thrown because the database can't be read.
            if (!accounts_.ensureConsistent()) hasDatabaseFailed = true;
        }
        unsent_.resize(unsentBefore);
    }
    // Values may have been cached while the handler was still writing.
    if (residentWrites != writesBefore) ++residentWrites;
    --depth_;
    if (depth_ > 0) return succeeded;
    for (const std::function<void()>& send : std::exchange(unsent_, {})) send();
    return succeeded;
}

void Transactions::completeChanges(Call& call, const Undo& undo) {
    if (Json items = bagChanges(undo, call.account); !items.empty())
        server_.sendMessage(Channel::game, call.accid, Messages::GAME_PUSH_INVENTORY_CHG,
                            {{"items", std::move(items)}});
    // An account becomes permanent when a player changes something while connected. A payment also counts without a
    // connection.
    if (!accounts_.isPermanent(call.accid) && !isLoginMessage(call.messageId) &&
        (server_.isOnline(call.accid) || call.link == "pay") && undo.changed())
        accounts_.makePermanent(call.accid);
}

void Transactions::markChanged(const std::string& accid) {
    accounts_.touch(accid);
    if (Resident::byId(accid)) ++server_.runtimeState<ResidentWriteCount>().count;
}

bool Transactions::commit() {
    const bool succeeded = accounts_.commit();
    const ServerOptions& options = server_.options();
    if (!options.accountFile.empty() && options.later && !checkpointScheduled_) {
        checkpointScheduled_ = true;
        scheduleCheckpoint();
    }
    return succeeded;
}

void Transactions::scheduleCheckpoint() {
    later_(kCheckpointDelay, [this] {
        checkpointScheduled_ = !accounts_.checkpoint();
        if (checkpointScheduled_) scheduleCheckpoint();
    });
}
