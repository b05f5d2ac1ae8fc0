/*
 * Keeps the client's state about families, the event and invitations, and tells screens about
 * changes through events. Replies are decoded into the global FamilyModel first and the event is
 * dispatched afterwards, so listeners read the new values. Popups wait for the hall: finished
 * tasks are queued and the welcome tries again until it can be seen. Invitations work as a request
 * and a later reply, with the invited player and the cost remembered in between. The family list
 * and the level table are static, so reset leaves them alone.
 */
#include "src/features/family/FamilyModel.h"

#include <algorithm>

#include "engine/io/Storage.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr const char* kInvited = "1";
constexpr const char* kOffline = "0";

// The account is part of the key, so players who share a device have separate flags.
std::string guideKey() { return "has_familyGuide_" + PD::user.accid; }
}  // namespace

// The statuses are compared as text. A guest counts as offline only if the status is "0", so a
// missing one means online.
FamilyGuest::FamilyGuest(const Json& record)
    : accid(record["accid"].text()),
      nickname(record["nickname"].text("未知")),
      figureUrl(record["figureUrl"].text()),
      pic(record["pic"].integer()),
      dressUpLv(int(record["dressUpLv"].integer(1))),
      invited(record["inviteStatus"].text() == kInvited),
      offline(record["onlineStatus"].text() == kOffline) {
    // Falls back to the default head if the player has no picture of their own.
    if (figureUrl.empty()) figureUrl = record["defaultHeadId"].text();
}

