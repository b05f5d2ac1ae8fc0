/*
 * Lays out and draws text of mixed styles with pictures, nodes and links in it. Markup or pushed
 * elements become parts, each measured once when made; placeRuns() then joins the letters of all
 * parts, breaks them into lines and cuts the lines into runs, one style to a run. Drawing, node
 * positions and link taps all work from these runs. Runs point into the parts and the joined
 * letters, so whatever changes parts or layout must end in place(). Heights in a run count down
 * from the top, while nodes and canvas count up from the bottom.
 */
#include "engine/text/RichText.h"

#include "engine/base/Guard.h"
#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/input/Touch.h"
#include "engine/text/Markup.h"
#include "engine/text/Wrap.h"

namespace {
using Element = RichText::Element;
using Kind = Element::Kind;

constexpr uint32_t kObject = 0xFFFC;  // stands for a picture or node among the letters
constexpr double kSmaller = 0.8, kBigger = 1.25;
constexpr double kSmallestFont = 4, kLargestFont = 200, kWidestOutline = 10;  // limits for markup
constexpr double kLinkReach = 6;  // points beside a link at which a tap still hits it
constexpr Color kLinkColor = Color::hex(0x2B78D6);
constexpr double kGlowWidths[] = {4, 2.5};  // of the layers of a glow, in points
constexpr uint8_t kGlowOpacity = 90;
// Text up to this lightness is dark, so its background must be pale.
constexpr double kDarkLightness = 0.22;

// Shared by all rich texts, and off until setLinksActive() turns it on; a handler alone does not
// make links answer.
bool linksActive = false;

// An element with its letters and measures.
struct Part {
    Element element;
    TextStyle style;
    Fonts::Line letters;
    FrameRef frame;
    Size size;  // of a picture or node

    // The style comes first, since glyphs are measured with it. A line break, picture or node
    // becomes a single glyph, so wrapping can treat it like a letter.
    explicit Part(Element given) : element(std::move(given)) {
        setStyle();
        if (element.kind == Kind::text) {
            letters = Fonts::glyphs(element.text, style);
        } else if (element.kind == Kind::lineBreak) {
            letters = {{nullptr, 0, '\n'}};
        } else {
            if (element.kind == Kind::picture) frame = Pictures::find(element.text);
            if (frame) size = element.picture.width > 0 ? element.picture : frame->size;
            // Measured once: a node that changes its size later keeps the room it had when it was
            // inserted.
            if (element.node) size = {element.node->box().width, element.node->box().height};
            letters = {{nullptr, size.width, kObject}};
        }
    }

    void setStyle() {
        int flags = element.flags;
        auto withOpacity = [&](Color c) {
            // Multiplies the colour's own opacity: 128 with an element opacity of 128 gives 64.
            c.a = uint8_t(c.a * std::clamp(element.opacity, 0, 255) / 255);
            return c;
        };
        style.font = element.font;
        style.size = element.size;
        style.color = withOpacity(element.color);
        style.bold = flags & RichText::bold;
        style.italics = flags & RichText::italics;
        style.underline = flags & RichText::underline;
        style.strike = flags & RichText::strike;
        style.outline = withOpacity(element.outlineColor);
        if (flags & RichText::outline) style.outlineWidth = std::max(0.0, element.outlineWidth);
        style.shadow = withOpacity(element.shadowColor);
        if (flags & RichText::shadow) style.shadowOffset = element.shadowOffset;
    }

