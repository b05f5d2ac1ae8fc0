/*
 * Keeps the player's items in one list that full loads replace and pushes change entry by entry.
 * Both ways end in store(), which drops unknown and expired items, updates the shown money and
 * notes when the entry expires; a timer then sweeps out what is due each second. Loads are
 * numbered, so that a late reply can't overwrite a newer bag, and a change that crosses a load
 * leads to another load. The clock must be set before entries are stored, because store() compares
 * their limits with it. Screens read the list through the query functions and refresh on the two
 * events.
 */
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
constexpr int kConnectOrder = 10;  // position among the functions that run after connecting
constexpr int64_t kNever = -1, kSoonSeconds = 12 * 3600;
constexpr double kReloadDelay = 1, kRetrySeconds = 5;

struct Expiry {  // of the bag entry with this id and limit; may outlive it
    int64_t id, limit;
};

// In order of arrival: a full load keeps the server's order, and a pushed entry goes to the end.
std::vector<BagItem> items;
std::vector<Expiry> expiries;
std::set<int64_t> shownIds;
// What is added to Clock::seconds() to get the server's time; negative if the local clock is
// ahead.
int64_t clockOffset = 0;
int sweepTimer = 0;
// Numbers of full loads. An older load that arrives late is ignored.
int lastRequestedLoad = 0, lastAppliedLoad = 0;
int reloadTimer = 0;  // delays a reload, so that several causes lead to one

void empty() {
    items.clear();
    expiries.clear();
}

// Updates the money that the header shows.
void mirrorMoney(int64_t id, int64_t num) {
    // This sets the amount and doesn't add to it, so the entry stored last for a money id decides
    // what is shown.
    if (id == TM::ID_DIAMOND) PD::setDiamond(double(num));
    if (id == TM::ID_GOLD) PD::setCoin(double(num));
}

void watchExpiry(const BagItem& item) {
    auto isSame = [&](const Expiry& expiry) { return expiry.id == item.id && expiry.limit == item.limit; };
    // Each pair of id and limit is watched once, so two equal entries lead to a single timeout
    // event. Limits of 0 or less are not watched.
    if (item.limit > 0 && std::none_of(expiries.begin(), expiries.end(), isSame))
        expiries.push_back({item.id, item.limit});
}

void store(int64_t id, int64_t num, int64_t limit, const Json& serialNo) {
    if (!GD::items[id]) return AM::printLog(id, "addCacheItemData 道具id配置不存在，id = ");
    // At server time 1000 a limit of 1000 is refused and 1001 is kept. The usual -1 passes,
    // because negative limits never expire.
    if (limit >= 0 && limit <= BD::getServerTime()) return;
    items.push_back({id, std::max<int64_t>(0, num), limit, serialNo});
    mirrorMoney(id, items.back().num);
    watchExpiry(items.back());
}

// Removes only the last entry that matches. The base of a reverse iterator lies one place behind
// its element, so for a match at index 1 the base of `last` is 2, and the base of the next one is
// 1, the element itself.
void removeEntry(int64_t id, int64_t limit) {
    auto last = std::find_if(items.rbegin(), items.rend(),
                             [&](const BagItem& item) { return item.id == id && item.limit == limit; });
    if (last != items.rend()) items.erase(std::next(last).base());
}

void removeExpired() {
    if (expiries.empty()) return;
    const int64_t now = BD::getServerTime();
    std::vector<Expiry> due;  // collected first, because listeners of the event may change the bag
    for (auto expiry = expiries.rbegin(); expiry != expiries.rend(); ++expiry)
        if (expiry->limit < now) due.push_back(*expiry);
    // The due pairs leave the list before the first event goes out, so a listener may store items
    // and add new expiries without disturbing the loop below, which runs over its own copy.
    std::erase_if(expiries, [&](const Expiry& expiry) { return expiry.limit < now; });
    for (const Expiry& expiry : due) {  // the bag may hold an item twice with the same limit
        std::erase_if(items,
                      [&expiry](const BagItem& item) { return item.id == expiry.id && item.limit == expiry.limit; });
        // Sent for each due pair, even if a push has already removed the entry, because
        // removeEntry() doesn't touch `expiries`.
        Events::dispatch(BD::KEY::BAG_ITEM_REFRESH_TIMEOUT);
    }
}

