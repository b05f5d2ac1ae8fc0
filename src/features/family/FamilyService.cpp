/*
 * Turns calls of the c2s functions into messages for the game server, and turns replies and pushes
 * into changes of the shared FamilyModel. A handler usually stores the data first and then
 * dispatches an event, so that open panels read the new state. Many handlers also send a follow-up
 * request instead of patching the model in full, which makes the next reply the source of the
 * final state. The families' event loads in two steps, phases first and then tasks, and a single
 * timer requests it again at the next phase. Handlers are registered through the static service
 * object, and FM::init starts the loading at each connection.
 */
#include "src/features/family/FamilyService.h"

#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/rewards/Award.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
constexpr int kGuidePage = 1630036;
constexpr int kConnectOrder = 20;  // after the bag
// `planZdyRequest` sets or clears this pair together. When the timer fires, `phaseTime` returns to
// 0 while `phaseTimer` keeps its old id until the next plan, so test `phaseTime` to learn whether
// a request is pending.
int phaseTimer = 0;                // requests the event when its next phase begins
int64_t phaseTime = 0;             // when `phaseTimer` is due, in seconds of server time; 0: none

void send(int message, const char* note, Json value = {}, bool noLoad = false) {
    SocketClient::sendData(
        {.key = message, .value = std::move(value), .tip = "[家族]" + std::string(note), .noLoad = noLoad});
}

// For requests that cost the player something: the new name, another event task, more accept
// times. It sets `isPayment` and leaves `noLoad` at its default.
void sendPayment(int message, const char* note, Json value) {
    SocketClient::sendData(
        {.key = message, .value = std::move(value), .tip = "[家族]" + std::string(note), .isPayment = true});
}

// The event comes last, because its listeners need the family's id.
void onJoined(const std::string& familyIndex) {
    // The id is set before the request and the event, so whatever runs from here on already sees
    // the player as a member.
    PD::setOwnFamilyId(familyIndex);
    c2sFamilyMyFamily();
    Events::dispatch(FM::CREATEFAMILY, "");
}

// Serves both the push about a dismissal and a dissolved family found by `storeMyFamily`, so the
// player reads the same tip in both cases. The cached data is cleared before the events, so their
// listeners run after the clearing.
void onKickedOut() {
    TipMg::showTip("被踢出家族");
    FM::clearFamilyCacheData();
    Events::dispatch(FM::FAMILY_OUT, "");
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
}

void onJoinReply(const Json& reply) {
    const int status = int(reply["status"].integer());
    const std::string familyIndex = reply["familyIndex"].text();
    // Any status but ACCESS changes just the status shown for that family. The player's own family
    // id stays as it was, and no family data is requested.
    if (status != FM::JoinReplyStatus::ACCESS) return FamilyModel.updateFamilyStatus(familyIndex, status);
    onJoined(familyIndex);
    // The event data held so far was loaded before the player belonged to this family. It is
    // dropped first, and the request then fills it again.
    FamilyModel.zdyActivityInfo.resetZdyData();
    c2sFamilyActivityInfo();
}

void onCreated(const Json& reply) {
    // The cost is read from the reply, so the local deduction follows the server's figure. A
    // refused creation doesn't reach this handler and deducts nothing.
    FM::deductCost(ItemVO::decodeList(reply["createCost"]));
    onJoined(reply["familyIndex"].text());
}

// Another member may have dissolved the family.
void storeMyFamily(const Json& reply) {
    // A dissolved family isn't decoded into the model. The check of `ownFamily` keeps the tip away
    // from a player who has no family to lose.
    if (reply["familyInfo"]["dissolution"].flag()) {
        if (PD::ownFamily()) onKickedOut();
        return;
    }
    // Decoding comes first, so the popup's code finds the family in the model. Rewards for a first
    // join were handed over by the FAMILY_APPLY_AGREE push, before it requested this reply.
    FamilyModel.decodeMyFamily(reply);
    FamilyModel.showApplySuccess();
}

