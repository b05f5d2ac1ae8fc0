// The results of a ranked team match. A tap leads from one page to the next: the team's place and the player's tier,
// the best three players, and all players by team.

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Friends.h"
#include "src/features/modes/FightTool.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/finish/RoomResults.h"
#include "src/screens/finish/Texts.h"
#include "src/screens/finish/TierStars.h"

namespace {
constexpr int kPlacePage = 1130007, kPodiumPage = 1130009, kTeamsPage = 1130010;
constexpr int kStars = 5, kTeams = 3;
// The first page accepts taps after 0.42 seconds, when the fourth block starts to fade in: 3 *
// 0.14.
constexpr double kFadeSeconds = 0.14, kBlockInterval = 0.14, kBlocks = 4, kReadyDelay = 0.42;
constexpr double kTierFadeSeconds = 0.2, kTapGapSeconds = 0.2;
constexpr double kSettleSeconds = 0.5;  // until the server has settled the match, which may unlock a feature
const std::string kPictures = "finish/finish1/";
constexpr const char* kStarEffect = "spine/fight/jiesuan/paiming_xingxing_up_down";

// A player in the list of a team, worked out once so that fill() only has to show it.
struct Row {
    // The share is cut, not rounded, to two decimals; the small addend keeps an exact value from
    // falling just below its step. A length of 1 in a team of 3 gives 3333.33, then 3333, then
    // 33.33. `teamLength` must be above 0, which choose() ensures.
    Row(const Json& result, int number, double teamLength)
        : card(result),
          number(number),
          length(result["length"].number()),
          kill(result["kill"].integer()),
          share(std::floor(10000 * length / teamLength + 0.0001) / 100),
          mvp(result["selfIsMvp"].flag()),
          human(card.accid != kComputerAccount) {
        card.picFrameId = Json::parse(result["extraInfo"].text())["picFrameId"].integer();
        card.dressLv = FightTool::getUserDressLv(int(result["index"].integer()));
        // `human` has already been set from this account. With an empty one, a computer player
        // isn't taken for the own player or a followed one.
        if (!human) card.accid.clear();
        for (const Json& title : result["endShowMessages"]) titles.push_back(title.text());
    }
    AM::PlayerCard card;
    int number;  // position in the list, from 1
    double length;
    int64_t kill;
    double share;  // percent of the team's length
    bool mvp, human;
    std::vector<std::string> titles;
};

// Shows three pages in one panel: showPlace(), showBest() and showTeams() each load their own
// layout. onEnter() finds the player's result and the team's place once, for the first and the
// last page. While the panel is open, PD::user holds the tier from before the match, so that the
// first page can show the change; onExit() stores the new one.
class FinishPanel : public RoomResults {
public:
    explicit FinishPanel(const Json& finish) : finish_(finish) {}

    void onEnter() override {
        if (!finish_["matchList"].exists()) return leave();
        AM::playMusicWhileOpen(this, "boat");
        std::tie(own_, place_) = FightTool::getOwnSettle(finish_);
        // The saved tier and star are those from before the match, where the animation starts.
        // They must be in place before showPlace(), which reads them. If nothing is saved, the
        // tier is 30101 with 1 star.
        PD::user.rankId = int(Json(AM::getLocalData("GRANDING_RANKID", "30101")).integer(PD::kFirstTier));
        PD::user.star = int(Json(AM::getLocalData("GRANDING_STAR", "1")).integer(1));
        AM::getAttentionAllList();
        if (!own_.exists()) return leave();
        AM::playSound(place_ == 1 ? "sound/fight/first.mp3" : "sound/chuxian.mp3");
        showPlace();
    }

    // Stores the settled tier when the panel goes, whichever page is open. Without a result of the
    // player there is nothing to store.
    void onExit() override {
        if (!own_.exists()) return;
        PD::user.rankId = int(own_["selfRank"]["id"].integer());
        PD::user.star = int(own_["selfRank"]["star"].integer());
    }

private:
    std::string placePicture() const { return kPictures + "js3_rank_" + std::to_string(place_) + ".png"; }

    // --- The team's place, and the tier

