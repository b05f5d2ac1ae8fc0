// The black hole's team room: eight seats, and players to invite. The owner of a team, or a player alone, starts the
// search. It opens over the lobby.

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/Team.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/devour/HoleMatching.h"
#include "src/screens/group/Candidates.h"
#include "src/screens/group/Seats.h"

namespace {
// Shows the team in its seats and starts or leaves the search for a match. Changes of the team
// arrive as events and changes of the search through `matching_`; both end in `showTeam`, which
// redraws the seats and chooses what stands in the place of the start button. Closing by the
// button goes through `leave`, which tells the server, while the events for a kick-out or another
// mode just close the panel.
constexpr int kPage = 1650013, kLeavePage = 1650014, kLobbyPage = 1650001, kListsPage = 1130002;
constexpr int kSeats = 8, kRankBoard = 3;
constexpr double kOnlineStateSeconds = 8, kReloadSeconds = 7;

class DevourMatchingPanel : public BaseGame {
public:
    DevourMatchingPanel() {
        setName("DevourMatchingPanel");
        // Without users there is no team to show, so the player's own is joined again before the
        // seats are drawn.
        listen(TM::UPDATE_TEAM_INFO, [this] {
            if (PD::teamInfo.users.empty()) Rooms::joinOwnTeam(Rooms::blackHole);
            showTeam();
        });
        listen(TM::UPDATE_TEAM_KICKOUT, [this] { close(); });
        listen(TM::UPDATE_REMOVE_USERINFO, [this](const Event& event) {
            // Closes unless the event carries the black hole's name.
            if (event.value.text() != Rooms::blackHole.name) close();
        });
    }

    void onEnter() override {
        load("devour/devour_matching.csb");
        AM::nodeAction(view(), 4);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // Must be built before `showTeam` below, which asks whether the search is running.
        matching_.build(this, {.onCanceled = [](const Json& message) { TipMg::showTip(cancelMessage(message)); },
                               .onChanged = [this] { showTeam(); }});
        wireShields(this, trackBlackHoleShield);
        onTap("btn_start", [this] { onStartTapped(); });
        AM::addSpine(node("btn_start"), kStartShine);
        onTap("btn_rank", [this] {
            Machine::trackPage(kLobbyPage, GPD::TYPE_CLICK, "200");
            Panels::open("RankPanel", {{"board", kRankBoard}}, this);
        });
        onTap("btn_close", [this] { onCloseTapped(); });
        candidates_.build(this, {.model = Rooms::blackHole,
                                 .recentLink = "devour_recent_list",
                                 .stateSeconds = kOnlineStateSeconds,
                                 .reloadSeconds = kReloadSeconds,
                                 .onTabTapped = [](bool friends) {
                                     Machine::trackPage(kListsPage, GPD::TYPE_CLICK, friends ? "5" : "6");
                                 }});
        Rooms::joinOwnTeam(Rooms::blackHole);
        showTeam();
        // Asks for the state of a team that the player was already in when the room opened.
        if (PD::teamInfo.isInTeam) Rooms::send(Messages::UpdateTeamUserState, "", "请求刷新房间状态");
    }

private:
    void showTeam() {
        // The listeners exist from the constructor on, so an event can come before `onEnter` has
        // loaded the layout.
        if (!view()) return;
        showSeats(this, Rooms::blackHole, kSeats);
        // At most one of the two is visible, and neither during a search.
        setVisible("btn_start", canStart() && !matching_.isRunning());
        setVisible("waits", !canStart() && !matching_.isRunning());
    }

    void onStartTapped() {
        // Stops here if the team isn't ready, before the tap is tracked.
        if (!checkTeamReady()) return;
        if (PD::teamInfo.isInTeam)
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "100" + std::to_string(PD::teamInfo.users.size()));
        matching_.startSearch();
    }

    void onCloseTapped() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "2");
        // Outside a team there is nothing to confirm. In a team, `leave` waits for the player's
        // consent.
        if (!PD::teamInfo.isInTeam) return leave();
        Machine::trackPage(kLeavePage, GPD::TYPE_SHOW, "1");
        confirmLeave(this, ifValid(this, [this] {
                         Machine::trackPage(kLeavePage, GPD::TYPE_CLICK, "1");
                         leave();
                     }));
    }
    // Sends the message before closing, and does so for a player without a team, too.
    void leave() {
        Rooms::send(Messages::LeaveTeam, {{"gameModel", Rooms::blackHole.name}, {"accid", PD::user.accid}},
                    "[黑洞]请求离开房间");
        close();
    }

    HoleMatching matching_;
    Candidates candidates_;
};

Panels::Entry entry("DevourMatchingPanel", [](const Json&) { return make<DevourMatchingPanel>(); });
}  // namespace
