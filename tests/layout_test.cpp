// Tests of layouts: positions, included layouts, animations, and reports of mistakes.
#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/layout/FlowPanel.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

namespace {
// Writes small XML layouts into a temporary folder, loads them and compares the resulting node
// tree, its boxes and the logged text with expected values. The helpers form a chain: write puts a
// file below the search path, load wraps it for one fixed file name, and boxOf turns a node's box
// into text. Layouts, Timelines, Files and Log keep global state, so the constructor resets
// Layouts and Log, and the destructor stops the timelines and detaches the log. Tests of rows and
// clips also put the layout below root and advance time with Loop::tick.
class LayoutTest : public OnStage {
protected:
    LayoutTest() {
        Files::setSearchPaths({folder.path});
        Layouts::reset();
        Log::reset();
        Log::setSink([this](std::string_view line) { log += std::string(line) + "\n"; });
    }
    // The sink holds this and appends to log, so it has to be replaced before the members are
    // destroyed, which happens right after this body.
    ~LayoutTest() override {
        Timelines::reset();
        Layouts::reset();
        Log::setSink({});
    }
    // The folder part of name ends at its last slash. Without a slash, rfind gives npos, and npos
    // + 1 wraps to 0, which leaves that part empty. A failed ASSERT_TRUE leaves only this
    // function, so the calling test goes on.
    void write(const std::string& name, const std::string& text) {
        Files::makeFolder(folder.path + "layouts/" + name.substr(0, name.rfind('/') + 1));
        ASSERT_TRUE(Files::write(folder.path + name, text));
    }
    // Reuses one file name for all contents, so the reset is needed to have the new text read
    // instead of a layout kept from an earlier call. The result is empty if the text is not
    // well-formed XML.
    Ref<Node> load(const std::string& content) {
        write("layouts/test.xml", content);
        Layouts::reset();
        return Layouts::load("test.csb");
    }
    // Gives "x y width height" in the parent's coordinates, with y growing upwards. %g drops
    // trailing zeros, so 72.5 and 90 can be compared as plain text.
    static std::string boxOf(const Node* node) {
        if (!node) return "none";
        Rect box = node->box();
        char text[80];
        std::snprintf(text, sizeof text, "%g %g %g %g", box.x, box.y, box.width, box.height);
        return text;
    }

    WritableTempFolder folder;
    std::string log;
};
}  // namespace

// Calls Layouts::load directly the second time, because the helper's own reset would hide whether
// the new search path makes the file be read again. The tree built earlier keeps its width of 10.
TEST_F(LayoutTest, ReadsAChangedFileAfterTheSearchPathsChange) {
    Ref<Node> before = load("<layout size=\"10 10\"/>");
    write("layouts/test.xml", "<layout size=\"20 20\"/>");
    Files::addSearchPath(folder.path, true);
    EXPECT_EQ(Layouts::load("test.csb")->width(), 20);
    EXPECT_EQ(before->width(), 10);
}

