// Tests the simple widgets, and that each kind of widget can be seen.

#include "engine/widgets/Widgets.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/text/BitmapText.h"
#include "engine/text/RichText.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

namespace {
// Checks widgets in two ways: by the pixels that they draw, and by their state after touches and
// ticks. addWidget anchors a widget at its lower left corner, so a size and a position give the
// points to touch and to look at. drawScreen paints the stage into pixels, and lit turns chosen
// points of that picture into a short string to compare. Touches come from the test stage, and
// zooms and animations get the ticks they need before they are checked.
class Widgets : public OnStage {
protected:
    Widgets() { Files::setSearchPaths({"res"}); }

    template <class T>
    T* addWidget(Size size, Node* parent = nullptr) {
        // Without a parent the widget goes straight onto the root, where, unless moved, it starts
        // at the screen's lower left corner.
        T* widget = (parent ? parent : root.get())->add<T>();
        widget->setAnchor({0, 0});
        widget->setSize(size);
        return widget;
    }
    // Draws the screen, which is black except for the widgets.
    static Pixels drawScreen() {
        Canvas canvas;
        // Waits for the atlas before the stage is drawn, so that pictures still being made aren't
        // missing from the result.
        Atlas::waitUntilDrawn();
        Stage::draw(canvas);
        Pixels screen(int(Stage::size().width), int(Stage::size().height));
        canvas.paint(screen);
        return screen;
    }
    // Marks points with "#" where something is drawn, others with ".".
    static std::string lit(std::initializer_list<Vec2> points) {
        const Pixels screen = drawScreen();
        std::string marks;
        // Row 0 is the top of the screen, hence the turn of y. The mask drops the alpha, so opaque
        // black counts as nothing drawn.
        for (Vec2 p : points) marks += screen.row(screen.height - 1 - int(p.y))[int(p.x)] & 0xFFFFFF ? '#' : '.';
        return marks;
    }
};
}  // namespace

TEST_F(Widgets, EachKindOfWidgetIsVisible) {
    const WritableTempFolder folder;
    // From here on pictures and animations come from the temporary folder, no longer from res.
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "animations");
    Files::write(folder.path + "pictures.json",
                 R"({"pictures": {"white": {"size": [40, 40], "round": [0, 0, 40, 40], "fill": "#FFFFFF"}}})");
    Files::write(folder.path + "animations/one.json", R"({"picture": "white"})");
    Files::write(folder.path + "animations/many.json", R"({"particles": {"picture": "white", "speed": 0}})");
    constexpr Size kSize{80, 40};
    // The widgets are made by functions, one at a time, so that each is alone on the screen when
    // it is drawn.
    const std::pair<const char*, std::function<void()>> kinds[] = {
        {"panel", [&] { addWidget<Panel>(kSize)->setFill({}); }},
        {"picture", [&] { addWidget<Image>(kSize)->setPicture("white"); }},
        {"button", [&] { addWidget<Button>(kSize)->setPicture("white"); }},
        {"check box", [&] { addWidget<CheckBox>(kSize)->setPictures("white", ""); }},
        {"tick",
         [&] {
             auto* box = addWidget<CheckBox>(kSize);
             // The box itself has no picture here, so what is seen must be the tick, and that
             // needs the ticked state.
             box->setPictures("", "white");
             box->setTicked(true);
         }},
        {"bar", [&] { addWidget<Bar>(kSize)->setPicture("white"); }},
        {"slider", [&] { addWidget<Slider>(kSize)->setPictures("white", ""); }},
        {"text", [&] { addWidget<Text>(kSize)->setText("8"); }},
        {"rich text", [&] { addWidget<RichText>(kSize)->setMarkup("8"); }},
        {"letters", [&] { addWidget<BitmapText>(kSize)->setText("8"); }},
        {"field", [&] { addWidget<TextField>(kSize)->setText("8"); }},
        {"skeleton", [&] { root->addChild(Skeleton::create("one")); }},
        {"particles", [&] { root->addChild(Particles::create("many")); }},
        {"line of a scroll view",
         [&] {
             // The content is ten times as high as the view, so there is something to scroll and a
             // line to show for it.
             addWidget<ScrollView>(kSize)->setInnerSize({80, 400});
         }},
    };
    for (const auto& [kind, create] : kinds) {
        create();
        // One pixel that isn't black is enough. No tick has passed, so a widget must show in its
        // first picture.
        EXPECT_TRUE(std::ranges::any_of(drawScreen().data, [](uint32_t pixel) { return pixel & 0xFFFFFF; })) << kind;
        root->removeChildren();
    }
}

