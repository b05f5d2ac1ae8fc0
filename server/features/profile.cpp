// Lets players change their profile, and shows profiles to other players.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/Album.h"
#include "server/features/Families.h"
#include "server/features/Gifts.h"
#include "server/features/Tiers.h"
#include "server/features/Titles.h"
#include "server/features/Visits.h"
#include "server/features/Wardrobe.h"
#include "server/Names.h"
#include "server/Players.h"
#include "server/Requests.h"

namespace {
// Prices in diamonds. The first change is free.
const int64_t kNameCost = Economy::amount("profile.name"), kSexCost = Economy::amount("profile.sex");
// Apart from `kWidestPlace`, the limit that `sanitizeName` gets for a province or city, these are
// codes of refusals.
constexpr int kWidestPlace = 24, kNoName = 400, kNoAge = 400, kTooPoor = 402, kNotOwned = 403, kNoSuchPlayer = 404,
              kTooLong = 413;

// A player gets another heart each time the charm exceeds one of these values.
Json charmLevels() { return Json::list({0, 100, 500, 2000, 10000, 50000}); }

// `freeField`: the field of the account that makes the next change free.
Json chargeForChange(Call& call, const char* freeField, int64_t cost) {
    // `ensure` gives a reference into the account, so the assignment below changes the account
    // itself. Only a stored `true` makes the change free; a missing field or another type means
    // the full price.
    Json& isNextFree = call.account.ensure("user").ensure(freeField);
    const bool isFree = isNextFree.isBool() && isNextFree.flag();
    if (isFree) cost = 0;
    if (std::string why = charge(call.account, {.diamonds = cost}); !why.empty()) return refused(kTooPoor, why);
    isNextFree = false;
    return ok({{"costDiamonds", cost}});
}

// Both checks come before the charge, so a refused avatar or name costs nothing. After them the
// name is paid for first, and if that fails, avatar and place stay as they were.
Json modifyUserInfo(Call& call) {
    Json& user = call.account.ensure("user");
    Json answer = ok();
    const std::string avatar = call.params["avatar"].text();
    if (!avatar.empty() && !canWearAvatar(call, avatar)) return refused(kNotOwned, "还没有获得这个头像");
    // A name that was sent but has nothing left after cleaning is refused, while a missing one
    // means that the name stays.
    const std::string name = sanitizeName(call.params["nickname"].text());
    if (name.empty() && !call.params["nickname"].text().empty()) return refused(kNoName, "换个看得见的名字吧");
    // The cleaned name is compared, so sending the current name again costs nothing.
    if (!name.empty() && name != user["nickname"].text()) {
        answer = chargeForChange(call, "freeModifyName", kNameCost);
        if (answer["code"].integer() != 0) return answer;
        user.set("nickname", name);
        answer.ensure("data").set("nickname", name);
    }
    if (!avatar.empty()) {
        user.set("figure_url", avatar);
        markAvatarSeen(call.account, avatar);
    }
    // The province decides: with it both parts are replaced, and a city sent alone is ignored.
    if (call.params.has("newProvince"))
        user.set("location", {{"province", sanitizeName(call.params["newProvince"].text(), kWidestPlace)},
                              {"city", sanitizeName(call.params["newCity"].text(), kWidestPlace)}});
    return answer;
}

// The age is free and is stored first, so it stays even if the player can't pay for the change of
// sex.
Json modifyAgeSex(Call& call) {
    Json& user = call.account.ensure("user");
    if (call.params.has("age")) {
        constexpr int64_t kOldest = 120;
        const int64_t age = call.params["age"].integer();
        if (age < 1 || age > kOldest) return refused(kNoAge, "请填写1到120之间的年龄");
        user.set("age", age);
    }
    const int64_t sex = call.params["sex"].integer();
    // A missing, unknown or unchanged value ends here with success and without a charge, which
    // lets a request carry just the age.
    if (sex < 1 || sex > 2 || sex == user["sex"].integer()) return ok();
    Json answer = chargeForChange(call, "freeModifySex", kSexCost);
    if (answer["code"].integer() == 0) user.set("sex", sex);
    return answer;
}

// Returns players' cards with bubble and title, as the chat shows them.
Json cards(Call& call) {
    Json list = Json::list();
    for (const std::string& accid : splitIds(call.params["userIds"])) {
        if (!call.server.hasPlayer(accid)) continue;
        // `groupName` holds JSON as text, so it's parsed again to reach the title.
        const Json chatCard = call.server.readAccount(accid)["chatCard"],
                   title = Json::parse(chatCard["groupName"].text())["chatTitleData"];
        list.push(publicDataOf(call.server, accid)
                      .set("charm_value", scoreOf(call.server, accid, "charm"))
                      .set("chat_bubble", chatCard["talkboxId"].integer())
                      .set("appellationId", title["id"].integer())
                      .set("friendUid", title["friendUid"].text())
                      .set("friendNickName", title["friendNickName"].text()));
    }
    return ok({{"userList", list}});
}

// Returns everything on the first page of a profile. A player's invite code is the account's id.
Json profileCard(Call& call) {
    // Without `_accid` players get their own profile. From here on `account` belongs to the
    // profile's owner, while `call.account` is the viewer's.
    const std::string accid = call.params["_accid"].text(call.accid);
    if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    const Json& account = accid == call.accid ? call.account : call.server.readAccount(accid);
    const Json& user = account["user"];
    const std::string family = familyIdOf(account);
    Json card = publicDataOf(call.server, accid);
    for (const char* field : {"age", "location", "signature"}) card.set(field, user[field]);
    // The numbers are sent as they are, and 0 stands for a followed player, not for "no": own
    // profile -1, followed 0, not followed 1.
    enum Follow { self = -1, followed, notFollowed };
    Follow follow = call.account["follows"].contains(accid) ? followed : notFollowed;
    if (accid == call.accid) follow = self;
    // `followed` and `is_spot_guard` depend on the viewer. An owner without a family gets an empty
    // name, and skin 1 is sent if none is stored as worn.
    card.set("vvip_lv", vipLevel(account))
        .set("totalCharm", scoreOf(call.server, accid, "charm"))
        .set("charmLev", charmLevels())
        .set("inviteCode", accid)
        .set("fockOnCount", account["follows"].size())
        .set("fansCount", fansOf(call.server, accid).size())
        .set("followed", int(follow))
        .set("ranInfo", tierOf(call.server, accid))
        .set("blackInfoRank", blackHoleTierOf(call.server, accid))
        .set("guardList", guardsOf(call.server, account))
        .set("is_spot_guard", int(hasLitHeart(call, accid)))
        .set("familyName", family.empty() ? Json("") : familyCard(call.server, family)["familyName"])
        .set("skinId", account["skins"]["worn"].integer(1))
        .set("showList", shownTitles(account, call.server.now()))
        .set("effectTitleId", effectTitle(account, call.server.now()));
    addVoiceFields(account, call.server.now(), card);
    noteVisit(call, accid);
    return ok(card);
}

Json saveSignature(Call& call) {
    constexpr size_t kLongest = 200;  // bytes
    const std::string text = call.params["signature"].text();
    // The size is in bytes: in UTF-8 most Chinese characters take three, so 66 of them fit and 67
    // are refused. Empty text clears the signature.
    if (text.size() > kLongest) return refused(kTooLong, "签名太长了");
    call.account.ensure("user").set("signature", text);
    return ok();
}

Json reportTypes(Call&) {
    constexpr const char* kTypes[] = {"辱骂他人", "昵称或头像违规", "发布广告", "作弊", "诈骗", "其他"};
    Json list = Json::list();
    // Ids follow the order of the array, since the size is read before the push: the first name
    // gets 1, the last 6. Reports store these numbers, so a new name belongs at the end.
    for (const char* name : kTypes) list.push({{"id", list.size() + 1}, {"name", name}});
    return ok({{"list", list}});
}

// Stores a report in the account of the player who reports somebody.
Json report(Call& call) {
    constexpr size_t kMaxReports = 50, kMaxReportBytes = 600, kMaxTypesBytes = 60;
    const std::string accid = call.params["report"].text();
    if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    Json& reports = call.account.ensure("reports");
    if (reports.size() == 0) reports = Json::list();
    // At 50 reports the oldest, at index 0, goes first, so the list is back at 50 after the push.
    if (reports.size() >= kMaxReports) reports.erase(0);
    reports.push(
        {{"accid", accid},
         {"type", call.params["type"].text().substr(0, kMaxTypesBytes)},  // numbers of the types, such as "1,3"
         {"content", call.params["content"].text().substr(0, kMaxReportBytes)},
         {"time", call.server.now()}});
    return ok();
}

Feature profile("profile", [](Handlers& on) {
    on.link("modifyUserInfo", modifyUserInfo);
    on.link("modifyAgeSex", modifyAgeSex);
    on.link("get_user_info", cards);
    on.link("centIndex", profileCard);
    on.link("save_signature", saveSignature);
    on.link("report_type", reportTypes);
    on.link("report", report);
    // These are the constants that `chargeForChange` gets, so the price sent and the price taken
    // agree, except when a change is free.
    on.userInfo("modifyNameCostDia", [](Call&) { return Json(kNameCost); });
    on.userInfo("modifySexCostDia", [](Call&) { return Json(kSexCost); });
    on.userInfo("charmLev", [](Call&) { return charmLevels(); });
});
}  // namespace
