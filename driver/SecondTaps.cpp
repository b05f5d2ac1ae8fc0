#include "driver/SecondTaps.h"

#include <sys/wait.h>
#include <unistd.h>

#include <iostream>

#include "driver/Finder.h"
#include "engine/base/Workers.h"

namespace {
constexpr double kSettleSeconds = 3;  // until all replies have arrived
// Parts of the account that contain money and items.
const char* const kAccountParts[] = {"wallet", "bag", "divination", "pass", "carnival", "farm", "classic", "edenPark"};
// Parts of the account that count the real money that the player has spent. If they grow, the player has lost money.
const char* const kPaid[] = {"recharge"};

// Adds all numbers in a part of the account, by their paths: "wallet.gold".
void collectAmounts(const Json& at, const std::string& path, double sign, std::map<std::string, double>& amounts) {
    if (at.isObject()) {
        for (const auto& [key, value] : at.members()) collectAmounts(value, path + "." + key, sign, amounts);
    } else if (at.kind() == Json::Kind::integer || at.kind() == Json::Kind::decimal) {
        amounts[path] = sign * at.number();
    }
}
}  // namespace

SecondTaps::SecondTaps(App& app, Driver& driver, double after) : app_(app), driver_(driver), after_(after) {
    driver_.beforeTap = [this](Vec2 point) { tryAt(point); };
}

void SecondTaps::tryAt(Vec2 point) {
    const std::vector<Node*> hit = Input::widgetsAt(point);
    if (hit.empty()) return;
    const std::string tappedNode = Finder::path(*hit.front());
    const Balances once = balancesAfter(point, false), twice = balancesAfter(point, true);
    std::string losses;
    for (const auto& [name, onceAmount] : once) {
        const auto found = twice.find(name);
        const double twiceAmount = found == twice.end() ? 0 : found->second;
        if (twiceAmount < onceAmount)
            losses += "  " + name + " " + Json(onceAmount).text() + " > " + Json(twiceAmount).text();
    }
    if (once.empty() || twice.empty()) losses = "  a copy of the program has ended";
    if (losses.empty()) return;
    ++found_;
    std::cout << "second tap on " << tappedNode << ":" << losses << std::endl;
}

SecondTaps::Balances SecondTaps::balancesAfter(Vec2 point, bool again) {
    int pipeEnds[2];
    if (pipe(pipeEnds) != 0) return {};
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
        for (const auto& [name, amount] : balances()) text += name + " " + Json(amount).text() + "\n";
        for (size_t at = 0; at < text.size();) {
            const ssize_t written = write(pipeEnds[1], text.data() + at, text.size() - at);
            if (written <= 0) break;
            at += size_t(written);
        }
        _exit(0);
    }
    close(pipeEnds[1]);
    std::string text;
    char part[4096];
    for (ssize_t got; (got = read(pipeEnds[0], part, sizeof part)) > 0;) text.append(part, size_t(got));
    close(pipeEnds[0]);
    waitpid(copy, nullptr, 0);
    Balances found;
    std::istringstream lines(text);
    for (std::string name, amount; lines >> name >> amount;) found[name] = std::stod(amount);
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
