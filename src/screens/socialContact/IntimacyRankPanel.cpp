// The boards of the closest pairs, for each kind of relation, of this week and of all time.

#include <array>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/socialContact/RelationKinds.h"
#include "src/screens/socialContact/SocialContactPanel.h"
#include "src/screens/socialContact/Texts.h"

namespace {
// kMaxItems is also the highest count that kRewardPositions has offsets for, so raising it needs
// another entry there.
constexpr int kNameWidth = 10, kMaxItems = 6, kWeek = 1;
constexpr const char* kPeriods[] = {"week", "total"};
constexpr TabRow::TextColors kTabTextColors{{194, 42, 92}, {255, 255, 255}};
// Positions as shares of the row's width.
constexpr double kPairX = 0.37, kPairXWithRewards = 0.31, kValueX = 0.81, kValueXWithRewards = 0.64;
constexpr Vec2 kExtraWidth{2, 0};  // the board grows by this number of gaps (AM::getGapSize)

// Offsets from the middle of the rewards' area, by the number of rewards.
const std::vector<Vec2> kRewardPositions[] = {{},
                                              {{0, 0}},
                                              {{-35, 0}, {35, 0}},
                                              {{-70, 0}, {0, 0}, {70, 0}},
                                              {{-105, 0}, {-35, 0}, {35, 0}, {105, 0}},
                                              {{-70, 32}, {0, 32}, {70, 32}, {-35, -32}, {35, -32}},
                                              {{-70, 32}, {0, 32}, {70, 32}, {-70, -32}, {0, -32}, {70, -32}}};

// One row of a board. The rank stays unset when the row has none, and showBoardRank is given it in
// that form.
struct Pair {
    explicit Pair(const Json& row)
        : one(row["info"][0]),
          other(row["info"][1]),
          value(row["value"].text("0")),
          goods(AM::rewardItems(row["reward"])) {
        if (row.has("rank")) rank = row["rank"].integer();
        for (AM::PlayerCard* member : {&one, &other})
            if (member->nickname.empty()) member->nickname = LG::weizhi;
    }
    AM::PlayerCard one, other;
    std::string value;
    std::vector<AM::RewardItem> goods;
    std::optional<int64_t> rank;
};

// The state of one kind's board in the chosen period. dataDirty holds until a page arrives, so it
// also marks a failed first load. currPage is the last page asked for and drops back when a
// request fails.
struct Board {
    std::vector<Pair> pairs;
    bool isLoading = false, loadOver = false, dataDirty = true, isAward = false;
    int currPage = 0;
    int number = 0;  // changes with the period, to ignore late replies
    ListOf<Pair> list;
};

// A hint about the rewards. Any touch closes it.
class IntimacyRankHelpPanel : public BaseGame {
public:
    explicit IntimacyRankHelpPanel(Vec2 at) : at_(at) {}
    void onEnter() override {
        constexpr double kTextWidth = 300, kMargin = 20;
        load("socialContact/intimacyRank/intimacyRankHelp.csb");
        node("touch")->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) close();
        });
        auto bubble = node("bubble");
        auto text = AM::addRichTextWithXml(
            bubble, "<font color='#ffffff' size='24'>" + std::string(LG::socialContact::helpTip) + "</font>", {}, {},
            {.width = kTextWidth});
        // The bubble is sized from the finished text: text of 300 by 60 gives 340 by 100, and the
        // text goes to (20, 80), a margin from the left and from the top.
        bubble->setSize({text->width() + 2 * kMargin, text->height() + 2 * kMargin});
        text->setPosition({kMargin, bubble->height() - kMargin});
        bubble->setPosition(bubble->parent()->localPoint(at_));
    }

private:
    Vec2 at_;
};

class IntimacyRankPanel : public SocialPage {
public:
    using SocialPage::SocialPage;
    int selIndex() const override { return kind_; }