// Shared by the replies to a new name and a new style. The change isn't written into the model
// here. The event goes out right after the request, so its listeners can't count on the new data
// yet.
void onFamilyChanged(const char* tip) {
    TipMg::showTip(tip);
    c2sFamilyMyFamily();
    Events::dispatch(FM::MYFAMILY_RESET_INFO, "");
}

void storeBoxes(const Json& reply) {
    // Null when the model holds no own family, for example if the player left while the reply was
    // under way. The reply is then dropped.
    MySelfFamilyVo* own = FamilyModel.getMyFamilyVo();
    if (!own) return;
    // The whole vector is replaced, so pointers and references to the old boxes become invalid
    // here.
    own->boxes = decodeAll<FanilyActivationInfoVo>(reply["activations"]);
    own->family.activationWeekly = reply["activationWeekly"].integer();
    Events::dispatch(FM::MYFAMILACTBOXUPDATE);
}

// Handles the server's pushes about the player's membership. Events without a case are ignored.
void onFamilyEvent(const Json& push) {
    using Event = FM::FamilyEvent;
    switch (push["event"].integer()) {
        case Event::FAMILY_APPLY_AGREE:
            // This must come before `onJoined`, which requests the family: `storeMyFamily` calls
            // `showApplySuccess` when that reply arrives.
            FamilyModel.setNeedShowApplyAgreePopup(push["firstJoinRewards"]);
            return onJoined(push["familyInfo"]["familyIndex"].text());
        case Event::FAMILY_KICK_OUT:
            return onKickedOut();
        case Event::FAMILY_POSITION_CHANGE:
            return c2sFamilyMyFamily();
        // Granted and removed rights share one path, because the push isn't applied to the model.
        // The rights are taken from the family info requested here. FAMILY_UPDATE_OPERATING is
        // dispatched without waiting for it.
        case Event::FAMILY_JOIN_PERMISSION_GRANT:
        case Event::FAMILY_JOIN_PERMISSION_REMOVE:
        case Event::FAMILY_KICK_PERMISSION_GRANT:
        case Event::FAMILY_KICK_PERMISSION_REMOVE:
            TipMg::showTip("权限发生变更");
            c2sFamilyMyFamily();
            Events::dispatch(FM::FAMILY_UPDATE_OPERATING);
    }
}

// --- The families' event

void onTaskChanged(const std::string& event, const Json& uniqueId = {}) {
    // Callers update the model before they call this, so listeners find the task's new state. The
    // request afterwards brings the remaining data in line with the server. `uniqueId` stays empty
    // for an abandoned task.
    Events::dispatch(event, uniqueId);
    c2sFamilyActivityInfo();
}

// A finished task affects the milestones as well as the task list, so both are requested. The
// progress is stored before the event, because listeners may read it at once.
void onTaskFinished(const Json& task) {
    FamilyModel.zdyActivityInfo.updateTaskProgress(task);
    Events::dispatch(FM::ZDY_TASK_FINISHED_PUSH);
    FamilyModel.onTaskFinished(task);
    c2sFamilyActivityInfo();
    c2sFamilyMilestone();
}

// No event is dispatched here. Listeners hear of the failure through the events that follow the
// two replies.
void onTaskFailed(const Json& task) {
    FamilyModel.zdyActivityInfo.updateTask(task);
    c2sFamilyActivityInfo();
    c2sFamilyMilestone();
}

// Timers pause in the background, so the request may be overdue.
void resumeZdyRequest(const FamilyZdyActivityInfoVO& event) {
    // Must be read before `planZdyRequest`, which overwrites `phaseTime`. With `phaseTime` 1000
    // and a server time of 1005 the request is overdue and is sent at once; at 990 it isn't, and
    // the new timer is enough.
    const bool isOverdue = phaseTime && phaseTime <= PD::getServerTime_Sec();
    // Planning anew is needed even if nothing is overdue: a paused timer would fire late by the
    // length of the pause, while the new delay is computed from the current server time.
    planZdyRequest(event);
    if (isOverdue) c2sFamilyActivityInfo();
}

