// Tests of texts in mixed styles (markup, sizes, links) and of texts in decorated letters.

#include <gtest/gtest.h>

#include "engine/draw/Pictures.h"
#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/BitmapText.h"
#include "engine/text/RichText.h"
#include "tests/disk.h"

namespace {
using Kind = RichText::Element::Kind;

// Returns each element in brackets, with all that differs from the defaults.
std::string describe(const std::string& markup) {
    auto rich = make<RichText>();
    rich->setMarkup(markup);
    std::string result;
    // Example: a bold "b" followed by a line break gives "[b flags2][/]". Neighbouring texts in
    // different styles are separate elements, so the brackets also show where the parser has
    // split.
    for (int i = 0; i < rich->count(); ++i) {
        const auto& e = rich->element(i);
        result += "[";
        if (e.kind == Kind::picture) result += "picture ";
        result += e.kind == Kind::lineBreak ? "/" : e.text;
        if (e.flags) result += " flags" + std::to_string(e.flags);
        // The whole colour is compared with the default, but the red part is enough to tell the
        // test colours apart: #0DAE26 gives r13.
        if (e.color != Color{}) result += " r" + std::to_string(e.color.r);
        // 20 is the default size. A new default would have to be changed here and in the expected
        // texts.
        if (e.size != 20) result += " size" + std::to_string(int(e.size));
        if (!e.url.empty()) result += " to " + e.url;
        result += "]";
    }
    return result;
}
}  // namespace

// Covers valid markup, overlapping tags and faulty input. Faulty tags stay visible as text.
// Attributes in proper quotes but with useless values are dropped, and sizes are limited to the
// range from 4 to 200.
TEST(RichText, ReadsMarkupAndNeverFails) {
    // The flags add up: italic 1, bold 2, underlined 4, struck out 8, outline 32. A link has 20,
    // which is 4 for the line below it and 16 more. The sizes of small and big are 0.8 and 1.25
    // times the default 20. Character references are decoded once, so "&amp;lt;" becomes "&lt;"
    // and not "<".
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"plain\ntext", "[plain\ntext]"},
        {"a<font color='#0DAE26' size=\"28\">b</font>c", "[a][b r13 size28][c]"},
        {"<font size='30'>a<font color='#0A0000'>b</font></font>", "[a size30][b r10 size30]"},
        {"a<br/>b<br>c<br></br>d", "[a][/][b][/][c][/][d]"},
        {"<img src='kit/dot'/>", "[picture kit/dot]"},
        {"<b>b<i>bi</i></b><u>u</u><del>d</del>", "[b flags2][bi flags3][u flags4][d flags8]"},
        {"<small>s</small><big>b</big>", "[s size16][b size25]"},
        {"<outline color='#000000' size='2'>o</outline>", "[o flags32]"},
        {"<a href='http://x/?a=1&amp;b=2'>go</a>", "[go flags20 r43 to http://x/?a=1&b=2]"},
        {"<b>x<i>y</b>z</i>", "[x flags2][y flags3][z flags1]"},  // tags overlap
        {"1 &lt; 2 &#20013;&#x4E2D; &amp;lt; &nope; &", "[1 < 2 中中 &lt; &nope; &]"},
        // Faulty markup is shown as it was written.
        {"a < b > c <3", "[a < b > c <3]"},
        {"<b>never closed", "[<b>][never closed]"},
        {"never opened</b>", "[never opened</b>]"},
        {"<script>x</script>", "[<script>x</script>]"},
        {"<font color=red>x", "[<font color=red>x]"},
        {"<font color='#0A0000>x", "[<font color='#0A0000>x]"},
        {"<font", "[<font]"},
        {"<font color='nonsense' size='tall'>x</font>", "[x]"},
        {"<font size='99999'>x</font><font size='-5'>y</font>", "[x size200][y size4]"},
    };
    for (auto [markup, expected] : cases) EXPECT_EQ(describe(markup), expected) << markup;
}

TEST(RichText, EscapedTextIsShownAsWritten) {
    // The name contains a tag, an ampersand and quotes, which all have a meaning in markup. It
    // must come out as one element in the surrounding size.
    std::string name = "<b>Tom & 'Jerry'</b>";
    EXPECT_EQ(describe("<font size='30'>" + RichText::escaped(name) + "</font>"), "[" + name + " size30]");
}