    void onEnter() override {
        load("socialContact/intimacyRank/intimacyRank.csb");
        for (const char* name : {"header", "headerAward"}) {
            AM::setSizeRefresh(node(name), 3, kExtraWidth);
            AM::setPos(node(name), {0, 1});
        }
        AM::setPos(node("kinds"), {-1, 1});
        AM::setPos(node("times"), {1, 1});
        Ref<Node> row = Layouts::load("socialContact/intimacyRank/row.csb");
        AM::setSizeRefresh(row, 3, kExtraWidth);
        for (int kind = 1; kind <= RelationKinds::kCount; ++kind) {
            auto host = node("list_" + std::to_string(kind));
            AM::setPos(host, {0, 1});
            AM::setSize(host, 3, {2, 2});
            // Reaching the end asks for the next page of kind_, the selected board, whichever list
            // reports it.
            board(kind).list.build(
                {.host = host, .sample = row, .muted = true, .onPastEnd = [this] { loadRankData(); }},
                [this, kind](ListCell& cell, const Pair& pair) { fillItemData(cell, kind, pair); });
        }
        periods_.build({.host = *this, .tabPrefix = "times/time", .textColors = kTabTextColors},
                       [this](int period) { changePeriod(period); });
        periods_.choose(period_);
        kinds_.build({.host = *this,
                      .count = RelationKinds::kCount,
                      .tabPrefix = "kinds/tab",
                      .pagePrefix = "list_",
                      .textColors = kTabTextColors},
                     [this](int kind) { setSelectTag(kind); });
        onTap("helpBtn", [this] {
            auto button = node("helpBtn");
            window_.add<IntimacyRankHelpPanel>(button->worldPoint({button->width() / 2 - 20, 0}));
        });
        // Comes last because it uses the lists and tabs built above. Board 1 is still dirty here,
        // so this sends the first request.
        setSelectTag(1);
    }

    // Loads a board that has no data yet for this period; otherwise it only brings back the
    // header. If the board's request is still out, loadRankData returns at once and sends no
    // second one.
    void setSelectTag(int kind) override {
        kind_ = kind;
        Machine::trackPage(SocialContactPanel::analyticsPage(SocialContactPanel::board, kind), GPD::TYPE_SHOW);
        kinds_.choose(kind);
        if (board(kind).dataDirty) loadRankData();
        else showHeader();
        showEmpty();
    }

private:
    // Kinds count from 1, so kind 1 is boards_[0] and 0 would be out of range.
    Board& board(int kind) { return boards_[size_t(kind) - 1]; }
    void showHeader() {
        setVisible("header", !board(kind_).isAward);
        setVisible("headerAward", board(kind_).isAward);
    }
    // The note is shown just for the selected board, when it has no pairs and no request is out.
    // dataDirty tells a failed first load from a board that is really empty.
    void showEmpty() {
        setText("null_" + std::to_string(kind_) + "/text",
                board(kind_).dataDirty ? LG::socialContact::notLoaded : LG::socialContact::nobodyYet);
        for (int each = 1; each <= RelationKinds::kCount; ++each)
            setVisible("null_" + std::to_string(each),
                       each == kind_ && !board(each).isLoading && board(each).pairs.empty());
    }

    // Ignored while the selected board loads. Boards of other kinds may still have requests out:
    // raising number makes their replies stale, so clearing isLoading lets them be asked for again
    // without mixing periods. Old pairs stay until the first page of the new period replaces them.
    void changePeriod(int period) {
        if (board(kind_).isLoading) return;
        period_ = period;
        periods_.choose(period);
        for (Board& each : boards_) {
            each.currPage = 0;
            each.isLoading = each.loadOver = each.isAward = false;
            each.dataDirty = true;
            ++each.number;
        }
        loadRankData();
    }

    // Asks for the next page of the selected board, one request at a time, until an empty page has
    // come. The reply handler keeps its own copy of the kind, because the player may change the
    // tab before the reply comes.
    void loadRankData() {
        const int kind = kind_;
        Board& requested = board(kind);
        if (requested.isLoading || requested.loadOver) return;
        requested.isLoading = true;
        ++requested.currPage;
        auto onReply = [this, kind, number = requested.number](const Reply& reply) {
            if (number == board(kind).number) handleReply(kind, reply);
        };
        Machine::requestMsg("social_contact_rank",
                            {{"page_num", requested.currPage}, {"type", kPeriods[period_ - 1]}, {"relationship", kind}},
                            ifValid(this, onReply));
    }

