#pragma once
// Runs links and messages later, on behalf of a player or a resident. The plans are shared records, so they survive a
// restart of the server.

#include <functional>
#include <string>

#include "server/LocalServer.h"

class Accounts;
class Transactions;

class Plans {
public:
    // The shortest time before a plan runs, and the time after which it is repeated if the database has failed.
    static constexpr double kMinDelaySeconds = 0.2, kRetrySeconds = 10;
    // Runs a link, or a message if the name is "#id". Throws if the database has failed.
    using Run = std::function<void(const std::string& accid, const std::string& linkOrMessage, const Json& params)>;

    Plans(LocalServer& server, Accounts& accounts, Transactions& transactions, decltype(ServerOptions::later) later,
          Run run)
        : server_(server),
          accounts_(accounts),
          transactions_(transactions),
          later_(std::move(later)),
          run_(std::move(run)) {}

    void restore();  // continues with the plans that were saved before a restart
    void add(const std::string& accid, double seconds, const std::string& linkOrMessage, Json params);

private:
    void runWhenDue(const std::string& name);
    void run(const std::string& name);

    LocalServer& server_;
    Accounts& accounts_;
    Transactions& transactions_;
    decltype(ServerOptions::later) later_;
    Run run_;
    // The record with the last number may be undone. Its number is not used again, because the timer of the undone plan
    // would run the new plan too early.
    int64_t lastNumber_ = 0;
};
