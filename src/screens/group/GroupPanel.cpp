// The room of ranked teams: five seats in a dragon boat. The team's owner, or a player alone, starts the matching.

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Team.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/group/Candidates.h"
#include "src/screens/group/MatchingBar.h"
#include "src/screens/group/SeasonTier.h"
#include "src/screens/group/Seats.h"
#include "src/screens/group/Texts.h"

namespace {
constexpr int kPage = 1130002, kMatchingPage = 1130003;
constexpr int kSeats = 5, kRankBoard = 4;
constexpr double kStateSeconds = 5, kGuideTipGap = 30;
// trackClick sends these values as text, from 1 for start to 6 for recentTab. A new entry in the
// middle would shift the codes after it.
enum ClickCode { start = 1, rewards, rules, board, friendsTab, recentTab };
constexpr const char* kGuide = "FirstInGuidePanel";

class GroupPanel : public BaseGame {
public:
    // The listeners are registered before onEnter loads the layout, so an event may arrive while
    // there is no view yet. showTeam checks for that.
    explicit GroupPanel(bool matching) : openedWhileMatching_(matching) {
        setName("GroupPanel");
        // The same message can also report that no matching is going on. Then nothing changes
        // here.
        listen(TM::getID(Messages::Matching), [this](const Event& event) {
            if (!Rooms::readMessage(event)["isMatching"].flag()) return;
            PD::setMatchState(PD::MatchState::matching);
            openBar();
        });
        listen(TM::openMathingTimeCount, [this] { openBar(); });
        listen(TM::getID(Messages::CancleMatching),
               [this](const Event& event) { onMatchingCanceled(Rooms::readMessage(event)); });
        listen(TM::getID(Messages::CreateRoom),
               [](const Event& event) { Rooms::enterMatch(Rooms::readMessage(event), fightMode_team); });
        // When the login message shows an idle player, the bar is stopped without a tip. showTeam
        // must follow, because the buttons depend on whether the bar runs.
        listen(TM::getID(Messages::LoginIn), [this](const Event& event) {
            if (!Rooms::isIdle(event)) return;
            bar_.stop();
            showTeam();
        });
        listen(TM::UPDATE_TEAM_INFO, [this] { onTeamChanged(); });
        listen(TM::UPDATE_TEAM_KICKOUT, [this] { close(); });
        // The room stays open only if the event names the mode of ranked teams.
        listen(TM::UPDATE_REMOVE_USERINFO, [this](const Event& event) {
            if (event.value.text() != Rooms::ranked.name) close();
        });
        // Comes last, so that the listeners are in place for the updates that follow.
        Rooms::joinOwnTeam(Rooms::ranked);
    }

    void onEnter() override {
        PM.intoGroup = true;
        load("group/csb/group.csb");
        AM::nodeAction(view(), 4);
        AM::playMusicWhileOpen(this, "boat");
        AM::keepNoticesAbove(this);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // The callback only sends the request. The bar is stopped in onMatchingCanceled, once the
        // message about the cancellation arrives.
        bar_.build(node("matching"), kMatchingPage, [] {
            Rooms::send(Messages::CancleMatching, {{"rankId", PD::getRankId()}}, "取消匹配");
        });
        setVisible("season", false);
        bindButtons();
        after(0, [this] { requestData(); });
        // reloadSeconds keeps its default of 0, so the friends are loaded once, while states are
        // requested at intervals of 5 seconds.
        candidates_.build(this,
                          {.model = Rooms::ranked,
                           .recentLink = "recent_list",
                           .stateSeconds = kStateSeconds,
                           .onTabTapped = [this](bool friends) { trackClick(friends ? friendsTab : recentTab); }});
        showTeam();
        // The stored state moves to End at once, so a later panel no longer sets firstTime_. The
        // guide itself waits for a showTeam call with open_ true and the player in no team.
        if (PD::getFuncState(PD::funcEnums::GameTeam) < PD::funcLockStateEnums::End) {
            firstTime_ = true;
            PD::setFuncState(PD::funcEnums::GameTeam, PD::funcLockStateEnums::End);
        }
        // Has to come after bar_.build, which gives the bar its node.
        if (openedWhileMatching_) openBar();
    }

private:
    void trackClick(ClickCode code) const { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(code)); }

