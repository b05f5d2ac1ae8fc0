// The bubbles, large emojis and titles of the chat. Lists them, and lets players wear them. A higher dress level
// unlocks more of them.

#include <algorithm>

#include "server/Bag.h"
#include "server/features/Chat.h"
#include "server/features/Relations.h"
#include "server/Players.h"
#include "server/Residents.h"
#include "server/Tables.h"

namespace {
constexpr int kNotOwned = 403, kUsualBubble = 47000, kWishBubble = 47531;
constexpr int64_t kSecond = 1000, kDaySeconds = 24 * 3600;
enum { never = -1 };  // for a look that no dress level unlocks

struct Look {
    int id, level;  // the dress level that unlocks it, or `never`
    const char* icon;
    int dress;  // what it adds to the dress value
};
constexpr Look kBubbles[] = {{kUsualBubble, 0, "", 0},    {47001, 5, "", 5},   {47002, 10, "", 10},
                             {47003, 15, "", 20},         {47004, 20, "", 20}, {47005, 30, "", 40},
                             {kWishBubble, never, "", 20}};
constexpr Look kLargeEmojis[] = {{46001, 0, "thanks", 0},  {46002, 5, "charge", 5}, {46003, 10, "hug", 10},
                                 {46004, 15, "night", 10}, {46005, 20, "sour", 20}, {46006, 30, "hop", 20}};

int64_t levelOf(const Json& account) { return account["user"]["dress_lv"].integer(); }

// Each wish bubble in the bag is worth a day. Its time begins when this is called, and the bubble leaves the bag.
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

std::string howToGet(const Look& look) {
    if (look.level == never) return "经典模式第一章通关获得";
    return look.level == 0 ? "初始拥有" : "装扮等级达到" + std::to_string(look.level) + "级获得";
}

template <size_t N>
Json listOf(Call& call, const Look (&looks)[N]) {
    Json list = Json::list();
    for (const Look& look : looks) {
        const std::string id = std::to_string(look.id);
        const bool owned = owns(call, look);
        int64_t timeLeft = owned ? -1 : 0;  // in seconds; -1 means forever
        if (owned && look.level == never) timeLeft = secondsLeft(call, look.id);
        list.push({{"id", look.id},
                   {"name", table("items")[id]["itemName"]},
                   {"icon", *look.icon ? std::string(look.icon) : "bubble_" + id},
                   {"getWay", howToGet(look)},
                   {"dressNum", look.dress},
                   {"owned", int(owned)},
                   {"surplus_time", timeLeft}});
    }
    return ok({{"list", list}});
}

Json wearBubble(Call& call) {
    const Look* look = std::ranges::find(kBubbles, call.params["propId"].integer(), &Look::id);
    if (look == std::end(kBubbles) || !owns(call, *look)) return refused(kNotOwned, "还没有获得这个气泡");
    call.account.ensure("chatLooks").set("bubble", look->id);
    return ok();
}

// --- Titles for friends who have a relation. A title shows the friend's name.

struct Title {
    int id, kind;  // `kind` is that of the relation (Relations.h)
    const char* howToGet;
};
constexpr Title kTitles[] = {{48001, 3, "和好友结为挚友获得"},
                             {48002, 0, "和好友结为拍档获得"},
                             {48003, 1, "和好友结为闺蜜获得"},
                             {48004, 2, "和好友结为死党获得"}};

Json titles(Call& call) {
    const int64_t worn = call.account["chatLooks"]["title"].integer();
    Json list = Json::list();
    for (const Title& title : kTitles) {
        const std::string partner = closestRelation(call.server, call.accid, title.kind);
        list.push({{"id", title.id},
                   {"name", table("items")[std::to_string(title.id)]["itemName"]},
                   {"getWay", title.howToGet},
                   {"dressNum", 0},
                   {"owned", int(!partner.empty())},
                   {"inuse", int(!partner.empty() && worn == title.id)},
                   {"surplus_time", partner.empty() ? 0 : -1},
                   {"friendUid", partner},
                   {"friendNickName", partner.empty() ? Json("") : publicDataOf(call.server, partner)["nickname"]}});
    }
    return ok({{"list", list}});
}

Json wearTitle(Call& call) {
    const Title* title = std::ranges::find(kTitles, call.params["propId"].integer(), &Title::id);
    if (title == std::end(kTitles) || closestRelation(call.server, call.accid, title->kind).empty())
        return refused(kNotOwned, "还没有获得这个称号");
    call.account.ensure("chatLooks").set("title", title->id);
    return ok();
}

Feature looks("chatLooks", [](Handlers& on) {
    on.link("chat_bubble_list", [](Call& call) { return listOf(call, kBubbles); });
    on.link("set_chat_bubble", wearBubble);
    on.link("chat_appellation_list", titles);
    on.link("set_chat_appellation", wearTitle);
    on.link("special_emoji_list", [](Call& call) { return listOf(call, kLargeEmojis); });
    on.newResident([](Json& account, const Resident& who) {
        constexpr int kChoices = 2 * int(std::size(kBubbles));  // half of the residents wear the usual bubble
        const int choice = who.pick("bubble", kChoices);
        account.ensure("chatCard").set("talkboxId", choice < kChoices / 2 ? kBubbles[choice].id : kUsualBubble);
    });
    on.userInfo("chat_bubble", bubbleOf);
});
}  // namespace

int64_t bubbleOf(Call& call) {
    const int64_t worn = call.account["chatLooks"]["bubble"].integer(kUsualBubble);
    const Look* look = std::ranges::find(kBubbles, worn, &Look::id);
    return look != std::end(kBubbles) && owns(call, *look) ? worn : kUsualBubble;
}

// One resident in three has a title, if there is a friend for it.
Json titleOf(LocalServer& server, const Resident& who) {
    constexpr int kTitledOneIn = 3;
    const Title& title = kTitles[who.pick("title", int(std::size(kTitles)))];
    const std::string partner =
        who && who.pick("titled", kTitledOneIn) == 0 ? closestRelation(server, who.accid(), title.kind) : "";
    if (partner.empty()) return Json::object();
    return {{"id", title.id}, {"friendUid", partner}, {"friendNickName", publicDataOf(server, partner)["nickname"]}};
}
