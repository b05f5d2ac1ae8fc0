// The rewards for each tier at the end of the current season, with the player's tier marked. For ranked teams, it is
// opened with the season from their room (`rank`, `endTime`), for the black hole with the season from its lobby.

#include <cstdlib>

#include "engine/base/Clock.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/group/SeasonTier.h"

namespace {
constexpr int kPage = 1130004;
constexpr int64_t kDay = 24 * 3600;
constexpr double kRowHeight = 136, kRowGap = 2;  // of the list, which scrolls to the player's row
constexpr const char* kShine = "spine/xunzhang/duanweijiangli";

// One row of the list. `id` is compared with markedTier and visibleTier, and `goods` are placed in
// their order here, the first one furthest right.
struct TierReward {
    int64_t id;
    SeasonTier tier;
    std::vector<AM::RewardItem> goods;
};

// All that the window needs from either mode, so that SeasonRewards never asks which one it shows.
// The layout defaults are those of ranked teams; blackHoleSeason() replaces them with closer,
// smaller goods.
struct Season {
    int64_t number = 0, daysLeft = 0;
    int64_t markedTier = 0;   // the player's tier
    int64_t visibleTier = 0;  // the list scrolls to it: the player's tier when the room opened
    SeasonTier own, next;
    std::vector<TierReward> rewards;
    // The layout of the goods in a row, from right to left.
    double firstItemX = 660, itemSpacing = 140, itemHeight = 0.9, itemScale = 1;
};

// Amounts of zero are left out, so they take no place in the row. Diamonds and gold come before
// the props, which the callers append, and therefore stand at the right end.
std::vector<AM::RewardItem> money(const Json& row) {
    std::vector<AM::RewardItem> goods;
    if (row["diamonds"].number() > 0) goods.push_back({TM::ID_DIAMOND, row["diamonds"].number()});
    if (row["gold"].number() > 0) goods.push_back({TM::ID_GOLD, row["gold"].number()});
    return goods;
}

// Combines the season from the room with the player's current rank and the reward table in PD. The
// room's rank may be older than the current one, hence the separate marked and visible tiers.
Season rankedTeamsSeason(const Json& data) {
    const int64_t own = data["rank"]["id"].integer();
    Season season{.number = PD::matchStage, .own = SeasonTier::ofRankedTeams(own)};
    // Whole days, rounded down but at least 1: with 60 hours left it shows 2, with 5 hours left
    // still 1.
    season.daysLeft = std::max<int64_t>(1, std::abs(data["endTime"].integer() - Clock::seconds()) / kDay);
    season.next = SeasonTier::ofRankedTeams(season.own.next);
    season.markedTier = PD::getRankId();
    // Without a tier in the room's data, the list scrolls to the first tier.
    season.visibleTier = own ? own : PD::kFirstTier;
    for (const Json& row : PD::HonorReward) {
        const int64_t tier = row["rankId"].integer();
        TierReward reward{tier, SeasonTier::ofRankedTeams(tier), money(row)};
        for (const Json& prop : row["prop"]) reward.goods.push_back({prop["id"].integer(), prop["num"]});
        season.rewards.push_back(std::move(reward));
    }
    return season;
}

// Takes the tier, the season's number and the rewards from the lobby's data; medals and the next
// tier come from the table behind SeasonTier::ofBlackHole().
Season blackHoleSeason(const Json& data) {
    const int64_t own = data["seasonInfo"]["id"].integer();
    Season season{.number = data["seasonId"].integer(), .own = SeasonTier::ofBlackHole(own)};
    season.next = SeasonTier::ofBlackHole(season.own.next);
    season.markedTier = season.visibleTier = own;
    // Replaces the table's name with the one in the lobby's data. The line for the next season
    // still uses the table's name.
    season.own.name = data["seasonInfo"]["name"].text();
    season.firstItemX = 680;
    season.itemSpacing = 85;
    season.itemHeight = 0.95;
    season.itemScale = 0.7;
    // Only the cycle with the current season's number counts. If none matches, the list stays
    // empty and the days stay 0.
    for (const Json& cycle : data["activityInfo"]["conf"]["cycle"]) {
        if (cycle["id"].integer() != season.number) continue;
        season.daysLeft = cycle["remainingDays"].integer();
        for (const Json& row : cycle["rankAward"]) {
            const int64_t tier = row["rank"].integer();
            TierReward reward{tier, SeasonTier::ofBlackHole(tier), money(row)};
            for (const std::string& pair : AM::splitStr(row["propStr"].text())) {  // "45001-2,45002-1"
                const size_t dash = pair.find('-');
                // A piece without a dash is skipped. Otherwise the text before the first dash is
                // the item's id and the text after it the amount, so "45001-2" gives two of item
                // 45001.
                if (dash == pair.npos) continue;
                reward.goods.push_back({Json(pair.substr(0, dash)).integer(), Json(pair.substr(dash + 1)).integer()});
            }
            season.rewards.push_back(std::move(reward));
        }
        break;
    }
    return season;
}

// The window for both modes. It gets a finished Season and only draws it, so a difference between
// the modes belongs in the two functions that build the Season.
class SeasonRewards : public BaseGame {
public:
    explicit SeasonRewards(Season season) : season_(std::move(season)) {}

