// Titles and gongs, which players earn, some titles only for a week. The profile shows up to eight titles. A gong tells
// everybody that its owner has come online.

#include "server/features/Titles.h"

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/features/History.h"
#include "server/features/Tiers.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
// Decides which titles and gongs an account owns, which of them are displayed and when they run
// out. Two constant tables hold the conditions, and the account's `titles` object holds the
// results: the ends, the ordered selection for the profile, the title with the effect and the
// chosen gong. Awards are entered by grantEarned for good and by lendTitles for a week. A title
// that has run out keeps its entry, and titlesOnProfile filters it out when the selection is read.
// The handlers that list awards therefore grant first and read afterwards.
constexpr int kNotOwned = 403, kFull = 406;
constexpr size_t kMaxShown = 8;
constexpr int64_t kWeekMillis = 7 * 24 * 3600 * 1000ll;
// The `type` of a request, for titles and gongs alike. Any value other than 1 takes the award off.
enum TitleAction { showAward = 1, hideAward };

// An award is earned either by a condition on the account or by a place on a weekly board. Its id
// is also an item id: the name comes from the items table, and a copy in the bag counts as a win.
struct Award {
    int id;
    const char* howToGet;
    bool (*earned)(const Json& account);  // null if a place on a board earns the title
    bool effect = false;                  // an animation on the profile
    const char* board = nullptr;          // its weekly places earn the title, for a week
    int64_t place = 0;                    // the last place that earns the title
};
// The order here is the order of the list in the game. Other methods keep pointers to these
// entries and compare titles by address, so the entries must not be copied. A place is inclusive:
// with 10, the tenth player gets the title and the eleventh doesn't.
constexpr Award kTitles[]{
    {42001, "完成第一场对局", [](const Json& account) { return matchCountOf(account) > 0; }},
    {42002, "无尽模式长度达到3000", [](const Json& account) { return account["endless"]["best"].integer() >= 3000; }},
    {42003, "生存模式长度达到2000", [](const Json& account) { return account["survival"]["best"].integer() >= 2000; }},
    {42005, "完成100场对局", [](const Json& account) { return matchCountOf(account) >= 100; }},
    {42007, "组队排位达到黄金段位",
     [](const Json& account) { return tierOf(account["rank"]["stars"].integer())["id"].integer() >= kGoldTier; }, true},
    {42008, "上周无尽榜前10名，可用7天", nullptr, true, "endless", 10},
    {42009, "魅力值达到500", [](const Json& account) { return account["user"]["charm_value"].integer() >= 500; }, true},
    {42010, "累计登录7天", [](const Json& account) { return loginDaysOf(account) >= 7; }},
    {42011, "装扮等级达到20级", [](const Json& account) { return account["user"]["dress_lv"].integer() >= 20; }},
    {42101, "为别人增加100守护值，或送出心有灵犀礼盒",
     [](const Json& account) { return account["user"]["guard_value"].integer() >= 100; }},
    {42102, "为别人增加1000守护值，或送出并肩作战礼盒",
     [](const Json& account) { return account["user"]["guard_value"].integer() >= 1000; }},
    {42103, "为别人增加5000守护值，或送出最佳拍档礼盒",
     [](const Json& account) { return account["user"]["guard_value"].integer() >= 5000; }},
    {42151, "上周魅力榜前3名，可用7天", nullptr, false, "charm", 3}};
constexpr Award kGongs[]{
    {49001, "累计登录3天", [](const Json& account) { return loginDaysOf(account) >= 3; }},
    {49002, "装扮等级达到10级", [](const Json& account) { return account["user"]["dress_lv"].integer() >= 10; }},
    {49003, "完成300场对局", [](const Json& account) { return matchCountOf(account) >= 300; }},
    {49004, "VIP等级达到3级", [](const Json& account) { return vipLevel(account) >= 3; }}};

// `titles.until`: when each one ends, or 0 for never. A title in the bag was a prize.
bool hasWon(const Json& account, int id) { return account["titles"]["until"].has(std::to_string(id)); }
// -1: never ends; 0: over, or never won
int64_t secondsLeft(const Json& account, int id, int64_t now) {
    // An absent entry has to be caught first, because a stored 0 means that the award never ends.
    if (!hasWon(account, id)) return 0;
    const int64_t end = account["titles"]["until"][std::to_string(id)].integer();
    // Parts of a second are dropped, so an award with 999 ms left already counts as over.
    return end == 0 ? -1 : std::max<int64_t>(0, (end - now) / 1000);
}
// Replaces an earlier end, so callers decide beforehand whether the old one may be lost.
void win(Json& account, int id, int64_t end) { account.ensure("titles").ensure("until").set(std::to_string(id), end); }

