// The activity centre's list, put together from what the features run.

#include "server/features/Activities.h"

#include <algorithm>
#include <chrono>
#include <map>

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/UserInfo.h"

namespace {
constexpr size_t kDaysKept = 100;
constexpr const char* kEnded = "活动已结束";
constexpr int kOver = -4001, kIdsPerType = 10'000;  // an id is the type and the round's first week

// In which of eight weeks each event runs; then they begin again. Five or six run at a time, and two more tabs are always
// there. Each week has something for a newcomer's first day, a ladder for what is paid, and something new.
constexpr struct {
    int type;
    const char* weeks;
} kCalendar[] = {
    {1, "..##..##"},                                                         // the snowy market
    {16, "##......"}, {17, "##......"}, {18, "##......"}, {19, "##......"},  // the themed skins
    {11, "...##..."}, {24, "....##.."},                                      // the chest of sweets, the new year
    {4, ".#......"},  {3, "..##...."},  {2, "....##.."},  {5, "......##"},   // ladders of what was paid,
    {8, "..##...."},  {9, "......##"},                                       // and spent
    {13, "###.###."}, {14, "###.###."}, {15, "###.###."},                    // the time shop
    {23, "..##...."}, {21, "..##...."}, {22, "....#..."},                    // key chests, time cabin, recharge ranking
    {20, "#...#..."}, {25, "......##"},                                      // night markets
    {26, ".....#.#"}, {27, ".....#.#"},                                      // the ticket draws
};
constexpr int64_t kCycle = 8, kWeek = 7, kShift = 38;  // days: the eight weeks begin on a Monday
constexpr const char* kAlways = "########";
enum Type { goldDraw = -1, dressValue, limited, newYear = 24, playGame = 26, follow = 27 };

// One round of eight weeks begins in these months.
bool inNewYear(int64_t day) {
    using namespace std::chrono;
    const month begins = year_month_day{sys_days{days{day}}}.month();
    return begins == January || begins == February;
}

std::vector<const CentreEvent*>& events() {
    static std::vector<const CentreEvent*> all;
    return all;
}
using Fields = std::map<std::string, std::function<Json(Call&)>>;
Fields& redDotFlags() {
    static Fields all;
    return all;
}
Fields& parts() {
    static Fields all;
    return all;
}

// These two have their tabs by themselves.
bool isListed(const CentreEventPara& para) { return para.type > dressValue; }

Json list(Call& call) {
    std::vector<const CentreEvent*> running;
    for (const CentreEvent* event : events())
        if (isListed(event->para()) && event->isRunning(call) &&
            !(event->para().isPersonal && event->para().isPersonal(call)))
            running.push_back(event);
    std::ranges::stable_sort(running, {}, [](const CentreEvent* event) { return event->para().place; });
    Json list = Json::list();
    for (const CentreEvent* event : running) list.push(event->entry(call));
    return list;
}

// Each of the first ones has a key of its own, the others share one.
Json allTips(Call& call) {
    Json all = Json::object();
    for (const auto& [key, flags] : redDotFlags()) all.set(key, flags(call));
    for (const CentreEvent* event : events()) {
        const CentreEventPara& para = event->para();
        if (!para.dots || (isListed(para) && !event->isRunning(call))) continue;
        if (para.type == limited) all.set("2", para.dots(call));
        else if (para.type == goldDraw) all.set("3", para.dots(call));
        else if (para.type == dressValue) all.set("4", para.dots(call));
        else if (para.type == playGame || para.type == follow) all.set(std::to_string(para.type), para.dots(call));
        else all.ensure("5").set(std::to_string(event->id(call.server.now())), para.dots(call));
    }
    return all;
}

HallPart dots("carnivalSeasonTips", [](Call& call) {
    snapshotSpending(call);
    return allTips(call);
});
CentreRedDotsPart same("carnivalSeasonTips", allTips);
UserInfoPart activities("temporaryActivities", [](Call& call) {
    snapshotSpending(call);
    return list(call);
});
const OnPeriodEnd rounds([](Call& call) {
    for (const CentreEvent* event : events())
        if (event->para().settle) event->playerRecord(call);  // a new one, whose last round is over
});

// What the centre's poster shows.
UserInfoPart poster("act_show_props", [](Call&) { return Economy::at("activities.poster"); });

Feature feature("activities", [](Handlers& on) {
    on.link("show_act_popup", [](Call&) { return ok(); });
    on.link("activity_activity_list", [](Call& call) { return ok({{"temporaryActivities", list(call)}}); });
    on.link("limited_activity_tips", [](Call& call) {
        Json data = Json::object();
        for (const auto& [field, value] : parts()) data.set(field, value(call));
        return ok(data);
    });
});
}  // namespace

CentreEvent::CentreEvent(CentreEventPara para) : para_(std::move(para)) {
    Feature(("activity." + std::to_string(para_.type)).c_str(), [](Handlers&) {});
    events().push_back(this);
}