namespace FM {
FastApply::FastApply(const Json& record)
    : fastApplyStatus(int(record["fastApplyStatus"].integer(noFamily))),
      nextAvailableTs(record["nextAvailableTs"].integer()),
      fastJoinText(record["fastJoinText"].text()),
      firstTimeRewards(ItemVO::decodeList(record["firstTimeRewards"])) {}

// --- Families to choose from

void Model::decodeFamilyListResp(const Json& reply) {
    currentPage_ = int(reply["pageResp"]["pageNum"].integer());
    pageCount_ = int(reply["pageResp"]["pages"].integer());
    // Page 1 starts a new list and renews the fast application, or drops it if the reply has none.
    // Later pages are appended and leave fastApply as it is.
    if (currentPage_ == 1) {
        families_.clear();
        fastApply.reset();
        if (reply["fastApply"].isSet()) fastApply.emplace(reply["fastApply"]);
    }
    for (FamilyInfoVO& family : decodeAll<FamilyInfoVO>(reply["families"])) families_.push_back(std::move(family));
    // The present value serves as the default, so a reply without this time doesn't end a running
    // wait.
    nextJoinMillis_ = reply["nextFamilyJoinEnableTime"].integer(nextJoinMillis_);
    Events::dispatch(CHECKFAMILYLISTCHANGE, "");
}

void Model::decodeCheckFamily(const Json& families) {
    families_ = decodeAll<FamilyInfoVO>(families);
    Events::dispatch(CHECKFAMILYLISTCHANGE, "");
}

void Model::updateFamilyStatus(const std::string& familyIndex, int joinReplyStatus) {
    auto found = std::ranges::find(families_, familyIndex, &FamilyInfoVO::familyIndex);
    // A family that is no longer listed is ignored, and no event is sent.
    if (found == families_.end()) return;
    found->updateFamilyStatus(joinReplyStatus);
    Events::dispatch(APPLY_FAMILY_CHANGE, familyIndex);
}

std::optional<int> Model::nextPage() const {
    // Page 0 means that no list has been loaded. On page 2 of 3 the result is 3, on page 3 of 3 it
    // is empty.
    if (currentPage_ < 1 || currentPage_ >= pageCount_) return {};
    return currentPage_ + 1;
}

void Model::onFastJoin(const Json& reply) {
    if (fastApply) fastApply->nextAvailableTs = reply["nextAvailableTs"].integer();
    Events::dispatch(FAST_JOIN_SUCCESS);
}

int64_t Model::createCost() {
    const std::vector<ItemVO>& cost = SystemService::model.getFamilyCreateCostItemVo();
    // Only the first cost item counts; without a configured cost the result is 0.
    return cost.empty() ? 0 : cost.front().itemNum;
}

// --- The player's own family

void Model::decodeMyFamily(const Json& reply) {
    // An existing object is reused because its decode keeps the old family record if the reply has
    // no valid one.
    if (!ownFamily_) ownFamily_.emplace();
    ownFamily_->decode(reply);
    Events::dispatch(MMFAMILY_UPDATE, "");
}

void Model::clearMyFamilyVo() {
    ownFamily_.reset();
    // Also ends a welcome that is still waiting, since showApplySuccess checks this flag at each
    // try.
    justAdmitted_ = false;
}

int Model::getMyFamilyPos() const {
    const FamilyMemberVO* self = ownFamily_ ? ownFamily_->self() : nullptr;
    return self ? self->position : int(Position::_UNKNOWN);
}

const FamilyLevelConfigVO* Model::getFamilyLevelConfig(int level) {
    auto found = levels_.find(level);
    // The pointer stays valid when other levels are added, as a map doesn't move its entries. A
    // repeated level is overwritten in place.
    return found == levels_.end() ? nullptr : &found->second;
}
void Model::decodeFamilyLevelConfig(const Json& record) {
    if (auto level = FamilyLevelConfigVO::decode(record)) levels_[level->level] = *level;
}

// --- The families' event

void Model::onTaskFinished(const Json& task) {
    finishedTasks_.push_back(task);
    showTaskFinished();
}

void Model::showTaskFinished() {
    Node* hall = MainScene::panel(MainScene::hall);
    // Without a hall the tasks stay queued, so this has to be called again once the hall is there.
    if (!hall) return;
    int delaySeconds = 0;
    // The queue is emptied before the popups are scheduled, so a second call doesn't repeat them.
    // Three tasks appear after 1, 2 and 3 seconds, and each callback holds its own copy of the
    // task.
    for (const Json& task : std::exchange(finishedTasks_, {}))
        hall->after(++delaySeconds, [task] { popUp("FamilyZdyTaskFinishedTips", task); });
}

// --- Welcome after joining

// In the hall, the waiting time and a pending welcome survive a reconnect.
void Model::reset() {
    // Puts every non-static member back to its default; outside the hall nothing is restored
    // afterwards.
    const Model previous = std::exchange(*this, {});
    if (!MainScene::panel(MainScene::hall)) return;
    justAdmitted_ = previous.justAdmitted_;
    firstJoinRewards_ = previous.firstJoinRewards_;
    nextJoinMillis_ = previous.nextJoinMillis_;
}

void Model::setNeedShowApplyAgreePopup(const Json& firstJoinRewards) {
    justAdmitted_ = true;
    firstJoinRewards_ = firstJoinRewards.exists() ? firstJoinRewards : Json::list();
    // The stored flag, not the list in memory, is what hasFirstJoinRewards reads. It is set only
    // if there are rewards.
    if (firstJoinRewards_.size() > 0) Storage::setFlag(guideKey(), true);
}

// The welcome appears in the idle hall or above the family's panel, which opens by itself when the player joins.
void Model::showApplySuccess() {
    Node* hall = MainScene::panel(MainScene::hall);
    // Checked again at each retry, so the waiting stops if the hall, the admission or the family
    // is gone.
    if (!hall || !justAdmitted_ || !ownFamily_) return;
    const auto familyPanel = Panels::layer()->child<BaseGame>(kFamilyPanel);
    if (!Panels::isHallIdle() && (!familyPanel || familyPanel->isCovered())) {
        hall->after(Panels::kIdleCheckSeconds, [this] { showApplySuccess(); });
        return;
    }
    // Cleared before the popup opens, so that if several retries are pending only the first shows
    // it.
    justAdmitted_ = false;
    popUp("ApplyFamilySuccess");
}

bool Model::hasFirstJoinRewards() { return Storage::flag(guideKey()); }

// --- Invitations

void Model::resetInviteData() {
    friendList.clear();
    batchNo_next.reset();
    familyInviteAllTs = 0;
    familyInviteAllCosts.clear();
    // Makes onGetFriendData report the next reply even if it lists nobody, so that a screen learns
    // that loading is done.
    awaitsFirstInvitePage_ = true;
}

void Model::requestInviteList(const std::string& batchNo) {
    SystemService::c2sSendCommonMsg(SystemService::BizId::FAMILY_INVITE_LIST, Json{{"batchNo", batchNo}}.dump());
}

void Model::requestInvite(const std::string& accid) {
    // Remembered until the reply, which marks this guest as invited. A single invitation has no
    // cost, so the cost of an earlier request is cleared.
    beingInvited_ = {accid};
    inviteCost_.clear();
    SystemService::c2sSendCommonMsg(SystemService::BizId::FAMILY_INVITE,
                                    Json{{"type", 2}, {"userIds", Json::list({accid})}}.dump());
}

void Model::inviteAll() {
    beingInvited_.clear();
    inviteCost_ = familyInviteAllCosts;
    // The size check matters: resize would otherwise add a blank item to an empty list.
    if (inviteCost_.size() > 1) inviteCost_.resize(1);
    SystemService::c2sSendCommonMsg(SystemService::BizId::FAMILY_INVITE, Json{{"type", 1}}.dump());
}

void Model::onGetFriendData(const Json& body) {
    if (!body.exists()) return;
    // Cleared first, so that a last page leaves no next batch. One is set only if this page has
    // users and names a following batch.
    batchNo_next.reset();
    // The server sends milliseconds, but the field holds seconds. If the key is absent the known
    // time stays.
    if (body.has("familyInviteAllTs")) familyInviteAllTs = body["familyInviteAllTs"].integer() / 1000;
    if (body.has("serverInviteCosts")) familyInviteAllCosts = ItemVO::decodeList(body["serverInviteCosts"]);
    const Json& users = body["users"];
    if (const std::string next = body["batchNo"].text(); users.size() > 0 && !next.empty()) batchNo_next = next;
    for (const Json& user : users) {
        // A player who was already listed is removed and added again at the end with the newer
        // data, so no accid appears twice.
        std::erase_if(friendList, [&](const FamilyGuest& guest) { return guest.accid == user["accid"].text(); });
        friendList.emplace_back(user);
    }
    const bool isFirstPage = awaitsFirstInvitePage_;
    awaitsFirstInvitePage_ = false;
    // An empty later page changes nothing in the list, so it sends no event.
    if (isFirstPage || users.size() > 0) Events::dispatch(FAMILY_INVITE_LIST_CHANGED);
}

void Model::onFamilyInviteSuccess(const Json& body) {
    if (!body.exists()) return;
    // Taking the cost out of the member means that a second reply to the same request deducts
    // nothing.
    deductCost(std::exchange(inviteCost_, {}));
    if (body.has("inviteAllNextTs")) familyInviteAllTs = body["inviteAllNextTs"].integer() / 1000;
    // Guests who were invited earlier keep their mark, because the new result is only added to it.
    for (FamilyGuest& guest : friendList) guest.invited |= beingInvited_.contains(guest.accid);
    Events::dispatch(FAMILY_INVITE_SUCCESS);
}

void clearFamilyCacheData() {
    // The state is cleared before the event goes out, so listeners already find no family and no
    // event data.
    FamilyModel.clearMyFamilyVo();
    PD::setOwnFamilyId("");
    FamilyModel.zdyActivityInfo.resetZdyData();  // removes the family's task from the hall
    Events::dispatch(ZDY_GET_ACTIVITY_INFO);
}

bool familyCD() {
    constexpr int64_t kMinute = 60'000, kHour = 60 * kMinute;
    const int64_t left = FamilyModel.getNextJoinFamilyCD() - PD::getServerTime();
    if (left <= 0) return false;
    // A wait of 5,430,000 ms gives 1 hour and 30 minutes, and the remaining 30 seconds are
    // dropped. Below one minute both are 0, and the text then shows 1 minute.
    const int64_t hours = left / kHour, minutes = left % kHour / kMinute;
    if (hours > 0) showTips(AM::formatText("%s小时%s后可加入新家族", {hours, minutes}));
    else showTips(AM::formatText("%s分后可加入新家族", {std::max<int64_t>(1, minutes)}));
    return true;
}

void deductCost(const std::vector<ItemVO>& cost) {
    for (const ItemVO& item : cost) {
        // The setters get a negative amount as a change. Items other than diamonds and gold are
        // not subtracted here and rely on the reload of the bag.
        if (item.itemId == TM::ID_DIAMOND) PD::setDiamond(-double(item.itemNum), true);
        if (item.itemId == TM::ID_GOLD) PD::setCoin(-double(item.itemNum), true);
    }
    BD::scheduleReload();  // a load of the bag may already have included the cost
}
}  // namespace FM
