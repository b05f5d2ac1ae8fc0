// What players look like in the chat: the bubbles, large expressions and titles that there are, who has them, and which are worn.
// Better dressed players have more of them.

#include <algorithm>

#include "server/Bag.h"
#include "server/features/Chat.h"
#include "server/features/Relations.h"
#include "server/features/UserInfo.h"
#include "server/Players.h"
#include "server/Residents.h"
#include "server/Tables.h"

namespace {
constexpr int kNotOwned = 403, kUsualBubble = 47000, kWish = 47531;
constexpr int64_t kSecond = 1000, kDaySeconds = 24 * 3600;
enum { never = -1 };  // by the dress level

struct Look {
    int id, level;  // the dress level that brings it
    const char* icon;
    int dress;  // what it adds to the dress value
};
constexpr Look kBubbles[] = {{kUsualBubble, 0, "", 0}, {47001, 5, "", 5},   {47002, 10, "", 10},   {47003, 15, "", 20},
                             {47004, 20, "", 20},      {47005, 30, "", 40}, {kWish, never, "", 20}};
constexpr Look kExpressions[] = {{46001, 0, "thanks", 0},  {46002, 5, "charge", 5}, {46003, 10, "hug", 10},
                                 {46004, 15, "night", 10}, {46005, 20, "sour", 20}, {46006, 30, "hop", 20}};

int64_t levelOf(const Json& account) { return account["user"]["dress_lv"].integer(); }

// A wish bubble in the bag is a day with it; it begins to count when it is first looked at.
int64_t secondsLeft(Call& call, int id) {
    const std::string key = std::to_string(id);
    const int64_t now = call.server.now() / kSecond, days = propCount(call.account, id);
    Json& until = call.account.ensure("chatLooks").ensure("until");
    if (days > 0) {
        until.set(key, std::max(now, until[key].integer()) + days * kDaySeconds);
        call.account.ensure("bag").set(key, 0);
    }
    return std::max<int64_t>(0, until[key].integer() - now);
}

bool owns(Call& call, const Look& look) {
    return look.level == never ? secondsLeft(call, look.id) > 0
                               : levelOf(call.account) >= look.level || propCount(call.account, look.id) > 0;
}

std::string wayTo(const Look& look) {
    if (look.level == never) return "经典模式第一章通关获得";
    return look.level == 0 ? "初始拥有" : "装扮等级达到" + std::to_string(look.level) + "级获得";
}

template <size_t N>
Json listOf(Call& call, const Look (&looks)[N]) {
    Json list = Json::list();
    for (const Look& look : looks) {
        const std::string id = std::to_string(look.id);
        const bool owned = owns(call, look);
        list.push({{"id", look.id},
                   {"name", table("items")[id]["itemName"]},
                   {"icon", *look.icon ? std::string(look.icon) : "bubble_" + id},
                   {"getWay", wayTo(look)},
                   {"dressNum", look.dress},
                   {"owned", int(owned)},
                   {"surplus_time", !owned                ? 0
                                    : look.level == never ? secondsLeft(call, look.id)
                                                          : -1}});
    }
    return ok({{"list", list}});
}

Json wearBubble(Call& call) {
    const Look* look = std::ranges::find(kBubbles, call.params["propId"].integer(), &Look::id);
    if (look == std::end(kBubbles) || !owns(call, *look)) return refused(kNotOwned, "还没有获得这个气泡");
    call.account.ensure("chatLooks").set("bubble", look->id);
    return ok();
}

// --- Titles: for friends who belong together, with the other one's name

struct Title {
    int id, kind;  // of the relation
    const char* from;
};
constexpr Title kTitles[] = {{48001, 3, "和好友结为挚友获得"},
                             {48002, 0, "和好友结为拍档获得"},
                             {48003, 1, "和好友结为闺蜜获得"},
                             {48004, 2, "和好友结为死党获得"}};

Json titles(Call& call) {
    const int64_t worn = call.account["chatLooks"]["title"].integer();
    Json list = Json::list();
    for (const Title& title : kTitles) {
        const std::string with = dearestOf(call.server, call.accid, title.kind);
        list.push({{"id", title.id},
                   {"name", table("items")[std::to_string(title.id)]["itemName"]},
                   {"getWay", title.from},
                   {"dressNum", 0},
                   {"owned", int(!with.empty())},
                   {"inuse", int(!with.empty() && worn == title.id)},
                   {"surplus_time", with.empty() ? 0 : -1},
                   {"friendUid", with},
                   {"friendNickName", with.empty() ? Json("") : cardOf(call.server, with)["nickname"]}});
    }
    return ok({{"list", list}});
}

Json wearTitle(Call& call) {
    const Title* title = std::ranges::find(kTitles, call.params["propId"].integer(), &Title::id);
    if (title == std::end(kTitles) || dearestOf(call.server, call.accid, title->kind).empty())
        return refused(kNotOwned, "还没有获得这个称号");
    call.account.ensure("chatLooks").set("title", title->id);
    return ok();
}

UserInfoPart worn("chat_bubble", bubbleOf);

Feature looks("chatLooks", [](Handlers& on) {
    on.link("chat_bubble_list", [](Call& call) { return listOf(call, kBubbles); });
    on.link("set_chat_bubble", wearBubble);
    on.link("chat_appellation_list", titles);
    on.link("set_chat_appellation", wearTitle);
    on.link("special_emoji_list", [](Call& call) { return listOf(call, kExpressions); });
    on.newResident([](Json& account, const Resident& who) {
        constexpr int kChoices = 2 * int(std::size(kBubbles));  // every other one keeps to the usual bubble
        const int choice = who.pick("bubble", kChoices);
        account.ensure("chatCard").set("talkboxId", choice < kChoices / 2 ? kBubbles[choice].id : kUsualBubble);
    });
});
}  // namespace

int64_t bubbleOf(Call& call) {
    const int64_t worn = call.account["chatLooks"]["bubble"].integer(kUsualBubble);
    const Look* look = std::ranges::find(kBubbles, worn, &Look::id);
    return look != std::end(kBubbles) && owns(call, *look) ? worn : kUsualBubble;
}

// One of three wears a title, where there is a friend for it.
Json titleOf(LocalServer& server, const Resident& who) {
    constexpr int kWears = 3;
    const Title& title = kTitles[who.pick("title", int(std::size(kTitles)))];
    const std::string with = who && who.pick("titled", kWears) == 0 ? dearestOf(server, who.accid(), title.kind) : "";
    if (with.empty()) return Json::object();
    return {{"id", title.id}, {"friendUid", with}, {"friendNickName", cardOf(server, with)["nickname"]}};
}
