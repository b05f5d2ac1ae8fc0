/*
 * Builds the panel of one rank board, requests its pages and turns the replies into rows. The list
 * asks for more through `load` when it is scrolled past its end, `requestPage` sends the request,
 * and `onReply` adds the rows or starts afresh. `page_`, `loading_` and `resetCount_` tie these
 * steps together: one request runs at a time, and a reply counts if no `reset` came after its
 * request. The first page also decides the layout, with or without rewards, and fills the player's
 * own row.
 */
#include "src/screens/rank/BoardView.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/text/Text.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/rank/Texts.h"

using Ranks::Board;

namespace {
constexpr double kOwnRowHeight = 90;  // the list is this much higher if the player's own row is hidden
constexpr int kFamilyPage = 1630012, kFamilyRewardsPage = 1630013;
constexpr int kInitialStars = 11;

// The constructor and the reply code look up nodes such as "list", "cell_sample" and "titleBg1" by
// name, so each of these layouts must have them. A row kind without a case gets the layout for
// plain values.
Ref<Node> panelFor(Board::RowKind rowKind) {
    switch (rowKind) {
        case Board::tier:
        case Board::blackHole:
            return Layouts::load("rank/tier.csb");
        case Board::pet:
            return Layouts::load("rank/pet.csb");
        case Board::dress:
            return Layouts::load("rank/dress.csb");
        case Board::family:
            return Layouts::load("rank/family.csb");
        default:
            return Layouts::load("rank/value.csb");
    }
}
}  // namespace

// `choice_` refers to the window's live choice, while `number_` keeps the board this view was
// built for. The two can differ later, when another board is chosen.
BoardView::BoardView(BaseGame& screen, CheckedPtr<Node> parent, const Ranks::Choice& choice, Handlers handlers)
    : screen_(screen),
      choice_(choice),
      number_(choice.board),
      board_(Ranks::boardOf(number_)),
      handlers_(std::move(handlers)),
      view_(nullptr) {
    Ref<Node> panel = panelFor(board_.rowKind);
    panel_ = panel.get();
    view_ = ByName(panel_);
    parent->addChild(panel);
    panel_->setPosition({});
    panel_->setSize(parent->size());
    Layouts::refresh(*panel_);
    for (const char* header : {"titleBg1", "titleBg2"}) ByName(view_.node(header)).setText("title", board_.title);
    // Measured after the panel got its parent's size and was laid out again, since `fitList`
    // derives later heights from this value.
    listHeight_ = view_.node("list")->height();
    rows_.build({.host = view_.node("list"),
                 .sample = view_.node("cell_sample"),
                 .muted = true,
                 .onPastEnd = [this] { load(); }},
                [this](ListCell& cell, const Ranks::Row& row) {
                    cell.setVisible("clone_node1", !hasRewards_);
                    cell.setVisible("clone_node2", hasRewards_);
                    Ranks::Row numberedRow = row;
                    // `cell.idx` counts from 0, so the cell with index 2 shows rank 3 whatever its
                    // record says. Pets keep the rank from the reply. The change is made to a
                    // copy, which leaves the stored row as it came.
                    if (board_.rowKind != Board::pet) numberedRow.rank = cell.idx + 1;
                    showRow(ByName(cell.node(hasRewards_ ? "clone_node2" : "clone_node1")), board_, numberedRow,
                            rowContext(false), &screen_);
                });
    if (board_.rowKind == Board::family)
        view_.onTap("BtnFamilyRankAward", [this] {
            Machine::trackPage(kFamilyRewardsPage, GPD::TYPE_SHOW, "2");
            Panels::open("RankFamilyRewardPanel", {}, &screen_);
        });
    if (board_.rowKind == Board::blackHole) {  // the player's own row is visible before the first reply
        showOwn({{"cur_rank", 0}, {"cur_star", kInitialStars}});
        view_.setVisible("Image_nullList", true);
    } else fitList(board_.rowKind == Board::family);
}

// `loading_` stays as it is, because a request may still be running. A `load` called now then
// returns at once, and `onReply` calls it again when the outdated reply arrives.
void BoardView::reset() {
    page_ = 0;
    allLoaded_ = false;
    dirty_ = true;
    ++resetCount_;
}

// Just the first page goes through `loadWithRetry`. As a failed request lowers `page_` again, a
// failed first page takes this way once more at the next call.
void BoardView::load() {
    if (loading_ || allLoaded_) return;
    if (page_ > 0) return requestPage();
    loadWithRetry(
        panel_, [this] { requestPage(); }, "list#" + std::to_string(resetCount_));
}

void BoardView::requestPage() {
    // Checked again because `loadWithRetry` gets this method as a callback, and a request may have
    // started by the time it runs.
    if (loading_) return;
    loading_ = true;
    ++page_;
    if (number_ == Ranks::Family) Machine::trackPage(kFamilyPage, GPD::TYPE_CLICK, std::to_string(choice_.period));
    const Ranks::Request request = requestOf(choice_, page_);
    Machine::requestMsg(request.link, request.params,
                        ifValid(panel_, [this, page = page_, resetCount = resetCount_](const Reply& reply) {
                            onReply(reply, page, resetCount);
                        }));
}

