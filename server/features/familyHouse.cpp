// A player's own family: weekly boxes, settings, requests to join, positions. Also sends the game its settings for
// families.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/FamilyMembers.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Tiers.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
using namespace FamilyPosition;
// The text goes to the game unchanged, as the value of "family_join_clothing_level" in settings().
constexpr const char* kDressLevels = "0|5|10|30|60";  // levels that a family can require

// Levels count from 1, so level 1 is row 0 of the table. A level outside the table gives an empty
// value, which levelConfig recognises with exists().
Json levelInfo(int level) {
    if (level < 1 || level > int(familyLevels().size())) return {};
    const Json& row = familyLevels()[level - 1];
    Json adds = Json::list();
    // The table keeps the ids as keys, and keys are text. They have to be plain numbers, because
    // std::stoi throws on anything else.
    for (const auto& [id, value] : row["adds"].members()) adds.push({{"id", std::stoi(id)}, {"value", value}});
    return {{"level", level},
            {"needExp", row["needs"]},
            {"deputyNum", row["deputies"]},
            {"elderNum", row["elders"]},
            {"allMember", row["members"]},
            {"buffAdd", adds}};
}

// --- The caller's family

Goods renamePrice(const Json& family) {
    // The number of earlier renames picks the price, and the last price applies from then on. With
    // three prices, renames 0, 1 and 2 take entries 0, 1 and 2, and a family with 5 renames still
    // pays entry 2. The list needs at least one entry, or the index becomes -1.
    const Json& prices = Economy::at("family.rename");
    return {.diamonds = prices[std::min(int(family["renames"].integer()), int(prices.size()) - 1)].integer()};
}

// Leaves out a level that the table doesn't have. At the highest level the reply has "current" but
// no "next", and for level 0 it has just "next".
Json levelConfig(Call& call) {
    const int level = call.number("level");
    Json reply = Json::object();
    if (Json now = levelInfo(level); now.exists()) reply.set("current", now);
    if (Json next = levelInfo(level + 1); next.exists()) reply.set("next", next);
    return reply;
}

// The weekly boxes. They open with the activity of all members, but only for those who have taken part.
namespace Box {
// The values go to the game as numbers in "status", from 0 for notReached to 3 for claimed, so the
// order here is part of the message format.
enum State { notReached, notEntitled, open, claimed };
}
// Box numbers start at 1, and the number isn't checked here, so callers must pass one that exists.
// The goods come from the economy settings and the targets from the families table; both lists
// must have the same order and length.
Goods boxGoods(int64_t number) { return goodsIn(Economy::at("family.boxes")[int(number) - 1].text()); }
// Works out each box's state from three tests, where a later one overrides an earlier one. A
// player who helped starts with open, activity below the target turns that into notReached, and a
// recorded claim wins over both. With a target of 100 and a family activity of 80, a box is
// notReached even for a player who helped.
Json boxesOf(const Json& account, const Json& claims, int64_t activity) {
    const Json& own = account["family"];
    // Taking part means that the player's own activity has risen above "from". Equal values, as on
    // a new account, leave every reached and unclaimed box at notEntitled.
    const bool helped = own["activity"].integer() > own["from"].integer();
    Json boxes = Json::list();
    for (const Json& target : table("families")["boxes"]) {
        const int64_t number = int64_t(boxes.size()) + 1;
        Box::State state = helped ? Box::open : Box::notEntitled;
        if (activity < target.integer()) state = Box::notReached;
        if (claims["claimed"].contains(number)) state = Box::claimed;
        boxes.push(
            {{"idx", number}, {"target", target}, {"status", int(state)}, {"items", messageItems(boxGoods(number))}});
    }
    return boxes;
}

// The shared record with the activity of all families, by week.
constexpr const char* kResults = "familyBoxes";
// Keeps the final scores of a week by family id, so that boxClaims can still judge the boxes of
// players who come back after the week has ended. Here "last" is a time, and periodAt turns it
// into the week's key.
void storeWeek(LocalServer& server, int64_t last) {
    Json activity = Json::object();
    for (const FamilyScore& family : familiesByActivity(server, Period::week, last))
        activity.set(family.id, family.score);
    storeResult(server, kResults, periodAt(Period::week, last), activity);
}