// A Chinese character is as wide as its font size, and a line is 1.25 times as high: four at size
// 20 give 80 by 25. Lines are 2.5 apart.
TEST(RichText, UpdatesItsSizeWithEachElement) {
    auto rich = make<RichText>();
    EXPECT_EQ(rich->anchor(), (Vec2{0, 1}));
    rich->push({.text = "四个汉字"});
    EXPECT_EQ(rich->size(), (Size{80, 25}));
    rich->push({.text = "大", .size = 40});
    EXPECT_EQ(rich->size(), (Size{120, 50}));
    // The box now fixes the width at 80, and the height still follows the text. The large
    // character no longer fits beside the first four and moves to a second line.
    rich->setBox({80, 0});
    EXPECT_EQ(rich->size(), (Size{80, 25 + 2.5 + 50}));
    rich->push({.kind = Kind::lineBreak});
    rich->push({.kind = Kind::lineBreak});
    rich->push({.text = "完"});
    // Four lines with three gaps: the small text, the large character, an empty line between the
    // two breaks, and the last character.
    EXPECT_EQ(rich->height(), 25 + 50 + 25 + 25 + 3 * 2.5);
    auto node = make<Node>();
    node->setSize({30, 60});
    rich->insert({.kind = Kind::node, .node = node}, 0);
    EXPECT_EQ(node->parent(), rich);
    // The node is placed by its middle: half of its width from the left, and half of its height,
    // 30, below the top edge, as y grows upwards.
    EXPECT_EQ(node->position(), (Vec2{15, rich->height() - 30}));
    rich->clear();
    // The local reference keeps the object in memory, so it can still be asked, although clear()
    // has ended its life in the scene.
    EXPECT_FALSE(node->isValid());
    // The width of the box survives clear().
    EXPECT_EQ(rich->size(), (Size{80, 0}));
}

TEST(RichText, OpensLinksOnlyWhileTheyAreActive) {
    auto root = make<Node>();
    Stage::run(root);
    std::string opened;
    int tapsBelow = 0;
    // Lies below the text and fills the tapped area, to show whether the text swallows touches.
    auto* under = root->add<Node>();
    under->setAnchor({0, 0});
    under->setSize({400, 400});
    under->onClick([&] { ++tapsBelow; });
    auto* richText = root->add<RichText>();
    // The anchor is the top left corner, so the line reaches from y = 75 to 100 and a tap at 90
    // hits it. The link follows one character of 20 and covers x from 20 to 60: 40 is inside, 90
    // is beside it.
    richText->setPosition({0, 100});
    richText->setMarkup("去<a href='http://one'>活动</a>看看");
    richText->onLink([&](const std::string& url) { opened += url; });
    Loop::tick();
    auto tap = [](double x) {
        Input::touch(0, TouchPhase::began, {x, 90});
        Input::touch(0, TouchPhase::ended, {x, 90});
        Loop::tick();
    };
    tap(40);
    EXPECT_EQ(opened, "");
    RichText::setLinksActive(true);
    tap(40);
    tap(90);
    EXPECT_EQ(opened, "http://one");
    EXPECT_EQ(tapsBelow, 3);  // taps also reach the node below
    // The switch is static and applies to all rich texts, so it must be turned off again for the
    // tests that follow.
    RichText::setLinksActive(false);
    Loop::reset();
}

TEST(BitmapText, ReplacesLettersByPicturesAndTexts) {
    const WritableTempFolder folder;
    Files::write(folder.path + "pictures.json", R"({"pictures": {"gem": {"size": [40, 20], "draw": []}},
        "letters": {"pay": {"size": 20, "signs": {"z": "送礼", "zs": "gem"}}}})");
    Files::setSearchPaths({folder.path});
    // Forgets the pictures loaded so far, so that the file in the temporary folder is read. The
    // reset at the end does the same for later tests.
    Pictures::reset();
    // The ending ".fnt" is ignored. The sign "z" stands for two characters of size 20, so it is 40
    // wide.
    EXPECT_EQ(make<BitmapText>("pay.fnt", "z")->size(), (Size{40, 25}));
    // The longer sign "zs" wins over "z". Its picture is enlarged from 40 to 44, and the factor of
    // 1.1 needs a comparison that allows for rounding.
    EXPECT_DOUBLE_EQ(make<BitmapText>("pay", "zs")->width(), 44);  // the picture is as high as the letters
    EXPECT_DOUBLE_EQ(make<BitmapText>("pay", "中zs中z")->width(), 20 + 44 + 20 + 40);
    // There is no entry "other", so the text falls back to plain letters of size 24.
    EXPECT_EQ(make<BitmapText>("other", "中")->width(), 24);
    Pictures::reset();
}
