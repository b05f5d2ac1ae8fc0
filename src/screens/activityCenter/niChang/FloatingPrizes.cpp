/*
 * Lays out up to six item icons around the middle of a node, or up to three when overChest is set,
 * and makes each one bob up and down. showFloatingPrizes first removes the node's children, so
 * calling it again replaces the earlier prizes. floatOnAir also works on a node by itself.
 */
#include "src/screens/activityCenter/niChang/FloatingPrizes.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/ByName.h"

namespace {
constexpr double kColumnStep = 146, kRowStep = 140, kRise = 10;
constexpr size_t kMaxPrizes = 6;

struct Place {
    Vec2 at;  // in columns and rows off the middle
    double size, turn = 0;
};
// The row for n prizes is at index n - 1 and must hold n seats, or the loop would read past its
// end.
const std::vector<Place> kPlaces[kMaxPrizes] = {
    {{{0, 0}, 2}},
    {{{-0.6, 0}, 1.8}, {{0.6, 0}, 1.8}},
    {{{-0.6, 0.5}, 1.8}, {{0.6, 0.5}, 1.8}, {{0, -0.6}, 1.5}},
    {{{-0.6, 0.5}, 1.6}, {{0.6, 0.5}, 1.6}, {{-0.6, -0.6}, 1.4}, {{0.6, -0.6}, 1.4}},
    {{{-1, 0.5}, 1.5}, {{0, 0.7}, 1.5}, {{1, 0.5}, 1.5}, {{-0.5, -0.6}, 1.2}, {{0.5, -0.6}, 1.2}},
    {{{-1, 0.8}, 1.5, -45},
     {{0, 1}, 1.5},
     {{1, 0.8}, 1.5, 45},
     {{-0.9, -0.2}, 1.2},
     {{0.9, -0.2}, 1.2},
     {{0, -0.6}, 1}}};
const std::vector<Place> kOverChest[] = {
    {{{0, 0}, 1.8}}, {{{-0.6, 0}, 1.5}, {{0.6, 0}, 1.5}}, {{{-1, -0.2}, 1.3}, {{0, 0.3}, 1.3}, {{1, -0.2}, 1.3}}};
}  // namespace

void floatOnAir(Node* node, double delay, double rises) {
    if (!node) return;
    node->stopActions();
    // Up 10, down 20 and up 10 add up to no movement, at an even speed, so the endless loop
    // doesn't drift.
    const auto bob = Act::sequence(
        {Act::moveBy(rises, {0, kRise}), Act::moveBy(2 * rises, {0, -2 * kRise}), Act::moveBy(rises, {0, kRise})});
    node->run(Act::sequence({Act::wait(delay), Act::call([node, bob] { node->run(Act::forever(bob)); })}));
}

void showFloatingPrizes(Node* place, const std::vector<int64_t>& items, Node* screen, bool overChest) {
    if (!place) return;
    place->removeChildren();
    const size_t count = std::min(items.size(), overChest ? std::size(kOverChest) : kMaxPrizes);
    for (size_t i = 0; i < count; ++i) {
        const Place& seat = (overChest ? kOverChest : kPlaces)[count - 1][i];
        const auto icon = AM::getItemIcon(items[i]);
        // A skipped item leaves its seat empty; the others don't close up.
        if (!icon) continue;
        auto* prize = place->add<Button>();
        prize->setName("prize_" + std::to_string(i + 1));
        prize->setSize({100, 100});
        // The second of two prizes sits 0.6 * 146 = 87.6 to the right of the middle.
        prize->setPosition({place->width() / 2 + seat.at.x * kColumnStep, place->height() / 2 + seat.at.y * kRowStep});
        prize->setScale(seat.size * 0.68);
        auto* image = prize->add<Image>();
        image->setPosition({50, 50});
        image->setRotation(seat.turn);
        AM::showItemIcon(image, *icon);
        ByName(place).onTap(prize->name(), [id = items[i], screen] { AM::awardDetails(screen, id); });
        floatOnAir(prize);
    }
}