void registerEventHandlers() {
    registerHandlers(
        {{Messages::FAMILY_ACTIVITY_BASE_INFO,
          [](const Json& reply) {
              FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
              // If `decodeBase` returns false, the timer planned earlier stays in place. The event
              // and the second request below follow in either case.
              if (event.decodeBase(reply)) planZdyRequest(event);
              Events::dispatch(FM::ZDY_GET_ACTIVITY_BASE_INFO);
              send(Messages::FAMILY_ACTIVITY_INFO, "总动员信息");
          }},
         {Messages::FAMILY_ACTIVITY_INFO,
          [](const Json& reply) {
              FamilyModel.zdyActivityInfo.decode(reply);
              Events::dispatch(FM::ZDY_GET_ACTIVITY_INFO);
          }},
         {Messages::FAMILY_MILESTONE,
          [](const Json& reply) {
              FamilyModel.zdyMilestoneInfo.decode(reply);
              Events::dispatch(FM::ZDY_GET_MILESTONE_INFO);
          }},
         {Messages::FAMILY_MILESTONE_RECV,
          [](const Json& reply) {
              AM::showCommonAward2(reply["rewards"]);
              Events::dispatch(FM::ZDY_RECV_MILESTONE_REWARD);
              c2sFamilyMilestone();
          }},
         {Messages::FAMILY_TASK_ABANDON,
          [](const Json& reply) {
              FamilyModel.zdyActivityInfo.updateTask(reply["task"]);
              onTaskChanged(FM::ZDY_ON_TASK_ABANDON);
          }},
         {Messages::FAMILY_TASK_REFRESH,
          [](const Json& reply) {
              // The new task has an id of its own, so the old id is needed to find the entry to
              // replace. Listeners get the new id.
              FamilyModel.zdyActivityInfo.replaceTask(reply["oldUniqueId"], reply["task"]);
              onTaskChanged(FM::ZDY_ON_TASK_REFRESH, reply["task"]["uniqueId"]);
          }},
         {Messages::FAMILY_TASK_ACCEPTED,
          [](const Json& reply) {
              FamilyModel.zdyActivityInfo.updateTask(reply["task"]);
              onTaskChanged(FM::ZDY_ON_TASK_ACCEPT, reply["task"]["uniqueId"]);
          }},
         {Messages::FAMILY_TASK_INCR_ACCEPT_TIMES,
          [](const Json& reply) {
              // The reply is enough to update the count, so no request follows. The second event
              // makes views of the activity info refresh as well.
              FamilyModel.zdyActivityInfo.updateAcceptTimes(reply);
              Events::dispatch(FM::ZDY_ON_TASK_ACCEPT_ADD_OK);
              Events::dispatch(FM::ZDY_GET_ACTIVITY_INFO);
          }},
         {Messages::FAMILY_ACTIVITY_PERSONAL_RANK,
          [](const Json& reply) { Events::dispatch(FM::ZDY_GET_PERSONAL_RANK, reply); }},
         {Messages::FAMILY_ACTIVITY_PUBLIC_RANK,
          [](const Json& reply) { Events::dispatch(FM::ZDY_GET_PUBLIC_RANK, reply); }},
         {Messages::FAMILY_TOTEM_LIST, [](const Json& reply) { Events::dispatch(FM::ZDY_GET_TOTEM_LIST, reply); }},
         {Messages::GAME_PUSH_FAMILY_TASK_FINISHED, onTaskFinished},
         {Messages::GAME_PUSH_FAMILY_TASK_FAIL, onTaskFailed},
         {Messages::GAME_PUSH_FAMILY_TASK_CHANGED, [](const Json& task) {
              // Progress is applied directly from the push, without a request. Views get the
              // general event first and then the one that names the task.
              FamilyModel.zdyActivityInfo.updateTaskProgress(task);
              Events::dispatch(FM::ZDY_GET_ACTIVITY_INFO);
              Events::dispatch(FM::ZDY_TASK_CHANGED_PUSH, task["uniqueId"]);
          }}});
    Events::listen(MainScene::root(), "APP_ENTER_FOREGROUND_EVENT",
                   [](const Event&) { resumeZdyRequest(FamilyModel.zdyActivityInfo); });
}

