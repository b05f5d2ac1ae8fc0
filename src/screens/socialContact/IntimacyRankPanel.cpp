// The pairs who are closest: a board for each kind of relation, of the week and of all time. More rows come when the list
// is pulled past its end.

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
constexpr int kNameWidth = 10, kMaxItems = 6, kWeek = 1;
constexpr const char* kPeriods[] = {"week", "total"};
constexpr TabRow::TextColors kTabTextColors{{194, 42, 92}, {255, 255, 255}};
constexpr double kPairAlone = 0.37, kPairBeside = 0.31, kValueAlone = 0.81,
                 kValueBeside = 0.64;  // of the row; beside rewards
constexpr Vec2 kWider{2, 0};           // gaps: the board is as much wider as the screen

// Where rewards stand around the middle of their place, by their number.
const std::vector<Vec2> kPlaces[] = {{},
                                     {{0, 0}},
                                     {{-35, 0}, {35, 0}},
                                     {{-70, 0}, {0, 0}, {70, 0}},
                                     {{-105, 0}, {-35, 0}, {35, 0}, {105, 0}},
                                     {{-70, 32}, {0, 32}, {70, 32}, {-35, -32}, {35, -32}},
                                     {{-70, 32}, {0, 32}, {70, 32}, {-70, -32}, {0, -32}, {70, -32}}};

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

struct Board {
    std::vector<Pair> pairs;
    bool isLoading = false, loadOver = false, dataDirty = true, isAward = false;
    int currPage = 0;
    int number = 0;  // another for each period: what was asked for before is of no use
    ListOf<Pair> list;
};

// A line about the rewards; the next touch anywhere takes it away.
class IntimacyRankHelpPanel : public BaseGame {
public:
    explicit IntimacyRankHelpPanel(Vec2 at) : at_(at) {}
    void onEnter() override {
        constexpr double kWide = 300, kAround = 20;
        load("socialContact/intimacyRank/intimacyRankHelp.csb");
        node("touch")->onTouch([this](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) close();
        });
        auto bubble = node("bubble");
        auto text = AM::addRichTextWithXml(
            bubble, "<font color='#ffffff' size='24'>" + std::string(LG::socialContact::helpTip) + "</font>", {}, {},
            {.width = kWide});
        bubble->setSize({text->width() + 2 * kAround, text->height() + 2 * kAround});
        text->setPosition({kAround, bubble->height() - kAround});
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
        for (const char* above : {"header", "headerAward"}) {
            AM::setSizeRefresh(node(above), 3, kWider);
            AM::setPos(node(above), {0, 1});
        }
        AM::setPos(node("kinds"), {-1, 1});
        AM::setPos(node("times"), {1, 1});
        Ref<Node> row = Layouts::load("socialContact/intimacyRank/row.csb");
        AM::setSizeRefresh(row, 3, kWider);
        for (int kind = 1; kind <= RelationKinds::kCount; ++kind) {
            auto host = node("list_" + std::to_string(kind));
            AM::setPos(host, {0, 1});
            AM::setSize(host, 3, {2, 2});
            board(kind).list.build(
                {.host = host, .sample = row, .muted = true, .onPastEnd = [this] { loadRankData(); }},
                [this, kind](ListCell& cell, const Pair& pair) { fillItemData(cell, kind, pair); });
        }
        periods_.build({.host = *this, .tabs = "times/time", .textColors = kTabTextColors},
                       [this](int period) { changePeriod(period); });
        periods_.choose(period_);
        kinds_.build({.host = *this,
                      .count = RelationKinds::kCount,
                      .tabs = "kinds/tab",
                      .pages = "list_",
                      .textColors = kTabTextColors},
                     [this](int kind) { setSelectTag(kind); });
        onTap("helpBtn", [this] {
            auto button = node("helpBtn");
            window_.add<IntimacyRankHelpPanel>(button->worldPoint({button->width() / 2 - 20, 0}));
        });
        setSelectTag(1);
    }

    void setSelectTag(int kind) override {
        kind_ = kind;
        Machine::trackPage(SocialContactPanel::analyticsPage(SocialContactPanel::board, kind), GPD::TYPE_SHOW);
        kinds_.choose(kind);
        board(kind).dataDirty ? loadRankData() : showHeader();
        showEmpty();
    }