void replaceAll(const Json& knapsack) {
    empty();
    // Cancels the sweep of the previous load, so that only one runs however often the bag is
    // loaded.
    SchedulerUtils::unschedule(sweepTimer);
    sweepTimer = SchedulerUtils::schedule([](double) { removeExpired(); }, 1);
    for (const Json& entry : knapsack)
        store(entry["id"].integer(), entry["num"].integer(), entry["limit"].integer(kNever), {});
    const auto countOf = [](int64_t id) { return double(BD::GetBackpackCountByItemId(id)); };
    // The counts are sums over the whole bag, so this has to wait until all entries are stored.
    PD::setPacket({.reviveCard = countOf(TM::ID_REVIVECARD),
                   .ticket = countOf(TM::ID_TICKET),
                   .bugle = countOf(TM::ID_CHATLABA),
                   .stepstone = countOf(TM::ID_STEPSTONE),
                   .awaken = countOf(TM::ID_AWAKEN)});
}

// itemNum is the new number of the entry, not a difference: the old entry with the same id and
// limit is removed and a new one is stored. With 0 nothing is stored, so money must be set to 0
// here. The limit is inside extJson, which is JSON within a text.
void applyPushed(const Json& entry) {
    const int64_t id = entry["itemId"].integer(), num = entry["itemNum"].integer();
    const int64_t limit = Json::parse(entry["extJson"].text())["expirationTime"].integer(kNever);
    removeEntry(id, limit);
    if (num > 0) store(id, num, limit, entry["serialNo"]);
    else mirrorMoney(id, 0);
}

void applyLoad(const Json& data, int number) {
    lastAppliedLoad = number;
    if (data["nowTime"].exists()) {  // the server read its clock at some moment between request and reply
        // The server's clock has gone on since it was read, by at most the reply delay. With
        // nowTime 1000, a local clock of 990 and a delay of 4 seconds, the offset must lie between
        // 10 and 14: an old offset of 12 stays, 0 becomes 10, and 20 becomes 14. An offset that
        // still fits thus doesn't jump with each load.
        const int64_t minOffset = data["nowTime"].integer() - Clock::seconds();
        clockOffset = std::clamp(clockOffset, minOffset, minOffset + PD::replyDelaySeconds());
    }
    replaceAll(data["knapsack"]);
    Events::dispatch(BD::KEY::BAG_ITEM_REFRESH_COUNT);
}

// A reply without a list changes nothing. The bag is then loaded again, because the game may not know the player's
// money yet.
void handleLoadReply(const Reply& reply, int number, bool withToast) {
    if (number <= lastAppliedLoad) return;
    if (reply.ok() && reply.data()["knapsack"].isList()) return applyLoad(reply.data(), number);
    if (withToast && !reply.ok()) TipMg::showTip(reply.message());
    SchedulerUtils::unschedule(reloadTimer);
    // scheduleReload() adds its own delay, so the next request goes out after 5 + 1 = 6 seconds,
    // without overlay or toast. Any earlier call of scheduleReload() replaces this wait, because
    // both use reloadTimer.
    reloadTimer = SchedulerUtils::scheduleOnce(BD::scheduleReload, kRetrySeconds);
}

// `isVisible`: with the loading overlay, and a toast after a failure. Calls back in every scene state, because the
// player needs the revive cards and the money in a match, too.
void requestLoad(bool isVisible) {
    auto onReply = [number = ++lastRequestedLoad, isVisible](const Reply& reply) {
        handleLoadReply(reply, number, isVisible);
    };
    Machine::requestMsg("backpack", {}, onReply, {.withAnimi = isVisible, .forceCallBack = true});
}

template <class Predicate>
std::vector<BagItem> itemsWhere(Predicate predicate) {
    std::vector<BagItem> found;
    std::copy_if(items.begin(), items.end(), std::back_inserter(found), predicate);
    return found;
}

// Entries with a count of 0 stay in the bag after a full load, but are not offered to the screens
// that ask by kind.
bool isOneOf(const BagItem& item, const std::vector<int>& kinds) {
    const Item* config = item.config();
    return config && item.num > 0 && std::find(kinds.begin(), kinds.end(), config->itemTpye) != kinds.end();
}

