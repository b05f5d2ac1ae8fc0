// The window with the rewards of a rank board: what each range of ranks gets when the board is settled.

#include "engine/widgets/Widgets.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/rank/Boards.h"
#include "src/screens/rank/Texts.h"

namespace {
// Shows what each range of ranks earns on one board. The opener's parameters name the board,
// region, period, gear or mode, and requestRewards turns them into a server request or, for boards
// without one, into a notice. The rows of the reply become RankRange objects, and the list fills a
// cell for each of them through show. The parameters stay in para_ because the reply handler reads
// the period from them again later.
constexpr double kSlotWidth = 90, kBottomSpace = 10;
constexpr int kOpenEnd = -1;

// One row of the reply in a common form. The bounds come either as a pair in "rank" or as "min"
// and "max"; the pair wins if both are there.
struct RankRange {
    explicit RankRange(const Json& row)
        : first(row.has("rank") ? row["rank"][0].integer() : row["min"].integer()),
          last(row.has("rank") ? row["rank"][1].integer() : row["max"].integer()),
          rewards(AM::rewardItems(row)) {}
    int64_t first, last;
    std::vector<AM::RewardItem> rewards;

    // A single rank is tested first, so 1 to 1 gives 第1名. A range from 4 to 10 gives 第4-10名, and
    // one from 101 to kOpenEnd gives 第101名+.
    std::string rankText() const {
        const std::string prefix = LG::rankData::jiangciTip[0], suffix = LG::rankData::jiangciTip[1];
        if (first == last) return prefix + std::to_string(first) + suffix;
        if (last == kOpenEnd) return prefix + std::to_string(first) + suffix + "+";
        return prefix + std::to_string(first) + "-" + std::to_string(last) + suffix;
    }
};

class RankJiangciPanel : public BaseGame {
public:
    explicit RankJiangciPanel(const Json& para) : para_(para) {}

    void onEnter() override {
        load("rank/csb/rankJiangci.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_close", [this] { close(); });
        // The list must be built before the request is sent, because the reply handler fills it.
        ranges_.build({.host = node("ListView_1"), .gap = {0, 10}, .endPadding = kBottomSpace, .muted = true},
                      [this](ListCell& cell, const RankRange& range) { show(cell, range); });
        requestRewards();
    }

private:
    void requestRewards() {
        Json params = Json::object();
        const int board = int(para_["board"].integer());
        const bool hasRegions =
            board == Ranks::Wujin || board == Ranks::MeiLi || board == Ranks::ShouHu || board == Ranks::Survive;
        if (hasRegions) params.set("is_province", para_["is_province"]);
        auto addPeriod = [&](const char* name) {
            if (para_.has("type")) params.set(name, para_["type"]);
        };
        const char* link = nullptr;
        switch (board) {
            case Ranks::Wujin:
                link = "rank_reward";
                addPeriod("type");
                break;
            case Ranks::MeiLi:
            case Ranks::ShouHu:
            case Ranks::Survive:
                link = "meili_shouhu_reward";
                params.set("list_type", Ranks::listTypeOf(board));
                addPeriod("rank_type");
                break;
            case Ranks::Team:
                link = "team_rank_reward";
                break;
            case Ranks::Dld:
                link = "big_fight_rewardConfig";
                // Gears count from 1 in the windows and from 0 in the request, so gear 3 is sent
                // as 2.
                params.set("gear", para_["gear"].integer(1) - 1);
                break;
            case Ranks::Baping:
                link = "baping_fight_activityInfo";
                params.set("model", para_["model"]);
                break;
            case Ranks::Family:
            case Ranks::Devour:
                // These two boards send no request. They share the notice below, and only the
                // national view changes its text first.
                if (para_["is_province"].integer() == 0) setText("nothing/text", LG::rankData::rewardsInRows);
                [[fallthrough]];
            default:
                return setVisible("nothing", true);
        }
        auto onReply = [this, board](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // "daily" is the exception and becomes dayConfig, while "week" gives weekConfig and
            // "month" gives monthConfig.
            const std::string type = para_["type"].text(), config = type == "daily" ? "dayConfig" : type + "Config";
            std::vector<RankRange> ranges;
            for (const Json& row : rowsOf(reply.data(), board, config)) ranges.emplace_back(row);
            setVisible("nothing", ranges.empty());
            ranges_.show(std::move(ranges));
        };
        loadWithRetry(this,
                      [=, this] { Machine::requestMsg(link, params, ifValid(this, onReply), {.withAnimi = false}); });
    }

    // The result refers into data and isn't a copy, so the caller builds its ranges while the
    // reply still exists.
    static const Json& rowsOf(const Json& data, int board, const std::string& config) {
        if (board == Ranks::Dld) return data[config];
        if (board == Ranks::Baping) return data["conf"]["rank"][config];
        return data["reward_config"];
    }

    // The rewards are aligned to the right.
    void show(ListCell& cell, const RankRange& range) {
        cell.setText("Text_level", range.rankText());
        auto strip = cell.node("strip");
        auto sample = cell.node("Image_iconBase");
        // Without this, filling the same cell again would add a second set of icons.
        strip->removeChildren();
        for (size_t i = 0; i < range.rewards.size(); ++i) {
            Ref<Node> slot = sample->clone();
            slot->setVisible(true);
            // Measures from the right edge to the centre of a slot. With three rewards, the first
            // is 225 from the edge (90 * 2.5) and the last 45, so the order still runs from left
            // to right.
            slot->setPosition(
                {strip->width() - kSlotWidth * (double(range.rewards.size() - i) - 0.5), strip->height() / 2});
            strip->addChild(slot);
            AM::showItem(slot.get(), range.rewards[i].id, range.rewards[i].num, this);
        }
    }

    const Json para_;
    ListOf<RankRange> ranges_;
};

Panels::Entry entry("RankJiangciPanel", [](const Json& para) { return make<RankJiangciPanel>(para); });
}  // namespace