void registerInvitationHandlers() {
    Events::listen(MainScene::root(), TM::GET_COMMON_MSG, [](const Event& event) {
        const std::string kind = event.value["biz"].text();
        // The body is JSON packed as text inside the message, so it needs a parse of its own. This
        // event also carries messages of other kinds, which match neither check below.
        const Json body = Json::parse(event.value["body"].text());
        if (kind == SystemService::BizId::FAMILY_INVITE_LIST) FamilyModel.onGetFriendData(body);
        if (kind == SystemService::BizId::FAMILY_INVITE) FamilyModel.onFamilyInviteSuccess(body);
    });
}

void registerFamilyHandlers() {
    registerHandlers({{Messages::FAMILY_LIST, [](const Json& reply) { FamilyModel.decodeFamilyListResp(reply); }},
                      {Messages::FAMILY_SEARCH,
                       [](const Json& reply) {
                           FamilyModel.decodeCheckFamily(reply["families"]);
                           Events::dispatch(FM::FAMILY_SEARCH_OK);
                       }},
                      {Messages::FAMILY_JOIN, onJoinReply},
                      {Messages::FAMILY_FAST_APPLY, [](const Json& reply) { FamilyModel.onFastJoin(reply); }},
                      {Messages::FAMILY_CREATE, onCreated},
                      {Messages::FAMILY_MY_FAMILY_INFO, storeMyFamily},
                      {Messages::FAMILY_RENAME,
                       [](const Json& reply) {
                           // `currCost` is the price of the change just made. The model's
                           // `renameCost` can't stand in for it, as it holds the price of the next
                           // change.
                           FM::deductCost(ItemVO::decodeList(reply["currCost"]));
                           onFamilyChanged("家族名称修改成功");
                       }},
                      {Messages::FAMILY_STYLE_SETTING, [](const Json&) { onFamilyChanged("家族图标修改成功"); }},
                      {Messages::FAMILY_LEVEL_CONFIG,
                       [](const Json& reply) {
                           // One reply carries two levels, the current one and the next. Each is
                           // decoded as a separate record.
                           for (const char* level : {"current", "next"})
                               FM::Model::decodeFamilyLevelConfig(reply[level]);
                       }},
                      {Messages::FAMILY_ACT_BOX_STATUS, storeBoxes},
                      {Messages::FAMILY_ACT_BOX_RECV,
                       [](const Json& reply) {
                           // The reply brings the items but isn't used to mark the box as claimed.
                           // The status request does that through `storeBoxes`.
                           AM::showCommonAward2(reply["items"]);
                           c2sFamilyActBoxStatus();
                       }},
                      {Messages::GAME_FAMILY_EVENT_PUSH, onFamilyEvent},
                      {Messages::TASK_LIST,
                       [](const Json& reply) {
                           FamilyModel.tasks = decodeAll<FamilyTaskVO>(reply["tasks"]);
                           Events::dispatch(FM::TASK_LIST_TYPE_UPDATE, Json{{"taskType", int(FM::Task_Type::FAMILY)}});
                       }},
                      {Messages::TASK_RECEIVE_REWARDS, [](const Json& reply) {
                           // Any `recvType` other than NORMAL shows the advertisement rewards.
                           // `tasks` is read as one task here, whereas the TASK_LIST reply has a
                           // list under the same key.
                           const bool normal = reply["recvType"].integer() == FM::Task_RecvType::NORMAL;
                           AM::showCommonAward2(reply["tasks"][normal ? "rewards" : "advertisementRewards"]);
                       }}});
}

MainAssist::Service service("FamilyService", [] {
    registerFamilyHandlers();
    registerEventHandlers();
    registerInvitationHandlers();
});

MainAssist::OnGameConnected onConnected(kConnectOrder, FM::init);

Json rightToJson(int pos, bool on) { return {{"pos", pos}, {"status", on ? 1 : 0}}; }

// Writes one entry for each style type, with the array index as the type. Id 0 means no choice and
// is sent as empty text: ids that begin 12, 0 give {type 0, value "12"} and {type 1, value ""}.
Json stylesToJson(const FM::StyleIds& ids) {
    Json styles = Json::list();
    for (size_t type = 0; type < ids.size(); ++type)
        styles.push({{"type", type}, {"value", ids[type] ? std::to_string(ids[type]) : ""}});
    return styles;
}
}  // namespace

