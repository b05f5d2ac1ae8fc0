// The results of the black hole mode: the three heaviest snakes, then the list of all players, with the stars that the
// player's place has brought.

#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/devour/EscapePenalty.h"
#include "src/screens/finish/RoomResults.h"
#include "src/screens/finish/Texts.h"

namespace {
// Page ids for the usage reports. The podium page is reported as shown in onEnter() and the list
// page in showList(), and leave() reports its taps under the list page.
constexpr int kPodiumPage = 1650008, kListPage = 1650015;
// showList() multiplies `kRowHeight` by a number of rows to get a scroll offset, so it has to stay
// equal to the distance from one row to the next in the list.
constexpr double kWinnerDelay = 0.6, kFirstScoreDelay = 0.5, kScoreInterval = 0.5, kToastDelaySeconds = 0.5,
                 kRowHeight = 76;
constexpr Color kOwnTextColor{191, 94, 0}, kTextColor;

// One row of the results, parsed once in the constructor of the panel. The podium, the list and
// the player's own block read from it.
struct Entry {
    Entry(const Json& row, int index)
        : card(row),
          index(index),
          weight(row["weight"]),
          extra(row["extraInfo"]),
          skin(row["skinId"].integer()),
          kill(row["kill"].integer()),
          stars(row["addStar"].integer()),
          mvpStars(row["mvpStar"].integer()),
          dressStars(row["dressStar"].integer()),
          mvp(row["mvpStar"].exists()),
          unpaid(row["unpaid"].flag()),
          time(row["startTime"].text() + " " + LG::finishData::time + row["gameTime"].text()),
          rank(row["newSeason"]["rankId"].integer()),
          rankStars(row["newSeason"]["star"].integer()) {}
    AM::PlayerCard card;
    int index;  // also the place, counted from 1
    // Kept as Json because they are handed on unparsed: `weight` to AM::fmWeight(), `extra` to the
    // podium. fill() also reads the picture frame from `extra`.
    Json weight, extra;
    int64_t skin, kill;
    int64_t stars, mvpStars, dressStars;  // `stars` includes the other two
    // `mvp` tells whether the row has the field "mvpStar" at all, so a row with "mvpStar": 0 still
    // counts as MVP.
    bool mvp, unpaid;
    std::string time;
    // `rank` is the key of a row in GD::hd_rank. `rankStars` is the progress within that rank.
    int64_t rank, rankStars;
};

// Shows two pages one after the other: onEnter() opens the podium, whose callback runs showList().
// Both pages read `entries_` and `own_`, which the constructor fills and which don't change
// afterwards.
class FinishPanel11 : public RoomResults {
public:
    // Back in the lobby, `backTeam_` opens the team's room. If the player still has to practise, this also keeps the
    // lobby from starting the practice at once.
    explicit FinishPanel11(const Json& finish) : backTeam_(PD::teamInfo.isInTeam || !PD::getIsGuided_hd() ? 1 : 0) {
        // The place isn't read from the row but follows from the order of "data": the size is
        // taken before the row is added, so the first row gets 0 + 1 = 1. The server's order
        // therefore decides the podium and the places shown.
        for (const Json& row : finish["data"]) entries_.emplace_back(row, int(entries_.size()) + 1);
        for (const Entry& entry : entries_) {
            // This is a copy. If no row has the player's account id, `own_` stays empty, and code
            // that uses it has to check that first.
            if (entry.card.accid == PD::user.accid) own_ = entry;
        }
    }

    void onEnter() override {
        Machine::trackPage(kPodiumPage, GPD::TYPE_SHOW);
        AM::playSound("sound/chuxian.mp3");
        AM::playMusicWhileOpen(this, "blackhole");
        std::vector<Winner> winners;
        // The podium takes fewer winners if there are fewer than three rows, and none if "data" is
        // empty.
        for (size_t i = 0; i < std::min<size_t>(3, entries_.size()); ++i) {
            const Entry& entry = entries_[i];
            Winner& winner = winners.emplace_back(
                Json{{"accid", entry.card.accid}, {"nickname", entry.card.nickname}, {"headUrl", entry.card.headUrl}},
                entry.extra);
            winner.skin = entry.skin;
            winner.line = LG::finishData::finish11tip + AM::fmWeight(entry.weight);
        }
        showPodium("finish/finish11/resoult11_1.csb", winners, [this] { showList(); });
        if (own_ && own_->index == 1)
            view()->run(
                Act::sequence({Act::wait(kWinnerDelay), Act::call([] { AM::playSound("sound/fight/first.mp3"); })}));
        leaveTeamLater();
    }

private:
    // leave() sends this same message when the player chooses to leave the team.
    Json leaveParams() const override {
        return {{"accid", PD::user.accid}, {"gameModel", PD::form_team_model::devour}};
    }

