// What the player's sets of skins add up to, and how much comes from where.

#include "engine/layout/Layouts.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/shop/Shop.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/skinShop/Texts.h"

namespace {
constexpr int kFamily = 2;                        // this kind of source is the family's, for a season
constexpr double kAttribute = 90, kSource = 55;   // a row of each list
constexpr double kAround = 120, kFamilyRow = 60;  // what the window holds besides
constexpr Color kRuns{38, 204, 73}, kOver{219, 71, 71};

std::string timeLeft(int64_t seconds) {
    return seconds > 0 ? AM::formatText(LG::skinHouse::overIn, {AM::seasonTimeLeft(seconds)}) : LG::skinHouse::over;
}

class TotalBonuses : public BaseGame {
public:
    void onEnter() override {
        load("skinshop/csb/pf_totalAdd.csb");
        AM::nodeAction(node("bg"));
        onTap(
            "btn_close", [this] { close(); }, 0.5);
        attribute_ = node("attribute")->detach();
        source_ = node("source")->detach();
        for (const Json& row : PD::tatolAddData["list"])
            if (row["totalAdd"].number() != 0) rows_.push_back(row);
        setVisible("empty", rows_.empty());
        fitWindow();
        choose(0);
    }

private:
    // As low as the longer of its lists, and never higher than it was drawn.
    void fitWindow() {
        if (rows_.empty()) return;
        size_t lines = 0;
        for (const Json& row : rows_) lines = std::max(lines, (row["suitList"].size() + 1) / 2);
        const double attributes = kAttribute * double(rows_.size()) + kAround,
                     sources = kSource * double(lines) + kAround + kFamilyRow;
        auto window = node("bg");
        window->setSize({window->width(), std::min(window->height(), std::max(attributes, sources))});
        Layouts::refresh(*window);
    }

    void choose(size_t chosen) {
        fillGrid(node<ScrollView>("attributes"), attribute_, int(rows_.size()), {.step = {0, kAttribute}, .left = 150},
                 [&](Node* cell, int i) {
                     const int id = int(rows_[size_t(i)]["additionId"].integer());
                     auto button = dynamic_cast<Button*>(cell);
                     button->setTitle(AM::getPropAttributeName(id) +
                                      AM::getPropAttributeType(id, rows_[size_t(i)]["totalAdd"]));
                     if (size_t(i) == chosen) button->setPicture("kit/button-yellow");
                     button->onClick([this, i] { after(0, [this, i] { choose(size_t(i)); }); });
                 });
        stopCountDown(node<Text>("familyTime"));
        setVisible("family", false);
        if (chosen >= rows_.size()) return;
        const int id = int(rows_[chosen]["additionId"].integer());
        std::vector<Json> sources;
        for (const Json& source : rows_[chosen]["suitList"]) {
            sources.push_back(source);
            if (source["isNi"].integer() == kFamily) showFamily(source, id);
        }
        fillGrid(node<ScrollView>("sources"), source_, int(sources.size()),
                 {.columns = 2, .step = {235, kSource}, .left = 10}, [&](Node* root, int i) {
                     const ByName cell(root);
                     cell.setText("name", sources[size_t(i)]["name"].text());
                     cell.setText("value", AM::getPropAttributeType(id, sources[size_t(i)]["addition"]));
                 });
    }

    // The family's share runs out with its season.
    void showFamily(const Json& source, int id) {
        setVisible("family", true);
        setText("familyName", source["name"].text());
        setText("familyValue", AM::getPropAttributeType(id, source["addition"]));
        setText("familyTime", "");
        if (!source["endTime"].isSet()) return;
        auto time = node<Text>("familyTime");
        startCountDown(time, source["endTime"].integer(), {.words = timeLeft, .updatefunc = [time](int64_t left) {
                                                               time->setColor(left > 0 ? kRuns : kOver);
                                                           }});
    }

    std::vector<Json> rows_;
    Ref<Node> attribute_, source_;
};

Panels::Entry entry("TotalBonuses", [](const Json&) { return make<TotalBonuses>(); });
}  // namespace