TEST_F(LayoutTest, PlacesElements) {
    // The part is 40 x 20 by default. {mark=dot} takes the value of mark from the <use> element,
    // or "dot" if none is given, and inside="in" names the node that receives the children of
    // <use>.
    write(
        "layouts/part.xml",
        R"(<layout size="40 20" inside="in"><node name="in" size="100% 10"/><node name="{mark=dot}" x="100%-5" size="10 10"/></layout>)");
    // Boxes follow from the node's point minus its anchored size: at="100%-60 30" is the point 140
    // 30, and half of 100 x 50 less gives 90 5. The first row skips its hidden child: 20 + 10 + 30
    // = 60 is centred in 200, so it starts at 70 and a at 100. The grid 50 points wide fits two
    // cells, since 20 + 5 + 20 = 45. For each="x|yy|z", {n} counts from 1, so yy_2 is 20 wide. The
    // included part widened to 80 puts its mark at 80 - 5 - 5 = 70.
    struct {
        const char *layout, *node, *box;
    } cases[] = {
        // In the middle of the parent, which has 200 x 200 points.
        {R"(<node name="a" size="100 50"/>)", "a", "50 75 100 50"},
        {R"(<node name="a" size="100 50" at="100%-60 30"/>)", "a", "90 5 100 50"},
        // Moved down until 30 points above it are visible.
        {R"(<node name="a" size="100 180" above="30"/>)", "a", "50 -10 100 180"},
        {R"(<node name="a" size="100%-20 25%" y="0" anchor="0.5 0"/>)", "a", "10 0 180 50"},
        {R"(<node name="a" size="10 10" at="20 20" scale="2 -1"/>)", "a", "10 15 20 10"},
        {R"(<node size="100 100" at="0 0" anchor="0 0" name="out"> <node name="a" size="50% 50%"/> </node>)", "out/a",
         "25 25 50 50"},
        {R"(<row gap="10" size="200 40"> <node size="20 20"/> <node size="50 50" visible="false"/> <node name="a" size="30 10"/> </row>)",
         "a", "100 15 30 10"},
        {R"(<row name="a" gap="5"> <node size="20 20"/> <node size="30 10"/> </row>)", "a", "72.5 90 55 20"},
        {R"(<column size="100 100" gap="4" align="left top"> <node size="20 20"/> <node name="a" size="30 10"/> </column>)",
         "a", "0 66 30 10"},
        {R"(<grid size="100 100" gap="5 10" columns="2" align="left top"> <node size="20 20" repeat="3" name="cell_"/> </grid>)",
         "cell_3", "0 50 20 20"},
        {R"(<grid size="50 100" gap="5" align="left top"> <node size="20 20" repeat="3" name="cell_"/> </grid>)",
         "cell_2", "25 80 20 20"},
        {R"(<node each="x|yy|z" name="{each}_" size="{n}0 10" at="0 0"/>)", "yy_2", "-10 -5 20 10"},
        {R"(<use layout="part" name="a" at="50 50"/>)", "a/dot", "30 5 10 10"},
        {R"(<use layout="part" name="a" at="50 50" size="80 20" mark="m"/>)", "a/m", "70 5 10 10"},
        {R"(<use layout="part" name="a" at="50 50" size="80 20"><node name="b" size="10 10"/></use>)", "a/in/b",
         "35 0 10 10"},
        {R"(<node if="" name="a"/>)", "a", "none"},
    };
    for (const auto& c : cases) {
        Ref<Node> layout = load("<layout size='200 200'>" + std::string(c.layout) + "</layout>");
        ASSERT_TRUE(layout) << c.layout << log;
        EXPECT_EQ(boxOf(layout->find(c.node)), c.box) << c.layout;
    }
    // The log is not cleared between the cases, so this covers a warning from any of them.
    EXPECT_EQ(log, "");
}

TEST_F(LayoutTest, RefreshUpdatesPositionsAndRowsSkipHiddenNodes) {
    Ref<Node> layout = load(R"(<layout size="200 100">
        <node name="close" at="100%-10 100%-10" size="20 20"/>
        <node name="wide" size="100%-40 10"> <node name="inner" size="50% 10"/> </node>
        <row name="row" gap="10" size="100 20"> <node repeat="3" name="r" size="20 20"/> </row> </layout>)");
    // Cloned before the resize, so that the copy has to bring its own rules for positions: at 100
    // x 100, close lands at 100 - 10 - 10 = 80, independent of the original's 300 x 150.
    Ref<Node> copy = layout->clone();
    layout->setSize({300, 150});
    Layouts::refresh(*layout);
    EXPECT_EQ(boxOf(layout->find("close")), "280 130 20 20");
    EXPECT_EQ(boxOf(layout->find("wide")), "20 70 260 10");
    EXPECT_EQ(boxOf(layout->find("inner")), "65 0 130 10");
    copy->setSize({100, 100});
    Layouts::refresh(*copy);
    EXPECT_EQ(boxOf(copy->find("close")), "80 80 20 20");

    // Rows are arranged by the tick, so the layout must be on the stage first. Without r2, 20 + 10
    // + 20 = 50 is centred in 100: r1 spans 25 to 45 and r3 55 to 75, which gives the centres 35
    // and 65.
    root->addChild(layout);
    layout->find("r2")->setVisible(false);
    layout->find("r1")->setScale(3);  // an animation doesn't move the neighbours
    Loop::tick();
    EXPECT_EQ(layout->find("r1")->position(), (Vec2{35, 10}));
    EXPECT_EQ(layout->find("r3")->position(), (Vec2{65, 10}));
}

TEST_F(LayoutTest, ChecksEachRowOncePerTick) {
    // Counts the calls and passes them on, so the row still behaves like a normal one.
    struct Counted : FlowPanel {
        void layoutTick() override {
            ++checks;
            FlowPanel::layoutTick();
        }
        int checks = 0;
    };
    auto* row = root->add<Counted>();
    for (int i = 0; i < 5; ++i) row->reparent(root);  // as for the cells of a list
    // Lets the row settle after the moves; the count starts afterwards. A row that was entered
    // again at each reparent would be checked several times in the next tick.
    Loop::tick();
    row->checks = 0;
    Loop::tick();
    EXPECT_EQ(row->checks, 1);
}

