// The list and the red dots of the activity centre, and the calendar of its events.

#include "server/features/Activities.h"

#include <algorithm>
#include <chrono>
#include <map>

#include "native/Messages.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/History.h"

namespace {
constexpr size_t kDaysKept = 100;  // days for which the total of spent diamonds is kept
constexpr const char* kEventEndedText = "活动已结束";
// An event's id is its type times this number, plus the first week of the round.
constexpr int kIdsPerType = 10'000;

// The weeks in which each event runs, in a cycle of eight. The centre lists five to eight events at a time, besides the
// two that always have a tab. Each week has an event for a newcomer's first day, one with rewards for payments, and a
// new event.
constexpr struct {
    int type;
    const char* weeks;
} kCalendar[] = {
    {1, "..##..##"},                                                         // the snowy market
    {16, "##......"}, {17, "##......"}, {18, "##......"}, {19, "##......"},  // the themed skins
    {11, "...##..."}, {24, "....##.."},                                      // the chest of sweets, the new year
    {4, ".#......"},  {3, "..##...."},  {2, "....##.."},  {5, "......##"},   // rewards for payments
    {8, "..##...."},  {9, "......##"},                                       // rewards for spent diamonds
    {13, "###.###."}, {14, "###.###."}, {15, "###.###."},                    // the time shop
    {23, "..##...."}, {21, "..##...."}, {22, "....#..."},                    // key chests, time cabin, recharge ranking
    {20, "#...#..."}, {25, "......##"},                                      // night markets
    {26, ".....#.#"}, {27, ".....#.#"},                                      // the ticket draws
};
constexpr int64_t kCycleWeeks = 8, kWeekDays = 7;
constexpr int64_t kShiftDays = 38;  // added to a day's number, so that the cycles begin on a Monday
constexpr const char* kAlways = "########";
// The types of events that this file treats differently from all others
enum Type { edenPark = -1, dressRewards, limited, newYear = 24, playGame = 26, follow = 27 };

// The new year's event runs only in a cycle that begins in January or February. There is at least one each year.
bool beginsInNewYear(int64_t day) {
    using namespace std::chrono;
    const month monthOfDay = year_month_day{sys_days{days{day}}}.month();
    return monthOfDay == January || monthOfDay == February;
}

std::vector<const CentreEvent*>& events() {
    static std::vector<const CentreEvent*> all;
    return all;
}
// The Eden park and the dress rewards always have tabs of their own.
bool isListed(const CentreEventPara& para) { return para.type > dressRewards; }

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

// Some events have a key of their own. The others share the key "5", where each has its id.
Json allRedDots(Call& call) {
    Json redDots = Json::object();
    for (const auto& [key, flags] : call.server.handlers().activityRedDots) redDots.set(key, flags(call));
    for (const CentreEvent* event : events()) {
        const CentreEventPara& para = event->para();
        if (!para.dots || (isListed(para) && !event->isRunning(call))) continue;
        if (para.type == limited) redDots.set("2", para.dots(call));
        else if (para.type == edenPark) redDots.set("3", para.dots(call));
        else if (para.type == dressRewards) redDots.set("4", para.dots(call));
        else if (para.type == playGame || para.type == follow) redDots.set(std::to_string(para.type), para.dots(call));
        else redDots.ensure("5").set(std::to_string(event->id(call.server.now())), para.dots(call));
    }
    return redDots;
}

void settleRounds(Call& call) {
    for (const CentreEvent* event : events())
        if (event->para().settle) event->playerRecord(call);  // settles the last round, if it is over
}

Feature feature("activities", [](Handlers& on) {
    on.link("show_act_popup", [](Call&) { return ok(); });
    on.link("activity_activity_list", [](Call& call) { return ok({{"temporaryActivities", list(call)}}); });
    on.link("limited_activity_tips", [](Call& call) {
        Json data = Json::object();
        for (const auto& [field, value] : call.server.handlers().activityTips) data.set(field, value(call));
        return ok(data);
    });
    on.hall("carnivalSeasonTips", [](Call& call) {
        beginSpendingDay(call);
        return allRedDots(call);
    });
    on.activityTips("carnivalSeasonTips", allRedDots);
    on.userInfo("temporaryActivities", [](Call& call) {
        beginSpendingDay(call);
        return list(call);
    });
    on.periodEnd(settleRounds);
    // The items on the centre's poster.
    on.userInfo("act_show_props", [](Call&) { return Economy::at("activities.poster"); });
});
}  // namespace