// Mails the goods of boxes that are open but unclaimed.
void sendOpenBoxes(Call& call, Json& claims, int64_t activity) {
    Goods goods;
    // The states are worked out once, before the loop adds to the claims.
    const Json boxes = boxesOf(call.account, claims, activity);
    for (const Json& box : boxes) {
        if (box["status"] != int(Box::open)) continue;
        goods += boxGoods(box["idx"].integer());
        // Marking the box as claimed keeps it from being given out again while the same record is
        // in use. That matters in dismiss, where the record for the current week stays on the
        // account.
        claims.ensure("claimed").push(box["idx"]);
    }
    sendUnclaimed(call, "家族宝箱", goods);
}

// Returns the record of the boxes that the caller has claimed this week. At the beginning of a week, first mails the
// goods of the last week's unclaimed boxes.
Json& boxClaims(Call& call) {
    const int64_t week = periodAt(Period::week, call.server.now());
    Json& claims = call.account.ensure("family").ensure("boxes");
    // The record belongs to the week it was last used in, which may be longer ago than last week.
    // A record of week 7 that is next used in week 9 is settled with the scores of week 7, then
    // replaced by an empty one for week 9.
    if (claims["week"].integer() != week) {
        // This has to come before the lookup below: the scores of the ended week are there only
        // once storeWeek has run.
        closeSharedPeriods(call.server);
        // Uses the family noted in the record, since the player may have changed families after
        // that week. The current family serves only if none was noted.
        const Json& activity =
            call.server.sharedRecord(kResults)[claims["week"].text()][claims["family"].text(familyIdOf(call.account))];
        // Must run before the record is replaced, because the old list of claims shows which boxes
        // the player has already had.
        sendOpenBoxes(call, claims, activity.integer());
        claims = {{"week", week}, {"claimed", Json::list()}};
    }
    // Notes the family on every call, so that the week's settlement later finds the right score.
    // The result refers to the stored record itself, so what callers add to it is kept on the
    // account.
    return claims.set("family", familyIdOf(call.account));
}
// Going through boxClaims first means that a new week is settled before any state is worked out,
// so claims of an old week never mark this week's boxes.
Json boxesOf(Call& call, int64_t activity) {
    const Json& claims = boxClaims(call);
    return boxesOf(call.account, claims, activity);
}

Json membersOf(Call& call, const Json& family) {
    const auto activityOf = [&](Period period, const std::string& accid) {
        return scoreOf(call.server, accid, "activity", period);
    };
    std::vector<std::pair<int64_t, std::string>> order;
    // The activity is negated so that an ascending sort puts the most active member first: 50 and
    // 20 become -50 and -20. Members with equal activity are ordered by accid. The rows below
    // negate the value again.
    for (const auto& [accid, position] : family["members"].members())
        order.emplace_back(-activityOf(Period::week, accid), accid);
    std::ranges::sort(order);
    Json rows = Json::list();
    for (const auto& [activity, accid] : order) {
        const Json card = publicDataOf(call.server, accid);
        rows.push({{"rankId", rows.size() + 1},
                   {"accid", accid},
                   {"nickname", card["nickname"]},
                   {"portrait", card["figure_url"]},
                   {"avatarFrame", card["picFrameId"].text()},
                   {"dressLv", card["dress_lv"]},
                   {"activationDaily", activityOf(Period::day, accid)},
                   {"activationWeekly", -activity},
                   {"position", family["members"][accid]},
                   {"isOnline", call.server.isOnline(accid)}});
    }
    return rows;
}

// Refuses the request if the caller's family isn't in the list, which includes callers without a
// family. Callers can therefore use the score without a check of their own.
FamilyScore weeklyScoreOf(Call& call) {
    const std::vector<FamilyScore> families = familiesByActivity(call.server);
    const auto found = std::ranges::find(families, familyIdOf(call.account), &FamilyScore::id);
    if (found == families.end()) throw Refusal{"你还没有家族", kSilentRefusal};
    return *found;
}

