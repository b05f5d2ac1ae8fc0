// What players change in their own profile, and what others see of it.

#include <algorithm>
#include <sstream>

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/World.h"

namespace {
constexpr int kNameCost = 100, kSexCost = 50;  // diamonds, after a first change that is free
constexpr int kTooPoor = 402;

// `free`: the mark of the record that the next change of this kind costs nothing.
Json charged(Call& call, const char* free, int cost) {
    Json& mark = call.account.put("user").put(free);
    const bool isFree = mark.isBool() && mark.flag();
    if (isFree) cost = 0;
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(kTooPoor, why);
    mark = false;
    return ok({{"costDiamonds", cost}});
}

Json modifyUserInfo(Call& call) {
    Json& user = call.account.put("user");
    Json answer = ok();
    const std::string name = call.params["nickname"].text();
    if (!name.empty() && name != user["nickname"].text()) {
        answer = charged(call, "freeModifyName", kNameCost);
        if (answer["code"].integer() != 0) return answer;
        user.set("nickname", name);
    }
    if (std::string avatar = call.params["avatar"].text(); !avatar.empty()) user.set("figure_url", avatar);
    if (call.params.has("newProvince"))
        user.set("location", {{"province", call.params["newProvince"].text()}, {"city", call.params["newCity"].text()}});
    return answer;
}

Json modifyAgeSex(Call& call) {
    Json& user = call.account.put("user");
    if (int64_t age = call.params["age"].integer(); age > 0) user.set("age", age);
    const int64_t sex = call.params["sex"].integer();
    if (sex == 0 || sex == user["sex"].integer()) return ok();
    Json answer = charged(call, "freeModifySex", kSexCost);
    if (answer["code"].integer() == 0) user.set("sex", sex);
    return answer;
}

Json cards(Call& call) {
    Json list = Json::list();
    std::istringstream ids(call.params["userIds"].text());
    for (std::string accid; std::getline(ids, accid, ',');)
        if (call.server.knows(accid))
            list.push(cardOf(call.server, accid).set("charm_value", scoreOf(call.server, accid, "charm")));
    return ok({{"userList", list}});
}

UserInfoPart prices[] = {{"modifyNameCostDia", [](Call&) { return Json(kNameCost); }},
                         {"modifySexCostDia", [](Call&) { return Json(kSexCost); }}};

Feature profile("profile", [](Replies& on) {
    on.link("modifyUserInfo", modifyUserInfo);
    on.link("modifyAgeSex", modifyAgeSex);
    on.link("resource_review", [](Call&) { return ok(); });  // everything passes
    on.link("get_user_info", cards);
});
}  // namespace