TEST_F(Widgets, ButtonsGrowOnlyWhilePressed) {
    auto* button = addWidget<Button>({100, 50});
    button->setPressZoom(0.1);
    button->setTitle("领取");
    auto* picture = button->add<Panel>(Size{10, 10}, Color{});
    picture->setPosition({105, 25});  // beside the button; its right edge is at 110
    down({50, 25});
    ticks(5);
    EXPECT_DOUBLE_EQ(button->currentZoom(), 1.1);
    // 114 is beyond the picture's right edge at rest, so a mark there proves that children grow
    // with the button.
    EXPECT_EQ(lit({{108, 25}, {114, 25}}), "##");  // the picture reaches from 105.5 to 116.5
    // The finger stays down but leaves the button, which shrinks; when it comes back, the button
    // grows again.
    move({150, 25});
    ticks(1);
    EXPECT_LT(button->currentZoom(), 1.1);
    Ref<Node> copy = button->clone();  // a clone isn't pressed, even if the original is
    ticks(5);
    EXPECT_EQ(button->currentZoom(), 1);
    move({50, 25});
    ticks(5);
    EXPECT_DOUBLE_EQ(button->currentZoom(), 1.1);
    button->remove();
    ticks(5);
    // The title and the panel. The original is gone by now, so the copy must own its children, and
    // its title must be its own child, not that of the original.
    ASSERT_EQ(copy->children().size(), 2u);
    EXPECT_EQ(dynamic_cast<Button*>(copy.get())->title(), copy->children()[0]);
}

TEST_F(Widgets, ButtonsDropClicksWithinTheirClickGap) {
    auto* button = addWidget<Button>({100, 50});
    int clicks = 0;
    button->onClick([&] { ++clicks; });
    button->setClickGap(300);
    auto tapAfter = [&](int waitTicks) {
        // The tap itself makes up the other two ticks, so waitTicks is the distance from one tap
        // to the next.
        ticks(waitTicks - 2);
        tap({50, 25});
        return std::exchange(clicks, 0);
    };
    EXPECT_EQ(tapAfter(2), 1);
    // 12 ticks are 200 ms, less than the gap. The dropped click doesn't start a new gap: 6 more
    // ticks make 300 ms, and the next click counts.
    EXPECT_EQ(tapAfter(12), 0);
    EXPECT_EQ(tapAfter(6), 1);  // 300 ms after the last accepted click
    EXPECT_EQ(tapAfter(12), 0);
    ASSERT_TRUE(Clock::setLocalTime("1969-12-31 00:00:00"));  // the date doesn't matter
    EXPECT_EQ(tapAfter(6), 1);
    button->setBright(false);  // looks disabled, but isn't
    EXPECT_EQ(tapAfter(18), 1);
    button->setEnabled(false);
    // A second is well beyond the gap, so the click is lost because the button is disabled.
    EXPECT_EQ(tapAfter(60), 0);
}

TEST_F(Widgets, CheckBoxesReportOnlyTaps) {
    auto* box = addWidget<CheckBox>({40, 40});
    std::string changes;
    box->onChange([&](bool ticked) {
        changes += ticked ? "on " : "off ";
        // "off on " has 7 letters, so the third tap is the first to get here, and it has just
        // removed the tick anyway. The fourth sets it and the handler takes it back. That change
        // isn't reported, or the handler would call itself.
        if (changes.size() > 8) box->setTicked(false);  // the handler doesn't allow this tick
    });
    // Ticking by code isn't reported either: the first entry comes from the first tap.
    box->setTicked(true);
    tap({20, 20});
    tap({20, 20});
    EXPECT_EQ(changes, "off on ");
    tap({20, 20});
    tap({20, 20});
    EXPECT_EQ(changes, "off on off on ");
    EXPECT_FALSE(box->ticked());
}

TEST_F(Widgets, BarsAnimateToTheirValueInTheGivenTime) {
    auto* bar = addWidget<Bar>({100, 20});
    int finished = 0;
    // The bar starts full, so after 90 of 180 ticks it should be half empty.
    bar->animateTo(0, 3, [&] { ++finished; });
    ticks(90);
    EXPECT_NEAR(bar->percent(), 50, 1);
    // 130 is limited to 100. Adding 10 here and 1 elsewhere shows which of the animations has
    // finished.
    bar->animateTo(130, 1, [&] { finished += 10; });  // the first animation never finishes
    ticks(59);
    EXPECT_EQ(finished, 0);
    ticks(2);
    EXPECT_EQ(bar->percent(), 100);
    EXPECT_EQ(finished, 10);
    bar->animateTo(0, 1, [&] { ++finished; });
    ticks(5);
    // Setting a value ends the running animation without its callback, and -3 is limited to 0.
    bar->setPercent(-3);
    ticks(90);
    EXPECT_EQ(bar->percent(), 0);
    EXPECT_EQ(finished, 10);
}

