// Titles are won by deeds, some for a week only. Up to eight stand on the profile. A gong is struck when its owner comes.

#include "server/features/Titles.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Ranks.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
constexpr int kNotOwned = 403, kFull = 406;
constexpr size_t kMostShown = 8;
constexpr int64_t kWeekMillis = 7 * 24 * 3600 * 1000ll;
enum TitleAction { putUp = 1, takeDown };

struct Award {
    int id;
    const char* from;
    bool (*earned)(const Json& account);  // null: by a place on a board
    bool effect = false;
    const char* board = nullptr;  // of a week that is over; brings it for as long
    int64_t place = 0;
};
constexpr Award kTitles[]{
    {42001, "完成第一场对局", [](const Json& one) { return matchesOf(one) > 0; }},
    {42002, "无尽模式长度达到3000", [](const Json& one) { return one["endless"]["best"].integer() >= 3000; }},
    {42003, "生存模式长度达到2000", [](const Json& one) { return one["survival"]["best"].integer() >= 2000; }},
    {42005, "完成100场对局", [](const Json& one) { return matchesOf(one) >= 100; }},
    {42007, "组队排位达到黄金段位",
     [](const Json& one) { return tierOf(one["rank"]["stars"].integer())["id"].integer() >= kGoldTier; }, true},
    {42008, "上周无尽榜前10名，可用7天", nullptr, true, "endless", 10},
    {42009, "魅力值达到500", [](const Json& one) { return one["user"]["charm_value"].integer() >= 500; }, true},
    {42010, "累计登录7天", [](const Json& one) { return loginDaysOf(one) >= 7; }},
    {42011, "装扮等级达到20级", [](const Json& one) { return one["user"]["dress_lv"].integer() >= 20; }},
    {42101, "为别人增加100守护值，或送出心有灵犀礼盒",
     [](const Json& one) { return one["user"]["guard_value"].integer() >= 100; }},
    {42102, "为别人增加1000守护值，或送出并肩作战礼盒",
     [](const Json& one) { return one["user"]["guard_value"].integer() >= 1000; }},
    {42103, "为别人增加5000守护值，或送出最佳拍档礼盒",
     [](const Json& one) { return one["user"]["guard_value"].integer() >= 5000; }},
    {42151, "上周魅力榜前3名，可用7天", nullptr, false, "charm", 3}};
constexpr Award kGongs[]{
    {49001, "累计登录3天", [](const Json& one) { return loginDaysOf(one) >= 3; }},
    {49002, "装扮等级达到10级", [](const Json& one) { return one["user"]["dress_lv"].integer() >= 10; }},
    {49003, "完成300场对局", [](const Json& one) { return matchesOf(one) >= 300; }},
    {49004, "VIP等级达到3级", [](const Json& one) { return vipLevel(one) >= 3; }}};

// `titles.until` holds for what was won when it is over, 0: never. What lies in the bag was a prize.
bool hasWon(const Json& account, int id) { return account["titles"]["until"].has(std::to_string(id)); }
int64_t secondsLeft(const Json& account, int id, int64_t now) {  // below 0: for good; 0: over, or never won
    if (!hasWon(account, id)) return 0;
    const int64_t end = account["titles"]["until"][std::to_string(id)].integer();
    return end == 0 ? -1 : std::max<int64_t>(0, (end - now) / 1000);
}
void win(Json& account, int id, int64_t end) { account.ensure("titles").ensure("until").set(std::to_string(id), end); }

template <class Wares>
void grantEarned(Json& account, const Wares& wares) {
    for (const Award& ware : wares)
        if (!hasWon(account, ware.id) && ((ware.earned && ware.earned(account)) || propCount(account, ware.id) > 0))
            win(account, ware.id, 0);
}
void grantAllEarned(Call& call) {
    grantEarned(call.account, kTitles);
    grantEarned(call.account, kGongs);
}
const OnPeriodEnd season(grantAllEarned);  // takes stars, and with them the gold tier
const OnWeekEnd best([](Call& call, std::string_view board, int64_t place) {
    for (const Award& ware : kTitles)
        if (ware.board && ware.board == board && place <= ware.place &&
            secondsLeft(call.account, ware.id, call.server.now()) >= 0)
            win(call.account, ware.id, call.server.now() + kWeekMillis);
});

Json rowOf(const Json& account, const Award& ware, int64_t now) {
    std::string name = table("items")[std::to_string(ware.id)]["itemName"].text();
    if (const size_t kind = name.find("称号"); kind != std::string::npos) name.resize(kind);
    return {{"id", ware.id},
            {"icon", ware.id},
            {"name", name},
            {"describe", ware.from},
            {"effect", int(ware.effect)},
            {"owned", int(hasWon(account, ware.id))},
            {"surplus_time", secondsLeft(account, ware.id, now)}};
}

const Award* titleOf(int64_t id) {
    const auto found = std::ranges::find(kTitles, id, &Award::id);
    return found == std::end(kTitles) ? nullptr : found;
}
std::vector<const Award*> shown(const Json& account, int64_t now) {
    std::vector<const Award*> titles;
    for (const Json& id : account["titles"]["shown"])
        if (const Award* title = titleOf(id.integer()); title && secondsLeft(account, title->id, now) != 0)
            titles.push_back(title);
    return titles;
}
void setShownTitles(Json& account, const std::vector<const Award*>& titles) {
    Json ids = Json::list();
    for (const Award* title : titles) ids.push(title->id);
    account.ensure("titles").set("shown", ids);
}

