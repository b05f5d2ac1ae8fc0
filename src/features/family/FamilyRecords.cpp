/*
 * Converts the server's family records into typed values: buffs, families, members, join requests,
 * levels, tasks and rewards. Each decode takes one record, and several return empty if a required
 * id is absent or invalid, mostly with a log entry. Lists go through decodeAll, which applies the
 * matching decode to their records. MySelfFamilyVo combines these parts for the player's own
 * family and finds members by accid. Its lookups return pointers into the member list, so they
 * must not be kept across another decode.
 */
#include "src/features/family/FamilyRecords.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "src/base/io/Log.h"
#include "src/player/User.h"

std::optional<BuffAttrbuteVO> BuffAttrbuteVO::decode(const Json& record) {
    const int64_t id = record["id"].integer();
    // The id must be positive and have a row in the attribute table, because name and isPercent
    // read from that row. A missing value becomes 0, and a present one stays Json, so its original
    // form is kept.
    if (id > 0 && GD::Attribute[id]) return BuffAttrbuteVO{id, record.has("value") ? record["value"] : Json(0)};
    Log::warn("属性ID错误");
    return {};
}
std::string BuffAttrbuteVO::name() const {
    const PlainRow* row = GD::Attribute[id];
    // Returns an empty name if the table has no row for the id, which can happen for an object
    // that didn't come from decode.
    return row ? (*row)["name"].text() : "";
}
bool BuffAttrbuteVO::isPercent() const {
    const PlainRow* row = GD::Attribute[id];
    return row && (*row)["dataType"].integer() == 1;
}

std::optional<FamilyBuffVO> FamilyBuffVO::decode(const Json& record) {
    FamilyBuffVO buff{.seasonId = record["seasonId"].integer(),
                      .expireTime = record["expireTime"].integer(),
                      .describe = record["describe"].text(),
                      .icon = record["icon"].text()};
    // A buff without a positive seasonId is rejected before its attributes are read. The same
    // check applies to level buffs, since they use this decode too.
    if (buff.seasonId <= 0) {
        AM::printLog(record, "buff 错误");
        return {};
    }
    for (BuffAttrbuteVO& attribute : decodeAll<BuffAttrbuteVO>(record["buffs"])) {
        // Each attribute is kept once. For the ids 3, 5, 3 the result has 3 and then 5, where 3
        // carries the value listed last but stays in its first place.
        auto same = std::ranges::find(buff.buffs, attribute.id, &BuffAttrbuteVO::id);
        if (same == buff.buffs.end()) buff.buffs.push_back(std::move(attribute));
        else *same = std::move(attribute);
    }
    return buff;
}

// If a position is listed twice, the first entry counts.
FamilyInfoVO::ByPosition FamilyInfoVO::rightsOf(const Json& list) {
    // Starts with all rights false, so a position that isn't listed has none.
    ByPosition rights{};
    // Walks from the last entry to the first, so that earlier entries overwrite later ones. If
    // position 2 is listed with status 1 and again with status 0, the 0 is written first and then
    // replaced by 1. An empty list skips the loop.
    for (int i = int(list.size()); i-- > 0;)
        if (const int64_t pos = list[i]["pos"].integer(-1); pos >= 0 && pos < kPositions)
            rights[size_t(pos)] = list[i]["status"].integer() == 1;
    return rights;
}