    void showList() {
        Machine::trackPage(kListPage, GPD::TYPE_SHOW);
        load("finish/finish11/resoult11_2.csb");
        AM::fitBg(node("space"));
        // Both buttons go to the lobby. The close button also takes the player out of the team,
        // the back button doesn't.
        onTap("btn_close", [this] { leave(true); });
        onTap("btn_back", [this] { leave(false); });
        showPenalty();
        onTap("btn_reduce", [this] { reducePenalty(); });
        rows_.build({.host = node("list"), .layout = "finish/finish11/playerCell_11.csb", .gap = {0, 5}, .muted = true},
                    [](ListCell& cell, const Entry& entry) { fill(cell, entry); });
        rows_.list()->table().setBounce(false);
        rows_.show(entries_);
        // showOwn() reads `own_` without a check, so this return has to stay before it.
        if (!own_) return;
        // Scrolls until the player's row is the lowest visible one.
        ScrollView& table = rows_.list()->table();
        // Offset 0 shows the end of the list. With 10 players and the player in place 4, the
        // offset is -76 * (10 - 4) = -456. If the list can't scroll that far, the larger
        // minOffset() wins and the list stops at its top.
        table.setOffset({0, std::max(table.minOffset().y, -kRowHeight * double(int(entries_.size()) - own_->index))});
        showOwn();
    }

    // Fills the block about the player beside the list. Needs `own_` to be set.
    void showOwn() {
        setText("text_place", AM::formatText("d%sm", {own_->index}));
        setText("text_time", own_->time);
        if (own_->unpaid) setText("text_prize", LG::finishData::unpaid);
        AM::showProgressSnake({.parent = node("snake"),
                               .line =
                                   [](double x) {
                                       // A point of the circle for a given x: at x = 250 it is 514
                                       // + 142 = 656. The path runs from x = 110, where y is about
                                       // 538, to x = 264, just past the middle. `max` keeps the
                                       // root from getting a negative number if x lies outside the
                                       // circle.
                                       return kHole.y +
                                              std::sqrt(std::max(0.0, kOrbit * kOrbit - (x - kHole.x) * (x - kHole.x)));
                                   },
                               .from = kHole.x - 140,
                               .to = kHole.x + 14});
        using namespace LG::finishData;
        showScore(1, score, own_->stars);
        // The stars for the place aren't sent separately, so they are what remains of the total.
        // With 12 stars in total, 3 for the MVP and 2 for the dress, this row shows 7.
        showScore(2, AM::formatText(placeScore, {own_->index}), own_->stars - own_->mvpStars - own_->dressStars);
        showScore(3, dressScore, own_->dressStars);
        setVisible("score_4", own_->mvp);
        if (own_->mvp) showScore(4, mvpScore, own_->mvpStars);

        // Null if the table has no such rank. The season block is then hidden and the rest is
        // skipped.
        const PlainRow* rank = GD::hd_rank[own_->rank];
        setVisible("season", rank);
        if (!rank) return;
        setPicture("img_dw", "dw_" + (*rank)["icon"].text() + ".png");
        setText("text_dw", (*rank)["name"].text());
        const double full = (*rank)["star"].number();
        setText("text_star", std::to_string(own_->rankStars) + "/" + (*rank)["star"].text());
        // The check avoids a division by zero for a rank that has no number of stars to reach.
        if (full > 0) node<Bar>("bar")->animateTo(AM::percent(double(own_->rankStars), full), 1);
    }

