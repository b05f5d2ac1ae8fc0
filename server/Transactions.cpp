#include "server/Transactions.h"

#include <utility>

#include "native/Messages.h"
#include "server/Accounts.h"
#include "server/Bag.h"

namespace {
// How long written data may wait before it is moved to the disk, in seconds. After a power failure, about one second of
// play is lost, including the time that the disk needs. A crash of the program loses nothing.
constexpr double kCheckpointDelay = 0.5;

struct CommitFailed {};  // the accounts have logged the reason

bool isLoginMessage(int id) {
    return id == Messages::LoginIn || id == Messages::LoginInChat || id == Messages::CrossLogin;
}
}  // namespace

bool Transactions::run(Call& call, const std::string& name, const std::function<void()>& handler) {
    return run(name, [&] {
        const Undo* changes = call.accid.empty() ? nullptr : &accounts_.watch(call.accid);
        handler();
        if (changes) completeChanges(call, *changes);
    });
}

bool Transactions::run(const std::string& name, const std::function<void()>& action) {
    bool succeeded = false;
    ++depth_;
    try {
        undoIfThrows([&] {
            action();
            if (depth_ == 1) commit();
        });
        succeeded = true;
    } catch (const CommitFailed&) {
        hasDatabaseFailed = true;
    } catch (const std::exception& e) {
        if (dynamic_cast<const Store::Failure*>(&e)) hasDatabaseFailed = true;
        log_(name + " failed: " + e.what());
    } catch (...) {
        log_(name + " failed");
    }
    if (--depth_ == 0)
        for (const std::function<void()>& send : std::exchange(unsent_, {})) send();
    return succeeded;
}

void Transactions::undoIfThrows(const std::function<void()>& action) {
    Accounts::Savepoint savepoint(accounts_);
    const size_t unsentBefore = unsent_.size();
    try {
        action();
    } catch (...) {
        savepoint.rollBack();
        unsent_.resize(unsentBefore);
        throw;
    }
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

void Transactions::commit() {
    const bool succeeded = accounts_.commit();
    const ServerOptions& options = server_.options();
    if (!options.accountFile.empty() && options.later && !checkpointScheduled_) {
        checkpointScheduled_ = true;
        scheduleCheckpoint();
    }
    if (!succeeded) throw CommitFailed();
}

void Transactions::scheduleCheckpoint() {
    later_(kCheckpointDelay, [this] {
        checkpointScheduled_ = !accounts_.checkpoint();
        if (checkpointScheduled_) scheduleCheckpoint();
    });
}