// Skips awards that have an entry, so a title stays even if its condition no longer holds, such as
// after a fall below the gold tier. `earned` is null for board titles and must be tested before
// the call. This is a template because the two tables differ in length.
template <class Awards>
void grantEarned(Json& account, const Awards& awards) {
    for (const Award& award : awards)
        if (!hasWon(account, award.id) && ((award.earned && award.earned(account)) || propCount(account, award.id) > 0))
            win(account, award.id, 0);
}
// A permanent title gives -1 here and is left alone, since a loan would put an end to it. A loan
// that is still running starts again instead of adding up: with 2 days left, it becomes 7 days,
// not 9. The test for a null board must come before the comparison of the text.
void lendTitles(Call& call, std::string_view board, int64_t place) {
    for (const Award& award : kTitles)
        if (award.board && award.board == board && place <= award.place &&
            secondsLeft(call.account, award.id, call.server.now()) >= 0)
            win(call.account, award.id, call.server.now() + kWeekMillis);
}

Json rowOf(const Json& account, const Award& award, int64_t now) {
    std::string name = table("items")[std::to_string(award.id)]["itemName"].text();
    // Cuts the name at the word for "title", which the items table may include.
    if (const size_t suffix = name.find("称号"); suffix != std::string::npos) name.resize(suffix);
    // `owned` stays 1 after a loan is over. The remaining time tells the cases apart: -1 for good,
    // 0 for over.
    return {{"id", award.id},
            {"icon", award.id},
            {"name", name},
            {"describe", award.howToGet},
            {"effect", int(award.effect)},
            {"owned", int(hasWon(account, award.id))},
            {"surplus_time", secondsLeft(account, award.id, now)}};
}

// Returns null for an unknown id, and also for a gong, because only the titles are searched.
const Award* titleOf(int64_t id) {
    const auto found = std::ranges::find(kTitles, id, &Award::id);
    return found == std::end(kTitles) ? nullptr : found;
}
// Leaves out titles that are over and ids that aren't in the table, but doesn't change the
// account. The stored list loses them when a handler next saves the selection. The order is the
// player's own.
std::vector<const Award*> titlesOnProfile(const Json& account, int64_t now) {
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
    grantEarnedTitles(call);
    const int64_t now = call.server.now();
    const std::vector<const Award*> shown = titlesOnProfile(call.account, now);
    Json list = Json::list(), showList = Json::list();
    // Finds a shown title by its address, which works because both lists point into kTitles. This
    // list follows the table, while showList follows the player's order.
    for (const Award& title : kTitles)
        list.push(
            rowOf(call.account, title, now).set("showtime", int(std::ranges::find(shown, &title) != shown.end())));
    for (const Award* title : shown) showList.push(rowOf(call.account, *title, now).set("showtime", 1));
    return ok({{"list", list}, {"showList", showList}, {"effectTitleId", effectTitle(call.account, now)}});
}

Json setTitleShown(Call& call) {
    const Award* title = titleOf(call.params["titleId"].integer());
    if (!title || secondsLeft(call.account, title->id, call.server.now()) == 0)
        return refused(kNotOwned, "还没有获得这个称号");
    std::vector<const Award*> shown = titlesOnProfile(call.account, call.server.now());
    // Taking the title out first serves both actions. It also lets a player with eight titles show
    // one of them again: seven remain, so the limit isn't reached, and the title moves to the end.
    std::erase(shown, title);
    if (call.params["type"].integer() == showAward) {
        if (shown.size() >= kMaxShown) return refused(kFull, "最多展示8个称号");
        shown.push_back(title);
    }
    setShownTitles(call.account, shown);
    return ok();
}

// An older game doesn't know all titles. Those that it doesn't name follow in their old order.
Json sort(Call& call) {
    // Titles move from `rest` to `sorted`, so a request can only change the order. Ids that are
    // unknown, hidden or repeated aren't found in `rest` and are skipped. If A, B, C and D are
    // shown and the request names C and A, the result is C, A, B, D.
    std::vector<const Award*> rest = titlesOnProfile(call.account, call.server.now()), sorted;
    for (const std::string& id : splitIds(call.params["titleIds"])) {
        const auto title = std::ranges::find(rest, std::atoll(id.c_str()), &Award::id);
        if (title == rest.end()) continue;
        sorted.push_back(*title);
        // The erasure comes last because it makes the iterator invalid.
        rest.erase(title);
    }
    sorted.insert(sorted.end(), rest.begin(), rest.end());
    setShownTitles(call.account, sorted);
    return ok();
}

