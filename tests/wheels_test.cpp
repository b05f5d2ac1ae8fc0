// Wheels and running lights stop on the prize that they were told.
#include <gmock/gmock.h>

#include "src/ui_extends/PrizeWheel.h"
#include "tests/on_stage.h"

namespace {
using Wheels = OnStage;
}

TEST_F(Wheels, AWheelStopsOnEachPrizeFromWhereverItStands) {
    Node* wheel = root->add<Node>();
    Node* prize = wheel->add<Node>();
    for (int prizes : {6, 8, 10}) {
        wheel->setRotation(0);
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

TEST_F(Wheels, TheLightEndsOnItsLastPlace) {
    std::vector<int> round, row;
    int stops = 0;
    runLight(root, {.first = 6,
                    .last = 61,
                    .paces = {{10, 0.1}, {40, 0.02}, {61, 0.4}},
                    .light =
                        [&](int count) {
                            round.push_back(placeAround(count, 5)), row.push_back(placeToAndFro(count, 6));
                            return true;
                        },
                    .stopped = [&] { ++stops; }});
    ticks(60 * 12);
    EXPECT_EQ(stops, 1);
    EXPECT_EQ(row.size(), 56u);
    EXPECT_THAT(std::vector(row.begin(), row.begin() + 7), testing::ElementsAre(6, 5, 4, 3, 2, 1, 2));
    EXPECT_EQ(row.back(), 1);
    EXPECT_EQ(round.back(), 1);
    EXPECT_EQ(placeToAndFro(31, 3), 3);
    EXPECT_EQ(placeToAndFro(27, 1), 1);
}

TEST_F(Wheels, TheLightCanBeCutShort) {
    int lit = 0, stops = 0;
    runLight(root,
             {.last = 20, .paces = {{20, 0.05}}, .light = [&](int) { return ++lit < 5; }, .stopped = [&] { ++stops; }});
    ticks(200);
    EXPECT_EQ(lit, 5);
    EXPECT_EQ(stops, 0);
}