// Those around now in which it runs, or doesn't.
CentreEvent::Weeks CentreEvent::weeks(int64_t now) const {
    const auto* found = std::ranges::find(kCalendar, para_.type, [](const auto& row) { return row.type; });
    const char* marks = found == std::end(kCalendar) ? kAlways : found->weeks;
    const int64_t week = (gameDay(now) + kShift) / kWeek, cycle = week - week % kCycle;
    const char mark = marks[week % kCycle];
    Weeks around{week, week, mark == '#'};
    while (around.first > cycle && marks[around.first - 1 - cycle] == mark) --around.first;
    while (marks[around.last + 1 - cycle] == mark) ++around.last;
    if (para_.type == newYear) around.open &= inNewYear(around.first * kWeek - kShift);
    return around;
}
int64_t CentreEvent::id(int64_t now) const { return para_.type * kIdsPerType + weeks(now).first % kIdsPerType; }
int64_t CentreEvent::start(int64_t now) const { return dayStart(weeks(now).first * kWeek - kShift); }
int64_t CentreEvent::end(int64_t now) const { return dayStart((weeks(now).last + 1) * kWeek - kShift); }
int64_t CentreEvent::roundStart(const Json& record) const {
    return dayStart(record["id"].integer() % kIdsPerType * kWeek - kShift);
}

bool CentreEvent::isRunning(Call& call) const {
    return isOpen(call) && (!call.params["actId"].isSet() || call.params["actId"].integer() == id(call.server.now()));
}
bool CentreEvent::isOpen(Call& call) const {
    if (call.account["allEvents"].flag()) return true;
    return weeks(call.server.now()).open &&
           (call.account["veteran"].flag() || loginDaysOf(call.account) >= para_.fromDay);
}

Json& CentreEvent::playerRecord(Call& call) const {
    const int64_t now = id(call.server.now());
    Json& mine = call.account.ensure("events").ensure(std::to_string(para_.type));
    if (mine["id"].integer() != now) {
        const Json before = mine;
        mine = {{"id", now}, {"closed", true}};
        if (para_.settle && before["id"].isSet() && !before["closed"].flag()) para_.settle(call, before);
    }
    if (isOpen(call)) mine.erase("closed");
    return mine;
}

Json CentreEvent::entry(Call& call) const {
    auto day = [](int64_t at) {
        const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(gameDay(at)))};
        return std::to_string(unsigned(date.month())) + "月" + std::to_string(unsigned(date.day())) + "日";
    };
    const int64_t now = call.server.now();
    Json entry{{"activity_id", id(now)}, {"actType", para_.type},        {"title", para_.title},
               {"switch", true},         {"startTime", day(start(now))}, {"endTime", day(end(now) - 1)}};
    if (para_.extraFields) {
        const Json more = para_.extraFields(call);
        for (const auto& [field, value] : more.members()) entry.set(field, value);
    }
    return entry;
}

void CentreEvent::link(const Handlers& on, const std::string& name, std::function<Json(Call&)> answer) const {
    on.link(name,
            [this, answer = std::move(answer)](Call& call) { return isRunning(call) ? answer(call) : endedReply(); });
}
Json CentreEvent::endedReply() { return refused(kOver, kEnded); }
void CentreEvent::sell(Product product) const {
    product.refusalReason = [this, more = std::move(product.refusalReason)](Call& call) -> std::string {
        if (!isRunning(call)) return kEnded;
        return more ? more(call) : "";
    };
    ::sell(std::move(product));
}

CentreRedDot::CentreRedDot(const char* key, std::function<Json(Call&)> flags) { redDotFlags()[key] = std::move(flags); }
CentreRedDotsPart::CentreRedDotsPart(const char* field, std::function<Json(Call&)> value) {
    parts()[field] = std::move(value);
}

// What had been spent when the day began, as far as the player was there.
void snapshotSpending(Call& call) {
    const int64_t spent = call.account["spentDiamonds"].integer();
    Json& days = call.account.ensure("spentBefore");
    if (const std::string today = std::to_string(gameDay(call.server.now())); !days.has(today)) days.set(today, spent);
    while (days.size() > kDaysKept) days.erase(days.members()[0].first);
}

Spending spendingBetween(Call& call, int64_t from, int64_t to) {
    snapshotSpending(call);
    const int64_t first = gameDay(from), end = gameDay(to);
    Spending tally;
    for (const auto& [day, paid] : call.account["recharge"]["days"].members()) {
        if (std::atoll(day.c_str()) < first || std::atoll(day.c_str()) >= end) continue;
        tally.paidYuan += paid["all"].integer();
        tally.largestYuan = std::max(tally.largestYuan, paid["most"].integer());
    }
    auto spentBefore = [&](int64_t midnight) {
        for (const auto& [day, before] : call.account["spentBefore"].members())
            if (std::atoll(day.c_str()) >= midnight) return before.integer();
        return call.account["spentDiamonds"].integer();
    };
    tally.spentDiamonds = spentBefore(end) - spentBefore(first);
    return tally;
}