std::optional<FamilyInfoVO> FamilyInfoVO::decode(const Json& record) {
    // Only a familyIndex that is present but empty rejects the record. One without the key is
    // accepted, and its index is then empty.
    if (record.has("familyIndex") && record["familyIndex"].text().empty()) {
        AM::printLog(record, "家族数据错误 家族data =");
        return {};
    }
    auto number = [&record](const char* key) { return int(record[key].integer()); };
    FamilyInfoVO info;
    info.familyIndex = record["familyIndex"].text();
    info.familyName = record["familyName"].text();
    info.leaderAccid = record["leaderAccid"].text();
    info.leaderNickname = record["leaderNickname"].text();
    info.notice = record["notice"].text();
    info.rankId = number("rankId");
    info.familyGrade = number("familyGrade");
    info.memberNum = number("memberNum");
    info.maxMemberNum = number("maxMemberNum");
    info.styles = FM::getFamilyStyleById(record["styles"]);
    info.isAgree = record["isAgree"].flag();
    info.activationWeekly = record["activationWeekly"].integer();
    info.totalExp = record["totalExp"].integer();
    info.currExp = record["currExp"].integer();
    info.maxExp = record["maxExp"].integer();
    info.status = number("status");
    info.dissolution = record["dissolution"].flag();
    // A buff that isn't an object is skipped without a log entry. An object that FamilyBuffVO
    // rejects leaves the field empty as well, but the rest of the family is still used.
    if (record["seasonBuff"].isObject()) info.seasonBuff = FamilyBuffVO::decode(record["seasonBuff"]);
    if (record["levelBuff"].isObject()) info.levelBuff = FamilyBuffVO::decode(record["levelBuff"]);
    info.deputyNum = number("deputyNum");
    info.maxDeputyNum = number("maxDeputyNum");
    info.elderNum = number("elderNum");
    info.maxElderNum = number("maxElderNum");
    info.dressUpRequired = number("dressUpRequired");
    info.seasonGroupId = record["seasonGroupId"].integer();
    info.mayApprove_ = rightsOf(record["joinPermission"]);
    const Json& dismiss = record["dismissPermission"];
    // Goes backwards for the same reason as rightsOf: if a position is listed twice, the first
    // entry decides. It replaces the whole row, so the rights of both entries are not merged.
    for (int i = int(dismiss.size()); i-- > 0;)
        if (const int64_t pos = dismiss[i]["pos"].integer(-1); pos >= 0 && pos < kPositions)
            info.mayDismiss_[size_t(pos)] = rightsOf(dismiss[i]["permission"]);
    return info;
}

void FamilyInfoVO::updateFamilyStatus(int joinReplyStatus) {
    // Translates the reply to an application into the family's status for the player. A reply
    // value without a case leaves the status as it was.
    switch (joinReplyStatus) {
        case FM::JoinReplyStatus::IN_REVIEW:
            status = applied;
            break;
        case FM::JoinReplyStatus::ACCESS:
            status = joined;
            break;
        case FM::JoinReplyStatus::REFUSE:
            status = none;
            break;
    }
}

std::optional<FamilyMemberVO> FamilyMemberVO::decode(const Json& record) {
    // The accid is required because isPlayer and MySelfFamilyVo::member identify members by it.
    if (record["accid"].text().empty()) {
        Log::warn("成员错误");
        return {};
    }
    AM::printLog(record, "家族成员");
    // A missing dressLv counts as 1, while the other numbers fall back to 0.
    return FamilyMemberVO{.accid = record["accid"].text(),
                          .nickname = record["nickname"].text(),
                          .portrait = record["portrait"].text(),
                          .rankId = int(record["rankId"].integer()),
                          .dressLv = int(record["dressLv"].integer(1)),
                          .position = int(record["position"].integer()),
                          .avatarFrame = record["avatarFrame"].integer(),
                          .activationDaily = record["activationDaily"].integer(),
                          .activationWeekly = record["activationWeekly"].integer(),
                          .isOnline = record["isOnline"].flag()};
}
bool FamilyMemberVO::isPlayer() const { return accid == PD::user.accid; }
const char* FamilyMemberVO::positionName() const {
    // A position outside the table gets the name at index 0, so a value such as -1 doesn't read
    // past the array.
    return FM::Position_name[position >= 0 && position < int(std::size(FM::Position_name)) ? position : 0];
}

std::optional<FamilyJoinVO> FamilyJoinVO::decode(const Json& record) {
    // The request id serves only as a check that the record is valid. It isn't stored, so later
    // code has to identify the applicant by accid.
    if (record["joinRequestId"].integer() <= 0) {
        AM::printLog(record, "邀请码错误");
        return {};
    }
    return FamilyJoinVO{.accid = record["accid"].text(),
                        .nickName = record["nickName"].text(),
                        .headPic = record["headPic"].text(),
                        .dressUpLv = int(record["dressUpLv"].integer()),
                        .endLessNum = int(record["endLessNum"].integer()),
                        .matchRank = int(record["matchRank"].integer()),
                        .blackHoleRank = int(record["blackHoleRank"].integer())};
}

