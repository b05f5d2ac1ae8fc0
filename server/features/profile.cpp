// What players change in their own profile, and what others see of it.

#include <algorithm>
#include <sstream>

#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kNameCost = 100, kSexCost = 50;  // diamonds, after a first change that is free
constexpr int kTooPoor = 402;

// `free`: the mark of the record that the next change of this kind costs nothing.
ordered charged(Call& call, const char* free, int cost) {
    ordered& mark = call.account["user"][free];
    const bool isFree = mark.is_boolean() && mark.get<bool>();
    if (isFree) cost = 0;
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(kTooPoor, why);
    mark = false;
    return ok({{"costDiamonds", cost}});
}

ordered modifyUserInfo(Call& call) {
    ordered& user = call.account["user"];
    ordered answer = ok();
    const std::string name = textOf(call.params, "nickname");
    if (!name.empty() && name != textOf(user, "nickname")) {
        answer = charged(call, "freeModifyName", kNameCost);
        if (numberOf(answer, "code") != 0) return answer;
        user["nickname"] = name;
    }
    if (std::string avatar = textOf(call.params, "avatar"); !avatar.empty()) user["figure_url"] = avatar;
    if (call.params.contains("newProvince"))
        user["location"] = {{"province", textOf(call.params, "newProvince")}, {"city", textOf(call.params, "newCity")}};
    return answer;
}

ordered modifyAgeSex(Call& call) {
    ordered& user = call.account["user"];
    if (int64_t age = numberOf(call.params, "age"); age > 0) user["age"] = age;
    const int64_t sex = numberOf(call.params, "sex");
    if (sex == 0 || sex == numberOf(user, "sex")) return ok();
    ordered answer = charged(call, "freeModifySex", kSexCost);
    if (numberOf(answer, "code") == 0) user["sex"] = sex;
    return answer;
}

ordered cards(Call& call) {
    const std::vector<std::string> known = call.server.players();
    ordered list = ordered::array();
    std::istringstream ids(textOf(call.params, "userIds"));
    for (std::string accid; std::getline(ids, accid, ',');) {
        if (std::find(known.begin(), known.end(), accid) == known.end()) continue;
        const ordered& user = call.server.account(accid)["user"];
        list.push_back({{"accid", accid},
                        {"nickname", textOf(user, "nickname")},
                        {"figure_url", textOf(user, "figure_url")},
                        {"picFrameId", numberOf(user, "picFrameId")},
                        {"dress_lv", numberOf(user, "dress_lv")},
                        {"sex", numberOf(user, "sex")},
                        {"charm_value", numberOf(user, "charm_value")}});
    }
    return ok({{"userList", list}});
}

UserInfoPart prices[] = {{"modifyNameCostDia", [](Call&) { return ordered(kNameCost); }},
                         {"modifySexCostDia", [](Call&) { return ordered(kSexCost); }}};

Feature profile("profile", [](Replies& on) {
    on.link("modifyUserInfo", modifyUserInfo);
    on.link("modifyAgeSex", modifyAgeSex);
    on.link("resource_review", [](Call&) { return ok(); });  // everything passes
    on.link("get_user_info", cards);
});
}  // namespace
