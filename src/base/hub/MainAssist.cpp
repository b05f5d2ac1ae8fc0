/*
 * Collects the start-up hooks of other source files and runs them on demand. Static Service,
 * OnGameConnected and OnFightConnected objects register functions; listenMsg(), runGameConnected()
 * and runFightConnected() call them later. registerHandlers() ties socket messages to functions
 * that take parsed JSON.
 */
#include "src/base/hub/MainAssist.h"

#include <algorithm>
#include <map>
#include <vector>

#include "engine/base/Log.h"
#include "engine/scene/Events.h"
#include "engine/widgets/Skeleton.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"

namespace {
struct ConnectHandler {
    int order;
    void (*fn)();
};
// Created on first use, so registration works during static initialization in any file order.
std::vector<ConnectHandler>& connectHandlers() {
    static std::vector<ConnectHandler> all;
    return all;
}
void (*fightLogin)() = nullptr;

// Sorted by name; services of the same name are all kept, in order of registration.
std::multimap<std::string, void (*)()>& services() {
    static std::multimap<std::string, void (*)()> all;
    return all;
}

std::map<int, std::string> errors;  // by message id, until that message's next reply
}  // namespace

void registerHandlers(std::initializer_list<MessageHandler> handlers) {
    for (const MessageHandler& one : handlers) {
        // Each listener keeps its own copy of the entry, because the initializer list is gone
        // after the call.
        Events::listen(MainScene::root(), TM::getID(one.message), [one](const Event& event) {
            const Json body = Json::parse(event.value.text());
            if (!body.exists()) return Log::warn("message " + std::to_string(one.message) + " cannot be read");
            if (one.note) AM::printLog(body, one.note);
            one.handle(body);
        });
    }
}

namespace MainAssist {
void listenMsg() {
    for (const auto& [name, listenMsg] : services()) {
        try {
            listenMsg();
        } catch (const std::exception& error) {  // the others listen all the same
            Log::warn("load service error = " + std::string(error.what()) + ", path = " + name);
        }
    }
}

Service::Service(const char* name, void (*listenMsg)()) { services().emplace(name, listenMsg); }
std::vector<std::string> Service::names() {
    std::vector<std::string> all;
    for (const auto& [name, listenMsg] : services()) all.push_back(name);
    return all;
}

OnGameConnected::OnGameConnected(int order, void (*fn)()) { connectHandlers().push_back({order, fn}); }

void runGameConnected() {
    auto all = connectHandlers();
    // The stable sort keeps registration order among equal order numbers: 2, 1a, 1b run as 1a, 1b,
    // 2.
    std::stable_sort(all.begin(), all.end(),
                     [](const ConnectHandler& a, const ConnectHandler& b) { return a.order < b.order; });
    for (const ConnectHandler& one : all) one.fn();
}

OnFightConnected::OnFightConnected(void (*fn)()) { fightLogin = fn; }
// Needs an OnFightConnected registered beforehand; of several, the last one counts.
void runFightConnected() { fightLogin(); }

void loginSpine() { Skeleton::preload("spine/login/login"); }

void setRequestError(int messageId, const std::string& text) { errors[messageId] = text; }
std::string getRequestError(int messageId) {
    auto found = errors.find(messageId);
    // A message without a stored error gives an empty text, and the lookup adds no entry.
    return found == errors.end() ? "" : found->second;
}
void deleteRequestError(int messageId) { errors.erase(messageId); }
}  // namespace MainAssist