// The inner row must get its new width before the outer one measures it, or the outer row would
// lag a tick behind. With 60, the outer width is 60 + 20 = 80 and the centre of last is at 60 + 10
// = 70.
TEST_F(LayoutTest, ArrangesNestedRowsInOneTick) {
    Ref<Node> layout = load(R"(<layout size="200 100">
        <row name="outer" at="100 50"> <row name="inner"> <node name="grows" size="20 20"/> </row>
                                       <node name="last" size="20 20"/> </row> </layout>)");
    root->addChild(layout);
    for (int size : {60, 40}) {  // twice, because the order of the work must not change
        layout->find("grows")->setSize({double(size), 20});
        Loop::tick();
        EXPECT_EQ(layout->find("outer")->width(), size + 20);
        EXPECT_EQ(layout->find("last")->x(), size + 10);
    }
}

TEST_F(LayoutTest, StrictModeThrowsExceptions) {
    // Returns the exception's text, or an empty string if build throws nothing, which is what the
    // name made of a single blank expects.
    auto errorOf = [](auto build) -> std::string {
        try {
            build();
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    };
    Layouts::strict = true;
    EXPECT_EQ(errorOf([] { Layouts::load("gone.csb"); }), "ERROR lose csb url:gone.csb");
    EXPECT_EQ(errorOf([this] { load("<layout><node name='title '/></layout>"); }),
              "名字两边有空格,容易出现问题:title ");
    EXPECT_EQ(errorOf([this] { load("<layout><node name=' '/></layout>"); }), "");
    // strict is static and outlives this test, so it has to be switched off for the tests that
    // follow.
    Layouts::strict = false;
}

TEST_F(LayoutTest, ReportsMistakesWithTheirLine) {
    write("layouts/part.xml", "<layout/>");
    write("layouts/loop.xml", "<layout>\n<use layout='loop'/></layout>");
    struct {
        const char *layout, *message;
    } cases[] = {
        {"<frobnicate/>", "test.xml:2: there is no element <frobnicate>"},
        {"<node colour='#fff'/>", "test.xml:2: <node> knows no attribute colour"},
        {"<node\n at='12 x'/>", "test.xml:2: at=\"12 x\" should be two measures"},
        {"<node rotate='1O'/>", "test.xml:2: rotate=\"1O\" should be a number"},
        {"<node visible='yes'/>", "test.xml:2: visible=\"yes\" should be true or false"},
        {"<node tint='red'/>", "test.xml:2: tint=\"red\" should be a colour"},
        {"<node name='title '/>", "test.xml:2: name=\"title \" should be a name without blanks"},
        {"<use layout='nowhere'/>", "test.xml:2: there is no layout \"nowhere\""},
        {"<use layout='part' colour='x'/>", "test.xml:2: <use> knows no attribute colour"},
        {"<use layout='loop'/>", "loop.xml:2: layout loop includes itself"},
        {"<node repeat='-1'/>", "test.xml:2: repeat should be a number"},
        {"<node name='{given}'/>", "test.xml:2: nothing was given for {given}"},
        {"<clip frames='x'/>", "test.xml:2: frames should be"},
        {"<clip frames='9'><move>0: 5</move></clip>", "test.xml:2: keys should read like"},
        {"<clip frames='9'><scale node='gone'>0: 5</scale></clip>", "test.xml:2: there is no node \"gone\""},
        {"<clip frames='9'><scale ease='fast'>0: 5</scale></clip>", "test.xml:2: there is no easing \"fast\""},
    };
    for (const auto& c : cases) {
        log.clear();
        Log::reset();
        Ref<Node> layout = load("<layout>\n" + std::string(c.layout) + "<node name='rest'/></layout>");
        ASSERT_TRUE(layout) << c.layout << log;
        // A mistake must not stop the rest of the layout from being built, so the sibling after
        // the faulty element has to exist.
        EXPECT_TRUE(layout->find("rest")) << c.layout;
        EXPECT_NE(log.find(c.message), log.npos) << c.layout << " logged: " << log;
        // The sink ends each message with a line break, so this asks for exactly one message per
        // mistake.
        EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 1) << log;
    }

    log.clear();
    EXPECT_FALSE(load("<layout>\n<node>\n</layout>"));
    EXPECT_NE(log.find("test.xml:3: "), log.npos) << log;
    EXPECT_FALSE(Layouts::load("absent"));
    EXPECT_NE(log.find("absent"), log.npos);
}

