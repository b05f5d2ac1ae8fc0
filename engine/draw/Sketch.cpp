#include "engine/draw/Sketch.h"

#include <SDL_image.h>

#include <charconv>

#include "engine/text/Font.h"

Color colorFrom(std::string_view text, Color otherwise) {
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return otherwise;
    uint32_t value = 0;
    auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
    if (error != std::errc() || end != text.data() + text.size()) return otherwise;
    if (text.size() == 7) return Color::hex(value);
    Color color = Color::hex(value >> 8);
    color.a = uint8_t(value);
    return color;
}

namespace {
// Neighbouring shapes are drawn in one go, as one SVG document; emoji and texts come from the fonts.
class Sketcher {
public:
    Sketcher(Size size, double scale, std::vector<std::string>& problems)
        : size_(size), scale_(scale), problems_(problems),
          result_(int(std::ceil(size.width * scale - 0.01)), int(std::ceil(size.height * scale - 0.01))) {}

    Pixels draw(const Json& pieces) {
        for (const Json& piece : pieces) {
            if (piece.has("emoji")) emoji(piece);
            else if (piece.has("text")) text(piece);
            else if (!shape(piece)) problems_.push_back("no known piece: " + piece.dump());
        }
        drawShapes();
        return std::move(result_);
    }

private:
    static std::string number(double value) {
        char text[32];
        auto [end, error] = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 3);
        return std::string(text, end);
    }
    std::string attribute(const char* name, double value) { return std::string(" ") + name + "='" + number(value) + "'"; }
    double down(double y) const { return size_.height - y; }

    Color color(const Json& value) {
        std::string text = value.text();
        Color result = colorFrom(text.substr(0, text.find(' ')));
        if (result == Color{0, 0, 0, 0} && text != "#00000000") problems_.push_back("no colour: " + value.dump());
        return result;
    }
    std::string ink(const char* name, Color c, const char* of = "") {
        char text[80];
        std::snprintf(text, sizeof text, " %s%s='#%02x%02x%02x' %s-opacity='%.3f'", name, of, c.r, c.g, c.b, name, c.a / 255.0);
        return text;
    }
    // One colour, or several from top to bottom ("#RRGGBB 0.6" names the place of one), or from left to right with "across".
    std::string fill(const Json& piece, const Rect& box) {
        const Json& value = piece["fill"];
        if (!value.exists()) return " fill='none'";
        if (value.isText()) return ink("fill", color(value));
        std::string id = "g" + std::to_string(++gradients_);
        bool across = piece["across"].flag();
        document_ += "<linearGradient id='" + id + "' gradientUnits='userSpaceOnUse'" + attribute("x1", box.x) +
                     attribute("y1", down(box.top())) + attribute("x2", across ? box.right() : box.x) +
                     attribute("y2", down(across ? box.top() : box.y)) + ">";
        int count = int(value.size()), i = 0;
        for (const Json& stop : value) {
            std::string text = stop.text();
            size_t blank = text.find(' ');
            double place = blank == std::string::npos ? double(i) / std::max(1, count - 1) : Json(text.substr(blank + 1)).number();
            document_ += "<stop" + attribute("offset", place) + ink("stop", color(stop), "-color") + "/>";
            ++i;
        }
        document_ += "</linearGradient>";
        return " fill='url(#" + id + ")'";
    }
    std::string border(const Json& piece) {
        if (!piece.has("border")) return "";
        return ink("stroke", color(piece["border"])) + attribute("stroke-width", piece["width"].number(2)) +
               " stroke-linecap='round' stroke-linejoin='round'";
    }
    std::string look(const Json& piece, const Rect& box) {
        // `fill` may write a gradient into the document, so it comes before the shape.
        return fill(piece, box) + border(piece) + attribute("opacity", piece["opacity"].number(1));
    }