    // `number` chooses the nodes, such as "score_2/text", and also the moment when the row
    // appears.
    void showScore(int number, const std::string& words, int64_t stars) {
        const std::string name = "score_" + std::to_string(number);
        setText(name + "/text", words);
        setText(name + "/stars", "+" + std::to_string(stars));
        auto row = node(name);
        row->setOpacity(0);
        // The rows appear one by one: row 1 after 0.5 s, row 2 after 1 s, row 4 after 2 s. The
        // callback holds a plain pointer, because it runs as an action of that same row.
        row->run(
            Act::sequence({Act::wait(kFirstScoreDelay + kScoreInterval * (number - 1)), Act::call([row = row.get()] {
                               AM::playSound("sound/dld/dld_guang.mp3");
                               AM::addSpine(row, "spine/dld/dld_jiesuan1", {.loop = false, .autoRemove = true});
                           }),
                           Act::fadeIn(0.2)}));
    }

    // Sets the picture and the colors in both cases, own row or not, so a cell that is filled
    // again keeps nothing from its former entry.
    static void fill(ListCell& cell, const Entry& entry) {
        const bool own = entry.card.accid == PD::user.accid;
        cell.setPicture("bg", own ? "sated/row-own" : "sated/row");
        AM::showBoardRank(cell, entry.index);
        cell.node<Text>("txt_rank")->setColor(own ? kOwnTextColor : kTextColor);
        // Works on a copy, because the account id of a computer player is cleared for the head
        // picture while the entry must keep its own.
        AM::PlayerCard card = entry.card;
        if (card.accid == kComputerAccount) card.accid.clear();
        card.picFrameId = entry.extra["picFrameId"].integer();
        AM::showHead(cell.node("head"), card);
        cell.setVisible("mvp", entry.mvp);
        auto setCellText = [&](const char* name, const std::string& words) {
            cell.setText(name, words);
            cell.node<Text>(name)->setColor(own ? kOwnTextColor : kTextColor);
        };
        setCellText("text_name", AM::fmtStrByte(entry.card.nickname));
        setCellText("text_weight", AM::fmWeight(entry.weight));
        setCellText("text_kill", std::to_string(entry.kill));
        setCellText("text_star", std::to_string(entry.stars));
    }

    // If the player has been punished for leaving a match early, an ad takes back a part of it.
    void showPenalty() {
        // Called again after a part of the penalty has been restored, so the button disappears
        // once nothing is left of it.
        const bool due = PD::devourPenalty > 0;
        setVisible("btn_reduce", due);
        if (due) AM::preloadAd(TM::AD_VIDJSFB);
    }

    void reducePenalty() {
        // A finished ad restores a part of the penalty. Otherwise the reason is shown as a toast,
        // and its text is copied because the toast comes after this reply has been handled.
        auto onAdEnded = [this](const Reply& reply) {
            if (reply.done()) EscapePenalty::restore(this, [this] { showPenalty(); });
            else after(kToastDelaySeconds, [reason = reply.message()] { TipMg::showTip(reason); });
        };
        Machine::requestMsg("AD", {{"gameType", TM::AD_VIDJSFB}}, ifValid(this, onAdEnded));
    }

    void leave(bool leavesTeam) {
        Machine::trackPage(kListPage, GPD::TYPE_CLICK, leavesTeam ? "1" : "2");
        // The callback captures values and not `this`, since it runs during the switch to the
        // lobby and must not depend on the panel.
        MainScene::switchLater(
            MainScene::hall, kLeaveSeconds, [leavesTeam, message = leaveParams(), backTeam = backTeam_] {
                // Checked when the switch happens, not at the tap, so no request is sent if the
                // player is no longer in a team by then.
                if (leavesTeam && PD::teamInfo.isInTeam) {
                    SocketClient::sendData(
                        {.key = Messages::LeaveTeam, .value = message, .tip = "[黑洞]请求离开房间", .noLoad = true});
                }
                Hall::openDevourPanel({.backTeam = backTeam});
            });
    }

    // The player's snake crawls on a circle around the black hole in the picture.
    static constexpr Vec2 kHole{250, 514};
    static constexpr double kOrbit = 142;
    const int backTeam_;
    // In the order of the places: the entry at position i has the place i + 1.
    std::vector<Entry> entries_;
    std::optional<Entry> own_;
    ListOf<Entry> rows_;
};

// Registers the panel under its name, by which it is created from the Json of the finished match.
Panels::Entry entry("FinishPanel11", [](const Json& finish) { return make<FinishPanel11>(finish); });
}  // namespace
