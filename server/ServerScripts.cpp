/*
 * Queues scripts by link or message, where `take` hands out the front one until its `times` are
 * used up.
 */
#include "server/ServerScripts.h"

void ServerScripts::add(const std::string& linkOrMessage, ServerScript script) {
    // `take` counts down only positive `times`, so a script with 0 would stay at the front for
    // good.
    if (script.times == 0) return;
    std::deque<ServerScript>& queue = scripts_[linkOrMessage];
    if (!queue.empty() && queue.back().times < 0)
        queue.pop_back();  // it would never end, so the new script replaces it
    queue.push_back(std::move(script));
}

ServerScript ServerScripts::take(const std::string& linkOrMessage) {
    const auto found = scripts_.find(linkOrMessage);
    if (found == scripts_.end()) return {};
    std::deque<ServerScript>& queue = found->second;
    ServerScript script = queue.front();
    if (script.times > 0 && --queue.front().times == 0) queue.pop_front();
    if (queue.empty()) scripts_.erase(found);
    return script;
}
