// Tests that prize wheels and running lights stop at the given prize.
#include <gmock/gmock.h>

#include <numbers>

#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "tests/on_stage.h"

namespace {
// Runs turning wheels and running lights tick by tick, 60 to the second, and checks where and when
// they end and how they look on the way. Some tests need only the nodes' rotation or the places
// reported to a callback. Others build a wheel with addWheel() and read one pixel of the drawn
// stage with brightness(), which measures what a player would see, blur included.
class PrizeWheel : public OnStage {
protected:
    PrizeWheel() { Files::setSearchPaths({"res"}); }

    static constexpr Vec2 kMiddle{100, 100};
    static constexpr double kRadius = 75;
    // Adds a grey wheel of white prizes, each with a dark line.
    Node* addWheel(int prizes) {
        root->removeChildren();
        Pixels grey(200, 200);
        std::ranges::fill(grey.data, 0xFF808080);
        auto* wheel = root->add<Image>();
        wheel->setPicture(Atlas::put(grey, {200, 200}));
        wheel->setPosition(kMiddle);
        for (int i = 0; i < prizes; ++i) {
            // Prize 0 is at the top and the others follow clockwise: of 8, prize 2 has the angle
            // pi/2 and stands at the right, at (175, 100).
            const double angle = 2 * std::numbers::pi * i / prizes;
            Node* prize = wheel->add<Panel>(Size{24, 24}, Color{});
            prize->setPosition(kMiddle + Vec2{std::sin(angle), std::cos(angle)} * kRadius);
            prize->add<Panel>(Size{8, 24}, Color{0, 0, 0})->setPosition({12, 12});
        }
        return wheel;
    }
    // Returns how bright the screen is at the first prize's place, from 0 to 1.
    double brightness() {
        Stage::draw(canvas_);
        // Rows of pixels count from the top while the stage's y counts from the bottom, so y is
        // flipped. Only this pixel is painted.
        const int x = int(kMiddle.x), y = screen_.height - int(kMiddle.y + kRadius);
        canvas_.paint(screen_, {double(x), double(y), 1, 1});
        // The wheel is grey, so one channel is enough. The power turns the stored value into
        // light: 0x80 gives about 0.22 and not 0.5.
        return std::pow((screen_.row(y)[x] & 0xFF) / 255.0, 2.2);
    }

private:
    Canvas canvas_;
    Pixels screen_{int(Stage::size().width), int(Stage::size().height)};
};
}  // namespace

TEST_F(PrizeWheel, StopsAtTheRightPrizeFromAnyPosition) {
    Node* wheel = root->add<Node>();
    Node* prize = wheel->add<Node>();
    for (int prizes : {6, 8, 10}) {
        wheel->setRotation(0);
        // The wheel isn't reset between these turns, so each starts where the last ended. The
        // numbers stay below 6 to exist on the smallest wheel.
        for (int won : {3, 3, 0, 5, 1}) {
            int stops = 0;
            turnWheel(wheel, {.prize = won, .prizes = prizes, .keepsPrizesUpright = true, .stopped = [&] { ++stops; }});
            // A turn takes 3 seconds, or 180 ticks; one tick of play is left on both sides.
            ticks(179);
            EXPECT_EQ(stops, 0);
            ticks(2);
            EXPECT_EQ(stops, 1);
            EXPECT_EQ(prizeOnTop(wheel, prizes), won);
            EXPECT_NEAR(wheel->rotation() + prize->rotation(), 0, 0.001);
        }
    }
}

