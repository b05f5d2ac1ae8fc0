// Wheels and running lights stop on the prize that they were told.
#include <gmock/gmock.h>

#include <numbers>

#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "tests/on_stage.h"

namespace {
// Plays turns of a prize wheel and runs of a light on the test stage, then checks where they end
// and how often the stop callback comes. Time passes through ticks, 60 to a second. For what a
// player sees, wheelOf builds a wheel of strong contrasts, and light draws the stage and measures
// the single pixel where the first prize stood. The running light needs no picture: its tests
// record the counts that its callback gets.
class Wheels : public OnStage {
protected:
    Wheels() { Files::setSearchPaths({"res"}); }

    // White prizes, a dark line on each, on a grey wheel; the first at the top.
    static constexpr Vec2 kMiddle{100, 100};
    static constexpr double kRadius = 75;
    Node* wheelOf(int prizes) {
        root->removeChildren();
        Pixels grey(200, 200);
        std::ranges::fill(grey.data, 0xFF808080);
        auto* wheel = root->add<Image>();
        wheel->setPicture(Atlas::put(grey, {200, 200}));
        wheel->setPosition(kMiddle);
        for (int i = 0; i < prizes; ++i) {
            // Angles run clockwise from the top: with 8 prizes, prize 2 has the angle pi / 2, so
            // it stands at (175, 100), right of the middle.
            const double angle = 2 * std::numbers::pi * i / prizes;
            Node* prize = wheel->add<Panel>(Size{24, 24}, Color{});
            prize->setPosition(kMiddle + Vec2{std::sin(angle), std::cos(angle)} * kRadius);
            prize->add<Panel>(Size{8, 24}, Color{0, 0, 0})->setPosition({12, 12});
        }
        return wheel;
    }
    // How bright it is where the first prize stood: 0 to 1.
    double light() {
        Stage::draw(canvas_);
        // Rows of pixels count from the top, but y on the stage counts from the bottom.
        const int x = int(kMiddle.x), y = screen_.height - int(kMiddle.y + kRadius);
        canvas_.paint(screen_, {double(x), double(y), 1, 1});
        // The power of 2.2 turns the stored value into light: the wheel's grey 0x80 becomes about
        // 0.22.
        return std::pow((screen_.row(y)[x] & 0xFF) / 255.0, 2.2);
    }

private:
    Canvas canvas_;
    Pixels screen_{int(Stage::size().width), int(Stage::size().height)};
};
}  // namespace

TEST_F(Wheels, AWheelStopsOnEachPrizeFromWhereverItStands) {
    Node* wheel = root->add<Node>();
    Node* prize = wheel->add<Node>();
    for (int prizes : {6, 8, 10}) {
        wheel->setRotation(0);
        // The rotation isn't reset between these turns, so each starts where the last one stopped;
        // the second 3 starts on its own prize. 5 is the last prize of the smallest wheel.
        for (int won : {3, 3, 0, 5, 1}) {
            int stops = 0;
            turnWheel(wheel, {.prize = won, .prizes = prizes, .upright = true, .stopped = [&] { ++stops; }});
            ticks(179);
            EXPECT_EQ(stops, 0);
            ticks(2);
            EXPECT_EQ(stops, 1);
            EXPECT_EQ(prizeOnTop(wheel, prizes), won);
            EXPECT_NEAR(wheel->rotation() + prize->rotation(), 0, 0.001);
        }
    }
}

TEST_F(Wheels, AWheelFlashesNoMoreThanThreeTimesASecond) {
    constexpr double kSeen = 0.1;
    for (const WheelTurn& way : {WheelTurn{}, WheelTurn{.turns = 10, .seconds = 5, .ease = Ease::inOutExponential}}) {
        for (int prizes : {6, 8, 10}) {
            WheelTurn turn = way;
            turn.prize = 1, turn.prizes = prizes, turn.upright = true;
            turnWheel(wheelOf(prizes), turn);
            std::vector<int> passed;  // the ticks in which it became bright again
            double edge = 0;
            bool bright = false;
            for (int tick = 0; tick < turn.seconds * 60 + 2; ++tick) {
                ticks(1);
                const double now = light();
                // While bright, edge follows the highest light, while dark the lowest. Just a
                // change of kSeen back from there counts as a switch: after a low of 0.2, 0.25 is
                // ignored and 0.35 is bright.
                if (bright ? now > edge : now < edge) edge = now;
                if (std::abs(now - edge) < kSeen) continue;
                edge = now;
                bright = !bright;
                if (bright) passed.push_back(tick);
            }
            EXPECT_GE(passed.size(), 1u);  // the last
            // Four brightenings must span at least 60 ticks: 0, 20, 40, 60 passes, 0, 19, 38, 57
            // fails.
            for (size_t i = 3; i < passed.size(); ++i) ASSERT_GE(passed[i] - passed[i - 3], 60) << prizes;
        }
    }
}

TEST_F(Wheels, AWheelStoppedHalfwayIsSharpAtOnce) {
    Node* wheel = wheelOf(8);
    Node* prize = wheel->children()[2];
    // A value other than 255 shows that the prize gets its own opacity back, not full opacity.
    prize->setOpacity(100);
    for (int again = 0; again < 2; ++again) {
        turnWheel(wheel, {.upright = true});
        ticks(90);
        EXPECT_LT(wheel->opacity(), 50);
        EXPECT_GT(light(), 0.2);  // there is its slow picture
        wheel->stopActions();
        ticks(1);
        EXPECT_EQ(wheel->opacity(), 255);
        EXPECT_EQ(wheel->children().size(), 8u);
        EXPECT_EQ(prize->opacity(), 100);
    }
    turnWheel(wheel, {.upright = true});
    ticks(90);
    // The wheel goes while it is turning; the ticks after this must cope without it.
    root->removeChildren();  // its screen is closed
    ticks(2);
}

TEST_F(Wheels, TheLightEndsOnItsLastPlace) {
    std::vector<int> round, row;
    int stops = 0;
    runLight(root, {.first = 6,
                    .last = 61,
                    .paces = {{10, 0.1}, {40, 0.02}, {61, 0.4}},
                    .light =
                        [&](int count) {
                            round.push_back(loopPlace(count, 5)), row.push_back(bouncePlace(count, 6));
                            return true;
                        },
                    .stopped = [&] { ++stops; }});
    ticks(60 * 12);
    EXPECT_EQ(stops, 1);
    // Both ends count: 61 - 6 + 1 = 56.
    EXPECT_EQ(row.size(), 56u);
    EXPECT_THAT(std::vector(row.begin(), row.begin() + 7), testing::ElementsAre(6, 5, 4, 3, 2, 1, 2));
    EXPECT_EQ(row.back(), 1);
    // Places start at 1, so count 61 on a loop of 5 is (61 - 1) % 5 + 1 = 1.
    EXPECT_EQ(round.back(), 1);
    EXPECT_EQ(bouncePlace(31, 3), 3);
    EXPECT_EQ(bouncePlace(27, 1), 1);
}

TEST_F(Wheels, TheLightCanBeCutShort) {
    int lit = 0, stops = 0;
    // The fifth call returns false, which ends the run without the stop callback.
    runLight(root,
             {.last = 20, .paces = {{20, 0.05}}, .light = [&](int) { return ++lit < 5; }, .stopped = [&] { ++stops; }});
    ticks(200);
    EXPECT_EQ(lit, 5);
    EXPECT_EQ(stops, 0);
}