TEST_F(Widgets, BarsFillFromOneSideOrClockwise) {
    auto* bar = addWidget<Bar>({100, 100});
    bar->setPicture("kit/panel-white");
    struct Case {
        Bar::Shape shape;
        double percent;
        // Whether the bar is drawn at half past one, half past four, half past seven and half past ten of a clock face.
        const char* lit;
    };
    // At 60 percent the bar reaches from x = 0 to 60, which takes in the points at 25 but not
    // those at 75. On the pie the four points lie at 12.5, 37.5, 62.5 and 87.5 percent of the
    // round, so 12 and 13 fall on either side of the first, and 63 has just passed the third.
    for (const Case& c :
         {Case{Bar::Shape::leftToRight, 0, "...."}, Case{Bar::Shape::leftToRight, 60, "..##"},
          Case{Bar::Shape::rightToLeft, 60, "##.."}, Case{Bar::Shape::leftToRight, 100, "####"},
          Case{Bar::Shape::pie, 12, "...."}, Case{Bar::Shape::pie, 13, "#..."}, Case{Bar::Shape::pie, 40, "##.."},
          Case{Bar::Shape::pie, 63, "###."}, Case{Bar::Shape::pie, 99, "####"}, Case{Bar::Shape::pie, 100, "####"}}) {
        bar->setShape(c.shape);
        bar->setPercent(c.percent);
        EXPECT_EQ(lit({{75, 75}, {75, 25}, {25, 25}, {25, 75}}), c.lit) << int(c.shape) << " at " << c.percent;
    }
}

TEST_F(Widgets, SlidersFollowTheFingerAlongTheirLength) {
    auto* slider = addWidget<Slider>({200, 10});
    slider->setPosition({300, 300});
    slider->setThumbSize({40, 40});
    std::vector<int> percents;
    slider->onChange([&](int percent) { percents.push_back(percent); });
    // Not reported to the handler, and neither is the touch at 400, which is 50 percent already.
    slider->setPercent(50);
    down({400, 315});  // on the thumb, which is higher than the track
    // (449 - 300) / 200 is 74.5 percent, rounded to 75. The height of the finger no longer matters
    // once the drag has begun.
    move({449, 500});
    up({900, 500});
    EXPECT_EQ(percents, (std::vector<int>{75, 100}));  // rounded and limited to 100

    slider->setRotation(90);  // clockwise, so that 0 percent is at the top
    // The minimum holds at both ends: the slider stood at 100 and moves to 90. Below, a tap at 0.5
    // percent gives 10.
    slider->setMinimum(10);
    EXPECT_EQ(slider->percent(), 90);
    // The track now runs down from y = 300, so 40 of its 200 are 20 percent.
    tap({305, 300 - 40});
    EXPECT_EQ(slider->percent(), 20);
    tap({305, 299});
    EXPECT_EQ(slider->percent(), 10);
    slider->setTouchEnabled(false);
    tap({305, 300 - 40});
    EXPECT_EQ(slider->percent(), 10);
}

TEST_F(Widgets, SlidersInListsKeepTheDragsAlongTheirLength) {
    struct Case {
        Axis axis;
        Vec2 drag;
        int percent;
        bool scrolls;
    };
    // The finger goes down at 20 of 200, which is 10 percent, and 100 further along is 60. In a
    // vertical list the direction decides: a drag mainly along the slider stays with it, while one
    // mainly across it scrolls the list and leaves the slider at 10.
    for (const Case& c : {Case{Axis::horizontal, {100, 5}, 60, false}, Case{Axis::vertical, {100, 15}, 60, false},
                          Case{Axis::vertical, {5, 100}, 10, true}}) {
        root->removeChildren();
        auto* list = root->add<ScrollView>(c.axis);
        list->setAnchor({0, 0});
        list->setSize({400, 400});
        // The content is larger than the list both ways, so either axis has room to scroll.
        list->setInnerSize({800, 800});
        auto* slider = addWidget<Slider>({200, 20}, list);
        slider->setPosition({0, 700});
        down(slider->worldPoint({20, 10}));
        move(slider->worldPoint({20, 10}) + c.drag);
        EXPECT_EQ(slider->percent(), c.percent);
        EXPECT_EQ(list->dragging(), c.scrolls);
        // Ends the touch before the next round removes the list.
        up({});
    }
}

