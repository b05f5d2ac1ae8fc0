// Who follows whom, page by page. A follow is in the record of the one who follows.

#include <algorithm>

#include "server/features/Tiers.h"
#include "server/Residents.h"
#include "server/World.h"

namespace {
constexpr size_t kPage = 20;
constexpr int kNobody = 404, kOneself = 1;

bool follows(const Json& account, const std::string& accid) { return account["follows"].holds(accid); }

std::vector<std::string> followed(Call& call) {
    std::vector<std::string> ids;
    for (const Json& id : call.account["follows"]) ids.push_back(id.text());
    return ids;
}
std::vector<std::string> fans(Call& call) {
    std::vector<std::string> ids = call.server.met();
    std::erase_if(ids, [&](const std::string& id) { return !follows(call.server.account(id), call.accid); });
    return ids;
}
// Each side follows the other, or one of them does.
std::vector<std::string> invitable(Call& call) {
    std::vector<std::string> ids = followed(call);
    for (const std::string& fan : fans(call))
        if (std::ranges::find(ids, fan) == ids.end()) ids.push_back(fan);
    return ids;
}

Json rowOf(Call& call, const std::string& accid) {
    const Json& account = call.server.account(accid);
    const bool mine = follows(call.account, accid);
    Json row = cardOf(call.server, accid);
    row.set("rank", call.params["isBlackHole"].integer() == 1 ? holeTierOf(account) : tierOf(account))
        .set("dress", {{"dress_up_lv", row["dress_lv"]}})
        .set("is_online", call.server.online(accid) ? 1 : 0)
        .set("is_friends", mine && follows(account, call.accid) ? 1 : 0)
        .set("is_focus_on", mine ? 1 : 0)
        .set("is_tiktok", 0);
    return row;
}

Json page(Call& call, const std::vector<std::string>& ids) {
    const size_t from = size_t(std::max<int64_t>(0, call.params["offset"].integer()));
    Json list = Json::list();
    for (size_t i = from; i < std::min(ids.size(), from + kPage); ++i) list.push(rowOf(call, ids[i]));
    return ok({{"list", list}, {"type", 0}, {"offset", from + list.size()}});
}

// An invite code is the player's id.
Json search(Call& call) {
    const std::string accid = call.params["invite_code"].text();
    return ok({{"info", call.server.knows(accid) ? rowOf(call, accid) : Json::list()}});
}

Json follow(Call& call) {
    const std::string accid = call.params["oid"].text();
    if (accid == call.accid) return refused(kOneself, "不能关注自己");
    if (!call.server.knows(accid)) return refused(kNobody, "该玩家不存在");
    if (follows(call.account, accid)) return ok();
    call.account.put("follows").push(accid);
    call.server.account(accid).set("newFans", true);

    // Two of three residents follow back, within two minutes.
    const Resident who = Resident::byId(accid);
    if (who && who.pick("likes " + call.accid, 3))
        call.server.act(accid, 20 + who.pick("thinks about " + call.accid, 100), "attentionTarget", {{"oid", call.accid}});
    return ok();
}
Json unfollow(Call& call) {
    Json kept = Json::list();
    for (const Json& id : call.account["follows"])
        if (!(id == call.params["oid"])) kept.push(id);
    call.account.set("follows", kept);
    return ok();
}

// A resident who is online takes a liking to a player who is, too.
void makeFriends(Call& call) {
    std::vector<std::string> there = call.server.players();
    std::erase_if(there, [&](const std::string& id) { return !call.server.online(id) || follows(call.account, id); });
    if (there.empty()) return;
    const int one = Resident::byId(call.accid).pick("meets " + std::to_string(call.server.now()), int(there.size()));
    call.params.set("oid", there[size_t(one)]);
    follow(call);
}

Feature friends("friends", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("follows", Json::list()); });
    on.habit(600, makeFriends);
    on.link("friendAttentionList", [](Call& call) { return page(call, followed(call)); });
    on.link("friendFansList", [](Call& call) { return page(call, fans(call)); });
    on.link("teamFriendsList", [](Call& call) { return page(call, invitable(call)); });
    on.link("friendAttentionAllList", [](Call& call) {
        Json list = Json::list();
        for (const std::string& id : followed(call)) list.push({{"accid", id}});
        return ok({{"list", list}});
    });
    on.link("friendSearchTarget", search);
    on.link("friendClearFansPoint", [](Call& call) {
        call.account.set("newFans", false);
        return ok();
    });
    on.link("attentionTarget", follow);
    on.link("cancelAttentionTarget", unfollow);
});
}  // namespace
