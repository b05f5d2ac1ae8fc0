/*
 * Loads four lists for the shop and the bag through one class, which handles overlapping requests,
 * retries and cancelling. Each Catalogue object pairs a request name with a function that stores
 * the reply in PD, turning seconds left into expiry times where rows expire. Login parts start
 * three of the lists without a callback, and a reset at login cancels all four. The gift history
 * stands apart: it is asked for once and goes straight to its callback.
 */
#include "src/features/shop/Catalogues.h"

#include "src/base/hub/SchedulerUtils.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/MainAssistCountdowns.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/State.h"
#include "src/player/User.h"

namespace {
constexpr double kRetrySeconds = 2;
constexpr int kNotForSale = 3;

// A list from the server. Repeats the request until it succeeds, then calls all callbacks. A new login cancels it.
class Catalogue {
public:
    Catalogue(const char* link, void (*store)(const Json& data)) : link_(link), store_(store) {}

    // A second call while a request is running sends another one and makes the first reply stale.
    // With requests 1 and 2, reply 1 is dropped and reply 2 answers the callbacks of both calls.
    void load(std::function<void()> callback) {
        // Must be read before the callback is moved away.
        const bool showsOverlay = bool(callback);
        if (showsOverlay) waiting_.push_back(std::move(callback));
        request(showsOverlay);
    }
    void cancel() {
        // The reply to a request that is still running now carries an old number, so it is neither
        // stored nor retried.
        ++lastRequest_;
        waiting_.clear();
        SchedulerUtils::unschedule(retryTimer_);
    }

private:
    // Only the first try shows the loading overlay: an outage must not lock the screen.
    void request(bool showsOverlay) {
        // A waiting retry would otherwise send a second request after this one and make its reply
        // stale.
        SchedulerUtils::unschedule(retryTimer_);
        // Capturing `this` needs a catalogue that outlives its requests and timers; those below
        // have static lifetime.
        auto onReply = [this, number = ++lastRequest_](const Reply& reply) {
            if (number != lastRequest_) return;  // a newer request has been sent
            if (!reply.ok()) {
                retryTimer_ = SchedulerUtils::scheduleOnce([this] { request(false); }, kRetrySeconds);
                return;
            }
            store_(reply.data());
            // The list is emptied before the first call, so a callback may call load again without
            // changing the vector that this loop walks through. The data is already stored at this
            // point.
            for (auto& callback : std::exchange(waiting_, {})) callback();
        };
        Machine::requestMsg(link_, {}, onReply, {.withAnimi = showsOverlay, .forceCallBack = true});
    }

    const char* link_;
    void (*store_)(const Json&);
    std::vector<std::function<void()>> waiting_;
    int lastRequest_ = 0, retryTimer_ = 0;
};

// Returns the rows with their expiry time in `endTime`. The field `secondsLeft` holds the seconds that are left. Leaves
// out rows that are not objects.
std::vector<Json> withEndTimes(const Json& list, const char* secondsLeft) {
    std::vector<Json> rows;
    for (Json row : list)
        if (row.isObject()) rows.push_back(row.set("endTime", PD::deadlineIn(row[secondsLeft].integer())));
    return rows;
}

Catalogue frames("headBoxList", [](const Json& data) { PD::headBoxData = withEndTimes(data["list"], "surplus_time"); });
Catalogue avatars("head_portrait_list", [](const Json& data) {
    // Keeps the other fields of the reply beside the list, which is then replaced by rows with
    // expiry times.
    PD::headListData = PD::given::object(data);
    PD::headListData.set("list", withEndTimes(data["list"], "validity"));
});
Catalogue gifts("giftList", [](const Json& data) {
    PD::giftData.clear();
    for (const Json& gift : data["list"])
        if (gift["costType"].integer() != kNotForSale) PD::giftData.push_back(gift);
});

Catalogue bagGifts("git_packet", [](const Json& data) {
    PD::bagGiftData = withEndTimes(data["list"], "surplus_time");
    MainAssist::checkBagGiftLeftTime();
});

// Cancels before clearing, so that a late reply for the previous login can't fill the lists again.
PD::ResetAtLogin resetState([] {
    for (Catalogue* catalogue : {&frames, &avatars, &gifts, &bagGifts}) catalogue->cancel();
    PD::headBoxData.clear();
    PD::headListData = {};
    PD::giftData.clear();
});
PD::LoginPart parts[] = {{"headBoxList", [](const Json&) { AM::getHeadBoxList(); }},
                         {"head_portrait_list", [](const Json&) { AM::getHeadList(); }},
                         {"giftList", [](const Json&) { AM::getGiftList(); }}};
}  // namespace

namespace AM {
void getHeadBoxList(std::function<void()> callback) { frames.load(std::move(callback)); }
void getHeadList(std::function<void()> callback) { avatars.load(std::move(callback)); }
void getGiftList(std::function<void()> callback) { gifts.load(std::move(callback)); }
void getBagGiftList(std::function<void()> callback) { bagGifts.load(std::move(callback)); }

// An empty `accid` stands for the player's own. A failure shows a tip and doesn't call `callback`;
// on success `type` is handed back, so one callback can serve both lists.
void getGiftHistory(Gifts type, GiftHistory callback, const std::string& accid) {
    const Json params{{"type", int(type)}, {"_accid", accid.empty() ? PD::user.accid : accid}};
    Machine::requestMsg("giftHistory", params, [type, callback = std::move(callback)](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        callback(type, reply.data()["list"]);
    });
}
}  // namespace AM
