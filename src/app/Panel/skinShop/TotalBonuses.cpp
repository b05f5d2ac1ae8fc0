// What the player's sets of skins add up to, and which set brings how much.

#include "engine/widgets/Widgets.h"
#include "src/app/Player/Shop.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Items.h"
#include "src/app/Tools/Panels.h"
#include "src/ui_extends/ScrollGrid.h"

namespace {
// Opening the panel and tapping an attribute both end in choose, which fills the two lists anew:
// all the attributes, and the sets behind the chosen one.
class TotalBonuses : public BaseGame {
public:
    void onEnter() override {
        load("skinshop/csb/pf_totalAdd.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); }, 0.5);
        // Both cells leave the layout and serve as patterns for the grids. The Refs must keep
        // them, as each choose needs them again.
        attribute_ = node("attribute")->detach();
        source_ = node("source")->detach();
        // Attributes that add nothing are left out, so a cell's index counts in rows_ and not in
        // the server's list.
        for (const Json& row : PD::tatolAddData["list"])
            if (row["totalAdd"].number() > 0) rows_.push_back(row);
        choose(0);
    }

private:
    void choose(size_t chosen) {
        fillGrid(node<ScrollView>("attributes"), attribute_, int(rows_.size()), {.step = {0, 90}, .left = 150},
                 [&](Node* cell, int i) {
                     const int id = int(rows_[size_t(i)]["additionId"].integer());
                     auto button = dynamic_cast<Button*>(cell);
                     button->setTitle(AM::getPropAttributeName(id) +
                                      AM::getPropAttributeType(id, rows_[size_t(i)]["totalAdd"]));
                     // Nothing here turns a yellow button back, so each refill has to start from
                     // the pattern's own picture.
                     if (size_t(i) == chosen) button->setPicture("kit/button-yellow");
                     // choose refills the grid that holds this very button, so it is put off until
                     // the click has been dealt with.
                     button->onClick([this, i] { after(0, [this, i] { choose(size_t(i)); }); });
                 });
        // With no rows even choose(0) is out of range; the first grid is then empty and the second
        // isn't touched.
        if (chosen >= rows_.size()) return;
        const Json sources = rows_[chosen]["suitList"];
        // The sources are written with the chosen attribute's id, so that their values have the
        // same form as its total.
        const int id = int(rows_[chosen]["additionId"].integer());
        fillGrid(node<ScrollView>("sources"), source_, int(sources.size()), {.step = {0, 55}, .left = 20},
                 [&](Node* root, int i) {
                     const ByName cell(root);
                     cell.setText("name", sources[size_t(i)]["name"].text());
                     cell.setText("value", AM::getPropAttributeType(id, sources[size_t(i)]["addition"]));
                 });
    }

    std::vector<Json> rows_;
    Ref<Node> attribute_, source_;
};

Panels::Entry entry("TotalBonuses", [](const Json&) { return make<TotalBonuses>(); });
}  // namespace