Json ownFamilyInfo(Call& call) {
    const std::string id = familyIdOf(call.account);
    // the game may still show a family that the player has left
    if (id.empty() && call.account["family"]["joined"].flag()) return {{"familyInfo", {{"dissolution", true}}}};
    const FamilyScore week = weeklyScoreOf(call);
    const std::vector<FamilyScore> season = familiesBySeasonWork(call.server, call.server.now());
    const auto found = std::ranges::find(season, id, &FamilyScore::id);
    // The place in the season counts from 1, so the first family in the list gets 0 + 1 = 1. A
    // family that isn't in the list gets 0.
    Json info = familyInfo(call, week, found == season.end() ? 0 : found - season.begin() + 1);
    if (Json buff = seasonBuff(call.server, id); buff.exists()) info.set("seasonBuff", buff);
    updateFamilyShopDot(call);
    const Json& family = ownFamily(call);
    const Json members = membersOf(call, family);
    Json self;
    for (const Json& row : members)
        if (row["accid"].text() == call.accid) self = row;
    // Read before the flag is set in the next line; otherwise the welcome text would never be
    // sent.
    const bool greeted = call.account["family"]["greeted"].flag();
    call.account.ensure("family").set("greeted", true);
    const Goods price = renamePrice(family);
    return {{"myInfo", self},
            {"familyInfo", info},
            {"activations", boxesOf(call, week.score)},
            {"renameCost", price.diamonds ? messageItems(price) : Json::list()},
            {"renameTimes", family["renames"].integer()},
            {"members", members},
            {"firstAccessTips", greeted ? "" : "欢迎来到" + family["name"].text() + "！"}};
}

Json boxStates(Call& call) {
    const int64_t activity = weeklyScoreOf(call).score;
    return {{"activations", boxesOf(call, activity)}, {"activationWeekly", activity}};
}

// Checks the box against freshly computed states, so a box that is already claimed, not reached or
// not open to this player is refused.
Json openBox(Call& call) {
    const int64_t box = call.params["boxIdx"].integer();
    const Json boxes = boxesOf(call, weeklyScoreOf(call).score);
    // The range test comes first because the number comes from the request and is then used as an
    // index.
    if (box < 1 || box > int64_t(boxes.size()) || boxes[int(box) - 1]["status"] != int(Box::open))
        throw Refusal{"宝箱还不能领取"};
    boxClaims(call).ensure("claimed").push(box);
    reward(call.account, call.server.now(), boxGoods(box));
    return {{"items", messageItems(boxGoods(box))}};
}

Json rename(Call& call) {
    requireLeader(call);
    const std::string name = requestedFamilyName(call);
    if (std::string why = familyNameProblem(call, name); !why.empty()) throw Refusal{why};
    // The price is taken before the rename is counted, so a family's first rename costs the first
    // entry. Charging comes after the name check, so a rejected name costs nothing, and before the
    // change, so a failed payment leaves the name as it was.
    const Goods price = renamePrice(ownFamily(call));
    if (std::string why = charge(call.account, price); !why.empty()) throw Refusal{why};
    ownFamily(call).set("name", name).addTo("renames", 1);
    sendFamilyChange(call, ownFamily(call), call.accid);
    return {{"currCost", price.diamonds ? messageItems(price) : Json::list()}};
}

Json restyle(Call& call) {
    requireLeader(call);
    ownFamily(call).set("styles", chosenStyles(call.params["styles"]));
    sendFamilyChange(call, ownFamily(call), call.accid);
    return Json::object();
}

Json writeNotice(Call& call) {
    requireLeader(call);
    const std::string notice = call.params["content"].text();
    // A notice of exactly kFamilyNoticeLength characters is accepted. The game gets the same
    // constant as "noticeLimit" in settings().
    if (characterCount(notice) > kFamilyNoticeLength) throw Refusal{"公告太长了"};
    if (hasUnwantedWord(notice)) throw Refusal{"内容里有不合适的词，换一个吧"};
    ownFamily(call).set("notice", notice);
    sendFamilyChange(call, ownFamily(call), call.accid);
    return Json::object();
}

Json changeRights(Call& call) {
    requireLeader(call);
    setRights(call, ownFamily(call));
    sendFamilyChange(call, ownFamily(call), call.accid);
    return Json::object();
}

// --- Requests to join

Json requests(Call& call) {
    const Json& family = ownFamily(call);
    if (!canApprove(family, call.accid)) throw Refusal{"无权限审批"};
    Json rows = Json::list();
    for (const Json& request : family["requests"]) {
        const std::string accid = request["accid"].text();
        const Json& account = call.server.readAccount(accid);
        const Json card = publicDataOf(call.server, accid);
        rows.push({{"joinRequestId", request["id"]},
                   {"invite_code", accid},
                   {"accid", accid},
                   {"nickName", card["nickname"]},
                   {"headPic", card["figure_url"]},
                   {"dressUpLv", card["dress_lv"]},
                   {"endLessNum", account["endless"]["played"]},
                   {"survivalNum", account["survival"]["played"]},
                   {"matchRank", tierOf(call.server, accid)["id"]},
                   {"blackHoleRank", blackHoleTierOf(call.server, accid)["id"]}});
    }
    return {{"joinRequestInfos", rows}};
}