std::optional<FamilyLevelConfigVO> FamilyLevelConfigVO::decode(const Json& record) {
    // Rejected without a log entry. Model::decodeFamilyLevelConfig then stores nothing, so its
    // table has only levels from 1 upwards.
    if (record["level"].integer() <= 0) return {};
    return FamilyLevelConfigVO{.level = int(record["level"].integer()),
                               .deputyNum = int(record["deputyNum"].integer()),
                               .elderNum = int(record["elderNum"].integer()),
                               .allMember = int(record["allMember"].integer()),
                               .needExp = record["needExp"].integer(),
                               .buffAdd = decodeAll<BuffAttrbuteVO>(record["buffAdd"])};
}

std::optional<FanilyActivationInfoVo> FanilyActivationInfoVo::decode(const Json& record) {
    // Accepts any record, so a reward box with missing fields still takes its place in the list.
    return FanilyActivationInfoVo{.target = record["target"].integer(),
                                  .status = int(record["status"].integer()),
                                  .items = ItemVO::decodeList(record["items"])};
}

std::optional<FamilyTaskVO> FamilyTaskVO::decode(const Json& record) {
    if (record["taskId"].integer() <= 0) {
        AM::printLog(record, "任务错误");
        return {};
    }
    // If the server sends no advancedRecvStatus, the task gets REWARD instead of 0. linkType stays
    // Json, so this code doesn't depend on whether it is a number or text.
    return FamilyTaskVO{
        .taskId = record["taskId"].integer(),
        .current = record["current"].integer(),
        .target = record["target"].integer(),
        .taskType = int(record["taskType"].integer()),
        .status = int(record["status"].integer()),
        .advancedRecvStatus = int(record["advancedRecvStatus"].integer(FM::Task_Advanced_Status::REWARD)),
        .desc = record["desc"].text(),
        .linkType = record["linkType"],
        .rewards = ItemVO::decodeList(record["rewards"]),
        .advertisementRewards = ItemVO::decodeList(record["advertisementRewards"])};
}

std::optional<FamilyRankRewardVO> FamilyRankRewardVO::decode(const Json& record) {
    // There is no required field here; absent numbers become 0 and absent texts become empty.
    return FamilyRankRewardVO{.tag = int(record["tag"].integer()),
                              .type = int(record["type"].integer()),
                              .itemId = record["itemId"].integer(),
                              .itemNum = record["itemNum"].integer(),
                              .buffIcon = record["buffIcon"].text(),
                              .buffDesc = record["buffDesc"].text()};
}

void MySelfFamilyVo::decode(const Json& reply) {
    const Json& familyInfo = reply["familyInfo"];
    // The family is replaced only by a valid record. If familyInfo is missing or rejected, the
    // previous one stays, which matters because the model decodes into an existing object.
    if (auto info = familyInfo.isObject() ? FamilyInfoVO::decode(familyInfo) : std::nullopt) family = std::move(*info);
    // From here on everything is overwritten, so a reply without one of these lists empties it
    // instead of keeping the old entries.
    boxes = decodeAll<FanilyActivationInfoVo>(reply["activations"]);
    renameCost = ItemVO::decodeList(reply["renameCost"]);
    renameTimes = int(reply["renameTimes"].integer());
    members = decodeAll<FamilyMemberVO>(reply["members"]);
    firstAccessTips = reply["firstAccessTips"].text();
}
const FamilyMemberVO* MySelfFamilyVo::member(const std::string& accid) const {
    auto found = std::ranges::find(members, accid, &FamilyMemberVO::accid);
    // Null means that nobody in the list has this accid. A returned pointer is valid only while
    // members stays unchanged.
    return found == members.end() ? nullptr : &*found;
}
// Can be null even if a family is loaded, for example if the reply listed no members.
// Model::getMyFamilyPos then reports the unknown position.
const FamilyMemberVO* MySelfFamilyVo::self() const { return member(PD::user.accid); }
std::vector<FamilyMemberVO> MySelfFamilyVo::others() const {
    // Works on a copy, so the stored list keeps the player. The others stay in the server's order,
    // as erase_if doesn't rearrange what remains.
    std::vector<FamilyMemberVO> result = members;
    std::erase_if(result, [](const FamilyMemberVO& member) { return member.isPlayer(); });
    return result;
}
