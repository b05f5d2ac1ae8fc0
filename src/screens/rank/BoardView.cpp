#include "src/screens/rank/BoardView.h"
#include "src/parts/windows/FirstLoad.h"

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
constexpr double kOwnRow = 90;  // so much higher is a list without an own row below it
constexpr int kFamilyPage = 1630012, kFamilyRewards = 1630013;
constexpr int kStarsAtFirst = 11;

Ref<Node> panelFor(Board::Rows rows) {
    switch (rows) {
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

BoardView::BoardView(BaseGame& screen, Node* place, const Ranks::Choice& choice, Heard heard)
    : screen_(screen),
      choice_(choice),
      number_(choice.board),
      board_(Ranks::boardOf(number_)),
      heard_(std::move(heard)),
      view_(nullptr) {
    Ref<Node> panel = panelFor(board_.rows);
    panel_ = panel.get();
    view_ = ByName(panel_);
    place->addChild(panel);
    panel_->setPosition({});
    panel_->setSize(place->size());
    Layouts::refresh(*panel_);
    for (const char* titles : {"titleBg1", "titleBg2"}) ByName(view_.node(titles)).setText("title", board_.title);
    high_ = view_.node("list")->height();
    rows_.build({.host = view_.node("list"),
                 .sample = view_.node("cell_sample"),
                 .silent = true,
                 .pastEnd = [this] { load(); }},
                [this](ListCell& cell, const Ranks::Row& row) {
                    cell.setVisible("clone_node1", !awards_);
                    cell.setVisible("clone_node2", awards_);
                    Ranks::Row shown = row;
                    if (board_.rows != Board::pet) shown.place = cell.idx + 1;
                    showRow(ByName(cell.node(awards_ ? "clone_node2" : "clone_node1")), board_, shown, look(false),
                            &screen_);
                });
    if (board_.rows == Board::family)
        view_.onTap("BtnFamilyRankAward", [this] {
            Machine::pageDot(kFamilyRewards, GPD::TYPE_SHOW, "2");
            Panels::open("RankFamilyRewardPanel", {}, &screen_);
        });
    if (board_.rows == Board::blackHole) {  // its own row stands there from the start
        showOwn({{"cur_rank", 0}, {"cur_star", kStarsAtFirst}});
        view_.setVisible("Image_nullList", true);
    } else makeRoom(board_.rows == Board::family);
}

void BoardView::reset() {
    page_ = 0;
    over_ = false;
    dirty_ = true;
    ++resets_;
}

void BoardView::load() {
    if (loading_ || over_) return;
    if (page_ > 0) return ask();
    firstLoad(
        panel_, [this] { ask(); }, "list#" + std::to_string(resets_));
}

void BoardView::ask() {
    if (loading_) return;
    loading_ = true;
    ++page_;
    if (number_ == Ranks::Family) Machine::pageDot(kFamilyPage, GPD::TYPE_CLICK, std::to_string(choice_.period));
    const Ranks::Request request = requestOf(choice_, page_);
    Machine::requestMsg(
        request.link, request.params,
        alive(panel_, [this, page = page_, asked = resets_](const Reply& reply) { answered(reply, page, asked); }));
}

void BoardView::answered(const Reply& reply, int page, int asked) {
    loading_ = false;
    if (asked != resets_) {
        if (choice_.board == number_) load();
        return;
    }
    if (!reply.ok()) {
        --page_;
        TipMg::showTip(reply.message());
        if (board_.rows != Board::blackHole || page > 1) return;
        for (const char* part : {"titleBg1", "titleBg2", "selfInfo1", "selfInfo2", "Image_nullList"})
            view_.setVisible(part, false);
        return;
    }
    const Json& rows = reply.data()[board_.list];
    if (page == 1) showFirstPage(reply.data(), rows);
    view_.setVisible("list", true);
    over_ = rows.size() == 0;
    if (page == 1 || !over_) {
        std::vector<Ranks::Row> all;
        if (page > 1) all = std::move(rows_.records());
        for (const Json& row : rows) all.emplace_back(board_, row);
        if (page == 1) rows_.show(std::move(all), {.jumpTo = 0});
        else rows_.show(std::move(all));
    }
    dirty_ = false;
    view_.setVisible("Image_nullList", rows_.records().empty());
    if (board_.rows == Board::family)
        view_.setText("Image_nullList/text", PD::user.seasonSwitch ? LG::noFamilyHere : LG::seasonToCome);
    if (page == 1) heard_.firstPage(*this, awards_);
}

void BoardView::showFirstPage(const Json& data, const Json& rows) {
    const char* reward = board_.rows == Board::family ? "rewards" : "reward";
    const bool paid = std::ranges::any_of(rows, [reward](const Json& row) { return row[reward].size() > 0; });
    awards_ = paid && !choice_.regional && board_.rows != Board::pet && board_.rows != Board::dress;
    longest_ = rows[0]["snakeInfo"]["len"].number();
    view_.setVisible("titleBg1", !awards_);
    view_.setVisible("titleBg2", awards_);
    showOwn(data);
}

void BoardView::showOwn(const Json& data) {
    own_ = ownRow(board_, data);
    const char* row = awards_ ? "selfInfo2" : "selfInfo1";
    view_.setVisible(awards_ ? "selfInfo1" : "selfInfo2", false);
    const bool always = board_.rows == Board::family || board_.rows == Board::blackHole || number_ == Ranks::Dld ||
                        number_ == Ranks::Baping;
    const bool shown = always || (data.has("hidden_rank") && data["hidden_rank"].integer() == 0);
    view_.setVisible(row, shown);
    makeRoom(shown || !data.has("hidden_rank"));
    if (own_) showRow(ByName(view_.node(row)), board_, *own_, look(true), &screen_);
    else Ranks::showWithoutFamily(ByName(view_.node(row)));
    if (board_.rows != Board::family && (board_.rows != Board::blackHole || data.has("province")))
        heard_.province(data["province"].text(LG::beijing));
}

void BoardView::makeRoom(bool ownRow) {
    auto host = view_.node("list");
    const double more = ownRow ? 0 : kOwnRow;
    if (host->height() == high_ + more) return;
    host->setSize({host->width(), high_ + more});
    host->setY(kOwnRow + 9 - more);
    rows_.list()->fitHost();
}
