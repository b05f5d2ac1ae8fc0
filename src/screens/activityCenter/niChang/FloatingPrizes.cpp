#include "src/screens/activityCenter/niChang/FloatingPrizes.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/ByName.h"

namespace {
constexpr double kColumnStep = 146, kRowStep = 140, kRise = 10;
constexpr size_t kMaxPrizes = 6;

struct Place {
    Vec2 at;  // in columns and rows from the middle
    double scale, rotation = 0;
};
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

void floatOnAir(Node* node, double delay, double quarterSeconds) {
    if (!node) return;
    node->stopActions();
    const auto bob =
        Act::sequence({Act::moveBy(quarterSeconds, {0, kRise}), Act::moveBy(2 * quarterSeconds, {0, -2 * kRise}),
                       Act::moveBy(quarterSeconds, {0, kRise})});
    node->run(Act::sequence({Act::wait(delay), Act::call([node, bob] { node->run(Act::forever(bob)); })}));
}

void showFloatingPrizes(Node* host, const std::vector<int64_t>& items, Node* screen, bool overChest) {
    if (!host) return;
    host->removeChildren();
    const size_t count = std::min(items.size(), overChest ? std::size(kOverChest) : kMaxPrizes);
    for (size_t i = 0; i < count; ++i) {
        const Place& place = (overChest ? kOverChest : kPlaces)[count - 1][i];
        const auto icon = AM::getItemIcon(items[i]);
        if (!icon) continue;
        auto* prize = host->add<Button>();
        prize->setName("prize_" + std::to_string(i + 1));
        prize->setSize({100, 100});
        prize->setPosition({host->width() / 2 + place.at.x * kColumnStep, host->height() / 2 + place.at.y * kRowStep});
        prize->setScale(place.scale * 0.68);
        auto* image = prize->add<Image>();
        image->setPosition({50, 50});
        image->setRotation(place.rotation);
        AM::showItemIcon(image, *icon);
        ByName(host).onTap(prize->name(), [id = items[i], screen] { AM::awardDetails(screen, id); });
        floatOnAir(prize);
    }
}
