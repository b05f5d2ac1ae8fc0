// The end of a season of ranked teams or the black hole: shows the tier that the player has reached and claims its
// reward. A tap shows the tier in which the new season begins. From there, a button leads to the mode.
//
// Opened with `gameType` (1 ranked teams, 2 black hole), `data`, the server's record of the season, and `isJump`:
// whether the black hole's lobby opens afterwards. The decision is true if the server has granted the reward.

#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/MainScene.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/group/SeasonTier.h"
#include "src/screens/group/Texts.h"
#include "src/screens/hall/HallPanel.h"

namespace {
enum GameType { rankedTeams = 1, blackHole };
constexpr int kFirstStar = 1;  // at the beginning of a season of ranked teams
constexpr int kSettledPage = 1130011, kNewSeasonPage = 1130012;
constexpr double kRoomOpenSeconds = 0.2, kMedalDelay = 0.8, kHeadingGap = 10, kMargins = 20;

class MatchSettle : public BaseGame {
public:
    explicit MatchSettle(const Json& para)
        : isBlackHole_(para["gameType"].integer(rankedTeams) == blackHole),
          opensLobby_(para["isJump"].flag()),
          data_(para["data"]) {}

    void onEnter() override {
        const Json& reward = isBlackHole_ ? data_["reward"] : data_;
        const int64_t reached = data_[isBlackHole_ ? "rankId" : "lastDanId"].integer();
        show("group/csb/matchSettle.csb",
             isBlackHole_ ? SeasonTier::ofBlackHole(reached) : SeasonTier::ofRankedTeams(reached));
        AM::nodeAction(node("boat"));
        AM::playMusicWhileOpen(this, "boat");
        showRewards(AM::rewardItems(reward));
        onTap("touch", [this] { showNewSeason(); });
        Machine::trackPage(kSettledPage, GPD::TYPE_SHOW);
        after(0, [this] { claim(); });
    }

private:
    void show(const char* layout, const SeasonTier& tier) {
        load(layout);
        const int64_t ended = data_["lastSeasonId"].integer(isBlackHole_ ? 0 : PD::matchStage - 1);
        setText("season", "s" + std::to_string(ended));
        setText("title",
                (isBlackHole_ ? LG::season::blackHole : LG::season::rankedTeams) + node<Text>("title")->text());
        AM::adaptiveLabel({node("season").get(), node("title").get()}, {.offset = kHeadingGap});
        setText("tier", tier.name);
        if (tier.medal.empty()) return;
        setPicture("medal", "season/" + tier.medal);
        AM::addSpine(node("sparks"), "spine/xunzhang/qlv_xunzhang" + std::to_string(tier.medalNumber),
                     {.pos = Vec2{}, .loop = false, .autoRemove = true});
        node("sparks")->after(kMedalDelay, [this] { setVisible("medal", true); });
    }

    void showRewards(const std::vector<AM::RewardItem>& rewards) {
        setVisible(rewards.empty() ? "nothing" : "earned", true);
        auto list = node<ListView>("rewards");
        auto sample = node("reward");
        const double wide = double(rewards.size()) * sample->width() + kMargins;
        list->setSize({std::min(wide, list->width()), list->height()});
        for (const AM::RewardItem& goods : rewards) {
            Ref<Node> row = sample->clone();
            row->setVisible(true);
            const ByName cell(row.get());
            AM::setItemDataSimple(cell.node("goods"), goods.id, goods.num);
            if (const auto icon = AM::getItemIcon(goods.id)) cell.setPicture("goods", icon->itemBg);
            list->push(row);
        }
    }

    // The reward is credited even if this screen has closed. The hall needn't open this screen later.
    void claim() const {
        if (HallPanel* hall = HallPanel::current())
            hall->pops.removePopQueueLayer(isBlackHole_ ? Pop::DevourSaijiReward : Pop::SaijiReward);
        auto onReply = [granted = granted_, isBlackHole = isBlackHole_, state = MainScene::status,
                        lastTier = data_["lastDanId"].integer()](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            *granted = true;
            AM::showCommonAward(reply.data(), {.hidden = true});  // already shown by this screen
            // If the reply is late, the player may already be in a match. The popups only inform, so they are skipped.
            if (MainScene::status == state) UpDressMg::showUpDress(reply.data()["dressInfo"]);
            if (isBlackHole) return;
            PD::setRank(int(SeasonTier::ofRankedTeams(lastTier).next), kFirstStar);
            if (HallPanel* hall = HallPanel::current()) hall->showTier();
        };
        if (isBlackHole_)
            Machine::requestMsg("devour_receiveLastSeasonReward", {{"model", "black_hole"}}, onReply,
                                {.changesAccount = true});
        else Machine::requestMsg("receive_season_reward", {}, onReply, {.withAnimi = false, .changesAccount = true});
    }

    void showNewSeason() {
        const SeasonTier tier =
            isBlackHole_ ? SeasonTier::ofBlackHole(data_["newSeason"]["rankId"].integer())
                         : SeasonTier::ofRankedTeams(SeasonTier::ofRankedTeams(data_["lastDanId"].integer()).next);
        show("group/csb/newSeason.csb", tier);
        if (!isBlackHole_) showTierStars(*this, tier.maxStars, kFirstStar);
        onTap("btn_share", [] {});
        onTap("btn_continue", [this] { continueToMode(); });
        Machine::trackPage(kNewSeasonPage, GPD::TYPE_SHOW);
    }

    void continueToMode() {
        Machine::trackPage(kNewSeasonPage, GPD::TYPE_CLOSE);
        const bool entersMode = MainScene::status == MainScene::hall &&
                                (isBlackHole_ ? opensLobby_ && canEnterBlackHole() : canEnterRankedTeams());
        if (!entersMode) return end();
        if (isBlackHole_) Hall::openDevourPanel();
        else Hall::openGroupPanel();
        // stays until the room has opened, because otherwise the hall's next window would open below it
        setVisible(false);
        after(kRoomOpenSeconds, [this] { end(); });
    }
    void end() {
        decide(*granted_);
        AM::showNextPop();
    }
    // If the mode is locked, or its guide is still due, the player stays in the hall.
    using State = PD::funcLockStateEnums;
    static bool canEnterRankedTeams() { return PD::getFuncState(PD::funcEnums::GameTeam) >= State::FirstIn; }
    static bool canEnterBlackHole() {
        return PD::getFuncState(PD::funcEnums::DEVOUR) != State::Locked && PD::getIsGuided_hd();
    }

    bool isBlackHole_, opensLobby_;
    std::shared_ptr<bool> granted_ = std::make_shared<bool>(false);
    Json data_;
};

Panels::Entry entry("MatchSettle", [](const Json& para) { return make<MatchSettle>(para); });
}  // namespace