Json titleList(Call& call) {
    grantAllEarned(call);
    const int64_t now = call.server.now();
    const std::vector<const Award*> up = shown(call.account, now);
    Json list = Json::list(), showList = Json::list();
    for (const Award& title : kTitles)
        list.push(rowOf(call.account, title, now).set("showtime", int(std::ranges::find(up, &title) != up.end())));
    for (const Award* title : up) showList.push(rowOf(call.account, *title, now).set("showtime", 1));
    return ok({{"list", list}, {"showList", showList}, {"effectTitleId", effectTitle(call.account, now)}});
}

Json setTitleShown(Call& call) {
    const Award* title = titleOf(call.params["titleId"].integer());
    if (!title || secondsLeft(call.account, title->id, call.server.now()) == 0)
        return refused(kNotOwned, "还没有获得这个称号");
    std::vector<const Award*> up = shown(call.account, call.server.now());
    std::erase(up, title);
    if (call.params["type"].integer() == putUp) {
        if (up.size() >= kMostShown) return refused(kFull, "最多展示8个称号");
        up.push_back(title);
    }
    setShownTitles(call.account, up);
    return ok();
}

// Those that it doesn't name keep their order behind the others: an older game doesn't know them.
Json sort(Call& call) {
    std::vector<const Award*> rest = shown(call.account, call.server.now()), up;
    for (const std::string& id : splitIds(call.params["titleIds"])) {
        const auto title = std::ranges::find(rest, std::atoll(id.c_str()), &Award::id);
        if (title == rest.end()) continue;
        up.push_back(*title);
        rest.erase(title);
    }
    up.insert(up.end(), rest.begin(), rest.end());
    setShownTitles(call.account, up);
    return ok();
}

Json setEffect(Call& call) {
    const int64_t id = call.params["titleId"].integer();
    const std::vector<const Award*> up = shown(call.account, call.server.now());
    const auto title = std::ranges::find(up, id, &Award::id);
    if (title == up.end() || !(*title)->effect) return refused(kNotOwned, "这个称号没有特效");
    call.account.ensure("titles").set("effect", id);
    return ok();
}

Json gongs(Call& call) {
    grantAllEarned(call);
    Json list = Json::list();
    for (const Award& gong : kGongs)
        list.push(rowOf(call.account, gong, call.server.now())
                      .set("inuse", int(call.account["titles"]["gong"].integer() == gong.id)));
    return ok({{"list", list}});
}
Json setGong(Call& call) {
    const int id = call.number("id");
    if (secondsLeft(call.account, id, call.server.now()) == 0) return refused(kNotOwned, "还没有获得这面铜锣");
    call.account.ensure("titles").set("gong", call.params["type"].integer() == putUp ? id : 0);
    return ok();
}
UserInfoPart gong("gong", [](Call& call) -> Json {
    const int id = int(call.account["titles"]["gong"].integer());
    const int64_t left = secondsLeft(call.account, id, call.server.now());
    return {{"id", left == 0 ? 0 : id}, {"surplusTime", left == 0 ? -1 : left}, {"show", int(left != 0)}};
});

// A resident comes online, as their game tells everybody.
void strike(Call& call) {
    enum { everybody = 1, online };
    const int64_t gong = call.account["titles"]["gong"].integer();
    const Json notice{
        {"type", int(online)},
        {"data", {{"noticeId", gong}, {"name", call.account["user"]["nickname"]}, {"accid", call.accid}}}};
    if (gong)
        call.server.scheduleResident(call.accid, 1, "#" + std::to_string(Messages::SendSysMsg),
                                     {{"type", int(everybody)}, {"msg", notice.dump()}});
}

Feature titles("titles", [](Handlers& on) {
    on.finishResident([](Json& account, const Resident& who) {
        grantEarned(account, kTitles);
        std::vector<const Award*> up;
        for (const Award& title : kTitles)
            if (hasWon(account, title.id) && who.pick("shows " + std::to_string(title.id), 3) > 0) up.push_back(&title);
        setShownTitles(account, up);
        grantEarned(account, kGongs);
        for (const Award& gong : kGongs)
            if (hasWon(account, gong.id)) account.ensure("titles").set("gong", gong.id);
    });
    on.residentHabit(300, strike);
    on.link("titleList", titleList);
    on.link("title_set_up", setTitleShown);
    on.link("sort_show_title", sort);
    on.link("set_title_effect", setEffect);
    on.link("gong_list", gongs);
    on.link("set_gong", setGong);
});
}  // namespace

Json shownTitles(const Json& account, int64_t now) {
    Json list = Json::list();
    for (const Award* title : shown(account, now)) list.push({{"id", title->id}, {"icon", title->id}});
    return list;
}

int64_t effectTitle(const Json& account, int64_t now) {
    const int64_t id = account["titles"]["effect"].integer();
    const std::vector<const Award*> up = shown(account, now);
    return std::ranges::find(up, id, &Award::id) == up.end() ? 0 : id;
}