    void bindButtons() {
        onTap("btn_start", [this] { onStartTapped(); });
        AM::addSpine(node("btn_start"), kStartShine);
        onTap("btn_wait", [] { TipMg::showTip(LG::saijiInSettle); });
        node("btn_rank")->setX(node("btn_rank")->x() + Stage::safeArea().x);
        node("btn_rule")->setX(node("btn_rule")->x() + Stage::safeArea().x);
        onTap("btn_rank", [this] {
            trackClick(board);
            Panels::open("RankPanel", {{"board", kRankBoard}}, this);
        });
        onTap("btn_rule", [this] {
            trackClick(rules);
            Panels::open("MatchRule", {}, this);
        });
        onTap("btn_reward", [this] {
            // Until the first successful reply there is no season to hand to the award panel, so
            // the tap is neither tracked nor answered.
            if (!season_.exists()) return;
            trackClick(rewards);
            Panels::open("MatchAwardPanel", season_, this);
        });
        // The code tells the state before the tap: "1" if the shield was on, "2" if it was off.
        wireShields(this, [](bool all, bool wasOn) {
            Machine::trackPage(all ? 1130014 : 1130015, GPD::TYPE_CLICK, wasOn ? "1" : "2");
        });
        onTap("btn_close", [this] { onCloseTapped(); });
    }

    // --- The season

    // With a callback, calls it as soon as `open_` is known, instead of showing the season.
    void requestData(std::function<void()> callback = {}) {
        // ifValid drops a reply that comes after the panel has gone. A failed request leaves the
        // room, with or without a callback. season_ and open_ are set before the callback runs, so
        // it can rely on them.
        Machine::requestMsg("match_get", {}, ifValid(this, [this, callback](const Reply& reply) {
                                if (!reply.ok()) {
                                    TipMg::showTip(reply.message());
                                    return leave();
                                }
                                season_ = reply.data();
                                open_ = season_["switch"].flag();
                                if (callback) return callback();
                                if (open_) return loadRewards();
                                // loadRewards skips its request while this list has entries, so
                                // clearing it here makes the next open season fetch its own
                                // rewards.
                                PD::HonorReward.clear();
                                TipMg::showTip(LG::saijiInSettle);
                                leave();
                            }));
    }
    // The reward list in PD serves as a cache across panels. PD::matchStage is set together with
    // it and has to be known before showSeason prints the season's number.
    void loadRewards() {
        if (!PD::HonorReward.empty()) return showSeason();
        Machine::requestMsg("get_match_reward", {}, ifValid(this, [this](const Reply& reply) {
                                if (!reply.ok()) {
                                    TipMg::showTip(LG::saijiInfoGetFailed);
                                    return leave();
                                }
                                PD::matchStage = int(reply.data()["matchStage"].integer());
                                PD::setHonorReward(reply.data()["rankAward"]);
                                showSeason();
                            }));
    }

    void showSeason() {
        if (PD::teamInfo.isInTeam) Rooms::send(Messages::UpdateTeamUserState, "", "请求刷新房间状态");
        setVisible("season", true);
        setText("txt_stage", AM::formatText("第%d赛季", {PD::matchStage}));
        AM::PlayerCard self;
        self.accid = PD::user.accid;
        self.nickname = PD::user.nick;
        self.headUrl = PD::user.headUrl;
        self.picFrameId = PD::user.picFrameId;
        AM::showPlayer(ByName(node("self")), self);
        const int64_t tier = season_["rank"]["id"].integer();
        // A tier id of 0 stands for no rank yet, and the reward of the first tier is shown.
        const Json reward = PD::getHonorRewardInfoById(tier ? int(tier) : PD::kFirstTier);
        // Fills the slots without gaps and then hides the rest. With gold but no diamonds, gold
        // takes reward_1 and the loop below hides reward_2; with neither, it hides both.
        int slot = 0;
        for (const auto& [field, picture] : {std::pair{"diamonds", "hall/money_2.png"}, {"gold", "hall/money_1.png"}}) {
            if (reward[field].number() <= 0) continue;
            const std::string place = "reward_" + std::to_string(++slot);
            setVisible(place, true);
            setPicture(place + "/icon", picture);
            setText(place + "/num", "x" + reward[field].text());
        }
        while (++slot <= 2) setVisible("reward_" + std::to_string(slot), false);
        showTier();
        // open_ is known by now, so this call can replace btn_wait with btn_start and bring up the
        // guide.
        showTeam();
    }