// Each right is sent explicitly, with status 0 when it is off. `joinPermission` is a flat list by
// position, while `dismissPermission` has an entry for each dismissing position with the positions
// it may dismiss inside. The leader is absent because he has all rights.
Json FamilyRights::toJson() const {
    using Pos = FM::Position;
    return {{"isAgree", isAgree ? 1 : 0},
            {"joinPermission",
             Json::list({rightToJson(Pos::DEPUTY, deputyApproves), rightToJson(Pos::ELDER, elderApproves)})},
            {"dismissPermission",
             Json::list({{{"pos", int(Pos::DEPUTY)},
                          {"dismissTargets", Json::list({rightToJson(Pos::ELDER, deputyDismissesElders),
                                                         rightToJson(Pos::MEMBER, deputyDismissesMembers)})}},
                         {{"pos", int(Pos::ELDER)},
                          {"dismissTargets", Json::list({rightToJson(Pos::MEMBER, elderDismissesMembers)})}}})},
            {"dressLv", dressLv}};
}

// In the last three pairs the position is the one that may be dismissed, not the one that
// dismisses. ELDER and MEMBER therefore occur twice, and just the order tells the rights apart, so
// it must not change. With D, E and M for the position numbers, `isAgree` and `deputyApproves`
// alone give 1D1E0E0M0M0.
std::string FamilyRights::analyticsCode() const {
    using Pos = FM::Position;
    std::string text = isAgree ? "1" : "0";
    for (auto [pos, on] : {std::pair<int, bool>{Pos::DEPUTY, deputyApproves},
                           {Pos::ELDER, elderApproves},
                           {Pos::ELDER, deputyDismissesElders},
                           {Pos::MEMBER, deputyDismissesMembers},
                           {Pos::MEMBER, elderDismissesMembers}})
        text += std::to_string(pos) + (on ? "1" : "0");
    return text;
}

// Picks the earliest phase time after now. With now 1000 and times 900, 1200, 1500, 1600 and 0,
// `next` is 1200, `phaseTime` 1201 and the delay 201 seconds. Past times and zeros fail `time >
// now`. The reply to the timed request can lead back here, so one timer serves the phases in turn.
void planZdyRequest(const FamilyZdyActivityInfoVO& event) {
    SchedulerUtils::unschedule(phaseTimer);
    phaseTimer = 0;
    phaseTime = 0;
    const int64_t now = PD::getServerTime_Sec();
    int64_t next = 0;
    for (int64_t time : {event.showTime, event.startTime, event.endTime, event.closeTime, event.nextTime})
        if (time > now && (!next || time < next)) next = time;
    if (!next) return;
    // The extra second puts the request after the phase change instead of right on it, where the
    // server might still report the old phase.
    phaseTime = next + 1;
    phaseTimer = SchedulerUtils::scheduleOnce(
        [] {
            // Cleared before sending, so that a return to the foreground doesn't take this request
            // for an overdue one and send it again.
            phaseTime = 0;
            c2sFamilyActivityInfo();
        },
        double(phaseTime - now));
}

namespace FM {
// The reset comes first, so nothing from an earlier connection mixes with the new replies. The
// event is requested even without a family. CONNECTED doesn't mean that the replies have arrived.
void init() {
    FamilyModel.reset();
    if (PD::ownFamily()) c2sFamilyMyFamily();
    c2sFamilyActivityInfo();
    Events::dispatch(CONNECTED);
}

void enterZdy(Node* parent) {
    if (familyLocked()) return;
    if (!PD::ownFamily()) return TipMg::showTip("请先加入一个家族");
    const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
    if (!event.hasQualification) return TipMg::showTip(event.denyMessage);
    // The error belongs to the second step of loading, the tasks. The retry starts with the
    // phases, whose handler then sends the failed request again.
    if (const std::string error = MainAssist::getRequestError(Messages::FAMILY_ACTIVITY_INFO); !error.empty()) {
        c2sFamilyActivityInfo();  // so that the next tap may succeed
        return TipMg::showTip(error);
    }
    const int64_t left = event.startTime - PD::getServerTime_Sec();
    if (left > 0) return TipMg::showTip("活动倒计时:" + AM::fromatDDHHMMSS(double(left), true, 2));
    // A start of 0 makes `left` negative and so passes the countdown check above. It has to be
    // caught here, or the panel would open without a known start.
    if (!event.startTime) return;
    Panels::open("FamilyZdyMainPanel", {}, parent);
}
}  // namespace FM