    bool shape(const Json& piece) {
        auto at = [](const Json& list, int i) { return list[i].number(); };
        if (const Json& r = piece["round"]; r.exists()) {
            Rect box{at(r, 0), at(r, 1), at(r, 2), at(r, 3)};
            double radius = std::min({piece["radius"].number(), box.width / 2, box.height / 2});
            // A border lies inside the shape's edge, as a frame does.
            double in = piece.has("border") ? piece["width"].number(2) / 2 : 0;
            std::string style = look(piece, box);
            document_ += "<rect" + attribute("x", box.x + in) + attribute("y", down(box.top()) + in) +
                         attribute("width", box.width - 2 * in) + attribute("height", box.height - 2 * in) +
                         attribute("rx", std::max(0.0, radius - in)) + style + "/>";
            return true;
        }
        if (const Json& c = piece.has("circle") ? piece["circle"] : piece["ellipse"]; c.exists()) {
            double across = at(c, 2), high = c.size() > 3 ? at(c, 3) : across;
            double in = piece.has("border") ? piece["width"].number(2) / 2 : 0;
            std::string style = look(piece, {at(c, 0) - across, at(c, 1) - high, 2 * across, 2 * high});
            document_ += "<ellipse" + attribute("cx", at(c, 0)) + attribute("cy", down(at(c, 1))) + attribute("rx", across - in) +
                         attribute("ry", high - in) + style + "/>";
            return true;
        }
        if (const Json& points = piece.has("polygon") ? piece["polygon"] : piece["line"]; points.exists()) {
            Vec2 low{1e9, 1e9}, high{-1e9, -1e9};
            std::string path;
            for (const Json& point : points) {
                Vec2 p{at(point, 0), at(point, 1)};
                low = {std::min(low.x, p.x), std::min(low.y, p.y)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y)};
                path += (path.empty() ? "M" : "L") + number(p.x) + " " + number(down(p.y));
            }
            std::string style = look(piece, {low.x, low.y, high.x - low.x, high.y - low.y});
            document_ += "<path d='" + path + (piece.has("polygon") ? "Z'" : "'") + style + "/>";
            return true;
        }
        if (piece.has("svg")) {
            document_ += "<g" + attribute("opacity", piece["opacity"].number(1)) + ">" + piece["svg"].text() + "</g>";
            return true;
        }
        return false;
    }

    void drawShapes() {
        if (document_.empty()) return;
        std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'" + attribute("width", result_.width) +
                          attribute("height", result_.height) + "><g transform='scale(" + number(scale_) + ")'>" + document_ +
                          "</g></svg>";
        document_.clear();
        SDL_Surface* drawn = IMG_LoadSVG_RW(SDL_RWFromConstMem(svg.data(), int(svg.size())));
        if (!drawn) return problems_.push_back(std::string("shapes: ") + SDL_GetError());
        result_.blend(Pixels::from(drawn), 0, 0);
    }

    void place(Pixels drawn, const Json& piece) {
        double opacity = piece["opacity"].number(1);
        if (opacity < 1) {
            for (uint32_t& pixel : drawn.data) pixel = faded(pixel, uint32_t(opacity * 255));
        }
        const Json& at = piece["at"];
        double x = at.size() ? at[0].number() : size_.width / 2, y = at.size() ? at[1].number() : size_.height / 2;
        result_.blend(drawn, int(std::lround(x * scale_ - drawn.width / 2.0)), int(std::lround(down(y) * scale_ - drawn.height / 2.0)));
    }

    void emoji(const Json& piece) {
        drawShapes();
        double height = piece["height"].number(std::min(size_.width, size_.height));
        Pixels drawn = Fonts::emoji(piece["emoji"].text(), int(std::lround(height * scale_)));
        if (drawn.empty()) problems_.push_back("no such emoji: " + piece["emoji"].text());
        place(std::move(drawn), piece);
    }

    void text(const Json& piece) {
        drawShapes();
        TextStyle style;
        style.size = piece["font"].number(24);
        style.bold = piece["bold"].flag(true);
        style.color = piece.has("color") ? color(piece["color"]) : Color{};
        if (piece.has("outline")) {
            style.outline = color(piece["outline"]);
            style.outlineWidth = piece["width"].number(2);
        }
        place(Fonts::written(piece["text"].text(), style, scale_), piece);
    }

    Size size_;
    double scale_;
    std::vector<std::string>& problems_;
    Pixels result_;
    std::string document_;
    int gradients_ = 0;
};
}  // namespace

Pixels sketch(const Json& pieces, Size size, double pixelsPerPoint, std::vector<std::string>& problems) {
    return Sketcher(size, pixelsPerPoint, problems).draw(pieces);
}
