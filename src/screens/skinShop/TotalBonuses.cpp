// Shows the sums of the player's bonuses from skins and from the family, and how much comes from which source.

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
constexpr int kFamily = 2;                                   // `isNi` of a bonus that the family gives for a season
constexpr double kAttributeHeight = 90, kSourceHeight = 55;  // heights of a row in the two lists
// Heights of the window without its lists, and of the row about the family.
constexpr double kFrameHeight = 120, kFamilyHeight = 60;
constexpr Color kActiveColor{38, 204, 73}, kExpiredColor{219, 71, 71};

std::string timeLeft(int64_t seconds) {
    return seconds > 0 ? AM::formatText(LG::skinHouse::overIn, {AM::seasonTimeLeft(seconds)}) : LG::skinHouse::over;
}

// Shows two lists: the attributes, and the sources of the chosen one. onEnter collects the rows,
// sizes the window once for all of them and opens the first. A tap on an attribute runs choose
// again, which refills both lists.
class TotalBonuses : public BaseGame {
public:
    void onEnter() override {
        load("skinshop/csb/pf_totalAdd.csb");
        AM::nodeAction(node("bg"));
        onTap(
            "btn_close", [this] { close(); }, 0.5);
        // The two samples leave the layout but are kept, because choose needs them again at each
        // refill.
        attribute_ = node("attribute")->detach();
        source_ = node("source")->detach();
        // Attributes that add nothing are left out, so an index in rows_ can differ from the one
        // in PD::tatolAddData.
        for (const Json& row : PD::tatolAddData["list"])
            if (row["totalAdd"].number() != 0) rows_.push_back(row);
        setVisible("empty", rows_.empty());
        fitWindow();
        choose(0);
    }

private:
    // Makes the window just high enough for the longer list, but not higher than in the layout.
    void fitWindow() {
        if (rows_.empty()) return;
        size_t sourceRows = 0;
        // Sources stand in two columns, so an odd number rounds up: 5 sources take (5 + 1) / 2 = 3
        // rows. Using the largest number of all attributes lets the window keep its height when
        // another one is chosen.
        for (const Json& row : rows_) sourceRows = std::max(sourceRows, (row["suitList"].size() + 1) / 2);
        // With 4 attributes and at most 3 rows of sources, this gives 4 * 90 + 120 = 480 and 3 *
        // 55 + 120 + 60 = 345, so the window becomes 480 high if the layout allows it.
        const double attributes = kAttributeHeight * double(rows_.size()) + kFrameHeight,
                     sources = kSourceHeight * double(sourceRows) + kFrameHeight + kFamilyHeight;
        auto window = node("bg");
        window->setSize({window->width(), std::min(window->height(), std::max(attributes, sources))});
        Layouts::refresh(*window);
    }

    void choose(size_t chosen) {
        fillGrid(node<ScrollView>("attributes"), attribute_, int(rows_.size()),
                 {.step = {0, kAttributeHeight}, .left = 150}, [&](Node* cell, int i) {
                     const int id = int(rows_[size_t(i)]["additionId"].integer());
                     auto button = dynamic_cast<Button*>(cell);
                     button->setTitle(AM::getPropAttributeName(id) +
                                      AM::getPropAttributeType(id, rows_[size_t(i)]["totalAdd"]));
                     if (size_t(i) == chosen) button->setPicture("kit/button-yellow");
                     // Put off with after, because choose refills the very list whose button is
                     // handling this click.
                     button->onClick([this, i] { after(0, [this, i] { choose(size_t(i)); }); });
                 });
        // The attribute chosen before may have left a countdown running. The family's row then
        // stays hidden unless the loop below finds a family bonus.
        stopCountDown(node<Text>("familyTime"));
        setVisible("family", false);
        // Also true when there are no rows at all, since onEnter passes 0 even then.
        if (chosen >= rows_.size()) return;
        const int id = int(rows_[chosen]["additionId"].integer());
        std::vector<Json> sources;
        for (const Json& source : rows_[chosen]["suitList"]) {
            sources.push_back(source);
            if (source["isNi"].integer() == kFamily) showFamily(source, id);
        }
        fillGrid(node<ScrollView>("sources"), source_, int(sources.size()),
                 {.columns = 2, .step = {235, kSourceHeight}, .left = 10}, [&](Node* root, int i) {
                     const ByName cell(root);
                     cell.setText("name", sources[size_t(i)]["name"].text());
                     cell.setText("value", AM::getPropAttributeType(id, sources[size_t(i)]["addition"]));
                 });
    }

    // The family's bonus ends with its season.
    void showFamily(const Json& source, int id) {
        setVisible("family", true);
        setText("familyName", source["name"].text());
        setText("familyValue", AM::getPropAttributeType(id, source["addition"]));
        // Clears the time of the attribute shown before, which would otherwise remain when this
        // bonus has no end time.
        setText("familyTime", "");
        if (!source["endTime"].isSet()) return;
        auto time = node<Text>("familyTime");
        startCountDown(time, source["endTime"].integer(), {.formatTime = timeLeft, .updatefunc = [time](int64_t left) {
                                                               time->setColor(left > 0 ? kActiveColor : kExpiredColor);
                                                           }});
    }

    std::vector<Json> rows_;
    Ref<Node> attribute_, source_;
};

Panels::Entry entry("TotalBonuses", [](const Json&) { return make<TotalBonuses>(); });
}  // namespace