namespace FamilyService {
// `isInit` has three states: without a value, `firstAccess` is left out of the request, which
// differs from sending false. Further pages are requested that way.
void c2sFamilyList(int pageNum, std::optional<bool> isInit) {
    Json request{{"pageSize", FM::Model::kPageSize}, {"pageNum", pageNum}};
    if (isInit) request.set("firstAccess", *isInit);
    send(Messages::FAMILY_LIST, "家族列表", request, true);
}
// True means that a request was sent, not that the page has arrived. The model decides whether
// there is a next page.
bool tryRequestNextPage() {
    const std::optional<int> next = FamilyModel.nextPage();
    if (next) c2sFamilyList(*next);
    return next.has_value();
}
void c2sFamilySearch(const std::string& keywords, const std::string& familyIndex) {
    Json request{{"keywords", keywords}};
    if (!familyIndex.empty()) request.set("familyIndex", familyIndex);
    send(Messages::FAMILY_SEARCH, "搜索家族", request);
}
void c2sJoinFamily(const std::string& familyIndex) {
    if (familyIndex.empty()) return TipMg::showTip("家族信息错误 familyIndex =");
    // The reply can mean an immediate join or just a changed application status; `onJoinReply`
    // tells them apart.
    send(Messages::FAMILY_JOIN, "加入家族", {{"familyIndex", familyIndex}});
}
void c2sFastApplyFamily() { send(Messages::FAMILY_FAST_APPLY, "一键申请"); }
void c2sFamilyNamePrecheck(const std::string& name) {
    send(Messages::FAMILY_NAME_PRECHECK, "检查家族名", {{"familyName", name}});
}
void c2sCreaterFamily(const std::string& name, const FM::StyleIds& styles, const FamilyRights& rights) {
    // The rights form the base object, so the name and styles stand beside their keys at the top
    // level of the request.
    Json request = rights.toJson();
    request.set("familyName", name).set("styles", stylesToJson(styles));
    send(Messages::FAMILY_CREATE, "创建家族", request);
}

// The common refresh of the player's family: joins, pushes about positions and rights, and changes
// of name or style lead here. `storeMyFamily` takes the reply.
void c2sFamilyMyFamily() { send(Messages::FAMILY_MY_FAMILY_INFO, "我的家族", {}, true); }
void c2sFamilyLevelConfig(int level) { send(Messages::FAMILY_LEVEL_CONFIG, "等级配置", {{"level", level}}); }
void c2sFamilyRename(const std::string& name) {
    sendPayment(Messages::FAMILY_RENAME, "修改家族名", {{"familyName", name}});
}
void c2sFamilyStyle(const FM::StyleIds& styles) {
    send(Messages::FAMILY_STYLE_SETTING, "修改家族图标", {{"styles", stylesToJson(styles)}});
}
void c2sFamilyNotice(const std::string& content) { send(Messages::FAMILY_NOTICE, "修改公告", {{"content", content}}); }
void c2sFamilyPosSetting(const FamilyRights& rights) {
    send(Messages::FAMILY_PERMISSION_SETTING, "权限设置", rights.toJson());
}
void c2sFamilyJoinList() { send(Messages::FAMILY_JOIN_LIST, "申请列表", Json::object()); }
void c2sFamilyReplyReq(bool allow, const std::string& targetAccid) {
    send(Messages::FAMILY_JOIN_REPLY, "审批申请", {{"allow", allow}, {"targetAccid", targetAccid}});
}
void c2sFamilyPositionSet(const std::string& targetAccid, int position) {
    send(Messages::FAMILY_POSITION_SETTING, "职位设置", {{"targetAccid", targetAccid}, {"targetPos", position}});
}
void c2sFamilyAbdicate(const std::string& targetAccid) {
    send(Messages::FAMILY_LEADER_ABDICATE, "转让族长", {{"targetAccid", targetAccid}});
}
void c2sFamilyKickOut(const std::string& targetAccid) {
    send(Messages::FAMILY_KICK_OUT, "请离成员", {{"targetAccid", targetAccid}});
}
void c2sFamilyQuit() { send(Messages::FAMILY_QUIT, "退出家族"); }
void c2sFamilyDissLve() { send(Messages::FAMILY_DISSOLVE, "解散家族"); }
void c2sFamilyActBoxStatus() { send(Messages::FAMILY_ACT_BOX_STATUS, "活跃宝箱"); }
void c2sFamilyActBoxRecv(int boxIdx) { send(Messages::FAMILY_ACT_BOX_RECV, "领取活跃宝箱", {{"boxIdx", boxIdx}}); }
void c2sFamilyRankRewards() { send(Messages::FAMILY_RANK_REWARDS, "赛季奖励"); }

// `showId` marks the family's tasks, and `taskType` selects among them. The event after the reply
// carries the FAMILY value under the key `taskType`, not the argument given here.
void c2sFamilyTaskList(int taskType) {
    send(Messages::TASK_LIST, "任务列表",
         {{"showId", int(FM::Task_Type::FAMILY)}, {"taskType", taskType}, {"type", 0}, {"showReceived", true}});
}
void c2sFamilyReveiveRewards(int64_t taskId, int recvType) {
    send(Messages::TASK_RECEIVE_REWARDS, "领取任务奖励", {{"taskId", taskId}, {"recvType", recvType}});
}

// Despite its name, this requests the base info. FAMILY_ACTIVITY_INFO is sent by the handler of
// that reply, so callers need this one call for both steps.
void c2sFamilyActivityInfo() { send(Messages::FAMILY_ACTIVITY_BASE_INFO, "总动员基础信息"); }
void c2sFamilyMilestone() { send(Messages::FAMILY_MILESTONE, "里程碑"); }
void c2sFamilyMilestoneRecv(int64_t level, int type) {
    send(Messages::FAMILY_MILESTONE_RECV, "领取里程碑", {{"level", level}, {"type", type}});
}
// The id is passed on as Json, just as it came from the server, so no conversion can change its
// type.
void c2sFamilyTaskAccepted(const Json& uniqueId) {
    send(Messages::FAMILY_TASK_ACCEPTED, "接取任务", {{"uniqueId", uniqueId}});
}
void c2sFamilyTaskAbandon(const Json& uniqueId) {
    send(Messages::FAMILY_TASK_ABANDON, "放弃任务", {{"uniqueId", uniqueId}});
}
void c2sFamilyTaskRefresh(const Json& uniqueId) {
    sendPayment(Messages::FAMILY_TASK_REFRESH, "更新任务", {{"uniqueId", uniqueId}});
}
void c2sFamilyIncrTaskAcceptTimes() {
    sendPayment(Messages::FAMILY_TASK_INCR_ACCEPT_TIMES, "购买接取次数", Json::object());
}
void c2sFamilyActivityPersonalRank() { send(Messages::FAMILY_ACTIVITY_PERSONAL_RANK, "个人排名"); }
void c2sFamilyActivityPublicRank(int season) {
    send(Messages::FAMILY_ACTIVITY_PUBLIC_RANK, "家族排名", {{"season", season}});
}
void c2sFamilyRankRewardConf(int type) { send(Messages::FAMILY_RANK_REWARD_CONF, "排名奖励", {{"type", type}}); }
void c2sFamilyTotemList() { send(Messages::FAMILY_TOTEM_LIST, "图腾"); }

void finishGuide(int step) { Machine::trackPage(kGuidePage, GPD::TYPE_CLICK, std::to_string(step)); }
}  // namespace FamilyService
