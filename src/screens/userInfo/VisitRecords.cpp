// Two windows: the visitors of a profile, and the players who have guarded its owner, whose hearts can be lit in return.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr double kTapGapSeconds = 0.5;

// One record of either list, since both replies are read with the same fields. The window of
// visitors doesn't use `lit`.
struct Visit {
    explicit Visit(const Json& record)
        : player(record),
          place(record["location"]["province"].text() + " " + record["location"]["city"].text()),
          secondsAgo(record["pastTimes"].number()),
          lit(record["is_light"].integer() == 1) {
        player.dressLv = int(record["dress_lv"].integer());
        // The stars are given as a text with a multiplication sign in front: 3 becomes "x3".
        player.tier = AM::Tier(int(record["danId"].integer()), "x" + std::to_string(record["danStar"].integer()));
    }
    AM::PlayerCard player;
    std::string place;
    double secondsAgo;
    bool lit;  // the viewer has lit this player's heart today
};

// Uses the largest unit that isn't 0 and drops the rest, so the units must stay ordered from days
// to seconds. A time of 2 hours and 5 minutes reads "2小时前"; if no unit is above 0, the text is
// "刚刚".
std::string timeAgo(double seconds) {
    using namespace LG::userinfoTip;
    const AM::DayTime time = AM::formatTime(seconds);
    for (const auto& [number, unit] : {std::pair{time.days, tianqian},
                                       {time.hours, xiaoshiqian},
                                       {time.minutes, fenzhongqian},
                                       {time.seconds, miaoqian}})
        if (number > 0) return std::to_string(number) + unit;
    return justNow;
}

void showVisit(const ByName& row, const Visit& visit) {
    AM::showPlayer(row, visit.player);
    row.setText("placeText", visit.place);
    // When province and city are both empty, only the space that joins them is left, and the label
    // is hidden.
    row.setVisible("placeText", visit.place != " ");
    row.setText("time", timeAgo(visit.secondsAgo));
}

std::vector<Visit> visitsIn(const Json& data) {
    std::vector<Visit> visits;
    for (const Json& record : data["list"]) visits.emplace_back(record);
    return visits;
}

class VistorRecrdPanel : public BaseGame {
public:
    explicit VistorRecrdPanel(const Json& para) : accid_(para["accid"].text(PD::user.accid)) {}
    void onEnter() override {
        load("userinfo/extra/myVisitor.csb");
        AM::nodeAction(node("bg"));
        onTap("close", [this] { close(); });
        visits_.build({.host = node("list"),
                       .layout = "userinfo/extra/visitorRow.csb",
                       .muted = true,
                       .emptyHint = node("empty")},
                      [](ListCell& cell, const Visit& visit) {
                          showVisit(cell, visit);
                          // The accid is copied into the handler, because `visit` is only a
                          // reference handed in while the cell is filled, and the tap comes later.
                          cell.onTap("reVisitBtn", [accid = visit.player.accid] { AM::openUserInfoPanel(accid); });
                      });
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            visits_.show(visitsIn(reply.data()));
            // The counters fall back to "0" when the reply lacks them.
            setText("text1", reply.data()["todayTimes"].text("0"));
            setText("text2", reply.data()["yesterdayTimes"].text("0"));
            setText("text3", reply.data()["totalTimes"].text("0"));
        };
        // From here on, `load` means this function and hides the method that loaded the layout
        // above. It serves both the first request and the one at the start of a new day, when the
        // counts for today and yesterday shift.
        auto load = [this, onReply] {
            loadWithRetry(this, [=, this] {
                Machine::requestMsg("visitor_record", {{"_accid", accid_}}, ifValid(this, onReply));
            });
        };
        listen(TM::NEW_DAY, load);
        load();
    }

private:
    const std::string accid_;
    ListOf<Visit> visits_;
};
Panels::Entry visitors("VistorRecrdPanel", [](const Json& para) { return make<VistorRecrdPanel>(para); });

// Lists the guards like the visitors, with a heart in each row. A tap sends a request, and only
// its successful reply changes the record and redraws the rows, so a heart doesn't look lit before
// the server has agreed.
class GuardRecrdPanel : public BaseGame {
public:
    explicit GuardRecrdPanel(const Json& para) : accid_(para["accid"].text(PD::user.accid)) {}
    void onEnter() override {
        load("userinfo/extra/protectRecord.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        guards_.build(
            {.host = node("list"), .layout = "userinfo/extra/guardRow.csb", .muted = true, .emptyHint = node("empty")},
            [this](ListCell& cell, const Visit& visit) {
                showVisit(cell, visit);
                cell.setVisible("lit", visit.lit);
                cell.setVisible("off", !visit.lit);
                // A lit heart takes no more taps. Since `lit` changes only with the reply, the
                // heart can still be tapped while a request is under way; the gap given to onTap
                // below holds back quick repeated taps.
                cell.node("heart")->setTouchEnabled(!visit.lit);
                cell.onTap(
                    "heart", [this, accid = visit.player.accid] { light(accid); }, kTapGapSeconds);
            });
        auto onReply = [this](const Reply& reply) {
            if (reply.ok()) guards_.show(visitsIn(reply.data()));
            else TipMg::showTip(reply.message());
        };
        auto load = [this, onReply] {
            loadWithRetry(this, [=, this] {
                Machine::requestMsg("guard_record", {{"_accid", accid_}}, ifValid(this, onReply));
            });
        };
        // Hearts are lit for a day, so the list is requested again when a new one begins.
        listen(TM::NEW_DAY, load);
        load();
    }

private:
    // Looks the row up by the player, because the list may have changed until the reply comes.
    void light(const std::string& accid) {
        // `accid` is copied, as the reply arrives after this method has returned.
        auto onReply = [this, accid](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // The loop doesn't stop at the first match, so if the player has several rows, they
            // are lit together. If the player is no longer in the list, nothing changes.
            for (Visit& visit : guards_.records())
                if (visit.player.accid == accid) visit.lit = true;
            guards_.refresh();
        };
        // Here the field names the player whose heart is lit, while in the request for the list it
        // names the owner of the profile.
        Machine::requestMsg("spot_guard", {{"_accid", accid}}, ifValid(this, onReply));
    }

    const std::string accid_;
    ListOf<Visit> guards_;
};
Panels::Entry guards("GuardRecrdPanel", [](const Json& para) { return make<GuardRecrdPanel>(para); });
}  // namespace