// Answers one request, or all waiting ones if no target is given. With three requests and one free
// place, allowing all lets the first player in, leaves the other two waiting and reports "isFull".
Json answerRequests(Call& call) {
    const std::string id = familyIdOf(call.account), target = call.params["targetAccid"].text();
    const bool allow = call.params["allow"].flag();
    if (!canApprove(ownFamily(call), call.accid)) throw Refusal{"无权限审批"};
    // A copy, because removeRequest changes the family's own list while the loop runs.
    const Json waiting = ownFamily(call)["requests"];
    bool anyAnswered = false, wasFull = false;
    for (const Json& request : waiting) {
        const std::string accid = request["accid"].text();
        if (!target.empty() && accid != target) continue;
        // Tested again for every request, since each player who enters takes a place. Rejecting
        // works in a full family too.
        if (allow && isFull(ownFamily(call))) {
            if (!anyAnswered) throw Refusal{"家族已经满员"};
            wasFull = true;  // the other requests stay open
            break;
        }
        anyAnswered = true;
        if (allow) enterFamily(call, accid, id, true);
        removeRequest(ownFamily(call), accid);
        // Takes this family off the player's own list of applications, whether the answer was yes
        // or no, so that both sides agree.
        Json otherFamilies = Json::list();
        for (const Json& applied : call.server.readAccount(accid)["family"]["applied"])
            if (applied.text() != id) otherFamilies.push(applied);
        call.server.account(accid).ensure("family").set("applied", otherFamilies);
    }
    updateRequestsDot(call, ownFamily(call));
    return {{"allow", allow}, {"targetAccid", target}, {"isFull", wasFull}};
}

// --- Positions

Json appoint(Call& call) {
    requireLeader(call);
    Json& family = ownFamily(call);
    const std::string target = call.params["targetAccid"].text();
    const int64_t position = call.params["targetPos"].integer();
    if (!positionOf(family, target) || target == call.accid) throw Refusal{"该玩家不在家族里"};
    // Only deputy to member can be given here. Leadership changes hands through abdicate.
    if (position < deputy || position > member) throw Refusal{"没有这个职位"};
    // Compares the count before the change: with a limit of 2 and two deputies in office, a third
    // is refused.
    if (position == deputy && countOf(family, deputy) >= limitOf(family, "deputies")) throw Refusal{"副族长已经满员"};
    if (position == elder && countOf(family, elder) >= limitOf(family, "elders")) throw Refusal{"长老已经满员"};
    family.ensure("members").set(target, position);
    updateRequestsDot(call, family);
    sendFamilyChange(call, family, target);
    return Json::object();
}

Json abdicate(Call& call) {
    requireLeader(call);
    Json& family = ownFamily(call);
    const std::string target = call.params["targetAccid"].text();
    if (!positionOf(family, target) || target == call.accid) throw Refusal{"该玩家不在家族里"};
    makeLeader(call, target);
    sendFamilyChange(call, family, target);
    return Json::object();
}

Json dismiss(Call& call) {
    const std::string target = call.params["targetAccid"].text();
    const Json& family = ownFamily(call);
    if (!positionOf(family, target) || target == call.accid) throw Refusal{"该玩家不在家族里"};
    if (!canDismiss(family, call.accid, target)) throw Refusal{"没有请离的权限"};
    if (!Resident::byId(target)) {  // the player still gets the rewards that were earned
        // The helpers below work on the account of the call they get, so they need a call for the
        // dismissed player. All this happens before leaveFamily, while the account still names
        // this family.
        Call targetCall = callOnBehalfOf(call.server, target);
        payLastFamilySeason(targetCall);
        // boxClaims first settles an older week if there is one, then this week's open boxes are
        // mailed. The caller's score serves for the target, as both are in the same family.
        sendOpenBoxes(targetCall, boxClaims(targetCall), weeklyScoreOf(call).score);
    }
    leaveFamily(call, target, true);
    call.push(target, Messages::GAME_FAMILY_EVENT_PUSH, {{"event", int(FamilyNews::kickedOut)}});
    return Json::object();
}