    void handleReply(int kind, const Reply& reply) {
        Board& loaded = board(kind);
        loaded.isLoading = false;
        if (!reply.ok()) {
            // Takes back the step made in loadRankData, so a retry asks for the same page: a
            // failed page 3 leaves 2, and the next try sends 3.
            --loaded.currPage;
            showEmpty();  // the player can pull the list to try again
            return TipMg::showTip(reply.message());
        }
        std::vector<Pair> pairs;
        for (const Json& row : reply.data()["rank"]) pairs.emplace_back(row);
        loaded.dataDirty = false;
        // Only an empty page ends the board. With two pages of pairs, a third request comes back
        // empty and sets this.
        loaded.loadOver = pairs.empty();
        const bool isFirstPage = loaded.currPage == 1;
        if (isFirstPage) {
            // Decided by the first page alone, so the columns don't move when later pages are
            // added.
            loaded.isAward = std::ranges::any_of(pairs, [](const Pair& pair) { return !pair.goods.empty(); });
            loaded.pairs.clear();
            if (kind == kind_) showHeader();
        }
        // An empty first page still has to reach the list, to remove the rows of the period
        // before; an empty later page changes nothing.
        const bool hasChanged = isFirstPage || !pairs.empty();
        for (Pair& pair : pairs) loaded.pairs.push_back(std::move(pair));
        if (hasChanged) loaded.list.show(loaded.pairs, {.jumpTo = isFirstPage ? std::optional(0) : std::nullopt});
        showEmpty();
    }

    void fillItemData(ListCell& cell, int kind, const Pair& pair) {
        const bool hasRewards = board(kind).isAward;
        AM::showBoardRank(cell, pair.rank);
        AM::showPlayer(ByName(cell.node("one")), pair.one, kNameWidth);
        AM::showPlayer(ByName(cell.node("other")), pair.other, kNameWidth);
        // Called without a score, so it sets the font but neither text nor scale; the number is
        // written below.
        RelationKinds::show(cell, kind);
        for (const char* icon : {"icon_1", "icon_2"})
            cell.setPicture(icon, "socialContact_gxIcon" + std::to_string(kind) + "_2.png");
        cell.setText("score", pair.value);
        const double rowWidth = cell.children().front()->width();
        // On a row 1000 wide the pair moves from 370 to 310 and the value from 810 to 640, which
        // leaves the right side to the rewards.
        cell.node("pair")->setX(rowWidth * (hasRewards ? kPairXWithRewards : kPairX));
        cell.node("score")->setX(rowWidth * (hasRewards ? kValueXWithRewards : kValueX));
        cell.setVisible("rewards", hasRewards);
        if (!hasRewards) return;
        // Keeps the index within kRewardPositions: of 8 rewards the first 6 are shown. A pair
        // without rewards on a board that has them gets 0, which hides all its slots.
        const size_t count = std::min<size_t>(pair.goods.size(), kMaxItems);
        auto area = cell.node("rewards");
        for (size_t i = 0; i < kMaxItems; ++i) {
            auto slot = cell.node("goods_" + std::to_string(i + 1));
            slot->setVisible(i < count);
            if (i >= count) continue;
            // Two rewards in an area of 300 by 100 go to (115, 50) and (185, 50).
            slot->setPosition(Vec2{area->width() / 2, area->height() / 2} + kRewardPositions[count][i]);
            AM::showItem(slot, pair.goods[i].id, pair.goods[i].num, &window_);
        }
    }

    int kind_ = 1, period_ = kWeek;
    TabRow kinds_, periods_;
    std::array<Board, RelationKinds::kCount> boards_;
};
}  // namespace

Ref<SocialPage> makeIntimacyRankPanel(SocialContactPanel& window) { return make<IntimacyRankPanel>(window); }
