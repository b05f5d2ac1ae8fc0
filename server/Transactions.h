#pragma once
// Runs handlers as transactions: either all changes of a handler to accounts and shared records are saved, or none.
// Messages that a handler sends leave after its changes are saved.

#include <functional>
#include <string>
#include <vector>

#include "server/LocalServer.h"

class Accounts;
class Undo;

class Transactions {
public:
    Transactions(LocalServer& server, Accounts& accounts, decltype(ServerOptions::later) later,
                 decltype(ServerOptions::log) log)
        : server_(server), accounts_(accounts), later_(std::move(later)), log_(std::move(log)) {}

    // Returns false if the handler throws or if its changes can't be saved. Then its changes are undone. Calls may be
    // nested. Then all changes are saved at the end of the outermost call, and a nested call that fails undoes only its
    // own changes.
    bool run(Call& call, const std::string& name, const std::function<void()>& handler);
    // The same for an action that belongs to no request.
    bool run(const std::string& name, const std::function<void()>& action);
    // Runs a part of a handler. If it throws, undoes its changes, drops its messages, and throws the exception again.
    void undoIfThrows(const std::function<void()>& action);
    bool isRunning() const { return depth_ > 0; }
    // Calls `send` after the running transaction, or never if the transaction's changes are undone.
    void sendAfterwards(std::function<void()> send) { unsent_.push_back(std::move(send)); }

    // Is set to true if a transaction, also a nested one, fails because the database can't be read or written.
    bool hasDatabaseFailed = false;

private:
    void commit();
    void completeChanges(Call& call, const Undo& undo);
    void scheduleCheckpoint();

    LocalServer& server_;
    Accounts& accounts_;
    decltype(ServerOptions::later) later_;
    decltype(ServerOptions::log) log_;
    int depth_ = 0;  // nested calls of `run`
    std::vector<std::function<void()>> unsent_;
    bool checkpointScheduled_ = false;
};
