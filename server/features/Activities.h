#pragma once
// The events of the activity centre. A feature declares its events where it answers their links. The centre lists those
// that run, and reports which have a red dot.
//
//     const CentreEvent wheel({.type = 16, .title = "霓裳转盘", .place = 20, .dots = wheelDots});
//
//     wheel.link(on, "wheel_draw", [](Call& call) {
//         Json& record = wheel.playerRecord(call); // of this player in this round
//         ...
//
// The calendar in Activities.cpp says in which weeks an event runs. Each such round has its own id, and every player
// begins it with an empty record. `account allEvents true` in a play script lets all events run.

#include <functional>
#include <string>

#include "server/Products.h"

struct CentreEventPara {
    int type = 0;                            // the game's number for this kind of event
    std::string title;                       // on the event's tab
    int place = 0;                           // position in the list, smallest first
    int fromDay = 1;                         // first day of login on which a new player sees the event
    std::function<Json(Call&)> extraFields;  // added to the event's entry in the list
    std::function<Json(Call&)> dots;         // returns a list of flags; the event has a red dot if one is true
    // Returns true if the centre doesn't list this round: the feature sends it to the player at login.
    std::function<bool(Call&)> isPersonal;
    // Called after a round in which the player took part, with their record of it. It pays what is left.
    std::function<void(Call&, const Json& record)> settle;
};

class CentreEvent {
public:
    explicit CentreEvent(CentreEventPara para);
    CentreEvent(const CentreEvent&) = delete;
    // The id of the current round. Between two rounds, the pause has an id, too.
    int64_t id(int64_t now) const;
    int64_t start(int64_t now) const;  // in milliseconds, like `end`
    int64_t end(int64_t now) const;
    int64_t roundStart(const Json& record) const;  // when the round began to which this record belongs
    // Returns true if the event runs for this player. False if the request names another round (`actId`).
    bool isRunning(Call& call) const;
    // Returns the player's record of the current round. Until the event has run for the player, the record has the flag
    // `closed`, and there is nothing to settle.
    Json& playerRecord(Call& call) const;
    Json entry(Call& call) const;  // its row in the centre's list
    // Registers a link of the event. Outside of a round, the link answers `endedReply()`.
    void link(Handlers& on, const std::string& name, std::function<Json(Call&)> answer) const;
    static Json endedReply();
    void addProduct(Product product) const;  // sells a product for money while the event runs
    const CentreEventPara& para() const { return para_; }

private:
    struct Weeks {
        int64_t first, last;
        bool open;  // whether the event runs in these weeks
    };
    Weeks weeks(int64_t now) const;
    bool isOpen(Call& call) const;
    CentreEventPara para_;
};

// A player's payments and expenses in a range of days.
struct Spending {
    int64_t paidYuan = 0, largestYuan = 0;  // the total of all payments, and the largest one
    int64_t spentDiamonds = 0;
};
// Stores the total of spent diamonds at the day's first call. Call this before charging diamonds in a match: the match
// may have begun yesterday, so that no other call has stored the total today.
void beginSpendingDay(Call& call);
Spending spendingBetween(Call& call, int64_t from, int64_t to);  // in milliseconds, from one midnight to another
