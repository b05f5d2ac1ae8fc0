// What the player has won by new clothes, on three popups that follow each other (UpDressMg): the gain and the way to
// the next level, the new level, the new place among all players. Each stays until it can be read, or until a tap.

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
std::string number(const Json& value) { return std::to_string(value.integer()); }

constexpr double kReadSeconds = 2.5, kFadeSeconds = 0.2;

class DressPopup : public BaseGame {
public:
    explicit DressPopup(Json dressInfo) : info_(std::move(dressInfo)) {}

protected:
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
        setPicture("card/badge", Fashion::badge(info_["ori_dress_lv"].integer(level.level)));
        setText("card/gain", "+" + number(info_["add_dress"]));
        setText("card/progress/text", level.progress());
        node<Bar>("card/progress/bar")->setPercent(level.percent());

        auto card = node("card");
        card->setOpacity(0);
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
        setText("level", number(level));
    }
};

class UpRank : public DressPopup {
public:
    using DressPopup::DressPopup;

    void onEnter() override {
        open("fashion/csd/upRank.csb");
        setText("headline/rank", number(info_["now_rank"]));
        AM::addSpine(node("effect"), "spine/fashion/js_quanqiupaihang");
        showRows();
        climb();
    }

private:
    static constexpr size_t kRows = 5;

    int64_t placesWon() const { return info_["ori_rank"].integer() - info_["now_rank"].integer(); }
    // Where the player's row begins to climb, from 0: as many rows down as places won.
    size_t start() const { return size_t(std::clamp<int64_t>(placesWon(), 0, kRows - 1)); }

    // By rank, but for the player, who still stands below those that were overtaken.
    std::vector<Json> players() const {
        std::vector<Json> all;
        for (const Json& player : info_["near_rank"]) all.push_back(player);
        std::ranges::stable_sort(all, {}, [](const Json& player) { return player["rank"].integer(); });
        auto own = std::ranges::find_if(all, isOwn);
        if (own == all.end()) return all;
        const Json self = *own;
        all.erase(own);
        all.insert(all.begin() + long(std::min(start(), all.size())), self);
        return all;
    }
    static bool isOwn(const Json& player) { return player["accid"].text() == PD::user.accid; }

    void showRows() {
        const std::vector<Json> all = players();
        for (size_t i = 0; i < kRows; ++i) {
            auto row = node("list/row_" + std::to_string(i + 1));
            row->setVisible(i < all.size());
            if (i >= all.size()) continue;
            showPlayer(ByName(row), all[i]);
            rows_.push_back(row);
        }
        if (rows_.empty()) return;
        moving_ = std::min(start(), rows_.size() - 1);
        rows_[moving_]->setOrder(1);
    }

    void showPlayer(const ByName& row, const Json& player) const {
        constexpr double kHead = 60;
        row.setPicture("badge", Fashion::badge(player["dress_lv"].integer(), "_2"));
        row.setText("badge/level", number(player["dress_lv"]));
        row.setText("name", AM::fmtStrByte(player["nickname"].text()));
        row.setText("rank", LG::ranking + number(player["rank"]));
        AM::addHead(row.node("head"), player["figure_url"].text(), {.isClip = true, .clipSize = kHead});
        AM::addHeadBox(row.node("head"), player["picFrameId"].integer(), kHead);
        row.setVisible("own", isOwn(player));
        row.setText("own/rise", std::to_string(placesWon()) + LG::upRank);
    }

    // One row up in each step, until the player stands on top.
    void climb() {
        constexpr double kStep = 0.2;
        if (moving_ == 0) return;
        Node *&up = rows_[moving_], *&down = rows_[--moving_];
        const Vec2 from = up->position(), to = down->position();
        up->run(Act::moveTo(kStep, to));
        down->run(Act::moveTo(kStep, from));
        std::swap(up, down);
        after(kStep, [this] { climb(); });
    }

    std::vector<Node*> rows_;  // from the top
    size_t moving_ = 0;
};

Panels::Entry upDress("UpDress", [](const Json& dressInfo) { return make<UpDress>(dressInfo); });
Panels::Entry upLevel("UpLevel", [](const Json& dressInfo) { return make<UpLevel>(dressInfo); });
Panels::Entry upRank("UpRank", [](const Json& dressInfo) { return make<UpRank>(dressInfo); });
}  // namespace
