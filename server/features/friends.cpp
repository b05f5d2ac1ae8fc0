// Who follows whom, page by page.

#include <algorithm>

#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr size_t kPage = 20;
constexpr int kNobody = 404, kOneself = 1;
constexpr int kFirstTier = 101;

ordered& followedBy(ordered& account) {
    ordered& list = account["follows"];
    if (!list.is_array()) list = ordered::array();
    return list;
}
bool follows(ordered& account, const std::string& accid) {
    const ordered& list = followedBy(account);
    return std::find(list.begin(), list.end(), accid) != list.end();
}

ordered cardOf(Call& call, const std::string& accid) {
    const ordered& user = call.server.account(accid)["user"];
    return {{"accid", accid},
            {"nickname", textOf(user, "nickname")},
            {"figure_url", textOf(user, "figure_url")},
            {"picFrameId", numberOf(user, "picFrameId")},
            {"sex", numberOf(user, "sex")},
            {"rank", {{"id", kFirstTier}, {"star", 1}}},
            {"is_online", call.server.online(accid) ? 1 : 0},
            {"is_tiktok", 0}};
}

std::vector<std::string> followed(Call& call) {
    std::vector<std::string> ids;
    for (const ordered& id : followedBy(call.account)) ids.push_back(id.get<std::string>());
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

ordered page(Call& call, const std::vector<std::string>& ids) {
    const size_t from = size_t(std::max<int64_t>(0, numberOf(call.params, "offset")));
    ordered list = ordered::array();
    for (size_t i = from; i < std::min(ids.size(), from + kPage); ++i) list.push_back(cardOf(call, ids[i]));
    return ok({{"list", list}, {"type", 0}, {"offset", from + list.size()}});
}

ordered follow(Call& call) {
    const std::string accid = textOf(call.params, "oid");
    if (accid == call.accid) return refused(kOneself, "不能关注自己");
    const std::vector<std::string> known = call.server.players();
    if (std::find(known.begin(), known.end(), accid) == known.end()) return refused(kNobody, "该玩家不存在");
    if (!follows(call.account, accid)) followedBy(call.account).push_back(accid);
    return ok();
}
ordered unfollow(Call& call) {
    ordered kept = ordered::array();
    for (const ordered& id : followedBy(call.account))
        if (id != textOf(call.params, "oid")) kept.push_back(id);
    call.account["follows"] = kept;
    return ok();
}

Feature friends("friends", [](Replies& on) {
    on.newAccount([](ordered& account) { account["follows"] = ordered::array(); });
    on.link("friendAttentionList", [](Call& call) { return page(call, followed(call)); });
    on.link("friendFansList", [](Call& call) { return page(call, fans(call)); });
    on.link("teamFriendsList", [](Call& call) { return page(call, invitable(call)); });
    on.link("friendAttentionAllList", [](Call& call) {
        ordered list = ordered::array();
        for (const std::string& id : followed(call)) list.push_back({{"accid", id}});
        return ok({{"list", list}});
    });
    on.link("attentionTarget", follow);
    on.link("cancelAttentionTarget", unfollow);
});
}  // namespace