    // Reach from the baseline, in points.
    double above() const {
        // Pictures and nodes are centred on the middle of a text line. With an ascent of 16 and a
        // line height of 20 the middle is 6 above the baseline, so a picture 30 high reaches 21 up
        // and 9 down.
        double middle = Fonts::ascent(style) - Fonts::lineHeight(style) / 2;
        return element.kind == Kind::text || element.kind == Kind::lineBreak ? Fonts::ascent(style)
                                                                             : middle + size.height / 2;
    }
    double below() const {
        double height =
            element.kind == Kind::text || element.kind == Kind::lineBreak ? Fonts::lineHeight(style) : size.height;
        return height - above();
    }
};

// The letters of one part on one line.
struct Run {
    // Points to a Part held by unique_ptr, so it stays good when the list of parts grows or
    // shifts.
    const Part* part;
    std::span<const Fonts::Glyph> letters;
    Vec2 pen;  // on the baseline; y counts down from the top edge
    double width;
};

// Missing or malformed attributes change nothing.
void readIfGiven(const std::string* text, Color& color) {
    if (text) readColor(*text, color);
}
void readIfGiven(const std::string* text, double& number) {
    if (text) readNumber(*text, number);
}

void apply(const Markup::Token& tag, Element& element) {
    const std::string& name = tag.name;
    if (name == "font") {
        readIfGiven(tag.attribute("color"), element.color);
        readIfGiven(tag.attribute("size"), element.size);
        element.size = std::clamp(element.size, kSmallestFont, kLargestFont);
        if (auto face = tag.attribute("face")) element.font = *face;
    } else if (name == "outline") {
        element.flags |= RichText::outline;
        readIfGiven(tag.attribute("color"), element.outlineColor);
        readIfGiven(tag.attribute("size"), element.outlineWidth);
        element.outlineWidth = std::clamp(element.outlineWidth, 0.0, kWidestOutline);
    } else if (name == "a") {
        element.flags |= RichText::link | RichText::underline;
        // Set when the tag is applied, so a font tag inside the link can still recolour it, while
        // one around it cannot.
        element.color = kLinkColor;
        if (auto url = tag.attribute("href")) element.url = *url;
    } else if (name == "small" || name == "big") {
        // Works on the size so far, so nesting adds up: 20 in two small tags is 20 * 0.8 * 0.8 =
        // 12.8.
        element.size *= name == "big" ? kBigger : kSmaller;
    } else if (name == "b") {
        element.flags |= RichText::bold;
    } else if (name == "i") {
        element.flags |= RichText::italics;
    } else if (name == "u") {
        element.flags |= RichText::underline;
    } else {
        // Only "del" is left here, as Markup lets through no other pair.
        element.flags |= RichText::strike;
    }
}
}  // namespace

struct RichText::Impl {
    std::vector<std::unique_ptr<Part>> parts;
    Size box;
    Wrap wrap = Wrap::word;
    Align align = Align::left;
    double lineGap = 2.5;
    Element defaults;
    std::function<void(const std::string&)> linkHandler;

    Fonts::Line letters;  // of all parts
    std::vector<Run> runs;
    // `paper` is set by `setOnPaper`. `onPaper` is also true if some of the text is dark.
    bool paper = false, onPaper = false;

    std::vector<Element> read(const std::string& markup) const;
    Size placeRuns();
    double placeLine(const TextLine& line, size_t& part, size_t& partEnd, double top);
};

std::vector<Element> RichText::Impl::read(const std::string& markup) const {
    std::vector<Element> elements;
    std::vector<Markup::Token> tokens = Markup::read(markup);
    std::vector<const Markup::Token*> open;
    for (const Markup::Token& token : tokens) {
        using Tag = Markup::Token::Kind;
        if (token.kind == Tag::open) open.push_back(&token);
        // Removes exactly the tag that this one closes, wherever it stands in the list, so in b,
        // x, i, y, /b, z, /i the z is italic only.
        if (token.kind == Tag::close) std::erase(open, &tokens[token.partner]);
        bool picture = token.kind == Tag::single && token.name == "img";
        bool lineBreak = token.kind == Tag::single && token.name == "br";
        // Open and close tags only change the style of what follows. Other single tags, such as a
        // font tag that ends itself, yield nothing.
        if (token.kind != Tag::text && !picture && !lineBreak) continue;
        Element element = defaults;
        // From the outermost tag inward, so that the inner one has the last word.
        for (const Markup::Token* tag : open) apply(*tag, element);
        if (picture) element.kind = Kind::picture;
        if (lineBreak) element.kind = Kind::lineBreak;
        if (picture && token.attribute("src")) element.text = *token.attribute("src");
        if (token.kind == Tag::text) element.text = Markup::unescaped(token.source);
        elements.push_back(std::move(element));
    }
    return elements;
}