Json setEffect(Call& call) {
    const int64_t id = call.params["titleId"].integer();
    const std::vector<const Award*> shown = titlesOnProfile(call.account, call.server.now());
    const auto title = std::ranges::find(shown, id, &Award::id);
    // The title must be on the profile, not just owned. effectTitle checks this again when it
    // reads the choice.
    if (title == shown.end() || !(*title)->effect) return refused(kNotOwned, "这个称号没有特效");
    call.account.ensure("titles").set("effect", id);
    return ok();
}

Json gongs(Call& call) {
    grantEarnedTitles(call);
    Json list = Json::list();
    for (const Award& gong : kGongs)
        list.push(rowOf(call.account, gong, call.server.now())
                      .set("inuse", int(call.account["titles"]["gong"].integer() == gong.id)));
    return ok({{"list", list}});
}
Json setGong(Call& call) {
    const int id = call.number("id");
    if (secondsLeft(call.account, id, call.server.now()) == 0) return refused(kNotOwned, "还没有获得这面铜锣");
    // Only one gong can be chosen, so a new one replaces the old one. 0 stands for none.
    call.account.ensure("titles").set("gong", call.params["type"].integer() == showAward ? id : 0);
    return ok();
}

// Announces a resident who has come online. For a player, the game does this.
void strikeGong(Call& call) {
    enum { everybody = 1, online };
    const int64_t gong = call.account["titles"]["gong"].integer();
    const Json notice{
        {"type", int(online)},
        {"data", {{"noticeId", gong}, {"name", call.account["user"]["nickname"]}, {"accid", call.accid}}}};
    // The notice travels as text inside another message, and each has its own type: 1 outside, for
    // everybody, and 2 inside, for coming online. Without a chosen gong, nothing is sent.
    if (gong)
        call.server.scheduleResident(call.accid, 1, "#" + std::to_string(Messages::SendSysMsg),
                                     {{"type", int(everybody)}, {"msg", notice.dump()}});
}

Feature titles("titles", [](Handlers& on) {
    on.finishResident([](Json& account, const Resident& who) {
        grantEarned(account, kTitles);
        std::vector<const Award*> shown;
        // The id is part of the text for the pick, so each title is decided separately. Two of the
        // three possible results show it.
        for (const Award& title : kTitles)
            if (hasWon(account, title.id) && who.pick("shows " + std::to_string(title.id), 3) > 0)
                shown.push_back(&title);
        setShownTitles(account, shown);
        grantEarned(account, kGongs);
        // Each owned gong replaces the one before, so a resident uses the last one in the table:
        // with 49001 and 49003, it is 49003.
        for (const Award& gong : kGongs)
            if (hasWon(account, gong.id)) account.ensure("titles").set("gong", gong.id);
    });
    on.residentHabit(300, strikeGong);
    on.link("titleList", titleList);
    on.link("title_set_up", setTitleShown);
    on.link("sort_show_title", sort);
    on.link("set_title_effect", setEffect);
    on.link("gong_list", gongs);
    on.link("set_gong", setGong);
    // Enters what was earned even if the player doesn't open the lists.
    on.periodEnd(grantEarnedTitles);
    on.weeklyPlace(lendTitles);
    on.userInfo("gong", [](Call& call) -> Json {
        const int id = int(call.account["titles"]["gong"].integer());
        // Without a gong, the id is 0, which has no entry, so the time left is 0. The reply then
        // has -1 as the time, just as for a permanent gong, and only `id` and `show` tell them
        // apart.
        const int64_t left = secondsLeft(call.account, id, call.server.now());
        return {{"id", left == 0 ? 0 : id}, {"surplusTime", left == 0 ? -1 : left}, {"show", int(left != 0)}};
    });
});
}  // namespace

void grantEarnedTitles(Call& call) {
    grantEarned(call.account, kTitles);
    grantEarned(call.account, kGongs);
}

Json shownTitles(const Json& account, int64_t now) {
    Json list = Json::list();
    for (const Award* title : titlesOnProfile(account, now)) list.push({{"id", title->id}, {"icon", title->id}});
    return list;
}

// The stored choice stays when its title is hidden or runs out, and 0 is returned meanwhile. If
// the title is shown again, its effect comes back without a new choice.
int64_t effectTitle(const Json& account, int64_t now) {
    const int64_t id = account["titles"]["effect"].integer();
    const std::vector<const Award*> shown = titlesOnProfile(account, now);
    return std::ranges::find(shown, id, &Award::id) == shown.end() ? 0 : id;
}
