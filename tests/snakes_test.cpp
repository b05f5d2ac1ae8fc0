// Tests the skins' previews and the pet snake.
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/Soul.h"
#include "tests/harness.h"

namespace {
// Gives each test an empty parent node below the root. The code under test builds its preview
// there, and the tests inspect the nodes it leaves behind. Segments and the pendant's holder are
// siblings there, so the helpers tell them apart by the holder's name.
class Snakes : public ScreenTest {
protected:
    Snakes() : parent(root->add<Node>()) {}

    // Returns the segments from the head on. Later segments are drawn below earlier ones.
    std::vector<Node*> segments() {
        // Children are in drawing order, so the head comes last; inserting at the front makes it
        // first.
        std::vector<Node*> found;
        for (const Ref<Node>& child : parent->children()) {
            if (child->name() != "pendant_parent_node") found.insert(found.begin(), child);
        }
        return found;
    }
    Node* pendantHolder() { return parent->child("pendant_parent_node"); }
    // Counts the images and skeletons at any depth below the pendant's chain. The holder must
    // exist, so show a preview first.
    int pendantParts() {
        Node* chain = pendantHolder()->find("Manager/No1");
        int parts = 0;
        std::function<void(const Node&)> count = [&](const Node& node) {
            parts += dynamic_cast<const Image*>(&node) || dynamic_cast<const Skeleton*>(&node);
            for (const Ref<Node>& child : node.children()) count(*child);
        };
        if (chain) count(*chain);
        return parts;
    }
    // Replaces the table by the single row 1, which is passed without its braces.
    static void setSkin(const char* row) { GD::skinClient.fill(Json::parse(std::string("{\"1\": {") + row + "}}")); }

