// The tower's lobby, for a player who lost the connection in one of its rooms. The next match is one of the black hole.

#include "src/base/hub/TagMg.h"
#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/group/MatchingBar.h"
#include "src/screens/group/Rooms.h"

namespace {
// Swaps a start button and a search bar according to messages from the server. A tap on btn_start
// only sends the request; the bar opens and the button hides when the server's Matching message
// arrives. A cancel, an idle login or leaving the team brings the button back through stop(). When
// a room has been created, its message is handed to Rooms::enterMatch.
constexpr int kRankBoard = 6;

class TowerPanel : public BaseGame {
public:
    TowerPanel() {
        setName("TowerPanel");
        listen(TM::getID(Messages::Matching), [this](const Event& event) {
            if (!Rooms::readMessage(event)["isMatching"].flag()) return;
            PD::setMatchState(PD::MatchState::matching);
            bar_.open();
            setVisible("btn_start", false);
        });
        listen(TM::getID(Messages::CancleMatching), [this] { stop(); });
        // The match state stays untouched if no bar is running at the time of the login.
        listen(TM::getID(Messages::LoginIn), [this](const Event& event) {
            if (Rooms::isIdle(event) && bar_.isRunning()) stop();
        });
        // Unlike a cancel, leaving the team also shows a tip.
        listen(TM::getID(Messages::LeaveTeam), [this] {
            stop();
            TipMg::showTip(LG::matchCanceledTip);
        });
        listen(TM::getID(Messages::CreateRoom),
               [](const Event& event) { Rooms::enterMatch(Rooms::readMessage(event), fightMode_devour); });
    }

    void onEnter() override {
        PM.intoGroup = true;
        PM.fightMode = fightMode_devour;
        load("tower/tower.csb");
        AM::nodeAction(view(), 4);
        // The callback only sends the request to cancel. The button returns when the server's
        // CancleMatching message runs stop().
        bar_.build(node("matching"), 0, [] {
            Rooms::send(Messages::CancleMatching,
                        {{"rankId", Rooms::ownTier(Rooms::blackHole)}, {"gameModel", Rooms::blackHole.name}},
                        "[黑洞]取消匹配");
        });
        onTap("btn_close", [this] {
            Rooms::ignoreAwaitedMatch();
            close();
        });
        onTap("btn_help", [] {});
        onTap("btn_rank", [this] { Panels::open("RankPanel", {{"board", kRankBoard}}, this); });
        onTap("btn_start",
              [] { Rooms::send(Messages::Matching, Rooms::matchingFields(Rooms::blackHole), "[黑洞]发送匹配"); });
    }

private:
    // Undoes the three steps of the Matching message: state, bar and button. LeaveTeam and
    // CancleMatching call it without checking for a search, so it must also work when none is
    // running.
    void stop() {
        PD::setMatchState(PD::MatchState::idle);
        bar_.stop();
        setVisible("btn_start", true);
    }

    MatchingBar bar_;
};

Panels::Entry entry("TowerPanel", [](const Json&) { return make<TowerPanel>(); });
}  // namespace
