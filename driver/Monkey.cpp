#include "driver/Monkey.h"

#include "driver/Finder.h"
#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"
#include "shell/PhoneShell.h"

namespace {
constexpr double kCheckSeconds = 60;           // between two checks
constexpr double kReconnectDialogSeconds = 3;  // until the game asks whether to reconnect after a lost connection
constexpr size_t kMaxLinks = 20;
constexpr const char* kReconnectButton = "btn_connect";

// A server never sends such replies, but the game must survive them.
const char* const kBrokenAnswers[] = {
    "{}",
    "[]",
    "null",
    "false",
    "\"\"",
    "{\"code\":0}",
    "{\"code\":0,\"data\":false}",
    "{\"code\":0,\"data\":[]}",
    "{\"code\":-1,\"message\":\"服务器繁忙\",\"data\":null}",
    "{\"code\":100000,\"message\":\"\",\"data\":{}}",
    // `brokenReply` never uses the last one for "userInfo", because the game would log in without the dress value.
    "{\"code\":\"0\",\"message\":null,\"data\":{\"list\":{},\"num\":\"-1\",\"prop\":false}}",
};
const char* const kKeys[] = {"back", "return", "space", "left", "right", "up", "down"};
const char* const kTypedTexts[] = {
    "你好", "1", "-99999999999999999999", "<font color='#FF0000'>红</font>", "<a href=''>", "🐍🐍", "%s%n", "a b"};
// Requests and messages between the login and the hall.
const char* const kLogin[] = {"checkIsRelease",  "userInfo", "cloudControlSwitch", "getGameServer",
                              "fight_ai_config", "#1001",    "backpack",           "refresh_hall"};
// Messages and links of another player: invitations, replies, joining, leaving, following.
const char* const kNeighbour[] = {
    R"(1022 {"accid":"ME","gameModel":"rank","invitationUser":{"accid":"200002","nickname":"邻居"}})",
    R"(1022 {"accid":"ME","gameModel":"devour","invitationUser":{"accid":"200002"}})",
    R"(1023 {"isAgree":true,"teamId":"","beInvitiedUser":{"accid":"200002"}})",
    R"(1021 {})",
    R"(1024 {"accid":"ME"})",
    R"(1302 {"type":1,"accid":["ME"],"content":"<font>你好"})",
    R"(attentionTarget {"oid":"ME"})",
    R"(cancelAttentionTarget {"oid":"ME"})",
};
// The replies to these links don't say what was paid or won, so the game uses the amounts that it has shown. It can't
// recognise a false success. So the monkey never invents replies to them.
const std::string_view kLinksWithoutAmounts[] = {
    "colorful_exchange",         // the number of diamonds that the player typed
    "txz_refresh_task",          // the price in the question
    "txz_finish_task",           // the price in the question
    "edenParkSeek",              // the price on the button
    "activity_store_buy",        // the price of the product
    "ni_activity_shop_buy",      // the price of the product
    "history_black_shop_buy",    // the price of the product
    "treasure_chest_lottery",    // the price on the chest
    "skin_lottery_lottery",      // the price of a wish, once or ten times
    "luck_lottery_lottery",      // the price of a draw, once or ten times
    "endlessSettleCurReward",    // its reply also contains what the match has already paid
    "more_model_adSettle",       // its reply also contains what the match has already paid
    "newYear_exchange",          // a fixed price for each gem
    "ni_skin_lottery_exchange",  // a fixed price for each coin
};
const char* const kConnections[] = {"game", "chat", "fight"};
}  // namespace

std::string Monkey::anyPoint() {
    return std::to_string(upTo(int(Stage::size().width))) + "," + std::to_string(upTo(int(Stage::size().height)));
}

std::string Monkey::anyWidget() {
    std::vector<Node*> nodes = Finder::touchables();
    for (int tries = 0; tries < 5 && !nodes.empty(); ++tries) {
        Node& node = *nodes[upTo(int(nodes.size()) - 1)];
        auto spot = Finder::tapPoint(node);
        if (!spot) continue;
        std::string at = std::to_string(int(spot->x)) + "," + std::to_string(int(spot->y));
        if (dynamic_cast<TextField*>(&node)) return "type " + at + " " + oneOf(kTypedTexts, std::size(kTypedTexts));
        if (upTo(19) == 0) return "hold " + at + " 1  # " + Finder::path(node);
        return "tap " + at + "  # " + Finder::path(node);
    }
    return "tap " + anyPoint();
}