    Node* parent;
};

TEST_F(Snakes, RepeatsSegmentsAndEndsWithATail) {
    GD::skinClient.fill(Json::parse(R"({"1": {"bodyStart": 3, "bodyEnd": 5, "count": 6},
        "2": {"skinID": 20, "bodyStart": 2, "bodyEnd": 2, "count": 2, "spineHead": 1}})"));
    // Bodies 3 to 5 repeat from index 6 on, and the last index gives the tail, which is number 6,
    // the skin's count.
    std::string numbers;
    for (int i = 1; i <= 9; ++i) numbers += std::to_string(FightTool::getSkinBody(1, i, i == 9));
    EXPECT_EQ(numbers, "123453456");
    EXPECT_EQ(FightTool::getSkinBody(1, 2, true), 2);
    EXPECT_EQ(FightTool::getSkinImg(2, 1, false), "spine/fight/snake/skin_20_1");
    // The name takes skinID 20 instead of the key 2, and the tail's number comes from count.
    EXPECT_EQ(FightTool::getSkinImg(2, 7, true), "fight_skin_20_2.png");
    EXPECT_EQ(FightTool::getSkinImg(404, 1, false), "fight_skin_1_1.png");
}

TEST_F(Snakes, ReplacesThePreviousPreview) {
    using AM::Preview;
    EXPECT_EQ(AM::showSnake({}), Preview::none);
    EXPECT_EQ(AM::showSnake({.parent = parent, .skinID = 404, .pendantID = 404}), Preview::animated);
    const size_t count = segments().size();
    EXPECT_GT(count, 3u);
    EXPECT_GT(pendantParts(), 1);
    // Equal counts show that the old segments are gone. The old pendant goes too, since this call
    // names none.
    EXPECT_EQ(AM::showSnake({.parent = parent, .skinID = 1, .stop = true}), Preview::still);
    EXPECT_EQ(segments().size(), count);
    EXPECT_EQ(pendantParts(), 0);
    AM::showPendant(parent, 3001);
    EXPECT_EQ(pendantParts(), 3);
    EXPECT_EQ(segments().size(), count);

    const double x = segments().back()->x();
    ticks(60);
    EXPECT_EQ(segments().back()->x(), x);
    EXPECT_EQ(segments().front()->rotation(), 90);
    AM::showPendant(root->add<Node>(), 3001);  // has no snake that could wear it
}

TEST_F(Snakes, TakesTheLengthFromTheSkin) {
    struct Case {
        const char *description, *row;
        double scale;
        int minBodyCount;
        size_t segments;
    };
    // 100 / 20 makes 5 gaps and so 6 segments; scale 2 doubles them unless showScale is set. 10 /
    // 20 leaves no gap, so minBodyCount decides, as it does without a bodyGap.
    for (const Case& c : {Case{"as it is", R"("showCount": 100, "bodyGap": 20)", 1, 3, 6},
                          {"larger", R"("showCount": 100, "bodyGap": 20)", 2, 3, 12},
                          {"larger with as many", R"("showCount": 100, "bodyGap": 20, "showScale": 1)", 2, 3, 6},
                          {"short", R"("showCount": 10, "bodyGap": 20)", 1, 3, 3},
                          {"a head alone", R"("showCount": 10, "bodyGap": 20)", 1, 1, 1},
                          {"without a gap", R"("showCount": 100, "swingOffset": 0)", 1, 4, 4}}) {
        setSkin(c.row);
        AM::showSnake({.parent = parent, .skinID = 1, .scale = c.scale, .minBodyCount = c.minBodyCount});
        ticks(30);
        EXPECT_EQ(segments().size(), c.segments) << c.description;
    }
}

// Each segment repeats the movement of the previous one some steps later, and moves further.
TEST_F(Snakes, SwaysLikeAWave) {
    constexpr int kSteps = 120, kDelaySteps = 8;  // 48 points between two segments; a step moves the line by 6
    setSkin(R"("showCount": 160, "bodyGap": 36, "swingOffset": 20000)");
    AM::showSnake({.parent = parent, .skinID = 1, .pos = {500, 0}});
    std::vector<Node*> body = segments();
    ASSERT_EQ(body.size(), 5u);
    std::vector<std::vector<double>> offsets(body.size());
    for (int step = 0; step < kSteps; ++step) {
        ticks(step % 2 ? 1 : 2);  // 40 steps per second
        // The sway grows along the body. Dividing by (i + 1) / 2 removes this, so neighbours
        // become comparable: 5 points of the fifth segment count as 5 * 2 / 5 = 2.
        for (size_t i = 0; i < body.size(); ++i) offsets[i].push_back((body[i]->x() - 500) * 2 / double(i + 1));
    }
    EXPECT_EQ(offsets[0], std::vector<double>(kSteps, 0));
    // A snake that hangs still would pass the comparison of neighbours below, so the tail has to
    // move.
    const auto [low, high] = std::minmax_element(offsets[4].begin(), offsets[4].end());
    EXPECT_GT(*high - *low, 6);
    EXPECT_LT(std::abs(*high + *low), 2);  // symmetrically
    for (size_t i = 1; i + 1 < body.size(); ++i) {
        for (size_t step = kDelaySteps; step < kSteps; ++step)
            ASSERT_NEAR(offsets[i + 1][step], offsets[i][step - kDelaySteps], 1e-6) << i << " " << step;
    }
}

TEST_F(Snakes, FormatsLengthsWithUnits) {
    // Lengths are in centimetres, so 99999 is still below a kilometre. The light second and light
    // year have the game's own sizes, 1e9 and 1e13.
    for (auto [length, words, code] : {std::tuple{57.0, "57厘米", "57LM"},
                                       {12345.0, "123.45米", "123.45M"},
                                       {99999.0, "999.99米", "999.99M"},
                                       {1e5, "1.00千米", "1.00OI"},
                                       {1e9, "1.00光秒", "1.00GS"},
                                       {2.5e13, "2.50光年", "2.50GN"}}) {
        EXPECT_EQ(AM::getSoulSnakeShowLen(length), words);
        EXPECT_EQ(AM::getSoulSnakeShowLen(length, AM::LengthUnit::codes), code);
    }
}

TEST_F(Snakes, ThePetGrowsWithItsLevel) {
    GD::soulSnakeChange.fill(Json::parse(R"([{"level": 1, "nodeChange": 5, "nodeShowSpeed": 4},
        {"level": 2, "nodeChange": 1, "nodeShowSpeed": 5}, {"level": 11, "nodeChange": 2, "nodeShowSpeed": 8}])"));
    GD::soulSnakeScale.fill(Json::parse(R"([{"count": 5, "scale": 10000, "snakeScale": 9000},
        {"count": 20, "scale": 5000, "snakeScale": 4000}])"));
    // After the first row, nodeChange is the number of levels per new node: level 10 has 5 + 9 =
    // 14 nodes and level 99 has 14 + 89 / 2 = 58, rounded down. The scale follows the level, not
    // the nodes: level 20 has 19 nodes but already uses the row for 20.
    for (auto [lv, nodes, speed, scale] : {std::tuple{0, 5, 4, 0.9},
                                           {1, 5, 4, 0.9},
                                           {5, 9, 5, 0.9},
                                           {10, 14, 5, 0.9},
                                           {11, 14, 8, 0.9},
                                           {12, 15, 8, 0.9},
                                           {20, 19, 8, 0.4},
                                           {99, 58, 8, 0.4}}) {
        EXPECT_EQ(AM::getSoulSnakeNodesBylv(lv), nodes) << lv;
        EXPECT_EQ(AM::getSoulSnakeMoveSpeed(lv), speed) << lv;
        EXPECT_EQ(AM::getSoulSnakeScale(lv).snake, scale) << lv;
    }
}

TEST_F(Snakes, ThePetStaysInItsPond) {
    AM::CirclePara para{.parent = parent, .skinID = 1, .pos = Vec2{0, 0}, .len = 12, .contentSize = {900, 700}};
    AM::showCircleSnake(para);
    Node* snake = parent->child("show_Circle_Snake");
    // Looked up each time, because a new skin may replace the head's node.
    auto head = [&] { return snake->child(1); };
    ticks(60);
    EXPECT_EQ(snake->children().size(), 12u);
    EXPECT_GT(head()->scaleX(), snake->child(2)->scaleX());
    EXPECT_LT(snake->child(12)->scaleX(), snake->child(2)->scaleX());
    constexpr double kTolerance = 20 * 6;  // after it has turned back, the pet ignores the walls for so many points
    double travelled = 0;
    for (int i = 0; i < 600; ++i) {
        const Vec2 before = head()->position();
        ticks(6);
        // Straight distances cut the curves short, hence the 5% tolerance below. 600 rounds of 6
        // ticks make 60 seconds.
        travelled += (head()->position() - before).length();
        // The walls stand 100 points inside the edges: 900 / 2 - 100 = 350.
        EXPECT_LE(std::abs(head()->x()), 350 + kTolerance);
        EXPECT_LE(std::abs(head()->y()), 250 + kTolerance);
    }
    EXPECT_NEAR(travelled, 300 * 60, 300 * 60 * 0.05);  // 300 points per second

    // With another skin and length, it stays where it is, and never gets shorter.
    const Vec2 at = head()->position(), second = snake->child(2)->position();
    const double heading = head()->rotation();
    para.skinID = 16;
    para.len = 4;
    para.speed = 1;
    // Changes the existing pet. Its new head is a skeleton and has to take over the position and
    // heading of the old one.
    AM::showCircleSnake(para);
    EXPECT_EQ(parent->children().size(), 1u);
    EXPECT_TRUE(dynamic_cast<Skeleton*>(head().get()));
    EXPECT_EQ(head()->position(), at);
    EXPECT_EQ(head()->rotation(), heading);
    EXPECT_EQ(snake->child(2)->position(), second);
    ticks(30);
    EXPECT_EQ(head()->position(), at);
    EXPECT_EQ(snake->children().size(), 12u);
}
}  // namespace
