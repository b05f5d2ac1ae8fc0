#include "src/parts/bag/Bag.h"

#include <algorithm>
#include <set>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace {
using BD::BagItem;
constexpr int kConnectOrder = 10;  // once connected
constexpr int64_t kNever = -1, kSoon = 12 * 3600;
constexpr int64_t kTimedReviveCard = 45047;
constexpr double kReloadDelay = 1, kRetrySeconds = 5;

struct Expiry {  // finds its entry by id and limit, and outlives it
    int64_t id, limit;
};

std::vector<BagItem> items;
std::vector<Expiry> expiries;
std::set<int64_t> shownIds;
int64_t clockOffset = 0;
int sweepTimer = 0;
int lastRequestedLoad = 0, lastAppliedLoad = 0;  // a full load that was overtaken by a later one is of no use
int reloadTimer = 0;                             // waits for calm

void empty() {
    items.clear();
    expiries.clear();
}

// What the header shows, too.
void mirrorMoney(int64_t id, int64_t num) {
    if (id == TM::ID_DIAMOND) PD::setDiamond(double(num));
    if (id == TM::ID_GOLD) PD::setCoin(double(num));
}

void watchExpiry(const BagItem& item) {
    auto same = [&](const Expiry& w) { return w.id == item.id && w.limit == item.limit; };
    if (item.limit > 0 && std::none_of(expiries.begin(), expiries.end(), same))
        expiries.push_back({item.id, item.limit});
}

void store(int64_t id, int64_t num, int64_t limit, const Json& serialNo) {
    if (!GD::items[id]) return AM::printLog(id, "addCacheItemData 道具id配置不存在，id = ");
    if (limit >= 0 && limit <= BD::getServerTime()) return;
    items.push_back({id, std::max<int64_t>(0, num), limit, serialNo});
    mirrorMoney(id, items.back().num);
    watchExpiry(items.back());
}

void removeEntry(int64_t id, int64_t limit) {
    auto found =
        std::find_if(items.rbegin(), items.rend(), [&](const BagItem& i) { return i.id == id && i.limit == limit; });
    if (found != items.rend()) items.erase(std::next(found).base());
}

void removeExpired() {
    if (expiries.empty()) return;
    const int64_t now = BD::getServerTime();
    std::vector<Expiry> due;  // whoever hears of one may change the bag
    for (auto w = expiries.rbegin(); w != expiries.rend(); ++w)
        if (w->limit < now) due.push_back(*w);
    std::erase_if(expiries, [&](const Expiry& w) { return w.limit < now; });
    for (const Expiry& w : due) {  // two of a kind may run out at once
        std::erase_if(items, [&w](const BagItem& item) { return item.id == w.id && item.limit == w.limit; });
        Events::dispatch(BD::KEY::BAG_ITEM_REFRESH_TIMEOUT);
    }
}

void replaceAll(const Json& knapsack) {
    empty();
    SchedulerUtils::unschedule(sweepTimer);
    sweepTimer = SchedulerUtils::schedule([](double) { removeExpired(); }, 1);
    for (const Json& entry : knapsack)
        store(entry["id"].integer(), entry["num"].integer(), entry["limit"].integer(kNever), {});
    const auto held = [](int64_t id) { return double(BD::GetBackpackCountByItemId(id)); };
    PD::setPacket({.reviveCard = held(TM::ID_REVIVECARD),
                   .ticket = held(TM::ID_TICKET),
                   .bugle = held(TM::ID_CHATLABA),
                   .stepstone = held(TM::ID_STEPSTONE),
                   .awaken = held(TM::ID_AWAKEN)});
}

void applyPushed(const Json& entry) {
    const int64_t id = entry["itemId"].integer(), num = entry["itemNum"].integer();
    const int64_t limit = Json::parse(entry["extJson"].text())["expirationTime"].integer(kNever);
    removeEntry(id, limit);
    if (num > 0) store(id, num, limit, entry["serialNo"]);
    else mirrorMoney(id, 0);
}

void show(const Json& data, int number) {
    lastAppliedLoad = number;
    if (data["nowTime"].exists()) {  // told while the answer was on its way
        const int64_t least = data["nowTime"].integer() - Clock::seconds();
        clockOffset = std::clamp(clockOffset, least, least + PD::replyDelaySeconds());
    }
    replaceAll(data["knapsack"]);
    Events::dispatch(BD::KEY::BAG_ITEM_REFRESH_COUNT);
}

// What has no list changes nothing, and is asked for again: the purse may still be unknown.
void handleLoadReply(const Reply& reply, int number, bool awaited) {
    if (number <= lastAppliedLoad) return;
    if (reply.ok() && reply.data()["knapsack"].isList()) return show(reply.data(), number);
    if (awaited && !reply.ok()) TipMg::showTip(reply.message());
    SchedulerUtils::unschedule(reloadTimer);
    reloadTimer = SchedulerUtils::scheduleOnce(BD::scheduleReload, kRetrySeconds);
}

template <class Fits>
std::vector<BagItem> pick(Fits fits) {
    std::vector<BagItem> found;
    std::copy_if(items.begin(), items.end(), std::back_inserter(found), fits);
    return found;
}

bool isOneOf(const BagItem& item, const std::vector<int>& kinds) {
    const Item* config = item.config();
    return config && item.num > 0 && std::find(kinds.begin(), kinds.end(), config->itemTpye) != kinds.end();
}

