/*
 * Keeps one queue of window requests per scene and works through it in step with the server. A
 * list replaces the queues and a push adds to one of them; both then lead to `checkPopPanel`,
 * which opens the front event, marks it and acknowledges it. The marked event stays at the front
 * and blocks those behind it. When its window exits, `openNextAfter` starts another check, which
 * removes it and opens its successor.
 */
#include "src/screens/hall/PopupService.h"

#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"

namespace {
using PopupService::model;
constexpr int kPopped = 1;  // an `ackType`: the window was shown

// A scene's windows may only open over this scene. A window for the hall would disturb a match.
bool sceneIsOpen(int sceneId) {
    switch (sceneId) {
        case PopScene::Main:
            return MainScene::status == MainScene::hall;
        case PopScene::Result:
            // Either of the two result windows counts as the results scene.
            return ModuleMgr::isAddPanelModule(ModuleId::EndlessResultPanel).open ||
                   ModuleMgr::isAddPanelModule(ModuleId::NewEndlessResultPanel).open;
        default:
            return false;
    }
}

// Stores the event whether or not its scene is open. It waits in its queue until a check finds the
// scene open.
void add(const Json& record) {
    PopupEvent event(record);
    model.popPanelEventSet[event.sceneId].push_back(std::move(event));
}

void acknowledge(const PopupEvent& event) {
    SocketClient::sendData({.key = Messages::POPUP_ACK,
                            .value = {{"id", event.id}, {"popupUniqId", event.popupUniqId}, {"ackType", kPopped}},
                            .tip = "弹窗确认"});
}

// When the window closes, opens the next one of the server's queue, or else the hall's own next pop-up. Does nothing if
// the player has left the scene.
void openNextAfter(BaseGame* panel) {
    if (!panel) return;
    // The next check is put off with `after`, so it runs once the exit callback has returned. The
    // hall's own queue gets its turn only if the server's queue has left no window in the parent.
    panel->whenExited([parent = Weak<Node>(panel->parent())] {
        if (!isValid(parent)) return;
        parent->after(0, [parent = parent.get()] {
            PopupService::checkAllScenePopPanel(true);
            if (parent->children().empty()) AM::showNextPop();
        });
    });
}

void onPopupList(const Json& message) {
    // The list is complete, so the old queues go, together with their marks of opened windows.
    model.popPanelEventSet.clear();
    for (const Json& record : message["events"]) add(record);
    model.isFirstPopList = false;
    PopupService::checkAllScenePopPanel();
}

void onPopupPushed(const Json& record) {
    add(record);
    PopupService::checkPopPanel(int(record["sceneId"].integer()));
}

MainAssist::Service service("PopupService", [] {
    model = {};
    // The last two messages only answer what the game sent, so their handlers do nothing.
    registerHandlers({{Messages::POPUP_LIST, onPopupList, "弹窗列表"},
                      {Messages::GAME_PUSH_POPUP, onPopupPushed, "弹窗推送"},
                      {Messages::POPUP_ACK, [](const Json&) {}, "弹窗确认响应"},
                      {Messages::PAGE_SWITCH, [](const Json&) {}, "页面切换响应"}});
    Events::listen(MainScene::root(), "APP_ENTER_BACKGROUND_EVENT", [](const Event&) { model.isFirstPopList = true; });
});
}  // namespace

PopupEvent::PopupEvent(const Json& record)
    : sceneId(int(record["sceneId"].integer())),
      moduleId(int(record["moduleId"].integer())),
      id(record["id"]),
      popupUniqId(record["popupUniqId"]) {}

void PopupModel::checkResultToMain() {
    if (!isResultToMain) return;
    // Cleared before sending, so one return from the results is reported once.
    isResultToMain = false;
    PopupService::c2sPopupPageSwitch();
}

namespace PopupService {
void c2sPopupList() {
    SocketClient::sendData(
        {.key = Messages::POPUP_LIST, .value = {{"isFirst", model.isFirstPopList}}, .tip = "请求弹窗列表"});
}

void c2sPopupPageSwitch(const Json& clkId) {
    Json message = Json::object();
    if (clkId.exists()) message.set("clkId", clkId);
    SocketClient::sendData({.key = Messages::PAGE_SWITCH, .value = message, .tip = "页面切换"});
}

void checkAllScenePopPanel(bool isCloseCheck) {
    for (int scene : {PopScene::Main, PopScene::Result}) {
        // The flag `fightAgainNoPop` holds back the hall's queue alone; the results scene is still
        // checked.
        if (scene != PopScene::Main || !model.fightAgainNoPop) checkPopPanel(scene, isCloseCheck);
    }
}

void checkPopPanel(int sceneId, bool isCloseCheck) {
    if (!sceneIsOpen(sceneId)) return;
    std::deque<PopupEvent>& events = model.popPanelEventSet[sceneId];
    const bool isHallIdle = sceneId == PopScene::Main && Panels::isHallIdle();
    // Removes an event whose window is finished. That is known from the exit callback, or from an
    // idle hall, which can have no such window open any more. With A opened and B waiting, the
    // close of A removes A here and goes on with B.
    if ((isCloseCheck || isHallIdle) && !events.empty() && events.front().isOpened) events.pop_front();
    if (events.empty() || events.front().isOpened) return;
    const ModuleMgr::OpenModule openModule = ModuleMgr::isAddPanelModule(events.front().moduleId);
    // A busy hall makes the event wait, unless its module is the one already open. That case needs
    // no new window and can be settled below.
    if (sceneId == PopScene::Main && !isHallIdle && !openModule.open) return;  // the hall tries again regularly
    // Marked before opening, so that a check started by the opening itself stops at this event
    // instead of opening it twice.
    events.front().isOpened = true;
    const PopupEvent event = events.front();  // a copy, because the window may change the queue
    if (openModule.open && openModule.popupUniqId == event.popupUniqId) return;  // already acknowledged
    // If the module is already open for another event, no second window is made and the event is
    // just acknowledged. If nothing could be opened, the check after the acknowledgement removes
    // this event first, so the recursion moves along the queue and ends when it is empty.
    BaseGame* opened = openModule.open ? nullptr : ModuleMgr::tryOpenModule(event.moduleId, event.popupUniqId);
    openNextAfter(opened);
    acknowledge(event);
    // a window that this game doesn't have must not block the queue
    if (!openModule.open && !opened) checkPopPanel(sceneId, true);
}
}  // namespace PopupService
