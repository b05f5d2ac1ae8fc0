// The boards of the classic mode: the best scores of a stage, and the players who have passed the most stages.

#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/Texts.h"

namespace {
// Shows two boards that share one way of loading and drawing. Each window calls Board::open with
// its layout, its request and the member of Rival to display. The reply is turned into rows, the
// rows are shown, and then showOwn gives the window a chance to add the player's own row. A failed
// reply only shows a tip, so neither the list nor the own row changes.
constexpr double kRowGap = 2, kPadding = 10;

// The base class of the boards. The rows show the member of `Rival` that `value` points to.
class Board : public BaseGame {
protected:
    // Holds just what a line displays, so the same drawing code serves scores and numbers of
    // stages.
    struct Row {
        AM::PlayerCard player;
        int64_t rank, value;
    };

    // The pointer to a member chooses the number on the right: &Rival::score for one stage,
    // &Rival::stage for the whole mode.
    void open(const std::string& layout, const std::string& link, const Json& params,
              int64_t FourPlayer::Rival::*value) {
        load(layout);
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        rows_.build({.host = node("scroll"),
                     .layout = "four/rank/pf_item.csb",
                     .gap = {0, kRowGap},
                     .startPadding = kPadding,
                     .endPadding = kPadding,
                     .muted = true},
                    [](ListCell& cell, const Row& row) { show(ByName(cell.node("item")), row); });
        // Hidden until a reply has arrived, so a board that is still loading does not claim to be
        // empty.
        setVisible("empty", false);
        auto onReply = [this, value](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Row> rows;
            for (const Json& record : reply.data()["list"]) {
                const FourPlayer::Rival player(record);
                // The rank is the position in the reply, counted from 1: two rows already in the
                // list make the next one rank 3. The server's order must therefore be kept.
                rows.push_back({player.card, int64_t(rows.size()) + 1, player.*value});
            }
            // Must be asked before the rows are moved into the list below.
            setVisible("empty", rows.empty());
            rows_.show(std::move(rows));
            showOwn(reply.data());
        };
        // Copies are captured because link and params refer to temporaries of the caller, which
        // are gone once open has returned.
        after(0, [this, link, params, onReply] {
            loadWithRetry(this, [=, this] { Machine::requestMsg(link, params, ifValid(this, onReply)); });
        });
    }

    // Static, so the list's cells and the player's own row can use it without a board.
    static void show(const ByName& view, const Row& row) {
        AM::showBoardRank(view, row.rank);
        AM::showPlayer(view, row.player);
        view.setText("score", std::to_string(row.value));
    }

    // Called after the rows are shown, and only for a successful reply. The stage board keeps this
    // empty version.
    virtual void showOwn(const Json&) {}

private:
    ListOf<Row> rows_;
};

class FourRankPanel : public Board {
public:
    explicit FourRankPanel(int64_t stage) : stage_(stage) {}
    void onEnter() override {
        open("four/rank/FourRank.csb", "classic_rank", {{"stage", stage_}}, &FourPlayer::Rival::score);
        setText("stage", Four::stageName(stage_));
    }

private:
    int64_t stage_;
};

class BarrierRankPanel : public Board {
public:
    void onEnter() override {
        open("four/rank/BarrierRank.csb", "barrier_rank", {}, &FourPlayer::Rival::stage);
        // Stays hidden until showOwn has the player's numbers, and also if loading fails.
        setVisible("myself_item", false);
    }

private:
    void showOwn(const Json& data) override {
        AM::PlayerCard own;  // without an id, so a tap does nothing
        own.nickname = PD::user.nick;
        own.headUrl = PD::user.headUrl;
        own.dressLv = PD::user.dressLv;
        own.picFrameId = PD::user.picFrameId;
        setVisible("myself_item", true);
        // Unlike in the list, the rank comes from the reply, since the player need not be among
        // the rows.
        show(ByName(node("myself_item/item")), {own, data["rank"].integer(), data["stage"].integer()});
    }
};

Panels::Entry stageRank("FourRankPanel",
                        [](const Json& para) { return make<FourRankPanel>(para["stage"].integer(1)); });
Panels::Entry barrierRank("BarrierRankPanel", [](const Json&) { return make<BarrierRankPanel>(); });
}  // namespace