TEST_F(LayoutTest, LoadsItsSpriteSheets) {
    write(
        "pictures.json",
        R"({"sheets": {"some/sheet": ["dot"]}, "pictures": {"dot": {"size": [8, 8], "circle": [4, 4, 4], "fill": "#FF0000"}}})");
    // Drops the pictures known so far, so that the file just written is used. The reset at the end
    // keeps this test's picture from staying around for other tests.
    Pictures::reset();
    EXPECT_FALSE(Pictures::isFrameLoaded("dot"));
    // The returned layout is released at the end of this statement, yet its sheet has to stay
    // loaded.
    load(R"(<layout sheets="some/sheet"/>)");
    EXPECT_TRUE(Pictures::isFrameLoaded("dot"));
    Pictures::reset();
}

TEST_F(LayoutTest, AutomaticClipsContinueBesideOthers) {
    root->addChild(load(
        R"(<layout size="100 100"> <node name="a" size="10 10"/> <node name="b" size="10 10"/> <node name="c" size="10 10"/>
        <clip name="one" frames="100" auto="true"> <rotate node="a">0: 0  100: 100</rotate> </clip>
        <clip name="two" frames="100" auto="true"> <rotate node="b">0: 0  100: 100</rotate> </clip>
        <clip name="played" frames="10"> <rotate node="b">0: 0  10: -10</rotate> <scale node="a">0: 1  10: 2</scale> </clip> </layout>)"));
    Node* screen = root->child("");
    Timelines::play(screen, "test", "played");
    // Twenty ticks are twice the length of "played". Node a keeps turning by one degree per frame,
    // as "played" only scales it, while b stays at -10 although "two" would have brought it to
    // about 20.
    for (int i = 0; i < 20; ++i) Loop::tick();
    EXPECT_NEAR(screen->find("a")->rotation(), 20, 1);
    EXPECT_EQ(screen->find("b")->rotation(), -10);  // only the clip that was played last rotates it
}

TEST_F(LayoutTest, ClipsEndOnTimeAndKeepTheirLastFrame) {
    root->addChild(load(R"(<layout size="100 100"> <node name="a" size="10 10"/>
        <clip frames="30"> <move node="a">0: 0 0  30: 100% 50</move> <scale node="a" ease="in2">0: 1  10: 3</scale> </clip>
        <clip name="second" frames="10 13"> <rotate>10: 5  13: 8</rotate> </clip> </layout>)"));
    Node* screen = root->child("");
    Node* a = screen->find("a");
    std::string calls;
    auto noteTick = [&](const char* name) {
        // name is copied, because the parameter is gone when the callback runs; calls is captured
        // by reference and collects the tick of each call.
        return [&, name] { calls += std::string(name) + std::to_string(Clock::ticks()) + " "; };
    };
    uint64_t start = Clock::ticks();
    Timelines::play(screen, "test", "animation0", false, noteTick("end"));
    // A clip that doesn't exist still calls back, one tick later, so code waiting for the end
    // isn't left hanging.
    Timelines::play(a, "test", "nothing", false, noteTick("missing"));
    // Play applies the first frame at once: no tick has passed, and the node has already left its
    // place in the middle.
    EXPECT_EQ(a->position(), (Vec2{0, 0}));
    // Halfway through 30 frames, x is half of 100%, so 50. The scale had its last key at frame 10
    // and holds 3 from there on.
    for (int i = 0; i < 15; ++i) Loop::tick();
    EXPECT_NEAR(a->x(), 50, 1e-9);
    EXPECT_EQ(a->scaleX(), 3);
    for (int i = 0; i < 20; ++i) Loop::tick();
    EXPECT_EQ(calls, "missing" + std::to_string(start + 1) + " end" + std::to_string(start + 30) + " ");
    EXPECT_EQ(a->position(), (Vec2{100, 50}));
    EXPECT_FALSE(Timelines::isPlaying(screen));

    calls.clear();
    Timelines::play(screen, "test", "second", true, noteTick("never"));
    // The clip repeats frames 10 to 13, so 7 ticks are two rounds of 3 plus one frame: frame 11,
    // with a rotation of 6.
    for (int i = 0; i < 7; ++i) Loop::tick();
    EXPECT_NEAR(screen->rotation(), 6, 1e-9);
    // Neither callback may run: the repeating clip is replaced by this one, and this one loses its
    // node before it ends. The 40 ticks go well past its 30 frames.
    Timelines::play(screen, "test", "animation0", false, noteTick("never"));
    Loop::tick();
    screen->remove();
    for (int i = 0; i < 40; ++i) Loop::tick();
    EXPECT_EQ(calls, "");
}