// Breaks all letters into lines, and these into runs. Returns the size of the text.
Size RichText::Impl::placeRuns() {
    letters.clear();
    runs.clear();
    // One dark text part marks the whole text as standing on a pale background, which draw() then
    // applies to the paler parts too.
    onPaper = paper || std::ranges::any_of(parts, [](const auto& part) {
                  return part->element.kind == Kind::text && Fonts::lightness(part->element.color) < kDarkLightness;
              });
    if (parts.empty()) return {box.width, 0};
    for (const auto& part : parts) letters.insert(letters.end(), part->letters.begin(), part->letters.end());
    std::vector<TextLine> lines =
        (align == Align::centre ? wrapEvenly : ::wrap)(letters, box.width, wrap == Wrap::letter);
    double width = box.width, top = 0;
    // Without a box width the widest line sets the width, and the others are aligned within it.
    if (width <= 0) {
        for (const TextLine& line : lines) width = std::max(width, line.width);
    }
    size_t part = 0, partEnd = parts[0]->letters.size();
    for (const TextLine& line : lines) {
        size_t first = runs.size();
        top += placeLine(line, part, partEnd, top) + lineGap;
        for (size_t i = first; i < runs.size(); ++i) runs[i].pen.x += lineStart(align, width - line.width);
    }
    // Each line added a gap, the last one too: three lines of 20 with a gap of 2.5 reach 67.5 and
    // give 65.
    return {width, top - lineGap};
}

// `part` is the current part, and `partEnd` the end of its letters among all letters. Returns the line's height.
double RichText::Impl::placeLine(const TextLine& line, size_t& part, size_t& partEnd, double top) {
    // Moves to the part that holds letter `at`. The loop also steps over parts without letters,
    // and the position carries on from line to line, because one part may run over several.
    auto nextPart = [&](size_t at) {
        while (at >= partEnd && part + 1 < parts.size()) partEnd += parts[++part]->letters.size();
    };
    size_t first = runs.size(), at = line.from;
    nextPart(at);
    double above = parts[part]->above(), below = parts[part]->below(), x = 0;
    while (at < line.to) {
        nextPart(at);
        const Part& current = *parts[part];
        auto runLetters = std::span(letters).subspan(at, std::min(partEnd, line.to) - at);
        runs.push_back({&current, runLetters, {x, 0}, Fonts::width(runLetters)});
        x += runs.back().width;
        above = at == line.from ? current.above() : std::max(above, current.above());
        below = at == line.from ? current.below() : std::max(below, current.below());
        at += runLetters.size();
    }
    for (size_t i = first; i < runs.size(); ++i) runs[i].pen.y = top + above;
    return above + below;
}

RichText::RichText() : impl_(std::make_unique<Impl>()) { setAnchor({0, 1}); }
RichText::~RichText() = default;

void RichText::place() {
    Node::setSize(impl_->placeRuns());
    for (const Run& run : impl_->runs) {
        if (Node* node = run.part->element.node) {
            Vec2 corner{run.pen.x, height() - run.pen.y - run.part->below()};
            // Shifts the node by the distance from its box's present corner to the wanted one, so
            // its anchor need not be known.
            node->setPosition(node->position() + corner - Vec2{node->box().x, node->box().y});
        }
    }
}

void RichText::push(Element element) { insert(std::move(element), count()); }

void RichText::insert(Element element, int index) {
    index = std::clamp(index, 0, count());
    if (element.node) {
        addChild(element.node);
        if (globalOrder() != 0) element.node->setGlobalOrder(globalOrder());
    }
    impl_->parts.insert(impl_->parts.begin() + index, std::make_unique<Part>(std::move(element)));
    place();
}

void RichText::clear() {
    // The runs are emptied while the old parts still exist, so no run is left pointing to a part
    // that is going when the nodes are removed.
    auto removed = std::exchange(impl_->parts, {});
    place();
    for (const auto& part : removed) {
        if (Ref<Node> node = part->element.node) node->remove();
    }
}

int RichText::count() const { return int(impl_->parts.size()); }
// Throws std::out_of_range for a bad index; a negative one becomes huge in size_t and fails the
// same way.
const RichText::Element& RichText::element(int index) const { return impl_->parts.at(size_t(index))->element; }

void RichText::setMarkup(const std::string& markup) {
    clear();
    // Added directly and not through push(), which would lay out the whole text again after each
    // element.
    for (Element& element : impl_->read(markup)) impl_->parts.push_back(std::make_unique<Part>(std::move(element)));
    place();
}

