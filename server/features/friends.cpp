// Who follows whom, page by page.

#include <algorithm>

#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr size_t kPage = 20;
constexpr int kNobody = 404, kOneself = 1;
constexpr int kFirstTier = 101;

Json& followedBy(Json& account) {
    Json& list = account.put("follows");
    if (!list.isList()) list = Json::list();
    return list;
}
bool follows(Json& account, const std::string& accid) {
    const Json& list = followedBy(account);
    return list.holds(accid);
}

Json cardOf(Call& call, const std::string& accid) {
    const Json& user = call.server.account(accid)["user"];
    return {{"accid", accid},
            {"nickname", user["nickname"].text()},
            {"figure_url", user["figure_url"].text()},
            {"picFrameId", user["picFrameId"].integer()},
            {"sex", user["sex"].integer()},
            {"rank", {{"id", kFirstTier}, {"star", 1}}},
            {"is_online", call.server.online(accid) ? 1 : 0},
            {"is_tiktok", 0}};
}

std::vector<std::string> followed(Call& call) {
    std::vector<std::string> ids;
    for (const Json& id : followedBy(call.account)) ids.push_back(id.text());
    return ids;
}
std::vector<std::string> fans(Call& call) {
    std::vector<std::string> ids = call.server.players();
    std::erase_if(ids, [&](const std::string& id) { return !follows(call.server.account(id), call.accid); });
    return ids;
}
// Each side follows the other, or one of them does.
std::vector<std::string> invitable(Call& call) {
    std::vector<std::string> ids = followed(call);
    for (const std::string& fan : fans(call))
        if (std::find(ids.begin(), ids.end(), fan) == ids.end()) ids.push_back(fan);
    return ids;
}

Json page(Call& call, const std::vector<std::string>& ids) {
    const size_t from = size_t(std::max<int64_t>(0, call.params["offset"].integer()));
    Json list = Json::list();
    for (size_t i = from; i < std::min(ids.size(), from + kPage); ++i) list.push(cardOf(call, ids[i]));
    return ok({{"list", list}, {"type", 0}, {"offset", from + list.size()}});
}

Json follow(Call& call) {
    const std::string accid = call.params["oid"].text();
    if (accid == call.accid) return refused(kOneself, "不能关注自己");
    const std::vector<std::string> known = call.server.players();
    if (std::find(known.begin(), known.end(), accid) == known.end()) return refused(kNobody, "该玩家不存在");
    if (!follows(call.account, accid)) followedBy(call.account).push(accid);
    return ok();
}
Json unfollow(Call& call) {
    Json kept = Json::list();
    for (const Json& id : followedBy(call.account))
        if (id != call.params["oid"].text()) kept.push(id);
    call.account.set("follows", kept);
    return ok();
}

Feature friends("friends", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("follows", Json::list()); });
    on.link("friendAttentionList", [](Call& call) { return page(call, followed(call)); });
    on.link("friendFansList", [](Call& call) { return page(call, fans(call)); });
    on.link("teamFriendsList", [](Call& call) { return page(call, invitable(call)); });
    on.link("friendAttentionAllList", [](Call& call) {
        Json list = Json::list();
        for (const std::string& id : followed(call)) list.push({{"accid", id}});
        return ok({{"list", list}});
    });
    on.link("attentionTarget", follow);
    on.link("cancelAttentionTarget", unfollow);
});
}  // namespace
