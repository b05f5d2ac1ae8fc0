/*
 * Creates the widget for a layout element and sets it up from the element's attributes.
 * `makeWidget` looks up the element's name in `kMakers` and calls the function found there, and
 * these functions share the small readers at the top. Reading an attribute also marks it as known,
 * so each function has to ask even for those that turn out to have no effect. Many choices are
 * cast straight to an enum, which ties the order of their words to the order of that enum.
 */
#include "engine/layout/Elements.h"

#include <unordered_map>

#include "engine/layout/FlowPanel.h"
#include "engine/text/BitmapText.h"
#include "engine/text/RichText.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"

namespace {
// Reads a colour and some numbers, such as "#2F3170 4".
bool readColorAndNumbers(const Attributes& a, std::string_view name, Color& color,
                         std::initializer_list<double*> numbers) {
    const Attributes::Item* item = a.find(name);
    if (!item) return false;
    auto parts = splitWords(item->value);
    // The count is checked first, and each later step runs only while `valid` holds, so `parts` is
    // never read past its end. "#2F3170 4" has two parts, which fits a call with one number.
    bool valid = parts.size() == numbers.size() + 1 && readColor(parts[0], color);
    size_t next = 1;
    for (double* number : numbers) valid = valid && readNumber(parts[next++], *number);
    if (!valid)
        a.reportWrong(
            *item, "a colour and " + std::to_string(numbers.size()) + (numbers.size() == 1 ? " number" : " numbers"));
    return valid;
}

TextStyle textStyle(const Attributes& a) {
    TextStyle style;
    style.font = a.text("face");
    // The style's own size is passed as the default, so a missing `font` leaves it as it was.
    style.size = a.number("font", style.size);
    style.color = a.color("color");
    style.bold = a.flag("bold");
    style.italics = a.flag("italics");
    style.underline = a.flag("underline");
    style.strike = a.flag("strike");
    readColorAndNumbers(a, "outline", style.outline, {&style.outlineWidth});
    readColorAndNumbers(a, "shadow", style.shadow, {&style.shadowOffset.x, &style.shadowOffset.y});
    return style;
}

Align align(const Attributes& a, Align otherwise) {
    // The default goes through the same cast as the result, so the three words must stay in the
    // order of `Align`.
    return Align(a.choice("align", {"left", "centre", "right"}, int(otherwise)));
}

Axis axis(const Attributes& a) { return Axis(a.choice("axis", {"upright", "sideways", "both"})); }

// A text grows away from the side that it is aligned to.
Vec2 anchorFor(Align across, VAlign down) { return {int(across) / 2.0, 1 - int(down) / 2.0}; }

// Gives a node without a size the size of its picture.
void usePictureSize(Node& node, const std::string& picture) {
    // A widget that already has a size keeps it. If the picture isn't found, the size stays zero.
    if (node.size() != Size{} || picture.empty()) return;
    if (FrameRef frame = Pictures::find(picture)) node.setSize(frame->size);
}

// The picture of an emoji is requested at a certain height, so this is needed while the image is
// being made. Only the fixed part of the height counts, since no parent is known here: a size of
// "120 80" gives 80. Without a positive fixed part the default applies.
double emojiHeight(const Attributes& a) {
    constexpr double kDefaultHeight = 64;
    Place size;
    a.place("size", size);
    return size.y.points > 0 ? size.y.points : kDefaultHeight;
}

void readScroll(ScrollView& view, const Attributes& a) {
    view.setBounce(a.flag("bounce", true));
    // Without a `bar` attribute the view keeps its own setting, whereas bounce and drag are always
    // set, and are on by default.
    if (a.has("bar")) view.setScrollBarVisible(a.flag("bar"));
    view.setDraggable(a.flag("drag", true));
}

// --- One function for each element

Ref<Node> makePanel(const Attributes& a) { return make<Panel>(Size{}, a.color("fill", {0, 0, 0, 0})); }

Ref<Node> makeImage(const Attributes& a) {
    auto image = make<Image>();
    std::string picture = a.text("picture");
    if (!picture.empty()) image->setPicture(picture);
    // Comes after `picture`, so the emoji wins if an element has both.
    if (a.has("emoji")) image->setPicture(Pictures::emoji(a.text("emoji"), emojiHeight(a)));
    // "none" has to be tested first, because `numbers` would report it as wrong. A single number
    // is used for all four sides. Without a `slice` attribute, `setSliced` gets an empty value.
    if (a.text("slice") == "none") {
        image->setStretched();
    } else if (auto middle = a.numbers("slice", 4); !middle.empty()) {
        image->setSliced({middle[0], middle[1], middle[2], middle[3]});
    } else {
        image->setSliced({});
    }
    int flip = a.choice("flip", {"none", "x", "y", "both"});
    // The position in the list serves as two bits: x is 1, y is 2, and both is 3, which sets the
    // two together. Another order of the words would break this.
    image->setFlip(flip & 1, flip & 2);
    if (a.has("mask")) image->setMask(a.text("mask"));
    image->setAdditive(a.choice("blend", {"normal", "add"}) == 1);
    return image;
}

Ref<Node> makeButton(const Attributes& a) {
    auto button = make<Button>(a.text("picture"), a.text("pressed"), a.text("disabled"));
    usePictureSize(*button, a.text("picture"));
    button->setPressZoom(a.number("zoom", 0.06));
    button->setDepth(a.number("depth"));
    // Read even if the button has no text. Otherwise a `font` or `color` on such a button would be
    // left unread.
    TextStyle style = textStyle(a);
    if (a.has("text")) {
        button->setTitle(a.text("text"));
        button->title()->setStyle(style);
    }
    return button;
}

Ref<Node> makeCheck(const Attributes& a) {
    auto box = make<CheckBox>();
    box->setPictures(a.text("picture"), a.text("tick"));
    box->setTicked(a.flag("ticked"));
    // The box's picture decides the size; the tick's picture has no part in it.
    usePictureSize(*box, a.text("picture"));
    return box;
}

Ref<Node> makeBar(const Attributes& a) {
    auto bar = make<Bar>();
    bar->setPicture(a.text("picture"), a.flag("sliced", true));
    bar->setShape(Bar::Shape(a.choice("shape", {"left", "right", "pie"})));
    // A bar without a `percent` starts full, while a slider starts at 0.
    bar->setPercent(a.number("percent", 100));
    usePictureSize(*bar, a.text("picture"));
    return bar;
}

Ref<Node> makeSlider(const Attributes& a) {
    auto slider = make<Slider>();
    slider->setPictures(a.text("picture"), a.text("thumb"), a.text("filled"));
    slider->setMinimum(int(a.number("minimum")));
    // Fractions are cut off, so 49.9 becomes 49.
    slider->setPercent(int(a.number("percent")));
    usePictureSize(*slider, a.text("picture"));
    return slider;
}

Ref<Node> makeText(const Attributes& a) {
    auto text = make<Text>();
    text->setStyle(textStyle(a));
    Align across = align(a, Align::centre);
    VAlign down = VAlign(a.choice("valign", {"top", "middle", "bottom"}, int(VAlign::middle)));
    text->setAlign(across, down);
    // The anchor follows the alignment: centre and middle give 0.5, 0.5, and right and bottom give
    // 1, 0. The aligned edge thus stays in place when the text changes its size.
    text->setAnchor(anchorFor(across, down));
    text->setLineGap(a.number("linegap"));
    text->setShrink(a.flag("shrink"));
    text->setOnPaper(a.flag("paper"));
    text->setText(a.content);
    return text;
}

Ref<Node> makeLetters(const Attributes& a) {
    auto text = make<BitmapText>(a.text("face"), a.content);
    text->setAnchor(anchorFor(align(a, Align::centre), VAlign::middle));
    return text;
}

Ref<Node> makeRich(const Attributes& a) {
    auto rich = make<RichText>();
    rich->setDefaults(a.number("font", 20), a.color("color"), a.text("face"));
    Align across = align(a, Align::left);
    rich->setAlign(across);
    // The anchor is at the top whatever the attributes say, so further lines extend the text
    // downwards.
    rich->setAnchor(anchorFor(across, VAlign::top));
    rich->setLineGap(a.number("linegap", 2.5));
    rich->setWrap(RichText::Wrap(a.choice("wrap", {"word", "letter"})));
    rich->setMarkup(a.content);
    return rich;
}

Ref<Node> makeField(const Attributes& a) {
    auto field = make<TextField>();
    field->setStyle(textStyle(a));
    field->setAlign(align(a, Align::left));
    field->setMaxLength(int(a.number("length")));
    field->setMultiline(a.flag("multiline"));
    field->setPassword(a.flag("password"));
    field->setReadOnly(a.flag("readonly"));
    field->setKeyboard(TextField::KeyboardKind(a.choice("keyboard", {"any", "number", "decimal", "phone", "web"})));
    if (a.has("placeholder")) field->setPlaceholder(a.text("placeholder"));
    field->setText(a.content);
    return field;
}

Ref<Node> makeScroll(const Attributes& a) {
    auto view = make<ScrollView>(axis(a));
    readScroll(*view, a);
    return view;
}

Ref<Node> makeList(const Attributes& a) {
    auto list = make<ListView>(axis(a));
    readScroll(*list, a);
    list->setGap(a.number("gap"));
    // One number is used for both margins. If the attribute is missing, the list keeps its own
    // margins.
    if (auto margins = a.numbers("margins", 2); !margins.empty()) list->setMargins(margins[0], margins[1]);
    return list;
}

Ref<Node> makeTable(const Attributes& a) {
    auto table = make<TableView>(axis(a));
    readScroll(*table, a);
    return table;
}

Ref<Node> makePages(const Attributes&) { return make<PageView>(); }

Ref<Node> makeSkeleton(const Attributes& a) {
    std::string file = a.text("file"), clip = a.text("play", "animation0");
    // Read before the skeleton is created, so that `play` and `loop` count as known even if the
    // file can't be loaded.
    bool loop = a.flag("loop", true);
    Ref<Skeleton> skeleton = Skeleton::create(file);
    // A plain node takes the place of a skeleton that couldn't be created. An empty result would
    // look like an unknown element to the caller of `makeWidget`.
    if (!skeleton) return make<Node>();
    if (clip != "none") skeleton->play(clip, loop);
    return skeleton;
}

Ref<Node> makeParticles(const Attributes& a) {
    Ref<Particles> particles = Particles::create(a.text("file"));
    return particles ? Ref<Node>(particles) : make<Node>();
}

Ref<Node> makeFlowPanel(const Attributes& a, FlowPanel::Flow flow) {
    auto panel = make<FlowPanel>(flow);
    panel->setFill(a.color("fill", {0, 0, 0, 0}));
    if (auto gap = a.numbers("gap", 2); !gap.empty()) panel->setGap({gap[0], gap[1]});
    // Asked for only in a grid, so a row or column leaves a `columns` attribute unread here.
    if (flow == FlowPanel::Flow::grid) panel->setColumns(int(a.number("columns")));
    // With a size the panel keeps it, and without one it takes the size of its content. An empty
    // `size` counts as missing.
    panel->setFitsContent(!a.has("size"));
    if (const Attributes::Item* item = a.find("align")) {
        // Both directions begin in the centre, and each word changes only one of them: "top" gives
        // 0.5, 0 and "right bottom" gives 1, 1. Here 0 is the top, whereas in an anchor 1 is the
        // top. A wrong word is reported, and the others still count.
        Vec2 alignment{0.5, 0.5};
        for (std::string_view word : splitWords(item->value)) {
            if (word == "left" || word == "right") alignment.x = word == "right";
            else if (word == "top" || word == "bottom") alignment.y = word == "bottom";
            else if (word != "centre") a.reportWrong(*item, "left, right, top, bottom or centre");
        }
        panel->setAlignment(alignment);
    }
    return panel;
}

using Maker = Ref<Node> (*)(const Attributes&);
// The keys are views of literals, which last as long as the program. The map is filled during
// static initialisation, so `makeWidget` mustn't be called from the initialiser of a global in
// another source file. The lambdas can't capture anything, because `Maker` is a plain function
// pointer.
const std::unordered_map<std::string_view, Maker> kMakers{
    {"node", [](const Attributes&) { return make<Node>(); }},
    {"panel", makePanel},
    {"image", makeImage},
    {"button", makeButton},
    {"check", makeCheck},
    {"bar", makeBar},
    {"slider", makeSlider},
    {"text", makeText},
    {"letters", makeLetters},
    {"rich", makeRich},
    {"field", makeField},
    {"scroll", makeScroll},
    {"list", makeList},
    {"table", makeTable},
    {"pages", makePages},
    {"skeleton", makeSkeleton},
    {"particles", makeParticles},
    {"row", [](const Attributes& a) { return makeFlowPanel(a, FlowPanel::Flow::row); }},
    {"column", [](const Attributes& a) { return makeFlowPanel(a, FlowPanel::Flow::column); }},
    {"grid", [](const Attributes& a) { return makeFlowPanel(a, FlowPanel::Flow::grid); }},
};
}  // namespace

// Returns an empty Ref only for a name that isn't in the map, so the caller can tell an unknown
// element from one whose file failed to load.
Ref<Node> makeWidget(std::string_view element, const Attributes& attributes) {
    auto maker = kMakers.find(element);
    return maker == kMakers.end() ? Ref<Node>() : maker->second(attributes);
}

// A new element that fills its parent must be added here as well as to `kMakers`. Row, column and
// grid aren't in the list; without a size they fit their content.
bool fillsParent(std::string_view element) {
    constexpr std::string_view kFilling[] = {"panel", "scroll", "list", "table", "pages"};
    return std::find(std::begin(kFilling), std::end(kFilling), element) != std::end(kFilling);
}

// Must agree with the makers: `makeRich` hands its content to `setMarkup`, while the other
// elements with content take it as plain text.
bool holdsMarkup(std::string_view element) { return element == "rich"; }