    void showPlace() {
        Machine::uploadDot(std::to_string(kPlacePage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
        load("finish/finish1/finish1.csb");
        AM::fitBg(node("night"));
        setPicture("img_place", placePicture());
        setPicture("img_badge", kPictures + "js3_jb" + std::to_string(place_) + ".png");
        setText("text_place", LG::finishData::rank[0] + std::to_string(place_) + LG::finishData::rank[1]);
        // `unpaid` wins over the place: its text replaces the one about the star, and the MVP mark
        // is hidden as well.
        if (own_["unpaid"].flag()) setText("text_star", LG::finishData::unpaid);
        else setText("text_star", place_ == 1 ? LG::finishData::add1Star : LG::finishData::add0Star);
        setVisible("mvp", own_["selfIsMvp"].flag() && !own_["unpaid"].flag());
        auto place = node("img_place");
        place->setScale(1, 0);
        place->run(Act::sequence({Act::wait(0.2), Act::ease(Ease::backOut, Act::scaleTo(0.2, 1, 1))}));

        before_ = tierStarsOf(PD::getRankId(), PD::user.star);
        after_ = tierStarsOf(int(own_["selfRank"]["id"].integer()), int(own_["selfRank"]["star"].integer()));
        showTier(before_);
        // The king tier has a number instead of a row of stars, so 0 stars are laid out. In other
        // tiers the row has the tier's maximum, and the player's stars are lit: 2 of 4 shows two
        // bright and two dark.
        setVisible("king", isKingTier(before_.tier));
        setText("text_king", "x" + std::to_string(before_.stars));
        layOutStars(isKingTier(before_.tier) ? 0 : before_.maxStars, false);
        for (int i = 1; i <= std::min(before_.stars, kStars) && !isKingTier(before_.tier); ++i) setStarLit(i, true);

        for (int i = 0; i < kBlocks; ++i) {
            auto block = node("block_" + std::to_string(i + 1));
            block->setOpacity(0);
            block->run(Act::sequence({Act::wait(i * kBlockInterval), Act::fadeIn(kFadeSeconds)}));
        }
        // Taps are accepted only from here on, and the change of the tier starts at the same
        // moment.
        view()->run(Act::sequence({Act::wait(kReadyDelay), Act::call([this] {
                                       onTap("touch", [this] { showBest(); });
                                       changeTier();
                                   })}));
        leaveTeamLater();
        PD::setTeamTotalMatchTimes(PD::user.teamTotalMatchTimes + 1);
        SocketClient::sendData(
            {.key = Messages::ChangeUserParams, .value = {{"extraInfo", PD::getSelfExtraInfo()}}, .noLoad = true});
        // This runs even if the player has left the results by then.
        MainScene::root()->after(kSettleSeconds, [] { AM::checkFuncLockState(); });
    }

    static TierStars tierStarsOf(int tier, int stars) { return {tier, stars, PD::getHonorInfoById(tier).star}; }

    void showTier(const TierStars& tierStars) {
        const auto [name, icon] = PD::getHonorIconAndName(tierStars.tier);
        setPicture("img_dw", icon);
        setText("text_dw", name);
    }

    // The picture changes while the tier is invisible, between the two fades. The stars follow
    // once the new tier is visible. If the tier is the same, they change at once.
    void changeTier() {
        if (before_.tier == after_.tier) return changeStars();
        node("tier")->run(Act::sequence({Act::fadeOut(kTierFadeSeconds), Act::call([this] { showTier(after_); }),
                                         Act::fadeIn(kTierFadeSeconds), Act::call([this] { changeStars(); })}));
    }

    void changeStars() {
        setVisible("king", isKingTier(after_.tier));
        if (isKingTier(after_.tier)) {
            setText("text_king", "x" + std::to_string(after_.stars));
            return layOutStars(0, false);
        }
        // The steps run side by side, so each step's `at` is counted from now and not from the
        // step before.
        for (const StarStep& step : starSteps(before_, after_, int(own_["starChange"].integer())))
            view()->run(Act::sequence({Act::wait(step.at), Act::call([this, step] { showStarStep(step); })}));
    }

    // `count` has two meanings: the size of the row for darkRow and litRow, the slot of one star
    // otherwise. A slot outside 1 to 5 is ignored.
    void showStarStep(const StarStep& step) {
        if (step.kind == StarStep::darkRow || step.kind == StarStep::litRow)
            return layOutStars(step.count, step.kind == StarStep::litRow);
        if (step.count < 1 || step.count > kStars) return;
        const bool gains = step.kind == StarStep::gain;
        if (!gains) setStarLit(step.count, false);
        AM::addSpine(star(step.count), kStarEffect,
                     {.playName = gains ? "animation_up" : "animation_down", .loop = false});
    }

    CheckedPtr<Node> star(int slot) const { return node("star_" + std::to_string(slot)); }
    void setStarLit(int slot, bool on) const {
        setPicture("star_" + std::to_string(slot),
                   on ? "finish/finish1/js1_star2.png" : "finish/finish1/js1_star1.png");
    }
    void layOutStars(int stars, bool lit) const {  // the layout has five stars
        if (stars > kStars) return;
        for (int slot = 1; slot <= kStars; ++slot) {
            // Removes effects that showStarStep() has added to the star.
            star(slot)->removeChildren();
            star(slot)->setVisible(slot <= stars);
            setStarLit(slot, lit);
        }
    }

    // --- The best three

    void showBest() {
        Machine::uploadDot(std::to_string(kPodiumPage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
        std::vector<Winner> winners;
        for (const Json& result : finish_["topThree"]) {
            // The reference holds only within this round, because the next emplace_back() may move
            // the elements.
            Winner& winner = winners.emplace_back(result, Json::parse(result["extraInfo"].text()));
            // The own skin is the fallback for a result whose `index` isn't in the user list.
            winner.skin = PD::user.skinID;
            for (const Json& player : PD::userList) {
                if (player["index"] == result["index"]) winner.skin = player["skinId"].integer();
            }
            winner.line = LG::finishData::finish1tip[0] + result["length"].text() + "  " +
                          LG::finishData::finish1tip[1] + result["kill"].text();
        }
        showPodium("finish/finish1/resoult2.csb", winners, [this] { showTeams(); });
    }

    // --- The teams

    void showTeams() {
        Machine::uploadDot(std::to_string(kTeamsPage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
        load("finish/finish1/resoult3.csb");
        AM::fitBg(node("night"));
        setPicture("img_place", placePicture());
        setPicture("drum", "podium/drum-" + std::to_string(place_));
        AM::showSnake(
            {.parent = node("snake"), .skinID = PD::user.skinID, .scale = 1.5, .pendantID = PD::user.pendantID});
        setText("text_time",
                finish_["beginTime"].text() + " " + LG::finishData::time + AM::fmTime(finish_["duration"].number()));
        if (own_["unpaid"].flag()) setText("text_prize", LG::finishData::unpaid);
        onTap("btn_close", [this] {
            trackExit("2");
            leave();
        });
        // Doesn't send the message of leave(), and opens the group panel after the switch to the
        // hall.
        onTap("btn_again", [this] {
            trackExit("1");
            MainScene::switchLater(MainScene::hall, kLeaveSeconds, [] { Hall::openGroupPanel(); });
        });
        onTap("btn_rule", [this] { showRules(this, LG::finishData::rules, LG::finishData::ruleText); });
        rows_.build({.host = node("list"), .layout = "finish/finish1/playerCell.csb", .gap = {0, 6}, .muted = true},
                    [this](ListCell& cell, const Row& row) { fill(cell, row); });
        for (int team = 1; team <= kTeams; ++team) {
            onTap(
                "team_" + std::to_string(team), [this, team] { choose(team); }, kTapGapSeconds);
        }
        // Teams are listed by place, so the place is also the number of the own team's tab. The
        // list must be built by now, because choose() fills it.
        choose(place_);
    }

    static void trackExit(const std::string& which) {
        Machine::uploadDot(std::to_string(kTeamsPage), GPD::ENTRYTYPE_PAGE, {}, {}, which, GPD::TYPE_CLICK);
    }

    void choose(int team) {
        if (team < 1 || team > kTeams) return;
        auto selection = node("select");
        // Without this, a move from an earlier tap could end later and set the picture of the
        // wrong team.
        selection->stopActions();
        selection->run(
            Act::sequence({Act::moveTo(0.2, node("team_" + std::to_string(team))->position()), Act::call([this, team] {
                               setPicture("select", kPictures + "js3_selectBtn" + std::to_string(team) + ".png");
                           })}));
        const Json players = finish_["matchList"][team - 1];
        // The sum is needed before any row can be made, as each row holds its share of it. If it
        // is 0, no rows are made, which avoids a division by zero.
        double teamLength = 0;
        for (const Json& player : players) teamLength += player["length"].number();
        std::vector<Row> rows;
        for (int i = 0; teamLength > 0 && i < int(players.size()); ++i)
            rows.emplace_back(players[i], i + 1, teamLength);
        rows_.show(std::move(rows), {.jumpTo = 0});
    }

    // Can run again for a cell, for example after following someone, so each part is set in both
    // cases and old titles are removed.
    void fill(ListCell& cell, const Row& row) {
        const bool own = row.card.accid == PD::user.accid;
        cell.setPicture("bg", own ? "podium/row-own" : "podium/row");
        cell.setText("text_number", std::to_string(row.number));
        AM::showHead(cell.node("head"), row.card);
        AM::showDressBadge(cell.node("img_zhuangban"), row.card.dressLv);
        cell.setText("text_name", AM::fmtStrByte(row.card.nickname, kResultNameWidth));
        cell.setVisible("mvp", row.mvp);
        cell.setText("text_length", Json(row.length).text());
        cell.setText("text_kill", std::to_string(row.kill));
        cell.setText("text_share", AM::formatTwoPoint(row.share) + "%");
        cell.node<Bar>("bar")->setPercent(row.share);
        const bool followed = FightTool::userIsAttention(row.card.accid);
        // Computer players and the own row show neither the button nor the mark; for others,
        // exactly one of them is visible.
        cell.setVisible("btn_follow", row.human && !own && !followed);
        cell.setVisible("followed", row.human && !own && followed);
        cell.onTap(
            "btn_follow",
            [this, accid = row.card.accid] {
                // The follow list is loaded again first, because the refreshed cells read it. Both
                // replies are ignored if the panel has closed by then.
                AM::reqAttentionTarget(accid, ifValid(this, [this] {
                                           AM::getAttentionAllList(ifValid(this, [this] { rows_.refresh(); }));
                                       }));
            },
            0.5);
        auto titles = cell.node("titles");
        titles->removeChildren();
        cell.node("text_name")->setY(cell.node("bg")->height() / 2 + (row.titles.empty() ? 0 : kNameUp));
        for (size_t i = 0; i < row.titles.size(); ++i) {
            Image* icon = titles->add<Image>("rych1_400" + row.titles[i] + ".png");
            // Scales to a height of 30: a picture of 60 gets 0.5. The lower limit of 1 avoids a
            // division by zero for a picture without height.
            icon->setScale(kTitleSize / std::max(1.0, icon->height()));
            icon->setPosition({(double(i) + 0.5) * kTitleStep, titles->height() / 2});
        }
        // The handler is set for cells without titles, too, so that it replaces one from an
        // earlier fill. It copies the flag, because `row` may be gone when the tap comes.
        titles->onClick([this, hasTitles = !row.titles.empty()] {
            if (!hasTitles || !AM::getButtonState()) return;
            if (Ref<BaseGame> rules = Panels::create("KDARulePanel")) addChild(rules);
        });
    }

    // The parameters are taken now, while the panel exists, and sent after the switch to the hall.
    void leave() {
        MainScene::switchLater(MainScene::hall, kLeaveSeconds, [message = leaveParams()] {
            SocketClient::sendData({.key = Messages::LeaveTeam, .value = message, .noLoad = true});
        });
    }

    // The name moves up to make room for the titles.
    static constexpr double kNameUp = 15, kTitleSize = 30, kTitleStep = 34;
    const Json finish_;
    Json own_;
    int place_ = 0;
    TierStars before_, after_;
    ListOf<Row> rows_;
};

// Registers the panel by name, so that it can be created from the match's result without knowing
// this class.
Panels::Entry entry("FinishPanel", [](const Json& finish) { return make<FinishPanel>(finish); });
}  // namespace