std::string Monkey::brokenReply(const std::string& link) {
    const size_t count = std::size(kBrokenAnswers) - (link == "userInfo" ? 1 : 0);
    return "reply " + link + " " + oneOf(kBrokenAnswers, count);
}

std::string Monkey::anyAnswer() {
    if (recentLinks_.empty()) return "wait 0.1";
    std::string link = recentLinks_[upTo(int(recentLinks_.size()) - 1)];
    const bool hasNoAmounts = std::ranges::count(kLinksWithoutAmounts, link) > 0;
    switch (upTo(hasNoAmounts ? 2 : 4)) {
        case 0:
            return "fail " + link;
        case 1:
            return "lose " + link;
        case 2:
            return "delay " + link + " " + std::to_string(1 + upTo(29));
        default:
            return brokenReply(link);
    }
}

// In the hall, the back key may end the game, so it is rare there.
std::string Monkey::anyKey() {
    const std::string key = oneOf(kKeys, std::size(kKeys));
    return "key " + (key == "back" && app_.state() == "hall" && upTo(19) ? "return" : key);
}

// Logs in again, with a late or wrong reply on the way.
std::string Monkey::anyLogin() {
    const std::string link = oneOf(kLogin, std::size(kLogin));
    playLine(upTo(1) ? brokenReply(link) : "delay " + link + " " + std::to_string(1 + upTo(29)));
    return "push login {}";
}

std::string Monkey::anyLine() {
    int dice = upTo(99);
    if (dice < 60) return anyWidget();
    if (dice < 65) return "tap " + anyPoint();
    if (dice < 75)
        return "drag " + anyPoint() + " " + std::to_string(upTo(800) - 400) + " " + std::to_string(upTo(600) - 300);
    if (dice < 80) return anyKey();
    if (dice < 88) return "wait " + std::to_string(upTo(20) / 10.0).substr(0, 3);
    if (dice < 93) return anyAnswer();
    if (dice < 96) return "clear";
    if (dice < 97) return upTo(3) ? std::string("neighbour ") + oneOf(kNeighbour, std::size(kNeighbour)) : anyLogin();
    if (dice < 98) return upTo(2) ? "native die" : "native finish";  // so that matches end sooner
    if (dice < 99) return std::string("drop ") + oneOf(kConnections, std::size(kConnections));
    return "background " + std::to_string(1 << upTo(12));
}

void Monkey::playLine(const std::string& command) {
    std::string line = "try " + command;
    if (beforeLine) beforeLine(line);
    std::ostringstream ignoredOutput;
    driver_.play(line, ignoredOutput);
    for (const std::string& sent : app_.sent()) {
        constexpr std::string_view kLink = "link ";
        if (sent.compare(0, kLink.size(), kLink) != 0) continue;
        recentLinks_.push_back(sent.substr(kLink.size(), sent.find(' ', kLink.size()) - kLink.size()));
        if (recentLinks_.size() > kMaxLinks) recentLinks_.pop_front();
    }
}

// Checks the game's sums. They are only right when no request is pending. While the game asks whether to reconnect, it
// receives no replies, so the monkey answers that question first.
std::string Monkey::checkWhenIdle() {
    playLine("clear");
    playLine("wait " + std::to_string(int(kReconnectDialogSeconds)));
    if (driver_.shown(kReconnectButton)) playLine(std::string("tap ") + kReconnectButton);
    playLine("wait " + std::to_string(int(kReplyTimeoutSeconds)));
    if (!app_.game.check || app_.game.check().empty()) return "";
    playLine("wait 1");  // a match may have just ended, and its reply may still be pending
    return app_.game.check();
}

std::string Monkey::play(double seconds) {
    int failedBefore = failureCount();
    const uint64_t end = Clock::ticks() + uint64_t(seconds * Clock::kTicksPerSecond);
    uint64_t checkAt = Clock::ticks();
    while (!app_.engine().isQuitting()) {
        bool timeIsUp = Clock::ticks() >= end;
        if (timeIsUp || Clock::ticks() >= checkAt) {
            if (std::string wrong = checkWhenIdle(); !wrong.empty()) return wrong;
            checkAt = Clock::ticks() + uint64_t(kCheckSeconds * Clock::kTicksPerSecond);
        }
        if (failureCount() > failedBefore) return "the game's code threw an exception; the log names it";
        if (timeIsUp) break;
        playLine(anyLine());
    }
    return {};
}