private:
    Board& board(int kind) { return boards_[size_t(kind) - 1]; }
    void showHeader() {
        setVisible("header", !board(kind_).isAward);
        setVisible("headerAward", board(kind_).isAward);
    }
    void showEmpty() {
        setText("null_" + std::to_string(kind_) + "/text",
                board(kind_).dataDirty ? LG::socialContact::notLoaded : LG::socialContact::nobodyYet);
        for (int each = 1; each <= RelationKinds::kCount; ++each)
            setVisible("null_" + std::to_string(each),
                       each == kind_ && !board(each).isLoading && board(each).pairs.empty());
    }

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

    void loadRankData() {
        const int kind = kind_;
        Board& asked = board(kind);
        if (asked.isLoading || asked.loadOver) return;
        asked.isLoading = true;
        ++asked.currPage;
        auto answered = [this, kind, number = asked.number](const Reply& reply) {
            if (number == board(kind).number) handleReply(kind, reply);
        };
        Machine::requestMsg("social_contact_rank",
                            {{"page_num", asked.currPage}, {"type", kPeriods[period_ - 1]}, {"relationship", kind}},
                            ifValid(this, answered));
    }

    void handleReply(int kind, const Reply& reply) {
        Board& here = board(kind);
        here.isLoading = false;
        if (!reply.ok()) {
            --here.currPage;
            showEmpty();  // it can be pulled
            return TipMg::showTip(reply.message());
        }
        std::vector<Pair> pairs;
        for (const Json& row : reply.data()["rank"]) pairs.emplace_back(row);
        here.dataDirty = false;
        here.loadOver = pairs.empty();
        const bool first = here.currPage == 1;
        if (first) {
            here.isAward = std::ranges::any_of(pairs, [](const Pair& pair) { return !pair.goods.empty(); });
            here.pairs.clear();
            if (kind == kind_) showHeader();
        }
        const bool changed = first || !pairs.empty();
        for (Pair& pair : pairs) here.pairs.push_back(std::move(pair));
        if (changed) here.list.show(here.pairs, {.jumpTo = first ? std::optional(0) : std::nullopt});
        showEmpty();
    }

    void fillItemData(ListCell& cell, int kind, const Pair& pair) {
        const bool award = board(kind).isAward;
        AM::showBoardRank(cell, pair.rank);
        AM::showPlayer(ByName(cell.node("one")), pair.one, kNameWidth);
        AM::showPlayer(ByName(cell.node("other")), pair.other, kNameWidth);
        RelationKinds::show(cell, kind);
        for (const char* icon : {"icon_1", "icon_2"})
            cell.setPicture(icon, "socialContact_gxIcon" + std::to_string(kind) + "_2.png");
        cell.setText("score", pair.value);
        const double wide = cell.children().front()->width();
        cell.node("pair")->setX(wide * (award ? kPairBeside : kPairAlone));
        cell.node("score")->setX(wide * (award ? kValueBeside : kValueAlone));
        cell.setVisible("rewards", award);
        if (!award) return;
        const size_t count = std::min<size_t>(pair.goods.size(), kMaxItems);
        auto middle = cell.node("rewards");
        for (size_t i = 0; i < kMaxItems; ++i) {
            auto slot = cell.node("goods_" + std::to_string(i + 1));
            slot->setVisible(i < count);
            if (i >= count) continue;
            slot->setPosition(Vec2{middle->width() / 2, middle->height() / 2} + kPlaces[count][i]);
            AM::showItem(slot, pair.goods[i].id, pair.goods[i].num, &window_);
        }
    }

    int kind_ = 1, period_ = kWeek;
    TabRow kinds_, periods_;
    std::array<Board, RelationKinds::kCount> boards_;
};
}  // namespace

Ref<SocialPage> makeIntimacyRankPanel(SocialContactPanel& window) { return make<IntimacyRankPanel>(window); }
