// A season of the ranked teams or of the black hole is over: the tier that the player reached, and what it earns, which
// is claimed at once. A tap leads to the tier that the new season begins with, and from there to the mode itself.
//
// Opened with `gameType` (1 ranked teams, 2 black hole), `data`, the server's record of the season, and `isJump`: the
// black hole's lobby opens afterwards. Decides whether the server has paid.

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
constexpr int kFirstStar = 1;  // with which each season of the ranked teams begins
constexpr int kSettledPage = 1130011, kNewSeasonPage = 1130012;
constexpr double kRoomOpenSeconds = 0.2, kMedalDelay = 0.8, kHeadingGap = 10, kMargins = 20;

class MatchSettle : public BaseGame {
public:
    explicit MatchSettle(const Json& para)
        : ofBlackHole_(para["gameType"].integer(rankedTeams) == blackHole),
          opensLobby_(para["isJump"].flag()),
          data_(para["data"]) {}

    void onEnter() override {
        const Json& reward = ofBlackHole_ ? data_["reward"] : data_;
        const int64_t reached = data_[ofBlackHole_ ? "rankId" : "lastDanId"].integer();
        show("group/csb/matchSettle.csb",
             ofBlackHole_ ? SeasonTier::ofBlackHole(reached) : SeasonTier::ofRankedTeams(reached));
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
        const int64_t ended = data_["lastSeasonId"].integer(ofBlackHole_ ? 0 : PD::matchStage - 1);
        setText("season", "s" + std::to_string(ended));
        setText("title",
                (ofBlackHole_ ? LG::season::blackHole : LG::season::rankedTeams) + node<Text>("title")->text());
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

    // The server has paid when it answers, whether or not somebody still looks. The hall need not tell of it any more.
    void claim() const {
        if (HallPanel* hall = HallPanel::current())
            hall->pops.removePopQueueLayer(ofBlackHole_ ? Pop::DevourSaijiReward : Pop::SaijiReward);
        auto book = [paid = paid_, ofBlackHole = ofBlackHole_,
                     last = data_["lastDanId"].integer()](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            *paid = true;
            AM::showCommonAward(reply.data(), {.hidden = true});  // the screen itself shows it
            UpDressMg::showUpDress(reply.data()["dressInfo"]);
            if (ofBlackHole) return;
            PD::setRank(int(SeasonTier::ofRankedTeams(last).next), kFirstStar);
            if (HallPanel* hall = HallPanel::current()) hall->showTier();
        };
        if (ofBlackHole_)
            Machine::requestMsg("devour_receiveLastSeasonReward", {{"model", "black_hole"}}, book,
                                {.changesAccount = true});
        else Machine::requestMsg("receive_season_reward", {}, book, {.withAnimi = false, .changesAccount = true});
    }

    void showNewSeason() {
        const SeasonTier tier =
            ofBlackHole_ ? SeasonTier::ofBlackHole(data_["newSeason"]["rankId"].integer())
                         : SeasonTier::ofRankedTeams(SeasonTier::ofRankedTeams(data_["lastDanId"].integer()).next);
        show("group/csb/newSeason.csb", tier);
        if (!ofBlackHole_) showTierStars(*this, tier.maxStars, kFirstStar);
        onTap("btn_share", [] {});
        onTap("btn_continue", [this] { continueToMode(); });
        Machine::trackPage(kNewSeasonPage, GPD::TYPE_SHOW);
    }

    void continueToMode() {
        Machine::trackPage(kNewSeasonPage, GPD::TYPE_CLOSE);
        const bool leads = MainScene::status == MainScene::hall &&
                           (ofBlackHole_ ? opensLobby_ && canEnterBlackHole() : canEnterRankedTeams());
        if (!leads) return end();
        ofBlackHole_ ? Hall::openDevourPanel() : Hall::openGroupPanel();
        setVisible(false);  // but there until the room stands: the hall's next window would open beneath that
        after(kRoomOpenSeconds, [this] { end(); });
    }
    void end() {
        decide(*paid_);
        AM::showNextPop();
    }
    // Who has yet to unlock the mode, or to play its guide, stays in the hall.
    using State = PD::funcLockStateEnums;
    static bool canEnterRankedTeams() { return PD::getFuncState(PD::funcEnums::GameTeam) >= State::FirstIn; }
    static bool canEnterBlackHole() {
        return PD::getFuncState(PD::funcEnums::DEVOUR) != State::Locked && PD::getIsGuided_hd();
    }

    bool ofBlackHole_, opensLobby_;
    std::shared_ptr<bool> paid_ = std::make_shared<bool>(false);
    Json data_;
};

Panels::Entry entry("MatchSettle", [](const Json& para) { return make<MatchSettle>(para); });
}  // namespace