Json quit(Call& call) {
    const Json& family = ownFamily(call);
    if (positionOf(family, call.accid) == leader) throw Refusal{"族长要先转让家族才能离开"};
    leaveFamily(call, call.accid, false);
    return Json::object();
}

Json dissolve(Call& call) {
    requireLeader(call);
    // The leader must be the last one left, and then leaves with the same call as in quit, which
    // itself turns leaders away.
    if (ownFamily(call)["members"].size() > 1) throw Refusal{"家族里还有成员，不能解散"};
    leaveFamily(call, call.accid, false);
    return Json::object();
}

// --- Matches count for the family

void addMatchWork(Call& call, const MatchResult&) {
    // The result of the match is ignored, so a loss counts as much as a win.
    if (familyIdOf(call.account).empty()) return;
    Json& own = call.account.ensure("family");
    const int64_t today = gameDay(call.server.now());
    if (own["day"].integer() != today) own.set("day", today).set("matchesToday", 0);
    // The match is counted before the comparison. If 10 matches a day are paid, the tenth gives 10
    // > 10, which is false, and still earns work; the eleventh doesn't.
    if (own.addTo("matchesToday", 1)["matchesToday"].integer() > Economy::amount("family.work.paidADay")) return;
    addFamilyWork(call, Economy::amount("family.work.match"));
}

// --- The game's settings

Json settings(Call&) {
    auto setting = [](const char* key, const std::string& value) { return Json{{"key", key}, {"value", value}}; };
    // The gift is sent as "id:number", so 3 of item 12 would be "12:3". Only the first prop is
    // sent, and the economy settings must list at least one.
    const Goods gift = Economy::goods("family.firstJoin");
    Json shops = Json::list();
    for (const Json& shop : table("families")["shops"])
        shops.push(
            {{"tagName", shop["name"]}, {"shopType", shop["type"]}, {"coinTypes", Json::list({ItemId::familyCoin})}});
    return {{"familyConfig",
             {{"createCost", messageItems({.diamonds = Economy::amount("family.found")})},
              {"nameLimit", kFamilyNameLength},
              {"noticeLimit", kFamilyNoticeLength},
              {"quiteTime", kHoursBetweenFamilies},
              {"maxFamilyLevel", familyLevels().size()}}},
            {"others", Json::list({setting("family_join_clothing_level", kDressLevels),
                                   setting("family_first_join_reward",
                                           std::to_string(gift.props[0].id) + ":" + std::to_string(gift.props[0].num)),
                                   setting("family_milestone_refresh_time", "10")})},
            {"itemShopTabs", shops}};
}

Feature house("families", [](Handlers& on) {
    on.newAccount([](Json& account) {
        account.set("familyId", "")
            .set("family", {{"activity", 0}, {"from", 0}, {"applied", Json::list()}, {"joined", false}});
    });
    using namespace Messages;
    const std::pair<int, Json (*)(Call&)> replies[] = {{CONF_SETTING, settings},
                                                       {FAMILY_MY_FAMILY_INFO, ownFamilyInfo},
                                                       {FAMILY_LEVEL_CONFIG, levelConfig},
                                                       {FAMILY_ACT_BOX_STATUS, boxStates},
                                                       {FAMILY_ACT_BOX_RECV, openBox},
                                                       {FAMILY_RENAME, rename},
                                                       {FAMILY_STYLE_SETTING, restyle},
                                                       {FAMILY_NOTICE, writeNotice},
                                                       {FAMILY_PERMISSION_SETTING, changeRights},
                                                       {FAMILY_JOIN_LIST, requests},
                                                       {FAMILY_JOIN_REPLY, answerRequests},
                                                       {FAMILY_POSITION_SETTING, appoint},
                                                       {FAMILY_LEADER_ABDICATE, abdicate},
                                                       {FAMILY_KICK_OUT, dismiss},
                                                       {FAMILY_QUIT, quit},
                                                       {FAMILY_DISSOLVE, dissolve}};
    for (const auto& [message, reply] : replies) on.message(message, replyWith(reply));
    on.sharedPeriodEnd("families", "boxWeek", Period::week, storeWeek);
    // Called for its side effect: unclaimed boxes are mailed at the end of a period even if the
    // player never opens the family page.
    on.periodEnd([](Call& call) { boxClaims(call); });
    on.match(addMatchWork);
});
}  // namespace