void BoardView::onReply(const Reply& reply, int page, int resetCount) {
    loading_ = false;
    // An outdated reply must not touch `page_`, which `reset` has already set to 0. The new first
    // page is loaded from here, unless the player has moved to another board.
    if (resetCount != resetCount_) {
        if (choice_.board == number_) load();
        return;
    }
    if (!reply.ok()) {
        // Takes back the step made in `requestPage`, so the next attempt asks for the same page
        // instead of skipping it.
        --page_;
        TipMg::showTip(reply.message());
        if (board_.rowKind != Board::blackHole || page > 1) return;
        for (const char* part : {"titleBg1", "titleBg2", "selfInfo1", "selfInfo2", "Image_nullList"})
            view_.setVisible(part, false);
        return;
    }
    const Json& rows = reply.data()[board_.rowsField];
    if (page == 1) showFirstPage(reply.data(), rows);
    view_.setVisible("list", true);
    // Only an empty page marks the end. After pages with 50 and 3 rows one more request follows,
    // and its 0 rows stop the loading.
    allLoaded_ = rows.size() == 0;
    // An empty first page is shown too, as it has to replace the rows of the former tabs. An empty
    // later page changes nothing in the list.
    if (page == 1 || !allLoaded_) {
        std::vector<Ranks::Row> allRows;
        if (page > 1) allRows = std::move(rows_.records());
        for (const Json& row : rows) allRows.emplace_back(board_, row);
        if (page == 1) rows_.show(std::move(allRows), {.jumpTo = 0});
        else rows_.show(std::move(allRows));
    }
    dirty_ = false;
    view_.setVisible("Image_nullList", rows_.records().empty());
    if (board_.rowKind == Board::family)
        view_.setText("Image_nullList/text", PD::user.seasonSwitch ? LG::noFamilyHere : LG::seasonToCome);
    // Called last, so the handler finds `rows()`, `own()` and `isDirty()` up to date.
    if (page == 1) handlers_.onFirstPage(*this, hasRewards_);
}

// Must run before the rows are shown, because each cell picks its variant by `hasRewards_` and
// scales pet bars by `maxPetLength_`. One row with a reward is enough to switch the whole list.
void BoardView::showFirstPage(const Json& data, const Json& rows) {
    const char* rewardField = board_.rowKind == Board::family ? "rewards" : "reward";
    const bool anyReward =
        std::ranges::any_of(rows, [rewardField](const Json& row) { return row[rewardField].size() > 0; });
    hasRewards_ = anyReward && !choice_.regional && board_.rowKind != Board::pet && board_.rowKind != Board::dress;
    maxPetLength_ = rows[0]["snakeInfo"]["len"].number();
    view_.setVisible("titleBg1", !hasRewards_);
    view_.setVisible("titleBg2", hasRewards_);
    showOwn(data);
}

void BoardView::showOwn(const Json& data) {
    own_ = ownRow(board_, data);
    const char* row = hasRewards_ ? "selfInfo2" : "selfInfo1";
    view_.setVisible(hasRewards_ ? "selfInfo1" : "selfInfo2", false);
    const bool alwaysShown = board_.rowKind == Board::family || board_.rowKind == Board::blackHole ||
                             number_ == Ranks::Dld || number_ == Ranks::Baping;
    // With "hidden_rank" 0 the row is visible and the list short; with 1 the row is hidden and the
    // list 90 higher. Without the field the row is hidden, but the list keeps its short height.
    const bool isShown = alwaysShown || (data.has("hidden_rank") && data["hidden_rank"].integer() == 0);
    view_.setVisible(row, isShown);
    fitList(isShown || !data.has("hidden_rank"));
    // `own_` is empty only on the families' board, when the reply has no family for the player.
    if (own_) showRow(ByName(view_.node(row)), board_, *own_, rowContext(true), &screen_);
    else Ranks::showWithoutFamily(ByName(view_.node(row)));
    if (board_.rowKind != Board::family && (board_.rowKind != Board::blackHole || data.has("province")))
        handlers_.onProvince(data["province"].text(LG::beijing));
}

void BoardView::fitList(bool ownRow) {
    auto host = view_.node("list");
    const double extraHeight = ownRow ? 0 : kOwnRowHeight;
    if (host->height() == listHeight_ + extraHeight) return;
    host->setSize({host->width(), listHeight_ + extraHeight});
    // Height and y change by the same 90 in opposite directions. A list of 600 at y 99 becomes 690
    // at y 9, and the sum stays 699.
    host->setY(kOwnRowHeight + 9 - extraHeight);
    rows_.list()->fitHost();
}