TEST_F(Widgets, ClonesLookAlikeAndCopyHandlersOnRequest) {
    int clicks = 0, changes = 0;
    auto* panel = addWidget<Panel>({300, 300});
    auto* button = addWidget<Button>({100, 100}, panel);
    button->setTitle("前往");
    button->onClick([&] { ++clicks; });
    auto* slider = addWidget<Slider>({100, 100}, panel);
    slider->setPosition({100, 0});
    slider->setPercent(40);
    slider->onChange([&](int) { ++changes; });
    auto* box = addWidget<CheckBox>({100, 100}, panel);
    box->setPosition({200, 0});
    box->setTicked(true);
    box->onChange([&](bool) { ++changes; });
    auto* picture = panel->add<Image>("kit/close");
    // The round without handlers comes first, so the counts are still 0 there and need no reset
    // before the second.
    for (bool handlers : {false, true}) {
        Ref<Node> copy = panel->clone(handlers);
        root->addChild(copy);  // covers the original
        ASSERT_EQ(copy->children().size(), 4u);
        auto* copiedSlider = dynamic_cast<Slider*>(copy->children()[1].get());
        // The copy must have one thumb, not a copied one beside one that it made itself, and must
        // know it as its thumb.
        EXPECT_EQ(copiedSlider->children().size(), 1u);
        EXPECT_EQ(copiedSlider->thumb(), copiedSlider->children()[0]);
        EXPECT_EQ(copiedSlider->percent(), 40);
        EXPECT_EQ(copy->children()[3]->size(), picture->size());
        tap({50, 50});
        // The slider starts at x = 100, so this is 80 of its 100.
        tap({180, 50});
        tap({250, 50});
        EXPECT_EQ(copiedSlider->percent(), 80);
        EXPECT_FALSE(dynamic_cast<CheckBox*>(copy->children()[2].get())->ticked());
        EXPECT_EQ(clicks, handlers ? 1 : 0);
        // One change from the slider and one from the check box.
        EXPECT_EQ(changes, handlers ? 2 : 0);
        copy->remove();
    }
    // The taps changed the copies and left the original as it was.
    EXPECT_TRUE(box->ticked());
}

TEST_F(Widgets, ButtonsWithDepthSinkWithTheirChildren) {
    auto* button = addWidget<Button>({100, 50});
    // Without the zoom, sinking is the one thing that moves the children.
    button->setPressZoom(0);
    button->setDepth(6);
    button->setTitle("领取");
    // The face is 50 - 6 = 44 high and starts at y = 6, so its middle is 6 + 22 = 28.
    EXPECT_EQ(button->title()->y(), 28);                               // centred on the upper face
    button->add<Panel>(Size{20, 10}, Color{})->setPosition({10, 30});  // beside the title, from y = 25 to 35
    EXPECT_EQ(lit({{10, 33}, {10, 21}}), "#.");
    down({50, 25});
    ticks(5);
    // Sunk by 6, the panel reaches from 19 to 29: it has left 33 and covers 21.
    EXPECT_EQ(lit({{10, 33}, {10, 21}}), ".#");
    move({150, 25});
    ticks(5);
    EXPECT_EQ(lit({{10, 33}, {10, 21}}), "#.");
}

TEST_F(Widgets, ImagesKeepTheSizeThatWasSet) {
    Image picture("kit/close");
    Size natural = picture.size();
    EXPECT_NE(natural, Size{});
    picture.setPicture("kit/add");
    EXPECT_NE(picture.size(), natural);
    // Until a size is set, the image takes that of each new picture; from here on it keeps its
    // own.
    picture.setSize({10, 10});
    picture.setPicture("kit/close");
    EXPECT_EQ(picture.size(), (Size{10, 10}));
    // A width of 0 is worked out from the height and the proportions of the picture.
    picture.setProportionalSize({0, 2 * natural.height});
    EXPECT_EQ(picture.size(), (Size{2 * natural.width, 2 * natural.height}));
    // The proportions are worked out again for the next picture, so the height of 124 stays and
    // the width follows.
    picture.setProportionalSize({0, 124});
    picture.setPicture("kit/add");  // a square picture
    EXPECT_EQ(picture.size(), (Size{124, 124}));
    // Drops the size that was set, and the image goes back to that of its picture.
    picture.useNaturalSize();
    EXPECT_EQ(picture.size(), (Size{34, 34}));
}
