// The popups that follow a reward if it has raised the player's dress value: the increase with the progress to the next
// level, the new level, and the new rank among all players. UpDressMg opens them one after the other. Each closes after
// `kReadSeconds` or at a tap.

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fashion/Fashion.h"
#include "src/screens/fashion/Texts.h"

namespace {
std::string integerText(const Json& value) { return std::to_string(value.integer()); }

constexpr double kReadSeconds = 2.5, kFadeSeconds = 0.2;

// Keeps the reward's data for the three popups and gives them a common way to end: a tap and the
// timer both call decide().
class DressPopup : public BaseGame {
public:
    explicit DressPopup(Json dressInfo) : info_(std::move(dressInfo)) {}

protected:
    // Each popup calls this first in onEnter, since its nodes can be found only after the layout
    // is loaded. The reading time starts here as well.
    void open(const char* layout) {
        load(layout);
        node("touch")->onClick([this] { decide(); });
        after(kReadSeconds, [this] { decide(); });
    }
    const Json info_;
};

class UpDress : public DressPopup {
public:
    explicit UpDress(const Json& dressInfo) : DressPopup(dressInfo) { setName("UpDressPanel"); }

    void onEnter() override {
        open("fashion/csd/upDress.csb");
        const Fashion::Level level(info_);
        // The badge shows the level before the reward, or the level from Fashion::Level if
        // ori_dress_lv is missing. The text and bar below take their progress from Fashion::Level.
        setPicture("card/badge", Fashion::badge(info_["ori_dress_lv"].integer(level.level)));
        setText("card/gain", "+" + integerText(info_["add_dress"]));
        setText("card/progress/text", level.progress());
        node<Bar>("card/progress/bar")->setPercent(level.percent());

        auto card = node("card");
        card->setOpacity(0);
        // The steps add up to kReadSeconds: 0.4 + 0.1 + 1.8 + 0.2 = 2.5, so the card has faded out
        // just as the timer ends the popup. The 0.5 in the third step stands for the first two and
        // has to change with them.
        card->run(Act::sequence({Act::wait(0.4), Act::fadeIn(0.1), Act::wait(kReadSeconds - 0.5 - kFadeSeconds),
                                 Act::fadeOut(kFadeSeconds)}));
        AM::addSpine(node("effect"), "spine/fashion/js_zhuangbanzhi", {.loop = false});
    }
};

class UpLevel : public DressPopup {
public:
    using DressPopup::DressPopup;

    void onEnter() override {
        open("fashion/csd/upLevel.csb");
        // The old level is shown first and replaced by the new one after half a second, while the
        // badge's effect plays.
        showLevel(info_["ori_dress_lv"]);
        AM::addSpine(node("badge"), "spine/fashion/js_zbdjts", {.loop = false, .autoRemove = true});
        after(0.5, [this] {
            showLevel(info_["dress_lv"]);
            AM::playSound("sound/arena/milestone.mp3");
        });
    }

private:
    void showLevel(const Json& level) {
        setPicture("badge", Fashion::badge(level.integer()));
        setText("level", integerText(level));
    }
};

class UpRank : public DressPopup {
public:
    using DressPopup::DressPopup;

    void onEnter() override {
        open("fashion/csd/upRank.csb");
        setText("headline/rank", integerText(info_["now_rank"]));
        AM::addSpine(node("effect"), "spine/fashion/js_quanqiupaihang");
        // showRows fills rows_ and picks the climbing row, so it has to come before climb.
        showRows();
        climb();
    }

private:
    static constexpr size_t kRows = 5;

    // A better rank is a smaller number: going from 12 to 9 wins 3 places. The result is negative
    // if the player has dropped.
    int64_t placesWon() const { return info_["ori_rank"].integer() - info_["now_rank"].integer(); }
    // The row in which the player starts to climb, counted from 0 at the top: one row for each place won.
    size_t startRow() const { return size_t(std::clamp<int64_t>(placesWon(), 0, kRows - 1)); }