// Smaller units are cut off, not rounded: 1 day and 23 hours give one day.
std::string largestUnit(int64_t seconds) {
    const AM::DayTime left = AM::formatTime(double(seconds));
    if (left.days > 0) return std::to_string(left.days) + LG::day;
    if (left.hours > 0) return std::to_string(left.hours) + LG::hour;
    if (left.minutes > 0) return std::to_string(left.minutes) + "分钟";
    return std::to_string(left.seconds) + LG::second;
}

PD::ResetAtLogin resetState([] {
    empty();
    clockOffset = 0;
    // Counts every load requested so far as applied, so that replies still on their way for the
    // previous login are ignored.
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
        // After a failure or an empty list, the design table decides what the backpack shows.
        if (shownIds.empty())
            for (const Item& item : GD::items.rows())
                if (item.fields["showInbag"].integer() == 1) shownIds.insert(item.id);
        if (!reply.ok()) TipMg::showTip(reply.message());
        Events::dispatch(KEY::BAG_ITEM_REFRESH_COUNT);
    });
}

void rquestBackPackData() { requestLoad(true); }

// Each call starts the wait anew: calls at 0 and 0.5 seconds lead to one load at 1.5 seconds.
void scheduleReload() {
    SchedulerUtils::unschedule(reloadTimer);
    reloadTimer = SchedulerUtils::scheduleOnce([] { requestLoad(false); }, kReloadDelay);
}

int appliedLoads() { return lastAppliedLoad; }
int requestedLoads() { return lastRequestedLoad; }
void reloadIfOvertaken(int loadsBefore) {
    // The first condition finds a load applied since the request, the second one that is still
    // out. With `loadsBefore` 4, a reload follows if load 5 was applied or requested; if both
    // numbers are still 4, nothing happens. A failed load keeps the numbers apart until a later
    // one succeeds.
    if (loadsBefore != lastAppliedLoad || lastRequestedLoad != lastAppliedLoad) scheduleReload();
}

void ResponsesUpdteItem(const Json& push) {
    for (const Json& entry : push["items"]) applyPushed(entry);
    reloadIfOvertaken(lastAppliedLoad);  // a load on its way may lack these changes
    Events::dispatch(KEY::BAG_ITEM_REFRESH_COUNT);
}

int64_t getServerTime() { return Clock::seconds() + clockOffset; }
// Holds until the next full load with a nowTime, which moves the offset into its own range.
void setServerTime(int64_t seconds) { clockOffset = seconds - Clock::seconds(); }

std::vector<BagItem> GetBackpackData(const std::vector<int>& kinds) {
    return itemsWhere([&](const BagItem& item) { return isOneOf(item, kinds); });
}
std::vector<BagItem> GetBackpackDataByType(const std::vector<int>& kinds, bool shown) {
    return itemsWhere([&](const BagItem& item) { return shownIds.contains(item.id) == shown && isOneOf(item, kinds); });
}
std::vector<BagItem> GetBackpackDataByItemId(int64_t id) {
    return itemsWhere([&](const BagItem& item) { return item.id == id; });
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
        // Permanent entries count as 0 seconds left and so fail the first test. The upper bound is
        // 43200 seconds, which itself no longer counts as soon.
        const int64_t left = Islimit(item).value_or(0);
        return left > 0 && left < kSoonSeconds;
    });
}

// With 2 permanent cards, 3 that expire in a day and 4 that expire in two, the total is 9, but the
// text names only the 3 that expire first.
ReviveCards GetReviveCardInfo() {
    ReviveCards cards{.total = GetBackpackCountByItemId(TM::ID_REVIVECARD)};
    for (const BagItem& item : GetBackpackDataByItemId(TM::ID_TIMED_REVIVECARD)) {
        cards.total += item.num;
        if (Islimit(item).value_or(0) > 0 && (!cards.expiring || item.limit < cards.expiring->limit))
            cards.expiring = item;
    }
    // `expiring` is set only for an entry with time left, so Islimit() has a value here.
    if (cards.expiring)
        cards.text = largestUnit(*Islimit(*cards.expiring)) + "后过期(" + std::to_string(cards.expiring->num) + ")";
    return cards;
}

void deductReviveCards(double count, int64_t timedCards) {
    // For 5 used cards of which 3 were timed, 2 are subtracted here. If timed cards covered them
    // all, nothing changes.
    if (const double permanentCards = count - double(timedCards); permanentCards > 0)
        PD::setReviveCard(-permanentCards, true);
}
}  // namespace BD