CentreEvent::CentreEvent(CentreEventPara para) : para_(std::move(para)) {
    Feature(("activity." + std::to_string(para_.type)).c_str(), [](Handlers&) {});
    events().push_back(this);
}

// Returns the weeks around this moment in which the event runs without a break, or in which it pauses.
CentreEvent::Weeks CentreEvent::weeks(int64_t now) const {
    const auto* found = std::ranges::find(kCalendar, para_.type, [](const auto& row) { return row.type; });
    const char* marks = found == std::end(kCalendar) ? kAlways : found->weeks;
    const int64_t week = (gameDay(now) + kShiftDays) / kWeekDays, cycle = week - week % kCycleWeeks;
    const char mark = marks[week % kCycleWeeks];
    Weeks result{week, week, mark == '#'};
    while (result.first > cycle && marks[result.first - 1 - cycle] == mark) --result.first;
    while (marks[result.last + 1 - cycle] == mark) ++result.last;
    if (para_.type == newYear) result.open &= beginsInNewYear(result.first * kWeekDays - kShiftDays);
    return result;
}
int64_t CentreEvent::id(int64_t now) const { return para_.type * kIdsPerType + weeks(now).first % kIdsPerType; }
int64_t CentreEvent::start(int64_t now) const { return dayStart(weeks(now).first * kWeekDays - kShiftDays); }
int64_t CentreEvent::end(int64_t now) const { return dayStart((weeks(now).last + 1) * kWeekDays - kShiftDays); }
int64_t CentreEvent::roundStart(const Json& record) const {
    return dayStart(record["id"].integer() % kIdsPerType * kWeekDays - kShiftDays);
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
    const int64_t currentId = id(call.server.now());
    Json& record = call.account.ensure("events").ensure(std::to_string(para_.type));
    if (record["id"].integer() != currentId) {
        const Json last = record;
        record = {{"id", currentId}, {"closed", true}};
        if (para_.settle && last["id"].isSet() && !last["closed"].flag()) para_.settle(call, last);
    }
    if (isOpen(call)) record.erase("closed");
    return record;
}

Json CentreEvent::entry(Call& call) const {
    auto dateOf = [](int64_t at) {
        const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(gameDay(at)))};
        return std::to_string(unsigned(date.month())) + "月" + std::to_string(unsigned(date.day())) + "日";
    };
    const int64_t now = call.server.now();
    Json entry{{"activity_id", id(now)}, {"actType", para_.type},           {"title", para_.title},
               {"switch", true},         {"startTime", dateOf(start(now))}, {"endTime", dateOf(end(now) - 1)}};
    if (para_.extraFields) {
        const Json extra = para_.extraFields(call);
        for (const auto& [field, value] : extra.members()) entry.set(field, value);
    }
    return entry;
}

void CentreEvent::link(Handlers& on, const std::string& name, std::function<Json(Call&)> answer) const {
    on.link(name,
            [this, answer = std::move(answer)](Call& call) { return isRunning(call) ? answer(call) : endedReply(); });
}
Json CentreEvent::endedReply() { return refused(ReplyCode::eventOver, kEventEndedText); }
void CentreEvent::addProduct(Product product) const {
    product.refusalReason = [this, ownReason = std::move(product.refusalReason)](Call& call) -> std::string {
        if (!isRunning(call)) return kEventEndedText;
        return ownReason ? ownReason(call) : "";
    };
    ::addProduct(std::move(product));
}

void beginSpendingDay(Call& call) {
    const int64_t spent = call.account["spentDiamonds"].integer();
    Json& days = call.account.ensure("spentBefore");
    if (const std::string today = std::to_string(gameDay(call.server.now())); !days.has(today)) days.set(today, spent);
    while (days.size() > kDaysKept) days.erase(days.members()[0].first);
}

Spending spendingBetween(Call& call, int64_t from, int64_t to) {
    beginSpendingDay(call);
    const int64_t first = gameDay(from), end = gameDay(to);
    Spending spending;
    for (const auto& [day, paid] : call.account["recharge"]["days"].members()) {
        if (std::atoll(day.c_str()) < first || std::atoll(day.c_str()) >= end) continue;
        spending.paidYuan += paid["all"].integer();
        spending.largestYuan = std::max(spending.largestYuan, paid["most"].integer());
    }
    auto spentBefore = [&](int64_t firstExcludedDay) {
        for (const auto& [day, before] : call.account["spentBefore"].members())
            if (std::atoll(day.c_str()) >= firstExcludedDay) return before.integer();
        return call.account["spentDiamonds"].integer();
    };
    spending.spentDiamonds = spentBefore(end) - spentBefore(first);
    return spending;
}
