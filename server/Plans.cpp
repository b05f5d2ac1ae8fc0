#include "server/Plans.h"

#include <algorithm>

#include "server/Accounts.h"
#include "server/Residents.h"
#include "server/Transactions.h"

namespace {
// Names of shared records. Each plan has one, with a number after `kPlan`. `kLastPlan` holds the last number.
const std::string kPlan = "plan ", kLastPlan = "last plan";
constexpr const char* kOldPlans = "plans";  // a list in which older servers saved the plans of residents
}  // namespace

void Plans::restore() {
    for (const std::string& name : accounts_.sharedNames(kPlan)) runWhenDue(name);
    for (const Json& plan : Json(accounts_.shared(kOldPlans)))
        if (Resident::byId(plan["who"].text()))
            add(plan["who"].text(), double(plan["at"].integer() - server_.now()) / 1000, plan["what"].text(),
                plan["params"]);
    accounts_.shared(kOldPlans) = Json();
}

void Plans::add(const std::string& accid, double seconds, const std::string& linkOrMessage, Json params) {
    const int64_t dueAt = server_.now() + int64_t(seconds * 1000);
    Json& last = accounts_.shared(kLastPlan);
    lastNumber_ = std::max(lastNumber_, last["number"].integer()) + 1;
    last.set("number", lastNumber_);
    const std::string name = kPlan + std::to_string(lastNumber_);
    accounts_.shared(name) = {{"who", accid}, {"at", dueAt}, {"what", linkOrMessage}, {"params", std::move(params)}};
    runWhenDue(name);
}

void Plans::runWhenDue(const std::string& name) {
    const int64_t dueAt = accounts_.sharedRecord(name)["at"].integer();
    later_(std::max(kMinDelaySeconds, double(dueAt - server_.now()) / 1000), [this, name] { run(name); });
}

void Plans::run(const std::string& name) {
    const Json plan = accounts_.sharedRecord(name);
    if (!plan.exists()) return;  // the change that created the plan was undone
    const std::string accid = plan["who"].text();
    const bool wasDeleted = !server_.hasPlayer(accid);
    // A plan runs only once, even if its handler fails. It is repeated only if the database fails, because then its
    // changes are undone.
    const bool isDone = transactions_.run(name, [&] {
        accounts_.shared(name) = Json();
        run_(accid, plan["what"].text(), plan["params"]);
    });
    if (wasDeleted) accounts_.deleteAccount(accid);  // the plan has created the account again
    if (!isDone) later_(kRetrySeconds, [this, name] { runWhenDue(name); });
}
