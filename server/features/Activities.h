#pragma once
// What runs in the activity centre. A feature adds its own activities where it answers their links; the centre lists
// them, and tells which have a red dot.
//
//     CentreEvent wheel({.type = 16, .title = "霓裳转盘", .place = 20, .dots = [](Call& call) { return Json::list({free(call)}); }});
//
//     wheel.link(on, "wheel_draw", [](Call& call) {
//         Json& mine = wheel.record(call);  // of this player in this round
//
// An event comes round again and again, as the calendar in Activities.cpp says: each round has an id of its own, and
// everybody begins it with an empty record. `account allEvents true` in a play script lets all of them run.

#include <functional>
#include <string>

#include "server/Products.h"

struct CentreEventPara {
    int type = 0;       // by the game's numbers
    std::string title;  // on its tab
    int place = 0;      // in the list, the smallest first
    int fromDay = 1;    // of login: newcomers meet one after the other, and none that costs money on the first day
    std::function<Json(Call&)> extraFields;  // further fields of its entry
    std::function<Json(Call&)> dots;         // a list of flags: what waits for the player in it
    std::function<bool(Call&)>
        isPersonal;  // this round isn't in the list: the feature tells it at login, as the player's own
    std::function<void(Call&, const Json& record)>
        settle;  // a round that the player took part in is over: what is left of it
};

class CentreEvent {
public:
    explicit CentreEvent(CentreEventPara para);
    CentreEvent(const CentreEvent&) = delete;
    // Of the running round, or of the weeks without it.
    int64_t id(int64_t now) const;
    int64_t start(int64_t now) const;  // milliseconds
    int64_t end(int64_t now) const;
    int64_t roundStart(const Json& record) const;  // when the round of this record began
    bool isRunning(Call& call) const;              // and the call doesn't speak of another round (`actId`)
    Json& playerRecord(Call& call) const;  // `closed` until it has run for this player: there is nothing to settle
    Json entry(Call& call) const;
    // A link of the event's: once it is over, all its links say so.
    void link(const Handlers& on, const std::string& name, std::function<Json(Call&)> answer) const;
    static Json endedReply();
    void sell(Product product) const;  // for money, as long as it runs
    const CentreEventPara& para() const { return para_; }

private:
    struct Weeks {
        int64_t first, last;
        bool open;
    };
    Weeks weeks(int64_t now) const;
    bool isOpen(Call& call) const;
    CentreEventPara para_;
};

// A flag of the record that all red dots of activities come in, under its key there.
struct CentreRedDot {
    CentreRedDot(const char* key, std::function<Json(Call&)> flags);
};
// Further fields of the reply in which they come.
struct CentreRedDotsPart {
    CentreRedDotsPart(const char* field, std::function<Json(Call&)> value);
};

// What the player has paid, in yuan, and spent, in diamonds, from one midnight to another.
struct Spending {
    int64_t paidYuan = 0, largestYuan = 0;  // all of it, and the largest payment
    int64_t spentDiamonds = 0;
};
void snapshotSpending(Call& call);  // before a payment in a match, which may have begun yesterday
Spending spendingBetween(Call& call, int64_t from, int64_t to);  // milliseconds