std::string largestUnit(int64_t seconds) {
    const AM::DayTime left = AM::formatTime(double(seconds));
    if (left.days > 0) return std::to_string(left.days) + LG::day;
    if (left.hours > 0) return std::to_string(left.hours) + LG::hour;
    if (left.minutes > 0) return std::to_string(left.minutes) + "分钟";
    return std::to_string(left.seconds) + LG::second;
}

PD::ResetAtLogin login([] {
    empty();
    clockOffset = 0;
    lastAppliedLoad = lastRequestedLoad;
    SchedulerUtils::unschedule(std::exchange(reloadTimer, 0));
});
MainAssist::Service service("BagService", [] {
    registerHandlers({{Messages::GAME_PUSH_INVENTORY_CHG, BD::ResponsesUpdteItem, "背包道具变化推送"}});
});
MainAssist::OnGameConnected connected(kConnectOrder, BD::init);
}  // namespace

namespace BD {
const Item* BagItem::config() const { return GD::items[id]; }

void init() {
    empty();
    clockOffset = 0;
    reloadData();
}

void reloadData() {
    reqPackbackShow();
    rquestBackPackData();
}

void reqPackbackShow() {
    Machine::requestMsg("getPackbackShowIds", {}, [](const Reply& reply) {
        shownIds.clear();
        for (const Json& id : reply.data()) shownIds.insert(id.integer());
        if (shownIds.empty())
            for (const Item& item : GD::items.rows())
                if (item.fields["showInbag"].integer() == 1) shownIds.insert(item.id);
        if (!reply.ok()) TipMg::showTip(reply.message());
        Events::dispatch(KEY::BAG_ITEM_REFRESH_COUNT);
    });
}

// Who has gone on into a match meanwhile needs the cards and the money there, too.
void rquestBackPackData() {
    auto answered = [number = ++lastRequestedLoad](const Reply& reply) { handleLoadReply(reply, number, true); };
    Machine::requestMsg("backpack", {}, answered, {.forceCallBack = true});
}

void scheduleReload() {
    SchedulerUtils::unschedule(reloadTimer);
    reloadTimer = SchedulerUtils::scheduleOnce(
        [] {
            auto answered = [number = ++lastRequestedLoad](const Reply& reply) {
                handleLoadReply(reply, number, false);
            };
            Machine::requestMsg("backpack", {}, answered, {.withAnimi = false, .forceCallBack = true});
        },
        kReloadDelay);
}

int appliedLoads() { return lastAppliedLoad; }
int requestedLoads() { return lastRequestedLoad; }
void reloadIfOvertaken(int loadsBefore) {
    if (loadsBefore != lastAppliedLoad || lastRequestedLoad != lastAppliedLoad) scheduleReload();
}

void ResponsesUpdteItem(const Json& push) {
    for (const Json& entry : push["items"]) applyPushed(entry);
    reloadIfOvertaken(lastAppliedLoad);  // a load on its way may not know it
    Events::dispatch(KEY::BAG_ITEM_REFRESH_COUNT);
}

int64_t getServerTime() { return Clock::seconds() + clockOffset; }
void setServerTime(int64_t seconds) { clockOffset = seconds - Clock::seconds(); }

std::vector<BagItem> GetBackpackData(const std::vector<int>& kinds) {
    return pick([&](const BagItem& item) { return isOneOf(item, kinds); });
}
std::vector<BagItem> GetBackpackDataByType(const std::vector<int>& kinds, bool shown) {
    return pick([&](const BagItem& item) { return shownIds.contains(item.id) == shown && isOneOf(item, kinds); });
}
std::vector<BagItem> GetBackpackDataByItemId(int64_t id) {
    return pick([&](const BagItem& item) { return item.id == id; });
}
int64_t GetBackpackCountByItemId(int64_t id) {
    int64_t count = 0;
    for (const BagItem& item : items) count += item.id == id ? item.num : 0;
    return count;
}

bool ownsPermanently(int64_t id) {
    return std::ranges::any_of(items,
                               [id](const BagItem& item) { return item.id == id && item.num > 0 && item.limit < 0; });
}

std::optional<int64_t> Islimit(const BagItem& item) {
    if (item.limit <= 0) return {};
    return item.limit - getServerTime();
}
bool GetBackPackItemLimit() {
    return std::any_of(items.begin(), items.end(), [](const BagItem& item) {
        const int64_t left = Islimit(item).value_or(0);
        return left > 0 && left < kSoon;
    });
}

ReviveCards GetReviveCardInfo() {
    ReviveCards cards{.total = GetBackpackCountByItemId(TM::ID_REVIVECARD)};
    for (const BagItem& item : GetBackpackDataByItemId(kTimedReviveCard)) {
        cards.total += item.num;
        if (Islimit(item).value_or(0) > 0 && (!cards.expiring || item.limit < cards.expiring->limit))
            cards.expiring = item;
    }
    if (cards.expiring)
        cards.text = largestUnit(*Islimit(*cards.expiring)) + "后过期(" + std::to_string(cards.expiring->num) + ")";
    return cards;
}

void deductReviveCards(double count, int64_t timed) {
    if (const double others = count - double(timed); others > 0) PD::setReviveCard(-others, true);
}
}  // namespace BD