TEST_F(PrizeWheel, FlashesAtMostThreeTimesASecond) {
    constexpr double kMinChange = 0.1;
    for (const WheelTurn& settings :
         {WheelTurn{}, WheelTurn{.turns = 10, .seconds = 5, .ease = Ease::inOutExponential}}) {
        for (int prizes : {6, 8, 10}) {
            WheelTurn turn = settings;
            turn.prize = 1;
            turn.prizes = prizes;
            turn.keepsPrizesUpright = true;
            turnWheel(addWheel(prizes), turn);
            std::vector<int> flashes;  // the ticks in which the place became bright again
            double extreme = 0;        // the highest or lowest brightness since the last change
            bool bright = false;
            for (int tick = 0; tick < turn.seconds * 60 + 2; ++tick) {
                ticks(1);
                const double now = brightness();
                // extreme follows the light in its present direction, and only a swing back by 0.1
                // counts as a change. After a peak of 0.8, 0.75 is ignored, while 0.65 turns
                // bright off and becomes the new extreme.
                if (bright ? now > extreme : now < extreme) extreme = now;
                if (std::abs(now - extreme) < kMinChange) continue;
                extreme = now;
                bright = !bright;
                if (bright) flashes.push_back(tick);
            }
            EXPECT_GE(flashes.size(), 1u);  // the prize that it stops at
            // Four flashes in a row must span at least 60 ticks: 0, 20, 40, 60 passes, but 0, 20,
            // 40, 59 doesn't.
            for (size_t i = 3; i < flashes.size(); ++i) ASSERT_GE(flashes[i] - flashes[i - 3], 60) << prizes;
        }
    }
}

TEST_F(PrizeWheel, LooksNormalAgainWhenStoppedHalfway) {
    Node* wheel = addWheel(8);
    Node* prize = wheel->children()[2];
    // A value other than 255 shows that the prize gets its own opacity back and not a full one.
    prize->setOpacity(100);
    for (int round = 0; round < 2; ++round) {
        turnWheel(wheel, {.keepsPrizesUpright = true});
        ticks(90);
        EXPECT_LT(wheel->opacity(), 50);
        EXPECT_GT(brightness(), 0.2);  // the blurred wheel
        wheel->stopActions();
        ticks(1);
        EXPECT_EQ(wheel->opacity(), 255);
        EXPECT_EQ(wheel->children().size(), 8u);
        EXPECT_EQ(prize->opacity(), 100);
    }
    turnWheel(wheel, {.keepsPrizesUpright = true});
    ticks(90);
    root->removeChildren();  // as when its screen closes
    ticks(2);
}

TEST_F(PrizeWheel, RunningLightEndsAtItsLastPlace) {
    std::vector<int> loopPlaces, bouncePlaces;
    int stops = 0;
    runLight(root, {.first = 6,
                    .last = 61,
                    .paces = {{10, 0.1}, {40, 0.02}, {61, 0.4}},
                    .light =
                        [&](int count) {
                            loopPlaces.push_back(loopPlace(count, 5));
                            bouncePlaces.push_back(bouncePlace(count, 6));
                            return true;
                        },
                    .stopped = [&] { ++stops; }});
    ticks(60 * 12);
    EXPECT_EQ(stops, 1);
    EXPECT_EQ(bouncePlaces.size(), 56u);
    EXPECT_THAT(std::vector(bouncePlaces.begin(), bouncePlaces.begin() + 7), testing::ElementsAre(6, 5, 4, 3, 2, 1, 2));
    EXPECT_EQ(bouncePlaces.back(), 1);
    // Places start at 1. A loop of 5 gives (61 - 1) % 5 + 1 = 1; a bounce over 6 repeats every 10
    // counts, so 61 is at 1 again.
    EXPECT_EQ(loopPlaces.back(), 1);
    EXPECT_EQ(bouncePlace(31, 3), 3);
    EXPECT_EQ(bouncePlace(27, 1), 1);
}

TEST_F(PrizeWheel, RunningLightCanBeStoppedEarly) {
    int lit = 0, stops = 0;
    // The fifth call returns false, which ends the run without calling stopped.
    runLight(root,
             {.last = 20, .paces = {{20, 0.05}}, .light = [&](int) { return ++lit < 5; }, .stopped = [&] { ++stops; }});
    ticks(200);
    EXPECT_EQ(lit, 5);
    EXPECT_EQ(stops, 0);
}
