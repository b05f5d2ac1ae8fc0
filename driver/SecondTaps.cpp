#include "driver/SecondTaps.h"

#include <sys/wait.h>
#include <unistd.h>

#include <iostream>

#include "driver/Finder.h"
#include "engine/base/Workers.h"

namespace {
constexpr double kSettleSeconds = 3;  // seconds until all has been booked
// What an account pays with, and what it has paid in money.
const char* const kAccountParts[] = {"wallet", "bag", "divination", "pass", "carnival", "farm", "classic", "edenPark"};
const char* const kPaid[] = {"recharge"};

void collectAmounts(const Json& at, const std::string& path, double sign, std::map<std::string, double>& into) {
    if (at.isObject()) {
        for (const auto& [key, value] : at.members()) collectAmounts(value, path + "." + key, sign, into);
    } else if (at.kind() == Json::Kind::integer || at.kind() == Json::Kind::decimal) {
        into[path] = sign * at.number();
    }
}
}  // namespace

SecondTaps::SecondTaps(App& house, Driver& driver, double after) : app_(house), driver_(driver), after_(after) {
    driver_.beforeTap = [this](Vec2 point) { tryAt(point); };
}

void SecondTaps::tryAt(Vec2 point) {
    const std::vector<Node*> hit = Input::widgetsAt(point);
    if (hit.empty()) return;
    const std::string what = Finder::path(*hit.front());
    const Balances once = balancesAfter(point, false), twice = balancesAfter(point, true);
    std::string less;
    for (const auto& [name, had] : once) {
        const auto found = twice.find(name);
        const double has = found == twice.end() ? 0 : found->second;
        if (has < had) less += "  " + name + " " + Json(had).text() + " > " + Json(has).text();
    }
    if (once.empty() || twice.empty()) less = "  a copy of the program has ended";
    if (less.empty()) return;
    ++found_;
    std::cout << "second tap on " << what << ":" << less << std::endl;
}

SecondTaps::Balances SecondTaps::balancesAfter(Vec2 point, bool again) {
    int ends[2];
    if (pipe(ends) != 0) return {};
    std::cout.flush();
    Workers::waitUntilIdle();
    const pid_t copy = fork();
    if (copy == 0) {
        Workers::runSynchronously();
        driver_.beforeTap = {};
        driver_.tapAt(point);
        driver_.wait(after_);
        if (again) driver_.tapAt(point);
        driver_.wait(kSettleSeconds);
        std::string text;
        for (const auto& [name, has] : balances()) text += name + " " + Json(has).text() + "\n";
        for (size_t at = 0; at < text.size();) {
            const ssize_t written = write(ends[1], text.data() + at, text.size() - at);
            if (written <= 0) break;
            at += size_t(written);
        }
        _exit(0);
    }
    close(ends[1]);
    std::string text;
    char part[4096];
    for (ssize_t got; (got = read(ends[0], part, sizeof part)) > 0;) text.append(part, size_t(got));
    close(ends[0]);
    waitpid(copy, nullptr, 0);
    Balances found;
    std::istringstream lines(text);
    for (std::string name, has; lines >> name >> has;) found[name] = std::stod(has);
    return found;
}

SecondTaps::Balances SecondTaps::balances() {
    Balances found;
    app_.runOnServer([&](LocalServer& server) {
        const Json& account = server.account(app_.phone().accid());
        for (const char* name : kAccountParts) collectAmounts(account[name], name, 1, found);
        for (const char* name : kPaid) collectAmounts(account[name], name, -1, found);
    });
    return found;
}