    void onEnter() override {
        load("group/csb/seasonRewards.csb");
        AM::nodeAction(node("bg"), 4);
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        listen(TM::NEW_DAY, [this] { close(); });  // the season's data are outdated
        showOwnTier();
        showList();
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
    }

private:
    void alignRow(const std::vector<const char*>& names, double gap) {
        std::vector<Node*> nodes;
        for (const char* name : names) nodes.push_back(node(name).get());
        AM::adaptiveLabel(nodes, {.offset = gap});
    }

    void showOwnTier() {
        const SeasonTier& own = season_.own;
        setText("tier", own.name);
        setVisible("medal", !own.medal.empty());
        if (!own.medal.empty()) setPicture("medal", own.medal);
        // Black hole tiers have maxStars 0, so their star nodes are left as the layout has them.
        if (own.maxStars > 0) showTierStars(*this, own.maxStars, PD::user.star);
        setText("number", AM::formatText("第%d赛季", {season_.number}));
        setText("days", std::to_string(season_.daysLeft));
        alignRow({"number", "still", "days", "day"}, 5);
        setText("reached", own.name);
        setText("next", season_.next.name);
        alignRow({"by", "reached", "earns", "next", "begins"}, 2);
    }

    void showList() {
        auto list = node<ListView>("rewards");
        // found now, because their copies in the list have the same names
        const Ref<Node> row = node("row").get(), item = node("item").get();
        // The position, counted from 1, of the row to scroll to. It is read from count() right
        // after the push, and stays 1 if no reward has the visible tier.
        int own = 1;
        for (const TierReward& reward : season_.rewards) {
            list->push(makeRow(reward, *row, *item));
            if (reward.id == season_.visibleTier && own == 1) own = list->count();
        }
        list->arrange();
        // Moves on from the minimum offset by the rows above the wanted one and the gaps: for the
        // third row, 2 * 136 + 4 * 2 = 280. The cap at the maximum offset keeps the last rows from
        // scrolling past the end.
        const double offset = list->minOffset().y + (own - 1) * kRowHeight + (own + 1) * kRowGap;
        list->setOffset({0, std::min(offset, list->maxOffset().y)});
    }

    // Clones the row and one item for each of the goods, and makes the clones visible whatever the
    // state of the templates. The marked tier gets another background and a shine on the row and
    // on its goods.
    Ref<Node> makeRow(const TierReward& reward, const Node& row, const Node& sample) const {
        Ref<Node> copy = row.clone();
        copy->setVisible(true);
        const ByName cell(copy.get());
        cell.setText("name", reward.tier.name);
        if (!reward.tier.medal.empty()) cell.setPicture("badge", reward.tier.medal);
        const bool own = reward.id == season_.markedTier;
        if (own) {
            // The background changes only if the row's root is an Image; the shine is added either
            // way.
            if (auto* ground = dynamic_cast<Image*>(copy.get())) ground->setPicture("group/help/cellbg_current.png");
            AM::addSpine(copy.get(), kShine, {.playName = "animation1"});
        }
        // Goods run from right to left: at 660, 520, 380 for ranked teams, and at 680, 595, 510 in
        // the black hole.
        double x = season_.firstItemX;
        for (const AM::RewardItem& goods : reward.goods) {
            Ref<Node> item = sample.clone();
            item->setVisible(true);
            item->setScale(season_.itemScale);
            // An itemHeight of 1 puts the item at half the row's height; 0.9 puts it a little
            // lower.
            item->setPosition({x, season_.itemHeight * copy->height() / 2});
            x -= season_.itemSpacing;
            AM::setItemDataSimple(item.get(), goods.id, goods.num);
            const auto icon = AM::getItemIcon(goods.id);
            auto* frame = dynamic_cast<Image*>(item.get());
            // Without an icon entry, or if the item's root isn't an Image, the frame stays as in
            // the sample.
            if (icon && frame) frame->setPicture(icon->itemBg);
            copy->addChild(item);
            if (own) AM::addSpine(item.get(), kShine);
        }
        return copy;
    }

    Season season_;
};

// Each name opens the same window; the entry's function turns the opener's data into a Season
// first.
Panels::Entry entries[] = {
    {"MatchAwardPanel", [](const Json& season) { return make<SeasonRewards>(rankedTeamsSeason(season)); }},
    {"DevourMatchAwardPanel", [](const Json& season) { return make<SeasonRewards>(blackHoleSeason(season)); }}};
}  // namespace
