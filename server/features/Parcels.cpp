/*
 * Serves the order pages of the carnival's shop: listing, changing the address, confirming receipt
 * and tracking. An order holds only its `time` and the `received` flag; its state is worked out
 * from them and the clock at each request, so no timer has to move it on. The tracking steps come
 * from a fixed timetable in the same way. Handlers that need one order find it by `order_id` in
 * the player's own account and refuse the request if it isn't there.
 */
#include "server/features/Parcels.h"

#include <algorithm>
#include <chrono>

#include "native/Messages.h"
#include "server/features/EventHelpers.h"
#include "server/Pages.h"

namespace {
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds, kChinaOffsetSeconds = 8 * kHourSeconds;

int64_t secondsNow(Call& call) { return call.server.now() / 1000; }

// Times since the order, or since the last change of its address
constexpr int64_t kReviewSeconds = 2 * kHourSeconds, kDeliverySeconds = 48 * kHourSeconds,
                  kAutoCloseSeconds = 10 * kDaySeconds;
struct Step {
    int64_t afterSeconds;
    const char *state, *remark;
};
// Must stay sorted by time: `logistics` walks it backwards and takes the first step that has been
// reached as the latest.
constexpr Step kSteps[] = {{8 * kHourSeconds, "COLLECTED", "快递小哥已取件"},
                           {20 * kHourSeconds, "TRANSPORT", "包裹到达转运中心"},
                           {40 * kHourSeconds, "DELIVERING", "包裹正在派送，请保持电话畅通"},
                           {kDeliverySeconds, "SIGNED", "体验到站，没有真的寄出"}};

// The numbers go to the game as `status`, hence the gap before 5.
enum OrderState { reviewed, shipping, completed = 5 };
// With `time` 1 hour ago an order is under review, with 3 hours it is shipping, and with 240 hours
// it is completed even if nobody confirmed it. The review comes first, so `received` has no effect
// during those two hours.
int stateOf(Call& call, const Json& order) {
    const int64_t age = secondsNow(call) - order["time"].integer();
    if (age < kReviewSeconds) return reviewed;
    return order["received"].flag() || age >= kAutoCloseSeconds ? completed : shipping;
}

Json orders(Call& call) {
    enum Type { done = 1 };
    Json rows = Json::list();
    for (Json order : call.account["carnival"]["orders"]) {
        const int state = stateOf(call, order);
        // Type 1 asks for the completed orders, and any other type for the rest. Both sides are
        // compared as booleans, so each order belongs to exactly one of the two lists.
        if ((state == completed) != (call.params["type"].integer() == done)) continue;
        rows.push(order.set("status", state).set("is_edit", int(state == reviewed)));
    }
    // The page size comes from the request, so it is kept between 1 and 50; 20 applies if it is
    // missing.
    return pageOf(call, rows, std::clamp<int64_t>(call.params["pageSize"].integer(20), 1, 50));
}

// Points to the order inside the account, so that changes by the callers are kept. Null if the
// player has no order with this id.
Json* orderOf(Call& call) {
    return call.account.ensure("carnival").ensure("orders").find("id", call.params["order_id"].integer());
}
Json noOrder() { return refused(ReplyCode::noSuchOrder, "没有找到这个订单"); }

Json changeAddress(Call& call) {
    Json* order = orderOf(call);
    if (!order) return noOrder();
    if (stateOf(call, *order) != reviewed) return refused(ReplyCode::wrongOrderState, "这个订单不能再修改了");
    if (!copyAddress(*order, call.params)) return refused(ReplyCode::invalidAddress, "收货信息不完整");
    // A change starts the two hours of review again and moves the delivery back as well. This
    // comes after the address was accepted, so a refused change leaves the time alone.
    order->set("time", secondsNow(call));
    return ok();
}

Json confirmReceipt(Call& call) {
    Json* order = orderOf(call);
    if (!order) return noOrder();
    // Receipt can be confirmed from 48 hours on, when the last step is reached, until the order
    // closes. A second confirmation is refused, because the order is completed by then.
    if (stateOf(call, *order) != shipping || secondsNow(call) - (*order)["time"].integer() < kDeliverySeconds)
        return refused(ReplyCode::wrongOrderState, "包裹还在路上");
    order->set("received", true);
    return ok();
}

// Shifts the time by eight hours and then splits it as if it were UTC, so the text shows China's
// time whatever the time zone of the machine. 0 becomes "1970-01-01 08:00:00".
std::string dateTime(int64_t seconds) {
    using namespace std::chrono;
    const sys_seconds time{std::chrono::seconds{seconds + kChinaOffsetSeconds}};
    const sys_days day = floor<days>(time);
    const year_month_day date{day};
    const hh_mm_ss clock{time - day};
    char text[64];
    std::snprintf(text, sizeof text, "%04d-%02u-%02u %02d:%02d:%02d", int(date.year()), unsigned(date.month()),
                  unsigned(date.day()), int(clock.hours().count()), int(clock.minutes().count()),
                  int(clock.seconds().count()));
    return text;
}

Json logistics(Call& call) {
    const Json* order = orderOf(call);
    if (!order) return noOrder();
    const int state = stateOf(call, *order);
    if (state != shipping && state != completed) return refused(ReplyCode::parcelNotSent, "包裹还没有寄出");
    const int64_t sent = (*order)["time"].integer();
    // The latest step comes first. Its state becomes the state of the delivery.
    Json steps = Json::list(), lastState;
    for (auto step = std::rbegin(kSteps); step != std::rend(kSteps); ++step) {
        // At an age of 21 hours, the steps at 48 and 40 hours are skipped, the one at 20 hours
        // sets `lastState`, and the one at 8 hours follows it in the list.
        if (secondsNow(call) - sent < step->afterSeconds) continue;
        if (steps.empty()) lastState = step->state;
        steps.push({{"datetime", dateTime(sent + step->afterSeconds)}, {"remark", step->remark}});
    }
    // Between 2 and 8 hours the order is already shipping, but no step has been reached.
    if (steps.empty()) return refused(ReplyCode::noParcelNews, "快递公司还没有消息");
    return ok({{"logistics_company", "小蛇快递"},
               {"logistics_number", "XS" + std::to_string(10'000'000'000 + (*order)["id"].integer())},
               {"logistics_info", steps},
               {"status_detail", lastState}});
}

Feature parcels("parcels", [](Handlers& on) {
    on.link("carnival_exchangeList", orders);
    on.link("carnival_editInfo", changeAddress);
    on.link("carnival_confirmReceipt", confirmReceipt);
    on.link("carnival_getLogistics", logistics);
    // The game shows this notice on the carnival's forms, rules and records, so that players don't believe that this
    // server sends money or goods. A real service doesn't send it.
    on.userInfo("service_notice", [](Call&) { return Json("体验服：不会真的打款或寄出，请不要填写真实信息"); });
});
}  // namespace

bool copyAddress(Json& order, const Json& params) {
    constexpr std::pair<const char*, size_t> kFields[] = {{"real_name", 80}, {"mobile", 20}, {"address", 300}};
    // All fields are checked before the first one is written, so a bad address can't leave the
    // order with a mixture of old and new lines.
    for (auto [field, maxBytes] : kFields)
        if (!isValidLine(params[field], maxBytes)) return false;
    for (auto [field, maxBytes] : kFields) order.set(field, params[field].text());
    return true;
}

Json pageOf(Call& call, const Json& rows, int64_t rowsPerPage) {
    const int64_t count = int64_t(rows.size());
    const RowsOfPage page(call.params["page"].integer(1), rowsPerPage, count);
    Json list = Json::list();
    // Counts back from the end because the rows are stored oldest first: with 45 rows, `i` = 0
    // reads row 44, the latest.
    for (int64_t i = page.first; i < page.end; ++i) list.push(rows[int(count - 1 - i)]);
    return ok({{"list", list}});
}
