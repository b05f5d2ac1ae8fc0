/*
 * Draws a pet at the scale that belongs to a distance, and keeps the objects on its planet in step
 * with its level. A call of show() starts the snake, updates the objects and zooms if the planet's
 * scale differs from the last one. The view remembers the last scale and level; both begin at 0,
 * which makes the first call set everything at once, without animation. Two functions beside the
 * class load the sources of food and announce whether a level reward can be claimed.
 */
#include "src/screens/soulSnake/PetView.h"

#include <algorithm>

#include "engine/scene/Action.h"
#include "engine/widgets/Skeleton.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/requests/Loading.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/Events.h"
#include "src/player/Lists.h"

namespace {
// Places for objects on the planet's edge. When all are taken, each new level makes an object grow.
constexpr int kObjects = 12;
constexpr double kGrowthStep = 0.12, kMaxGrowth = 3, kDegreesBetween = 30, kPlanetScale = 1.5, kZoomSeconds = 0.5,
                 kOpenSeconds = 0.45;
}  // namespace

void loadFoodSources(std::function<void()> onLoaded) {
    AM::loadData(
        "snake_feed_food_access", {}, [](const Json& data) { PD::soulSnakeSources = data["list"]; },
        std::move(onLoaded));
}

void updateLevelRewardDots() {
    // A row counts if either of its rewards has status 0. A missing status is read as -1 and
    // doesn't count.
    AM::ELDis(TM::UPDATE_SOULSNAKE_AWARD_TIMES, std::ranges::any_of(PD::soulSnakeLevelAward, [](const Json& row) {
                  return row["rewardStatus"].integer(-1) == 0 || row["bigRewardStatus"].integer(-1) == 0;
              }));
}

void PetView::show(const Pet& pet, int distance) {
    const AM::SoulScale to = AM::getSoulSnakeScale(distance);
    // zoomTo() scales the snake's node by `to.snake`, so the size is divided by it to cover the
    // same part of the screen: a width of 600 at scale 0.5 becomes 1200.
    AM::showCircleSnake({.parent = ByName(place_).node("snake"),
                         .skinID = pet.skin,
                         .len = AM::getSoulSnakeNodesBylv(pet.lv),
                         .contentSize = {place_->width() / to.snake, place_->height() / to.snake},
                         .speed = AM::getSoulSnakeMoveSpeed(pet.lv)});
    showObjects(pet.lv);
    if (to.planet != from_.planet) zoomTo(to);
    from_ = to;
}

// Each level adds an object where the sprout was, and the sprout moves on to the next place.
void PetView::showObjects(int lv) {
    const ByName planet(place_);
    for (int i = 1; i <= kObjects; ++i) {
        // Counts how many levels have fallen on place i. At level 14, places 1 and 2 have 2, and
        // the other ten have 1.
        const int growth = lv >= i ? (lv - i) / kObjects + 1 : 0,
                  oldGrowth = shownLevel_ >= i ? (shownLevel_ - i) / kObjects + 1 : 0;
        auto object = planet.node("thing_" + std::to_string(i));
        // The first level on a place gives scale 1, the second 1.12. From the fourth on it stays
        // at 1.36.
        const double scale = 1 + kGrowthStep * std::min(growth - 1., kMaxGrowth);
        object->setVisible(growth > 0);
        // An opening that still runs would go on changing the scale that is set below.
        object->stopActions();
        if (shownLevel_ == 0 || growth == oldGrowth) {
            object->setScale(scale);
            continue;
        }
        object->setScale(0.2);
        object->run(Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, scale)));
    }
    // Level 12 has filled the last place, so the sprout is back at the first one, at 30 degrees.
    // At level 14 it is at 90.
    planet.node("next")->setRotation(kDegreesBetween * (lv % kObjects + 1));
    shownLevel_ = lv;
}

void PetView::zoomTo(const AM::SoulScale& to) {
    const ByName place(place_);
    auto planet = place.node("bg"), snake = place.node("snake"), zoom = place.node("zoom");
    const double planetScale = kPlanetScale * scale_ * to.planet, snakeScale = scale_ * to.snake;
    if (from_.planet == 0) {
        planet->setScale(planetScale);
        snake->setScale(snakeScale);
        return;
    }
    zoom->removeChildren();
    zoom->setVisible(true);
    AM::addSpine(zoom, "spine/soulSnake/qlv_shehun_shengsuo",
                 {.playName = to.snake < from_.snake ? "animation0" : "animation1", .loop = false, .autoRemove = true});
    snake->run(Act::scaleTo(kZoomSeconds, snakeScale));
    planet->run(Act::sequence(
        {Act::scaleTo(kZoomSeconds, planetScale), Act::call([zoom = zoom.get()] { zoom->setVisible(false); })}));
}

void PetView::celebrate() { AM::addSpine(place_, "spine/soulSnake/qlv_she_up", {.loop = false, .autoRemove = true}); }

// The middle of the head, or the origin of the snake's node while there is no head.
Vec2 PetView::mouth() const {
    const auto snake = ByName(place_).node("snake");
    const Node* head = AM::circleSnakeHead(snake);
    return head ? head->worldPoint({head->width() / 2, head->height() / 2}) : snake->worldPoint({});
}