    void showTier() {
        const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
        const ByName in(node("tier"));
        in.setText("txt_rank", tier.name);
        in.setPicture("img_duanwei", tier.icon_name);
        showTierStars(in, tier.star, PD::user.star);
    }

    // --- The team

    void onTeamChanged() {
        // An empty team means that the player's room is gone, so a room of their own is requested
        // again.
        if (PD::teamInfo.users.empty()) Rooms::joinOwnTeam(Rooms::ranked);
        showTeam();
    }
    void showTeam() {
        if (!view()) return;
        showSeats(this, Rooms::ranked, kSeats);
        // While the bar runs, all three nodes are hidden. Otherwise exactly one shows: btn_start
        // if the player may start and the season is open, btn_wait if it is closed, and "waits" if
        // someone else has to start.
        setVisible("btn_start", canStart() && open_ && !bar_.isRunning());
        setVisible("btn_wait", canStart() && !open_ && !bar_.isRunning());
        setVisible("waits", !canStart() && !bar_.isRunning());
        if (firstTime_ && open_ && !PD::teamInfo.isInTeam) guide();
    }

    // Clears firstTime_ first, so that later showTeam calls don't open the guide again.
    void guide() {
        firstTime_ = false;
        if (Node* old = child(kGuide)) old->remove();
        auto button = node("btn_start");
        // The button's centre in world coordinates. The tip goes half the height plus 30 above it:
        // 70 for a button 80 high.
        const Vec2 at = button->worldPoint({button->width() / 2, button->height() / 2});
        GameGuidePanel* guide = AM::createGuide({.parent = this,
                                                 .pos = at,
                                                 .createWidget = [this] { return node("btn_start")->clone(); },
                                                 .tipStr = LG::teamData::tip,
                                                 .tipPos = at + Vec2{0, button->height() / 2 + kGuideTipGap}});
        if (guide) guide->setName(kGuide);
    }

    // --- Matching

    void openBar() {
        // The bar must be open before showTeam reads isRunning, or the start button would stay
        // visible.
        bar_.open();
        showTeam();
    }

    // Asks for the season again before matching, as it may have ended since the panel opened. The
    // bar isn't opened here but by the listener for the Matching message.
    void onStartTapped() {
        trackClick(start);
        if (!checkTeamReady()) return;
        requestData([this] {
            if (open_) return Rooms::send(Messages::Matching, Rooms::matchingFields(Rooms::ranked), "发送匹配");
            TipMg::showTip(LG::saijiInSettle);
            leave();
        });
    }

    void onMatchingCanceled(const Json& message) {
        // Without a running bar there is nothing to cancel, so a repeated message shows no second
        // tip.
        if (!bar_.isRunning()) return;
        TipMg::showTip(cancelMessage(message));
        PD::setMatchState(PD::MatchState::idle);
        bar_.stop();
        showTeam();
    }

    // --- Leaving

    void onCloseTapped() {
        if (!PD::teamInfo.isInTeam) return leave();
        // The question may be answered after this panel has closed, hence ifValid.
        confirmLeave(this, ifValid(this, [this] { leave(); }));
    }
    // Also the way out when a request fails or the season is closed. LeaveTeam is sent even if the
    // player is alone. The listeners that react to a removal call close() directly and send
    // nothing.
    void leave() {
        Rooms::send(Messages::LeaveTeam, {{"accid", PD::user.accid}}, "请求离开房间");
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    }

    const bool openedWhileMatching_;
    Json season_;
    // open_: whether matches are possible, which they aren't between two seasons
    bool open_ = false, firstTime_ = false;
    MatchingBar bar_;
    Candidates candidates_;
};

Panels::Entry entry("GroupPanel", [](const Json& para) { return make<GroupPanel>(para["ispopmatch"].flag()); });
}  // namespace
