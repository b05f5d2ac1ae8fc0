// The ranking by recharges: the players' places, and the prizes for each place.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// Places up to kMedals show the server's rank; see the list's cells.
constexpr int kPage = 1605000, kRulesPage = 1605001, kMedals = 3;
// Shown for the prizes of the first place, instead of the items' own names.
constexpr const char* kBestNames[] = {"定制击杀", "绝版气泡"};

// A missing score is shown as "0".
struct Place {
    explicit Place(const Json& from) : player(from), rank(from["rank"].integer()), score(from["score"].text("0")) {}
    AM::PlayerCard player;
    int64_t rank;
    std::string score;
};

// The amount stays as the server sent it, because it is only handed on to AM::showItem.
struct Prize {
    int64_t id;
    Json num;
};
// The prizes for one place or group of places. `rank` is text, since it is only put into the row's
// title.
struct Tier {
    explicit Tier(const Json& from) : rank(from["rank"].text()) {
        for (const Json& prop : from["props"]) prizes.push_back({prop["id"].integer(), prop["num"]});
    }
    std::string rank;
    std::vector<Prize> prizes;
};

// Shows two lists from a single reply, the players and the prizes, and below them the player's own
// row. That row also serves as the sign that data have arrived: it is hidden in onEnter, shown by
// show() and read by isBlank().
class RankCloudPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("actCenter/actRankCloud/rankCloud.csb");
        auto scenery = node("scenery");
        AM::setPos(scenery, {1, -1});
        // Scales the scenery to the full height of the screen. A picture 750 high on a screen 900
        // high gets 1.2, in width as well.
        scenery->setScale(Stage::size().height / scenery->height());
        setText("time", LG::actCenter::time + period("-"));
        onTap(
            "btn_help",
            [this] {
                Machine::trackPage(kRulesPage, GPD::TYPE_SHOW);
                showRules(popups(), {{LG::actCenter::rankTitle, LG::actCenter::rankRules}},
                          [] { Machine::trackPage(kRulesPage, GPD::TYPE_CLOSE); });
            },
            0.5);
        places_.build({.host = node("scroll"),
                       .layout = "actCenter/actRankCloud/rankItem.csb",
                       .gap = {0, 9},
                       .endPadding = 8,
                       .muted = true,
                       .emptyHint = node("empty")},
                      [](ListCell& cell, const Place& place) {
                          AM::showPlayer(cell, place.player);
                          // Ranks up to 3 are shown as the server sent them; after that the row's
                          // position counts. Rank 2 shows 2 wherever it stands, while rank 7 in
                          // the fifth row, with idx 4, shows 5.
                          AM::showBoardRank(cell, place.rank <= kMedals ? place.rank : cell.idx + 1);
                          cell.setText("score", place.score);
                      });
        tiers_.build(
            {.host = node("scroll_rwd"), .layout = "actCenter/actRankCloud/tier.csb", .endPadding = 8, .muted = true},
            [this](ListCell& cell, const Tier& tier) { fill(cell, tier); });
        setVisible("empty", false);
        // Must be hidden before reload(), because isBlank() goes by it, and requestData shows its
        // loading overlay only while the page is blank.
        setVisible("itemMe", false);
        reload();
    }
    void onExit() override { Pictures::unload("rank/sky"); }
    bool isBlank() override { return !node("itemMe")->visible(); }
    void reload() override {
        requestData("recharge_rank_rank", {}, [this](const Json& data) { show(data); });
    }

private:
    // Builds both lists anew from each reply, so nothing of the previous ranking remains.
    void show(const Json& data) {
        std::vector<Place> places;
        for (const Json& row : data["list"]) places.emplace_back(row);
        places_.show(std::move(places));
        std::vector<Tier> tiers;
        for (const Json& row : data["rewards"]) tiers.emplace_back(row);
        tiers_.show(std::move(tiers));

        setVisible("itemMe", true);
        const ByName ownRow(node("itemMe"));
        // A reply without a rank gives -1 for the player's own place.
        AM::showBoardRank(ownRow, data["rank"].integer(-1));
        // The player's own head and frame come from PD::user; the reply is used only for his rank
        // and score.
        AM::PlayerCard ownCard;
        ownCard.headUrl = PD::user.headUrl;
        ownCard.picFrameId = PD::user.picFrameId;
        AM::showHead(ownRow.node("head"), ownCard);
        ownRow.node("head")->setEnabled(false);
        ownRow.setText("txt_nickname", PD::user.nick);
        ownRow.setText("score", data["score"].text("0"));
    }

    // Can run more than once for the same cell, so the prizes from the last time are removed
    // first.
    void fill(ListCell& cell, const Tier& tier) {
        cell.setText("Text", "第" + tier.rank + "名可得");
        auto row = cell.node("prizes");
        row->removeChildren();
        for (size_t i = 0; i < tier.prizes.size(); ++i) {
            Ref<Node> prize = Layouts::load("actCenter/actRankCloud/prize.csb");
            // If the layout can't be loaded, the row ends here instead of using a null node.
            if (!prize) break;
            const ByName view(prize);
            AM::showItem(view.node("goods"), tier.prizes[i].id, tier.prizes[i].num, popups());
            const auto icon = AM::getItemIcon(tier.prizes[i].id);
            const std::string itemName = icon ? AM::plainName(icon->item->itemName) : "";
            // In the first row, the first prize takes the first fixed name and any later one the
            // second: for i = 2 the index is min(2, 1) = 1, which keeps it inside the array. Other
            // rows use the item's own name, which is empty if it has no icon.
            view.setText("name", cell.idx == 0 ? kBestNames[std::min<size_t>(i, 1)] : itemName);
            row->addChild(prize);
        }
    }

    ListOf<Place> places_;
    ListOf<Tier> tiers_;
};

Panels::Entry entry("RankCloudPanel", [](const Json& para) { return make<RankCloudPanel>(para); });
}  // namespace