    // Returns the neighbours in the ranking by rank, but with the player still below those whom they have overtaken.
    std::vector<Json> players() const {
        std::vector<Json> neighbours;
        for (const Json& player : info_["near_rank"]) neighbours.push_back(player);
        std::ranges::stable_sort(neighbours, {}, [](const Json& player) { return player["rank"].integer(); });
        auto own = std::ranges::find_if(neighbours, isOwn);
        if (own == neighbours.end()) return neighbours;
        // The player's entry is copied before the erase, which would otherwise leave the iterator
        // pointing at another player or at the end.
        const Json self = *own;
        neighbours.erase(own);
        // With ranks 7 to 11, the player at 7 and three places won, the list becomes 8, 9, 10, 7,
        // 11, and three steps of climb put it in order. The minimum keeps a short list from being
        // overrun.
        neighbours.insert(neighbours.begin() + long(std::min(startRow(), neighbours.size())), self);
        return neighbours;
    }
    static bool isOwn(const Json& player) { return player["accid"].text() == PD::user.accid; }

    void showRows() {
        const std::vector<Json> neighbours = players();
        for (size_t i = 0; i < kRows; ++i) {
            auto row = node("list/row_" + std::to_string(i + 1));
            // Rows without a neighbour are hidden and left out of rows_, so an index in rows_ is
            // also the row's place on the screen.
            row->setVisible(i < neighbours.size());
            if (i >= neighbours.size()) continue;
            showPlayer(ByName(row), neighbours[i]);
            rows_.push_back(row);
        }
        if (rows_.empty()) return;
        // This must give the same place as the insertion in players(), or another player's row
        // would climb.
        climbingRow_ = std::min(startRow(), rows_.size() - 1);
        // The climbing row is drawn above those that it passes.
        rows_[climbingRow_]->setOrder(1);
    }

    void showPlayer(const ByName& row, const Json& player) const {
        constexpr double kHeadSize = 60;
        row.setPicture("badge", Fashion::badge(player["dress_lv"].integer(), "_2"));
        row.setText("badge/level", integerText(player["dress_lv"]));
        row.setText("name", AM::fmtStrByte(player["nickname"].text()));
        row.setText("rank", LG::ranking + integerText(player["rank"]));
        AM::addHead(row.node("head"), player["figure_url"].text(), {.isClip = true, .clipSize = kHeadSize});
        AM::addHeadBox(row.node("head"), player["picFrameId"].integer(), kHeadSize);
        row.setVisible("own", isOwn(player));
        row.setText("own/rise", std::to_string(placesWon()) + LG::upRank);
    }

    // Moves the player up one row in each step, until they are on top.
    void climb() {
        constexpr double kStepSeconds = 0.2;
        // Ends the chain of steps. With no rows the index is still 0, so rows_ is not accessed
        // either.
        if (climbingRow_ == 0) return;
        // These are references to the entries of rows_, bound before the index goes down. Swapping
        // them at the end therefore keeps rows_ in order from top to bottom for the next step.
        Node *&climber = rows_[climbingRow_], *&overtaken = rows_[climbingRow_ - 1];
        --climbingRow_;
        // Both positions are read before either row starts to move, so that the two exchange
        // places exactly.
        const Vec2 from = climber->position(), to = overtaken->position();
        climber->run(Act::moveTo(kStepSeconds, to));
        overtaken->run(Act::moveTo(kStepSeconds, from));
        std::swap(climber, overtaken);
        // The next step waits as long as the move takes, because it reads the positions again. The
        // longest climb, four steps, takes about 0.8 seconds.
        after(kStepSeconds, [this] { climb(); });
    }

    std::vector<Node*> rows_;  // from top to bottom
    size_t climbingRow_ = 0;
};

Panels::Entry upDress("UpDress", [](const Json& dressInfo) { return make<UpDress>(dressInfo); });
Panels::Entry upLevel("UpLevel", [](const Json& dressInfo) { return make<UpLevel>(dressInfo); });
Panels::Entry upRank("UpRank", [](const Json& dressInfo) { return make<UpRank>(dressInfo); });
}  // namespace