std::string RichText::plainText() const {
    std::string text;
    for (const auto& part : impl_->parts) {
        if (part->element.kind == Kind::text) text += part->element.text;
        if (part->element.kind == Kind::lineBreak) text += '\n';
    }
    return text;
}

void RichText::setBox(Size box) {
    impl_->box = box;
    place();
}

void RichText::setWrap(Wrap wrap) {
    impl_->wrap = wrap;
    place();
}

void RichText::setAlign(Align align) {
    impl_->align = align;
    place();
}

void RichText::setOnPaper() {
    impl_->paper = true;
    place();
}

void RichText::setLineGap(double points) {
    impl_->lineGap = points;
    place();
}

// Parts that exist keep their look; the values count from the next setMarkup() on.
void RichText::setDefaults(double size, Color color, std::string font) {
    impl_->defaults.size = size;
    impl_->defaults.color = color;
    impl_->defaults.font = std::move(font);
}

void RichText::setGlobalOrder(int order) {
    Node::setGlobalOrder(order);
    for (const Ref<Node>& child : children()) child->setGlobalOrder(order);
}

// --- Links

void RichText::setLinksActive(bool on) { linksActive = on; }

void RichText::onLink(std::function<void(const std::string&)> fn) {
    impl_->linkHandler = std::move(fn);
    setTouchEnabled(true);
    setSwallowTouches(false);
}

void RichText::handleTouch(TouchPhase phase, const Touch& touch) {
    if (phase != TouchPhase::ended || !linksActive || !impl_->linkHandler) return;
    Vec2 point = localPoint(touch.point);
    for (const Run& run : impl_->runs) {
        const Element& element = run.part->element;
        double below = run.part->below(), runHeight = run.part->above() + below;
        // A link broken over two lines has two runs, and each can be tapped. A run 50 wide answers
        // over 62 points.
        Rect area{run.pen.x - kLinkReach, height() - run.pen.y - below, run.width + 2 * kLinkReach, runHeight};
        if (!(element.flags & link) || element.url.empty() || !area.contains(point)) continue;
        // Copies, because the handler may change this very text and so destroy the element and the
        // stored function while they are in use.
        auto handler = impl_->linkHandler;
        std::string url = element.url;
        guarded("link", [&] { handler(url); });
        return;
    }
}

// --- Look

void RichText::draw(Canvas& canvas) {
    for (const Run& run : impl_->runs) {
        const Part& part = *run.part;
        Vec2 pen{run.pen.x, height() - run.pen.y};
        if (part.frame) {
            Color color{255, 255, 255, uint8_t(part.element.opacity)};
            canvas.drawPicture(*part.frame, {pen.x, pen.y - part.below(), part.size.width, part.size.height}, color);
        }
        if (part.element.kind != Kind::text) continue;
        if (part.element.flags & glow) {
            TextStyle glowStyle = part.style;
            glowStyle.outline = part.element.glowColor;
            glowStyle.outline.a = kGlowOpacity;
            // The wider layer lies underneath and the narrower over it, both below the letters
            // drawn last: an outline of 1 gives layers of 5 and 3.5.
            for (double width : kGlowWidths) {
                glowStyle.outlineWidth = part.style.outlineWidth + width;
                Fonts::draw(canvas, run.letters, pen, glowStyle);
            }
        }
        TextStyle style = part.style;
        if (impl_->onPaper && style.outlineWidth == 0) style.color = Fonts::darkenedForPaper(style.color);
        Fonts::draw(canvas, run.letters, pen, style);
    }
}

std::string RichText::escaped(std::string_view plain) { return Markup::escaped(plain); }

Ref<Node> RichText::newInstance() const { return make<RichText>(); }

void RichText::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const Impl& other = *static_cast<const RichText&>(from).impl_;
    Impl& body = *impl_;
    body.box = other.box;
    body.wrap = other.wrap;
    body.align = other.align;
    body.lineGap = other.lineGap;
    body.defaults = other.defaults;
    if (handlers) body.linkHandler = other.linkHandler;
    for (const auto& part : other.parts) {
        // Nodes are children of this one, which are copied separately.
        if (part->element.kind != Kind::node) body.parts.push_back(std::make_unique<Part>(part->element));
    }
    // Once for all the values above; the setters would each lay out the text again.
    place();
}
