/*
 * Edits a badge one layer at a time and redraws it after each choice. `build()` must run first,
 * because the other methods use the screen it stores; it ends by opening layer 0. Opening a layer
 * lists the rows of GD::FamilyInfo with that type and picks the layer's current id again. A tap in
 * the grid ends in the same `pick()`, which updates `chosen_`.
 */
#include "src/screens/family/BadgeChooser.h"

#include <algorithm>

#include "engine/scene/Action.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
constexpr int kLayers = 3, kColumns = 4;
constexpr double kIconScale = 1.35, kLayerScale = 0.82;  // scale of icons, and of the larger layers
constexpr double kSwingDegrees = 7, kSwingSeconds = 0.12;
}  // namespace

void BadgeChooser::build(const ByName& screen, const FM::StyleIds& chosen, int page, bool tracksTabs) {
    screen_ = screen;
    chosen_ = chosen;
    page_ = page;
    choices_.build(
        {.host = screen.maybe("tabViewNode"),
         .layout = "family/badgeChoice.csb",
         .columns = kColumns,
         .gap = {8, 8},
         .startPadding = 8,
         .selectable = true},
        [this](ListCell& cell, const int& id) {
            // The other layers stay 0, so the cell is drawn from this layer's id alone.
            FM::StyleIds singleLayer{};
            singleLayer[size_t(layers_.chosen())] = id;
            cell.node("holder")->setScale(layers_.chosen() == FM::StyleType::ICON ? kIconScale : kLayerScale);
            showFamilyIcon(cell.node("holder"), FM::getFamilyStyle(singleLayer));
        });
    choices_.onClick([this](const int& id, int) { pick(id); });
    layers_.build({.host = screen, .count = kLayers, .tabPrefix = "pageIcon", .firstTab = 0},
                  [this, tracksTabs](int layer) {
                      if (tracksTabs) Machine::trackPage(page_, GPD::TYPE_CLICK, std::to_string(layer + 1));
                      open(layer);
                  });
    showBadge();
    open(0);
}

void BadgeChooser::open(int layer) {
    // Comes first, because the grid's cells and pick() ask `layers_` for the current layer.
    layers_.choose(layer);
    std::vector<int> ids;
    for (const PlainRow& row : GD::FamilyInfo.rows())
        if (row["type"].integer(-1) == layer) ids.push_back(int(row.id));
    // An id that isn't listed gives the list's size: in {13, 14, 15}, 14 gives 1 and 20 gives 3,
    // which selects nothing.
    const int chosen = int(std::ranges::find(ids, chosen_[size_t(layer)]) - ids.begin());
    const bool hasChoice = chosen < int(ids.size());
    choices_.show(ids, {.jumpTo = 0});
    choices_.choose(hasChoice ? chosen : -1);
    if (hasChoice) pick(ids[size_t(chosen)]);  // reports it to the analytics
}

void BadgeChooser::pick(int id) {
    chosen_[size_t(layers_.chosen())] = id;
    // Id 13 on layer 1 is reported as "4213".
    Machine::trackPage(page_, GPD::TYPE_CLICK, "4" + std::to_string(layers_.chosen() + 1) + std::to_string(id));
    showBadge();
    auto badge = screen_->maybe("familyIcon");  // swings on its rope
    // A pick during a swing would otherwise leave two movements running and start from a tilted
    // badge.
    badge->stopActions();
    badge->setRotation(0);
    badge->run(Act::sequence({Act::rotateTo(kSwingSeconds, kSwingDegrees),
                              Act::rotateTo(2 * kSwingSeconds, -kSwingDegrees), Act::rotateTo(kSwingSeconds, 0)}));
}

void BadgeChooser::showBadge() { showFamilyIcon(screen_->maybe("familyIcon"), FM::getFamilyStyle(chosen_)); }
