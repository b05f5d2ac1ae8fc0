/*
 * Turns groups of an SVG drawing that have an id and a usable data-box into separate pictures,
 * stored as JSON with a size, a home position and a list of SVG pieces. Drawing::parts loads the
 * XML once and hands the groups to one SvgSimplifier. That walks the tree, passes the inherited
 * style down by value, writes plain shapes as text and begins a new piece where a group fades as a
 * whole. For gradients it asks boxOf, which reads paths and polygons with PathBox. The XML
 * document must outlive the simplifier, whose nodes and styles point into it.
 */
#include "engine/draw/Drawing.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <cstring>
#include <pugixml.hpp>
#include <sstream>
#include <unordered_map>

#include "engine/base/Geometry.h"
#include "engine/base/Log.h"
#include "engine/io/Fallback.h"
#include "engine/io/Files.h"

namespace {
using Element = pugi::xml_node;

constexpr double kUsualHeight = 750;
// write and shapesIn both stop once the count is above 8, so they agree on what is drawn.
constexpr int kMaxUses = 8;  // nested <use> elements; ends those that contain themselves

bool contains(const auto& names, std::string_view name) {
    return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// Elements that are ignored. Texts belong in layouts.
constexpr std::array<std::string_view, 6> kNotShown{"text", "title", "desc", "defs", "style", "metadata"};
// Attributes that the SVG library passes from a group to its shapes correctly.
constexpr std::array<std::string_view, 9> kInheritedAttributes{
    "transform",       "fill-opacity",   "fill-rule",         "stroke-width",    "stroke-opacity",
    "stroke-linejoin", "stroke-linecap", "stroke-miterlimit", "stroke-dasharray"};
// Attributes that SvgSimplifier handles or drops.
constexpr std::array<std::string_view, 8> kHandledAttributes{"id",      "class",       "fill",    "stroke",
                                                             "opacity", "paint-order", "display", "data-box"};

// The style that a shape inherits from the elements around it.
struct InheritedStyle {
    double opacity = 1;
    // Views into the text of the XML document. Empty means that no element gave a value;
    // writeShape then leaves the attribute out.
    std::string_view fill, stroke;
    bool strokeFirst = false;  // the fill covers the inner half of the stroke
    int uses = 0;              // the number of <use> elements around it

    InheritedStyle with(Element element) const {
        InheritedStyle style = *this;
        style.uses += element.name() == std::string_view("use");
        // Opacities multiply on the way down: 0.5 on a group and 0.5 on its shape give 0.25.
        style.opacity *= element.attribute("opacity").as_double(1);
        if (auto given = element.attribute("fill")) style.fill = given.value();
        if (auto given = element.attribute("stroke")) style.stroke = given.value();
        if (auto given = element.attribute("paint-order"))
            style.strokeFirst = std::string_view(given.value()).starts_with("stroke");
        return style;
    }
};

// Calculates the box of an SVG path. Curves are approximated, which is good enough for gradients.
class PathBox {
public:
    // Reads the whole path here, so the text is needed only during this call. Numbers without a
    // new letter repeat the last command. Reading stops at the first thing that isn't understood,
    // and the box found so far stays.
    explicit PathBox(const char* steps) : at_(steps) {
        char command = 0;
        for (skip(); *at_ && readable_; skip()) {
            // Z takes no numbers, so numbers right after it end the reading. Repeating Z for them
            // would loop forever.
            if (std::isalpha(static_cast<unsigned char>(*at_))) command = *at_++;
            else if (!command || command == 'Z' || command == 'z') return;
            // A small letter makes points relative to the pen as it was before the step. It is
            // passed as a copy, so it stays the same while the step moves the pen.
            step(char(std::toupper(command)), std::islower(command) ? pen_ : Vec2{});
            // Further points after a move are lines.
            if (command == 'M' || command == 'm') command = command == 'M' ? 'L' : 'l';
        }
    }
    // Without a single point, low_ is still above high_ and the box is empty.
    Rect box() const { return low_.x <= high_.x ? Rect{low_.x, low_.y, high_.x - low_.x, high_.y - low_.y} : Rect{}; }

private:
    void skip() { at_ += std::strspn(at_, ", \t\r\n"); }
    // strtod stops where a number can't go on, so "10-5" gives 10 and then -5. If it reads
    // nothing, readable_ becomes false, which ends the constructor's loop after this step.
    double number() {
        char* end = nullptr;
        skip();
        double value = std::strtod(at_, &end);
        readable_ &= end != at_;
        at_ = end;
        return value;
    }
    // Takes exactly one character: in "0110 3" the flags are 0 and 1, and the end point is 10 3.
    bool flag() {  // needs no space behind it
        skip();
        return *at_ && *at_++ == '1';
    }
    // Widens the box and also moves the pen, so a curve must pass its exact end last.
    void moveTo(Vec2 point) {
        low_ = {std::min(low_.x, point.x), std::min(low_.y, point.y)};
        high_ = {std::max(high_.x, point.x), std::max(high_.y, point.y)};
        pen_ = point;
    }
    // Samples a cubic curve. The start is saved first because moveTo changes pen_. In the last
    // step t is 1, which leaves the pen on `end`.
    void curve(Vec2 a, Vec2 b, Vec2 end) {
        Vec2 start = pen_;
        for (int i = 1; i <= kSteps; ++i) {
            double t = double(i) / kSteps, s = 1 - t;
            moveTo(start * (s * s * s) + a * (3 * s * s * t) + b * (3 * s * t * t) + end * (t * t * t));
        }
    }
    // Divides by the radii so that the ellipse becomes a circle of radius 1, finds the centre and
    // angles there, and multiplies back for each point. Half the distance between the ends is the
    // smallest radius that can work: with radius 5 and ends 20 points apart, length is 2, so size
    // is 2 and the real radius 10.
    void arc(Vec2 radius, bool large, bool clockwise, Vec2 end) {
        if (radius.x <= 0 || radius.y <= 0) return moveTo(end);
        auto onCircle = [&](Vec2 p) { return Vec2{p.x / radius.x, p.y / radius.y}; };
        Vec2 a = onCircle(pen_), b = onCircle(end), middle = (a + b) * 0.5, half = (b - a) * 0.5;
        double length = half.length(), size = std::max(1.0, length);  // a radius that is too small grows
        double away = length > 0 ? std::sqrt(size * size - length * length) / length : 0;
        // Two circles of this size pass through both ends, with centres on opposite sides of the
        // line between them. The two flags together choose the side.
        if (large == clockwise) away = -away;
        Vec2 centre = middle + Vec2{-half.y, half.x} * away;
        double from = std::atan2(a.y - centre.y, a.x - centre.x),
               turn = std::atan2(b.y - centre.y, b.x - centre.x) - from;
        // As y points down, clockwise means a growing angle. From 180 to 0 degrees the difference
        // is -180, which a clockwise arc turns into 180.
        if (clockwise && turn < 0) turn += 2 * kPi;
        if (!clockwise && turn > 0) turn -= 2 * kPi;
        for (int i = 1; i < kSteps; ++i) {
            double angle = from + turn * i / kSteps;
            moveTo({(centre.x + std::cos(angle) * size) * radius.x, (centre.y + std::sin(angle) * size) * radius.y});
        }
        moveTo(end);
    }
    void step(char command, Vec2 from) {
        auto point = [&] {
            double x = number(), y = number();
            return from + Vec2{x, y};
        };
        // A smooth curve continues in the direction of the previous one.
        Vec2 mirrored = std::strchr(command == 'S' ? "CS" : "QT", last_) ? pen_ * 2 - control_ : pen_;
        // Set only now, because `mirrored` depends on the command before this one.
        last_ = command;
        if (command == 'M') {
            moveTo(start_ = point());
        } else if (command == 'L') {
            moveTo(point());
        } else if (command == 'H') {
            // `from` is zero for a capital H, so the unchanged y has to come from the pen.
            moveTo({from.x + number(), pen_.y});
        } else if (command == 'V') {
            moveTo({pen_.x, from.y + number()});
        } else if (command == 'Z') {
            pen_ = start_;
        } else if (command == 'C' || command == 'S') {
            // The points are read in separate statements, which keeps them in the order of the
            // text.
            Vec2 a = command == 'C' ? point() : mirrored;
            control_ = point();
            curve(a, control_, point());
        } else if (command == 'Q' || command == 'T') {
            control_ = command == 'Q' ? point() : mirrored;
            Vec2 end = point();
            // Writes the quadratic curve as a cubic one of the same shape, whose control points
            // lie two thirds of the way from each end to the single one. Along one axis, 0, 3, 6
            // gives controls at 2 and 4.
            curve(pen_ + (control_ - pen_) * (2.0 / 3), end + (control_ - end) * (2.0 / 3), end);
        } else if (command == 'A') {
            Vec2 radius{number(), number()};
            number();  // the ellipse's rotation is ignored
            bool large = flag(), clockwise = flag();
            arc(radius, large, clockwise, point());
        } else {
            readable_ = false;
        }
    }

    static constexpr int kSteps = 12;
    const char* at_;
    // A space and not zero, as strchr would find a zero at the end of "CS" and "QT".
    char last_ = ' ';
    bool readable_ = true;
    Vec2 pen_, start_, control_, low_{1e9, 1e9}, high_{-1e9, -1e9};
};

// Returns the box of a shape over which a gradient is spread.
Rect boxOf(Element shape) {
    auto number = [&](const char* name) { return shape.attribute(name).as_double(); };
    std::string_view kind = shape.name();
    if (kind == "rect") return {number("x"), number("y"), number("width"), number("height")};
    if (kind == "path") return PathBox(shape.attribute("d").value()).box();
    // The list of points is read as a path. Pairs after the first count as lines, so "0,0 4,0 4,3"
    // gives a box of 4 x 3.
    if (kind == "polygon" || kind == "polyline")
        return PathBox(("M" + std::string(shape.attribute("points").value())).c_str()).box();
    // Other shapes are measured as a circle or an ellipse, one radius to each side of the centre.
    double across = number(kind == "circle" ? "r" : "rx"), up = number(kind == "circle" ? "r" : "ry");
    return {number("cx") - across, number("cy") - up, 2 * across, 2 * up};
}

// Rewrites a part for the SVG library, which doesn't know <use> and `paint-order`, draws radial gradients as circles,
// and applies only the innermost opacity. A group with an opacity becomes a piece of its own.
class SvgSimplifier {
public:
    // emplace keeps the first element found if an id appears again.
    explicit SvgSimplifier(Element root) {
        for (const auto& found : root.select_nodes("//*[@id]")) {
            byId_.emplace(found.node().attribute("id").value(), found.node());
        }
    }

    // Returns the pieces of a picture that shows the group as on the drawing, moved by `offset`.
    Json part(Element group, Vec2 offset) {
        // The groups around the part are opened again from the outside in, inside the one that
        // moves everything by the offset, so their transforms and styles still count. Their tags
        // stay in opened_, so that each piece begins with them. `display` is checked only for
        // children in write, so a hidden group can still be a part.
        pieces_ = Json::list();
        std::vector<Element> ancestors;
        for (Element parent = group.parent(); parent; parent = parent.parent()) ancestors.push_back(parent);
        InheritedStyle inherited;
        open("<g transform='translate(" + number(offset.x) + " " + number(offset.y) + ")'>");
        for (auto at = ancestors.rbegin(); at != ancestors.rend(); ++at) {
            inherited = inherited.with(*at);
            open(groupTag(*at));
        }
        write(group, inherited);
        endPiece(1);
        // endPiece has just reopened the outer groups for a next piece, so these must be emptied
        // before the next part.
        opened_.clear();
        shapes_.clear();
        return std::exchange(pieces_, {});
    }

private:
    static std::string number(double value) {
        std::ostringstream text;
        // A stream writes six significant digits by default: 1234.567 becomes 1234.57.
        text << value;
        return text.str();
    }

    void open(std::string tag) {
        shapes_ += tag;
        opened_.push_back(std::move(tag));
    }
    void close() {
        shapes_ += "</g>";
        opened_.pop_back();
    }
    // Ends the current piece. The next one begins in the same groups.
    void endPiece(double opacity) {
        for (size_t i = 0; i < opened_.size(); ++i) shapes_ += "</g>";
        // The piece carries its gradients with it, and they are cleared below, so a shape's
        // gradient must be copied in the same piece as the shape.
        Json piece = {{"svg", gradients_ + shapes_}};
        if (opacity < 1) piece.set("opacity", opacity);
        // A piece without shapes is dropped, such as the one that ends before a fading group with
        // nothing in front of it.
        if (drawn_) pieces_.push(std::move(piece));
        drawn_ = false;
        gradients_.clear();
        shapes_.clear();
        for (const std::string& tag : opened_) shapes_ += tag;
    }

    Element referencedBy(Element use) const {
        std::string_view id = use.attribute(use.attribute("href") ? "href" : "xlink:href").value();
        // Removes the # before the id. The minimum keeps substr in range when the link is missing.
        // An unknown id gives an empty element, which write and shapesIn skip.
        auto found = byId_.find(std::string(id.substr(std::min<size_t>(1, id.size()))));
        return found == byId_.end() ? Element() : found->second;
    }
    // Tells write whether a group has more than one shape. The exact number doesn't matter, so it
    // stops adding at two.
    int shapesIn(Element element, int uses = 0) const {
        std::string_view kind = element.name();
        if (element.type() != pugi::node_element || contains(kNotShown, kind) || uses > kMaxUses) return 0;
        if (kind == "use") return shapesIn(referencedBy(element), uses + 1);
        if (kind != "g") return 1;
        int count = 0;
        for (Element child : element) {
            if (count < 2) count += shapesIn(child, uses);
        }
        return count;
    }

    void write(Element element, const InheritedStyle& inherited) {
        std::string_view kind = element.name();
        if (inherited.uses > kMaxUses || element.type() != pugi::node_element || contains(kNotShown, kind)) return;
        InheritedStyle own = inherited.with(element);
        if (kind != "g" && kind != "use") {
            // The shape is written twice: the stroke alone, then the fill alone on top of it.
            if (own.strokeFirst && !own.stroke.empty()) writeShape(element, own, "none", own.stroke);
            return writeShape(element, own, own.fill, own.strokeFirst ? "none" : own.stroke);
        }
        // A group with an opacity inside another one passes it on to its shapes.
        const bool fades = own.opacity < 1 && !fading_ && shapesIn(element) > 1;
        // This product includes the groups further out. A lone shape can take it directly, but
        // overlapping shapes would show through each other, so several are drawn without it and
        // their piece fades as one.
        const double opacity = own.opacity;
        if (fades) {
            // What came before the group goes into an earlier piece. This must happen before the
            // group's tag is opened, or that piece would contain it too.
            endPiece(1);
            own.opacity = 1;
            fading_ = true;
        }
        open(groupTag(element));
        if (kind == "use") {
            // The shift by x and y goes inside the element's own transform, so it is transformed
            // as well.
            open("<g transform='translate(" + number(element.attribute("x").as_double()) + " " +
                 number(element.attribute("y").as_double()) + ")'>");
            write(referencedBy(element), own);
            close();
        }
        for (Element child : element) {
            if (child.attribute("display").value() != std::string_view("none")) write(child, own);
        }
        close();
        if (fades) {
            // Comes after close(), so that the next piece doesn't reopen this group.
            endPiece(opacity);
            fading_ = false;
        }
    }

    static std::string groupTag(Element group) {
        std::string text = "<g";
        for (pugi::xml_attribute a : group.attributes()) {
            // Fill, stroke and opacity are left out here, since InheritedStyle carries them down
            // to the shapes.
            if (contains(kInheritedAttributes, a.name())) addAttribute(text, a.name(), a.value());
        }
        return text + ">";
    }

    void writeShape(Element element, const InheritedStyle& own, std::string_view fill, std::string_view stroke) {
        drawn_ = true;
        shapes_ += "<" + std::string(element.name());
        for (pugi::xml_attribute a : element.attributes()) {
            if (!contains(kHandledAttributes, a.name())) addAttribute(shapes_, a.name(), a.value());
        }
        for (auto [name, ink] : {std::pair{"fill", fill}, std::pair{"stroke", stroke}}) {
            if (!ink.empty())
                addAttribute(shapes_, name, ink.starts_with("url(#") ? copyGradient(ink, element) : std::string(ink));
        }
        if (own.opacity < 1) shapes_ += " opacity='" + number(own.opacity) + "'";
        shapes_ += "/>";
    }

    static void addAttribute(std::string& text, std::string_view name, std::string_view value) {
        // A value with a double quote is left out, as it would end the attribute early.
        if (value.find('"') == value.npos) text.append(" ").append(name).append("=\"").append(value).append("\"");
    }

    // Copies a gradient for this shape alone, in the drawing's points, so that it can be elliptical. Returns its URL.
    std::string copyGradient(std::string_view url, Element shape) {
        // For "url(#sky)" the bracket is at 8, so three characters from position 5 give "sky".
        auto found = byId_.find(std::string(url.substr(5, url.find(')') - 5)));
        if (found == byId_.end()) return "none";
        Element gradient = found->second;
        // The count goes on across pieces and parts, so the ids made by one simplifier differ.
        std::string kind = gradient.name(), id = "p" + std::to_string(++gradientCount_);
        gradients_ += "<" + kind + " id='" + id + "' gradientUnits='userSpaceOnUse'";
        auto writeAttribute = [&](const char* name, double defaultValue) {
            pugi::xml_attribute given = gradient.attribute(name);
            bool percent = std::string_view(given.value()).ends_with("%");
            // "50%" and "0.5" both give 0.5. The value is returned because the focus of a radial
            // gradient defaults to its centre.
            double at = given ? given.as_double() / (percent ? 100 : 1) : defaultValue;
            gradients_ += std::string(" ") + name + "='" + number(at) + "'";
            return at;
        };
        if (kind == "radialGradient") {
            double x = writeAttribute("cx", 0.5), y = writeAttribute("cy", 0.5);
            writeAttribute("fx", x);
            writeAttribute("fy", y);
            writeAttribute("r", 0.5);
        } else {
            writeAttribute("x1", 0);
            writeAttribute("y1", 0);
            writeAttribute("x2", 1);
            writeAttribute("y2", 0);
        }
        gradients_ += " gradientTransform='";
        if (gradient.attribute("gradientUnits").value() != std::string_view("userSpaceOnUse")) {
            // Maps the unit square to the shape's box. A box at 10, 20 of 200 x 100 gives
            // "matrix(200 0 0 100 10 20)": the centre 0.5, 0.5 lands on 110, 70, and a radius of
            // 0.5 becomes 100 across and 50 down.
            Rect box = boxOf(shape);
            gradients_ += "matrix(" + number(box.width) + " 0 0 " + number(box.height) + " " + number(box.x) + " " +
                          number(box.y) + ") ";
        }
        // Written after the matrix and therefore applied before it, still in the unit square.
        gradients_ += std::string(gradient.attribute("gradientTransform").value()) + "'>";
        std::ostringstream stops;
        for (Element stop : gradient.children("stop")) stop.print(stops, "", pugi::format_raw);
        gradients_ += stops.str() + "</" + kind + ">";
        return "url(#" + id + ")";
    }

    std::unordered_map<std::string, Element> byId_;
    Json pieces_;
    std::string gradients_, shapes_;   // of the current piece
    std::vector<std::string> opened_;  // tags of the groups around the current shape
    bool drawn_ = false, fading_ = false;
    int gradientCount_ = 0;
};
}  // namespace

const Drawing::Parts& Drawing::parts() const {
    if (parts_) return *parts_;
    // Stored before anything is read, so a drawing that fails is also remembered and warns only
    // once.
    Parts& parts = parts_.emplace();
    std::string text = Files::read(file_).value_or("");
    // Continues to count from the last call, as the files are long and have many parts.
    auto lineOf = [&text, counted = ptrdiff_t(0), line = 1](ptrdiff_t offset) mutable {
        // The clamp also turns -1, pugixml's answer for an unknown offset, into the first line. An
        // offset before the last one starts the count again.
        const auto to = std::clamp<ptrdiff_t>(offset, 0, text.size());
        if (to < counted) {
            counted = 0;
            line = 1;
        }
        line += int(std::count(text.begin() + counted, text.begin() + to, '\n'));
        counted = to;
        return line;
    };
    auto warn = [&](int line, const std::string& problem) {
        Log::warn(file_ + ":" + std::to_string(line) + ": " + problem);
    };
    pugi::xml_document xml;
    auto read = xml.load_buffer(text.data(), text.size());
    Element root = read ? xml.child("svg") : Element();
    if (!root) {
        warn(lineOf(read ? 0 : read.offset), std::string("the drawing cannot be read: ") + read.description());
        const std::string fallback = Files::fallbackFor(file_);
        // Copies the parts, as the temporary Drawing that holds them ends with this statement.
        if (!fallback.empty()) parts = Drawing(fallback).parts();
        return parts;
    }
    double drawingHeight = root.attribute("height").as_double(kUsualHeight);
    SvgSimplifier simplifier(root);
    // Parts may be nested: the inner group gets its own picture and is also drawn in the outer
    // one.
    for (const auto& found : root.select_nodes("//g[@id][@data-box]")) {
        Element group = found.node();
        int line = lineOf(group.offset_debug());
        std::string id = group.attribute("id").value(), given = group.attribute("data-box").value();
        Rect box;
        std::istringstream numbers(given);
        // Expects four numbers separated by spaces; a comma makes the read fail.
        if (!(numbers >> box.x >> box.y >> box.width >> box.height) || box.width <= 0 || box.height <= 0) {
            warn(line, "the box of \"" + id + "\" cannot be \"" + given + "\"");
            continue;
        }
        Json picture = Json::object();
        picture.set("size", Json::list({box.width, box.height}));
        // The centre of the box, with y measured up from the bottom of the drawing. In a height of
        // 750, the box "100 50 200 80" has its home at 200, 660.
        picture.set("home", Json::list({box.x + box.width / 2, drawingHeight - box.y - box.height / 2}));
        // Moves the top left corner of the box to 0, 0.
        picture.set("draw", simplifier.part(group, {-box.x, -box.y}));
        if (!parts.emplace(id, Part{line, std::move(picture)}).second)
            warn(line, "\"" + id + "\" appears twice; the first one counts");
    }
    return parts;
}
