/*
 * Joins two maps by anchor: the dots' nodes that screens registered, and the states that the
 * server sent. Either may come first: `Register` applies a known state to a new node, and
 * `updateReds` applies a new state to the known nodes. Both go through `refresh`. The nodes are
 * held weakly, so a screen may be destroyed without unregistering.
 */
#include "src/screens/hall/RedMgr.h"

#include <map>

#include "native/Messages.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/io/Log.h"
#include "src/parts/connection/SocketClient.h"

namespace {
constexpr int kConnectOrder = 30;  // when connected: after the bag and the family
constexpr int kSeen = 2;           // an `opType`: the player has seen the news

struct RedControl {
    int number;
    Weak<Node> node;
};
std::map<int, std::vector<RedControl>> controls;  // by anchor
std::map<int, RedMgr::RED_VISIBILITY> visibilities;
int lastNumber = 0;

// Drops nodes that no longer exist before touching the rest. Callers make sure that the anchor has
// a state, because the lookup in `visibilities` would otherwise add an `unknown` one.
void refresh(int anchor) {
    std::vector<RedControl>& dots = controls[anchor];
    std::erase_if(dots, [](const RedControl& dot) { return !isValid(dot.node); });
    for (const RedControl& dot : dots) dot.node->setVisible(visibilities[anchor] == RedMgr::show);
}

void updateReds(const Json& message) {
    for (const Json& dot : message["dots"]) {
        const int anchor = int(dot["anchor"].integer());
        if (anchor <= 0) {
            AM::printLog(dot, "小红点 ID错误");
            continue;
        }
        visibilities[anchor] = RedMgr::RED_VISIBILITY(dot["visibility"].integer());
        refresh(anchor);
    }
}

MainAssist::Service service("RedService", [] {
    // The states are forgotten but the registered nodes stay, so the next list reaches them.
    visibilities.clear();
    registerHandlers(
        {{Messages::RED_DOT_LIST, updateReds, "小红点列表"}, {Messages::GAME_PUSH_RED_DOT, updateReds, "小红点推送"}});
});
MainAssist::OnGameConnected connected(kConnectOrder, RedService::c2sRedList);
}  // namespace

namespace RedMgr {
int Register(int id, Node* node) {
    if (id <= 0 || !node) return 0;
    // Numbers start at 1, because 0 means "all dots of the anchor" in `UnRegister`.
    controls[id].push_back({++lastNumber, Weak<Node>(node)});
    if (visibilities.contains(id)) refresh(id);
    return lastNumber;
}

void UnRegister(int id, int control) {
    if (control == 0) controls.erase(id);
    else std::erase_if(controls[id], [&](const RedControl& dot) { return dot.number == control; });
}

void HiddenRed(int id) {
    // An anchor without a state is left without one, so `visibility` goes on answering `unknown`.
    if (!visibilities.contains(id)) return;
    visibilities[id] = hidden;
    refresh(id);
}

RED_VISIBILITY visibility(int id) {
    auto found = visibilities.find(id);
    return found == visibilities.end() ? unknown : found->second;
}
}  // namespace RedMgr

namespace RedService {
void c2sRedList() { SocketClient::sendData({.key = Messages::RED_DOT_LIST, .tip = "请求小红点列表"}); }

void c2sRedOperate(int anchor) {
    SocketClient::sendData(
        {.key = Messages::RED_DOT_OP, .value = {{"anchor", anchor}, {"opType", kSeen}}, .tip = "小红点操作"});
}
}  // namespace RedService
