/*
 * Keeps the functions to run at each connection of the game server, and the last error text by
 * message id. OnGameConnected objects register the functions, and gameConnected runs them.
 */
#include "src/app/Tools/MainAssist.h"

#include <algorithm>
#include <map>
#include <vector>

#include "src/app/Net/SocketClient.h"
#include "src/app/Player/Team.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
struct Connected {
    int order;
    void (*fn)();
};
// Built at first use, because global OnGameConnected objects in other files may register before
// this file's globals exist.
std::vector<Connected>& connected() {
    static std::vector<Connected> all;
    return all;
}
std::map<int, std::string> errors;  // by message id, until that message's next reply
}  // namespace

namespace MainAssist {
OnGameConnected::OnGameConnected(int order, void (*fn)()) { connected().push_back({order, fn}); }

void gameConnected() {
    // Works on a copy, so a function that registers another can't upset the loop. Equal orders
    // keep the sequence in which they registered.
    auto all = connected();
    std::stable_sort(all.begin(), all.end(), [](const Connected& a, const Connected& b) { return a.order < b.order; });
    for (const Connected& one : all) one.fn();
}

// The request to leave goes out only from within a team; the panel opens either way.
void leftDevour() {
    if (PD::teamInfo.isInTeam) {
        SocketClient::sendData({.key = Messages::LeaveTeam,
                                .value = {{"gameModel", PD::form_team_model::devour}, {"accid", PD::user.accid}},
                                .tip = "[黑洞]请求离开房间",
                                .noLoad = true});
    }
    Panels::open("DevourPanel", {{"deserter", true}});
}

void setRequestError(int messageId, const std::string& text) { errors[messageId] = text; }
std::string getRequestError(int messageId) {
    auto found = errors.find(messageId);
    return found == errors.end() ? "" : found->second;
}
void deleteRequestError(int messageId) { errors.erase(messageId); }
}  // namespace MainAssist
