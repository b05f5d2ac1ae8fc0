// The cute snakes' treasure box: boxes and tasks bring the event's own props, which are swapped for goods. Each so many
// boxes there is one of the rarest for sure.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Mail.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 301, kTooFew = 402, kOnce = 1, kOne = 1, kTen = 10;

const Json& rules() { return Economy::at("mengshe"); }
Json dots(Call& call);
Json taskRows(Call& call, Json& record);

CentreEvent box({.type = 11,
                 .title = "萌蛇宝箱",
                 .place = 25,
                 .fromDay = 2,
                 .dots = dots,
                 .settle = [](Call& call, const Json& record) {
                     Json last = record;
                     int64_t left = 0;
                     for (const auto& [id, num] : record["props"].members()) left += num.integer();
                     for (const Json& task : taskRows(call, last))
                         if (task["state"] == int(claimable)) left += task["reward"]["prop"][0]["num"].integer();
                     if (left == 0) return;
                     sendMail(call, "糖果换金币", "萌蛇宝箱已收起，剩下的糖果已换成金币。",
                              {.gold = left * rules()["goldForProp"].integer()});
                 }});

int64_t held(Call& call, int64_t prop) { return box.playerRecord(call)["props"][std::to_string(prop)].integer(); }
void gain(Call& call, int64_t prop, int64_t num) {
    box.playerRecord(call).ensure("props").addTo(std::to_string(prop), num);
}

// --- What the props are swapped for

Json exchangeRows(Call& call) {
    Json list = Json::list();
    for (const Json& row : rules()["exchange"]) {
        const std::string id = std::to_string(list.size() + 1);
        list.push({{"id", id},
                   {"needPropId", row["prop"]},
                   {"needPropNum", row["num"]},
                   {"owned", held(call, row["prop"].integer())},
                   {"hadGet", box.playerRecord(call)["swaps"][id].integer()},
                   {"limit", row["limit"]},
                   {"reward", contentOf(goodsIn(row["goods"].text()))}});
    }
    return list;
}

Json swap(Call& call) {
    Json rows = exchangeRows(call);
    const Json* row = rows.find("id", call.params["exchangeId"].text());
    if (!row) return refused(kRefused, "商品不存在");
    if ((*row)["hadGet"].integer() >= (*row)["limit"].integer()) return refused(kRefused, "已达上限");
    if ((*row)["owned"].integer() < (*row)["needPropNum"].integer()) return refused(kTooFew, "道具不足");
    gain(call, (*row)["needPropId"].integer(), -(*row)["needPropNum"].integer());
    box.playerRecord(call).ensure("swaps").addTo((*row)["id"].text(), 1);
    return ok(grantPrizes(call, rewardIn(rules()["exchange"][int((*row)["id"].integer()) - 1]["goods"].text())));
}

// --- The box

int64_t untilRare(Call& call) {
    return rules()["box"]["sure"].integer() - box.playerRecord(call)["sinceRare"].integer();
}

Json page(Call& call) {
    Json props = Json::list();
    for (const Json& prop : rules()["props"])
        props.push({{"id", prop["id"]}, {"num", held(call, prop["id"].integer())}});
    return ok({{"props", props},
               {"openBoxMaximum", rules()["box"]["most"]},
               {"lotteryNum", box.playerRecord(call)["opened"].integer()},
               {"cost", rules()["box"]["cost"]},
               {"nextSpecial", {{"propIds", Json::list({rules()["box"]["rare"]})}, {"needLottery", untilRare(call)}}}});
}

Json openBoxes(Call& call) {
    const int64_t times = call.params["type"].integer() == kOnce ? kOne : kTen;
    if (box.playerRecord(call)["opened"].integer() + times > rules()["box"]["most"].integer())
        return refused(kRefused, "已达上限");
    if (std::string why = charge(call.account, {.diamonds = times * rules()["box"]["cost"].integer()}); !why.empty())
        return refused(kTooFew, why);
    const std::vector<Prize> inside = prizesIn(rules()["box"]["inside"].text());
    const int64_t rare = rules()["box"]["rare"].integer();
    Json won = Json::list();
    for (int64_t i = 0; i < times; ++i) {
        const Prop prop = untilRare(call) <= 1 ? Prop{int(rare), 1} : drawPrize(call, inside);
        Json& record = box.playerRecord(call);
        record.addTo("opened", 1).set("sinceRare", prop.id == rare ? 0 : record["sinceRare"].integer() + 1);
        gain(call, prop.id, prop.num);
        won.push({{"id", prop.id}, {"num", prop.num}});
    }
    return ok({{"rewards", won}});
}

// --- Tasks

Json taskRows(Call& call, Json& record) {
    Json list = Json::list();
    for (const Json& task : rules()["tasks"]) {
        const int id = int(list.size()) + 1;
        const std::string counts = task["counts"].text();
        const int64_t need = task["need"].integer();
        const int64_t done =
            std::min(need, doneSince(call.account, record.ensure("from"), counts, initialCount(counts)));
        list.push({{"id", id},
                   {"type", task["leadsTo"]},
                   {"content", task["text"]},
                   {"complete", done},
                   {"times", need},
                   {"state", int(rewardState(record["claimed"].contains(id), done >= need))},
                   {"reward", {{"prop", Json::list({{{"id", task["prop"]}, {"num", task["num"]}}})}}}});
    }
    return list;
}

Json claim(Call& call) {
    Json rows = taskRows(call, box.playerRecord(call));
    const Json* task = rows.find("id", call.params["taskId"]);
    if (!task || (*task)["state"] != int(claimable)) return refused(kRefused, "任务还没完成");
    box.playerRecord(call).ensure("claimed").push((*task)["id"]);
    const Json props = (*task)["reward"]["prop"];
    for (const Json& prop : props) gain(call, prop["id"].integer(), prop["num"].integer());
    return ok({{"prop", props}});
}

Json dots(Call& call) {
    bool swaps = false;
    for (const Json& row : exchangeRows(call))
        swaps |=
            row["hadGet"].integer() < row["limit"].integer() && row["owned"].integer() >= row["needPropNum"].integer();
    Json tasks = taskRows(call, box.playerRecord(call));
    return Json::list({swaps, false, tasks.find("state", int(claimable)) != nullptr});
}

UserInfoPart props("activityProps", [](Call&) {
    Json list = Json::list();
    for (const Json& prop : rules()["props"])
        list.push({{"id", prop["id"]},
                   {"name", prop["name"]},
                   {"quality", prop["quality"]},
                   {"icon", "{host}/sweet/" + prop["picture"].text() + ".png"}});
    return list;
});

Feature feature("mengshe", [](Handlers& on) {
    box.link(on, "treasure_box_exchange_list", [](Call& call) { return ok({{"list", exchangeRows(call)}}); });
    box.link(on, "treasure_box_exchange_get", swap);
    box.link(on, "treasure_chest_lottery_page", page);
    box.link(on, "treasure_chest_lottery", openBoxes);
    box.link(on, "treasure_box_task_list", [](Call& call) {
        return ok({{"list", taskRows(call, box.playerRecord(call))}});
    });
    box.link(on, "treasure_box_task_get", claim);
});
}  // namespace
