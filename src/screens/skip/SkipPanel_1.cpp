// The loading screen before a match of ranked teams. It shows the players of all teams.

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/skip/RoomLoadingPanel.h"

namespace {
// `onRoomReady` swaps the player's team into this column, and `styleOf` and `show` rely on it for
// the colours and the direction of entry.
constexpr int kTeams = 3, kSeats = 5, kOwnColumn = 2;  // the middle column
constexpr int kGates = 4;
constexpr double kShownSeconds = 3, kGateSeconds = 7.0 / 60, kVersusFadeSeconds = 4.0 / 60, kEnterSeconds = 0.4,
                 kSeatInterval = 0.02, kOffScreen = 500;

struct CardStyle {
    const char* background;
    Color name, tier;
};
const CardStyle kSelf{"skip1_cellbg_me.png", {178, 131, 42}, {166, 110, 12}},
    kMate{"skip1_cellbg_mid.png", {79, 81, 147}, {79, 81, 147}},
    kRival{"skip1_cellbg_other.png", Color::hex(0x6B3A2A), Color::hex(0x6B3A2A)};

// Sorts the players of the room into one column per team, lets their cards fly in and starts the
// match after a fixed time. `onEnter` prepares the layout; `onRoomReady` does what needs the
// player list.
class SkipPanel_1 : public RoomLoadingPanel {
public:
    SkipPanel_1() : RoomLoadingPanel(fightMode_team) {}

    void onEnter() override {
        load("skip/skip1/skip1.csb");
        AM::fitBg(node("img_bg"));
        for (const auto& [bar, side] : {std::pair{"img_title", 1}, {"img_down", -1}}) {
            AM::setSizeRefresh(node(bar), 1);
            AM::setPos(node(bar), {0, double(side)});
        }
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // Hidden before the room is checked, because `onRoomReady` may run at once and fades these
        // two in.
        for (const char* versus : {"vs1", "vs2"}) node(versus)->setOpacity(0);
        // If the room isn't there yet, the panel stays at this point until `onRoomReady` is
        // called.
        if (ensureRoom()) onRoomReady();
    }

private:
    std::string speedField() const override { return "speedAnimiPath"; }

    void onRoomReady() override {
        // The gates slide to the places of their end nodes in about 0.12 seconds and then leave
        // the layout, so this can't be repeated on the same panel.
        for (int gate = 1; gate <= kGates; ++gate) {
            node("ac" + std::to_string(gate))
                ->run(Act::sequence(
                    {Act::moveTo(kGateSeconds, node("end_" + std::to_string(gate))->position()), Act::removeSelf()}));
        }
        for (const char* versus : {"vs1", "vs2"}) node(versus)->run(Act::fadeIn(kVersusFadeSeconds));
        std::vector<std::vector<Json>> teams(kTeams);
        int own = 0;
        for (const Json& player : PD::userList) {
            const int team = int(player["teamId"].integer());
            // Teams count from 1, the vector from 0. A team outside 1 to 3 has no column, and its
            // index would be out of range: team 0 would wrap around to the largest size_t.
            if (team < 1 || team > kTeams) continue;
            auto& seats = teams[size_t(team) - 1];
            seats.push_back(player);
            if (player["accid"].text() != PD::user.accid) continue;
            // Puts the player into seat 1, where the limit of `kSeats` can't cut him off: A, B, me
            // becomes me, B, A. Players who follow are added behind.
            std::swap(seats.front(), seats.back());
            own = team;
        }
        // If the player is in team 3, column 2 shows team 3 and column 3 shows team 2. If he isn't
        // in the list, column 2 stays empty, since `styleOf` would give its cards the colours of
        // his mates.
        if (own) std::swap(teams[size_t(own) - 1], teams[kOwnColumn - 1]);
        else teams[kOwnColumn - 1].clear();
        for (int column = 1; column <= kTeams; ++column) show(column, teams[size_t(column) - 1]);
        // The last seat is in place after 5 * 0.02 + 0.4 = 0.5 seconds, so the complete line-up
        // can be seen for about 2.5 seconds.
        after(kShownSeconds, [this] { gotoFight(); });
    }

    // The players enter one after the other, those of the player's own team from below.
    void show(int column, const std::vector<Json>& players) {
        const ByName team(node("bg_" + std::to_string(column)));
        for (int seat = 1; seat <= std::min(kSeats, int(players.size())); ++seat) {
            const Json& player = players[size_t(seat) - 1];
            auto place = team.node("Node_" + std::to_string(seat));
            Ref<Node> cell = Layouts::load("skip/skip1/player_cell.csb");
            fill(ByName(cell), player, column);
            const double startY = column == kOwnColumn ? -kOffScreen : Stage::size().height + kOffScreen;
            cell->setPosition({place->x(), startY});
            cell->run(Act::sequence({Act::wait(kSeatInterval * seat), Act::moveTo(kEnterSeconds, place->position())}));
            // The card becomes a sibling of its place node, because the positions above are in the
            // coordinates of that parent.
            place->parent()->addChild(cell);
        }
    }

    static const CardStyle& styleOf(int column, const std::string& accid) {
        if (column != kOwnColumn) return kRival;
        return accid == PD::user.accid ? kSelf : kMate;
    }

    static void fill(const ByName& cell, const Json& player, int column) {
        const TeamUser user(player);
        AM::PlayerCard card;
        card.nickname = user.nickname;
        card.headUrl = user.headUrl;
        card.picFrameId = user.picFrameId;
        card.tier = Rooms::tier(Rooms::ranked, user.rankId);
        AM::showPlayer(cell, card);
        cell.setText("tier", card.tier.name);
        const CardStyle& style = styleOf(column, user.accid);
        cell.setPicture("bg", style.background);
        cell.node<Text>("txt_nickname")->setColor(style.name);
        cell.node<Text>("tier")->setColor(style.tier);
    }
};

Panels::Entry entry("SkipPanel_1", [](const Json&) { return make<SkipPanel_1>(); });
}  // namespace
