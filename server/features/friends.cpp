// Follows between players, and their lists. A follow is in the account of the player who follows.

#include <algorithm>
#include <map>
#include <set>

#include "server/features/EventHelpers.h"
#include "server/features/History.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "server/Players.h"
#include "server/Residents.h"

namespace {
// kMaxCounted is the number of follows a day that count for tasks.
constexpr size_t kPageSize = 20, kMaxFollowed = 1000, kMaxCounted = 200;
constexpr int kNoSuchPlayer = 404, kOneself = 1, kFull = 2;

bool follows(const Json& account, const std::string& accid) { return account["follows"].contains(accid); }

// Returns the players whom an account follows, the latest first.
std::vector<std::string> followedBy(const Json& account) {
    std::vector<std::string> ids;
    for (const Json& id : account["follows"]) ids.push_back(id.text());
    std::ranges::reverse(ids);
    return ids;
}

// Returns the players whom the caller can invite: those whom the caller follows, and the latest fans.
std::vector<std::string> invitable(Call& call) {
    constexpr int64_t kMaxFans = 1000;
    std::vector<std::string> ids = followedBy(call.account);
    const std::set<std::string> followed(ids.begin(), ids.end());
    const Ranking& fans = fansOf(call.server, call.accid);
    for (int64_t i = 0; i < std::min(fans.size(), kMaxFans); ++i)
        if (!followed.contains(fans[i].accid)) ids.push_back(fans[i].accid);
    return ids;
}

// Returns what the player has done for the caller lately, such as "昨天来看过你", or "".
std::string lastDeedOf(Call& call, const std::string& accid) {
    const Json &guards = call.account["guardedBy"], &visits = call.account["visits"]["list"];
    std::string deed;
    int64_t latest = 0;
    for (auto [list, text] : {std::pair{&guards, "守护过你"}, {&visits, "来看过你"}})
        for (const Json& entry : *list) {
            if (entry["accid"].text() != accid || entry["time"].integer() <= latest) continue;
            latest = entry["time"].integer();
            deed = text;
        }
    if (deed.empty()) return "";
    const int64_t days = gameDay(call.server.now()) - gameDay(latest);
    if (days == 0) return "今天" + deed;
    return (days == 1 ? "昨天" : std::to_string(days) + "天前") + deed;
}

Json rowOf(Call& call, const std::string& accid) {
    const Json& account = call.server.readAccount(accid);
    const bool isFollowed = follows(call.account, accid);
    Json row = publicDataOf(call.server, accid);
    if (call.link != "teamFriendsList") row.erase("is_tiktok");  // players with this field can't be followed
    row.set("rank", call.params["isBlackHole"].integer() == 1 ? blackHoleTierOf(call.server, accid)
                                                              : tierOf(call.server, accid))
        .set("dress", {{"dress_up_lv", row["dress_lv"]}})
        .set("is_online",
             call.link == "teamFriendsList" ? onlineStatusOf(call.server, accid) : call.server.isOnline(accid))
        .set("is_friends", isFollowed && follows(account, call.accid) ? 1 : 0)
        .set("is_focus_on", isFollowed ? 1 : 0)
        .set("desc", lastDeedOf(call, accid));
    return row;
}

int offsetOf(const Call& call) { return std::max(0, call.number("offset")); }

// The order of the lists of friends when their first pages were requested, by player and link.
struct Orders {
    explicit Orders(LocalServer&) {}
    std::map<std::pair<std::string, std::string>, std::vector<std::string>> all = {};
};

// Returns a page of a list, those who are online first. Later pages keep the order of the first one. So nobody appears
// twice or is missing if players come, go or are followed in the meantime.
Json friendsPage(Call& call, const std::vector<std::string>& ids) {
    constexpr size_t kMaxOrders = 1000;  // if there are more, all are dropped
    auto& orders = call.server.runtimeState<Orders>().all;
    if (orders.size() >= kMaxOrders) orders.clear();
    std::vector<std::string>& order = orders[{call.accid, call.link}];
    size_t next = size_t(offsetOf(call));
    if (next == 0 || order.empty()) {
        order = ids;
        std::ranges::stable_partition(order, [&](const std::string& id) { return call.server.isOnline(id); });
    }
    Json list = Json::list();
    for (; next < order.size() && list.size() < kPageSize; ++next)
        if (std::ranges::find(ids, order[next]) != ids.end()) list.push(rowOf(call, order[next]));
    return ok({{"list", list}, {"type", 0}, {"offset", next}});
}

// Returns a page of fans, the latest first. Skips fans who have come since the first page, because they move the others
// down.
Json fansPage(Call& call) {
    const Ranking& fans = fansOf(call.server, call.accid);
    const int64_t latest = fans.size() == 0 ? 0 : fans[0].value;
    const int64_t first = offsetOf(call) == 0 ? latest : call.params["fans_type"].integer(latest);
    const int64_t from = offsetOf(call) + fans.countAbove(first);
    Json list = Json::list();
    for (int64_t i = from; i < std::min(fans.size(), from + int64_t(kPageSize)); ++i)
        list.push(rowOf(call, fans[i].accid));
    return ok({{"list", list}, {"type", first}, {"offset", offsetOf(call) + int(list.size())}});
}

// A player's invite code is the account's id.
Json search(Call& call) {
    const std::string accid = call.params["invite_code"].text();
    return ok({{"info", call.server.hasPlayer(accid) ? rowOf(call, accid) : Json::list()}});
}

// Returns the index of the player whom a resident stops following when the list is full: the first who has never played
// a match. So strangers don't push out friends.
int leastKnown(LocalServer& server, const Json& follows) {
    for (int i = 0; i < int(follows.size()); ++i) {
        const std::string accid = follows[i].text();
        if (!Resident::byId(accid) && matchCountOf(server.readAccount(accid)) == 0) return i;
    }
    return int(follows.size()) / 2;
}

Json follow(Call& call) {
    const std::string accid = call.params["oid"].text();
    if (accid == call.accid) return refused(kOneself, "不能关注自己");
    if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    if (follows(call.account, accid)) return ok();
    Json& followed = call.account.ensure("follows");
    if (followed.size() >= kMaxFollowed) {
        if (!Resident::byId(call.accid)) return refused(kFull, "关注的人太多啦，先取消几个吧");
        const int dropped = leastKnown(call.server, followed);
        call.account.ensure("followedAt").erase(followed[dropped].text());
        followed.erase(dropped);
    }
    followed.push(accid);
    call.account.ensure("followedAt").set(accid, call.server.now());
    call.server.account(accid).set("newFans", true);
    Json& today = todaysRecord(call.account.ensure("following"), call.server.now());
    if (today["players"].size() < kMaxCounted && !today["players"].contains(accid)) {  // each player counts once a day
        today.ensure("players").push(accid);
        call.account.ensure("progress").addTo("followed", 1);
    }

    // Two in three residents follow back within two minutes.
    const Resident who = Resident::byId(accid);
    if (who && who.pick("likes " + call.accid, 3))
        call.server.scheduleResident(accid, 20 + who.pick("thinks about " + call.accid, 100), "attentionTarget",
                                     {{"oid", call.accid}});
    return ok();
}
Json unfollow(Call& call) {
    Json kept = Json::list();
    for (const Json& id : call.account["follows"])
        if (!(id == call.params["oid"])) kept.push(id);
    call.account.set("follows", kept).ensure("followedAt").erase(call.params["oid"].text());
    return ok();
}

// A resident follows a random player who is online.
void makeFriends(Call& call) {
    std::vector<std::string> players = call.server.connectedPlayers();
    std::erase_if(players, [&](const std::string& id) { return follows(call.account, id); });
    if (players.empty()) return;
    const int index =
        Resident::byId(call.accid).pick("meets " + std::to_string(call.server.now()), int(players.size()));
    call.params.set("oid", players[size_t(index)]);
    follow(call);
}

Feature friends("friends", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("follows", Json::list()).set("followedAt", Json::object()); });
    on.residentHabit(600, makeFriends);
    on.link("friendAttentionList", [](Call& call) { return friendsPage(call, followedBy(call.account)); });
    on.link("friendFansList", fansPage);
    on.link("teamFriendsList", [](Call& call) { return friendsPage(call, invitable(call)); });
    on.link("friendAttentionAllList", [](Call& call) {
        Json list = Json::list();
        for (const Json& id : call.account["follows"]) list.push({{"accid", id}});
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
