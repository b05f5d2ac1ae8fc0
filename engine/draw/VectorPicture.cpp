#include "engine/draw/VectorPicture.h"

#include <SDL_image.h>

#include <charconv>

#include "engine/base/Parsing.h"
#include "engine/draw/Pictures.h"
#include "engine/text/Font.h"

Color colorFrom(std::string_view text, Color fallback) {
    readColor(text, fallback);
    return fallback;
}

namespace {
constexpr int kFar = 1 << 20;   // pixels; the limit for positions
constexpr int kMaxSide = 4096;  // pixels
constexpr double kLargestFont = 512;

// Errors in a declaration can lead to any number, even one that doesn't fit into an int.
int clampedPixel(double pixels) {
    if (pixels >= kFar) return kFar;
    return pixels > -kFar ? int(std::floor(pixels)) : -kFar;
}
int wholeSide(double pixels) { return std::clamp(clampedPixel(pixels + 0.5), 1, kMaxSide); }

Color colorOf(const Json& value, std::vector<std::string>& problems) {
    std::string text = value.text();
    Color result = colorFrom(text.substr(0, text.find(' ')));
    if (result == Color{0, 0, 0, 0} && text != "#00000000") problems.push_back("no colour: " + value.dump());
    return result;
}

// Returns the box around both. An empty `a` doesn't count.
Rect boxAround(const Rect& a, const Rect& b) {
    if (a.width <= 0 || a.height <= 0) return b;
    double left = std::min(a.x, b.x), low = std::min(a.y, b.y);
    return {left, low, std::max(a.right(), b.right()) - left, std::max(a.top(), b.top()) - low};
}

struct Stop {
    double place;
    Color color;
};

// The fill of a shape: one colour, or a gradient from top to bottom.
struct Paint {
    std::vector<Stop> stops;
    bool across = false;  // from left to right instead

    uint32_t at(double place) const {
        if (stops.empty()) return 0;
        size_t next = 0;
        while (next < stops.size() && stops[next].place < place) ++next;
        if (next == 0) return premultiplied(stops.front().color);
        if (next == stops.size()) return premultiplied(stops.back().color);
        const Stop &a = stops[next - 1], &b = stops[next];
        double share = (place - a.place) / std::max(1e-9, b.place - a.place);
        auto mix = [&](uint8_t from, uint8_t to) { return uint8_t(std::lround(from + (to - from) * share)); };
        return premultiplied({mix(a.color.r, b.color.r), mix(a.color.g, b.color.g), mix(a.color.b, b.color.b),
                              mix(a.color.a, b.color.a)});
    }
    void fade(double opacity) {
        for (Stop& stop : stops) stop.color.a = uint8_t(std::lround(stop.color.a * opacity));
    }
};

// Draws rectangles with round corners, up to circles. Most pictures consist of them, so they don't go through the SVG
// library.
class Round {
public:
    // In pixels, y down. `border` > 0: only a ring of that width, inside the edge.
    Round(Rect box, double radius, double border) : box_(box), radius_(radius), border_(border) {}

    void draw(Pixels& target, const Paint& paint) const {
        int left = std::max(0, clampedPixel(box_.x)), right = std::min(target.width, clampedPixel(box_.right()) + 1);
        int top = std::max(0, clampedPixel(box_.y)), bottom = std::min(target.height, clampedPixel(box_.top()) + 1);
        // Between the corners, a row is covered evenly.
        int rim = clampedPixel(std::max(radius_, border_)) + 2;
        int innerLeft = std::min(right, left + rim), innerRight = std::max(innerLeft, right - rim);
        for (int y = top; y < bottom; ++y) {
            uint32_t* row = target.row(y);
            uint32_t color = paint.at((y + 0.5 - box_.y) / box_.height);
            auto drawPixels = [&](int from, int to) {
                for (int x = from; x < to; ++x) {
                    if (paint.across) color = paint.at((x + 0.5 - box_.x) / box_.width);
                    row[x] = blendedOver(faded(color, coverage(x + 0.5, y + 0.5)), row[x]);
                }
            };
            drawPixels(left, innerLeft);
            if (paint.across) {
                drawPixels(innerLeft, innerRight);
            } else if (innerLeft < innerRight) {
                uint32_t over = faded(color, coverage((innerLeft + innerRight) / 2 + 0.5, y + 0.5));
                if (over >> 24 == 255) std::fill(row + innerLeft, row + innerRight, over);
                else if (over)
                    std::transform(row + innerLeft, row + innerRight, row + innerLeft,
                                   [&](uint32_t p) { return blendedOver(over, p); });
            }
            drawPixels(innerRight, right);
        }
    }

private:
    static double distanceToEdge(const Rect& box, double radius, double x, double y) {  // negative inside
        double outX = std::abs(x - box.x - box.width / 2) - box.width / 2 + radius;
        double outY = std::abs(y - box.y - box.height / 2) - box.height / 2 + radius;
        return std::hypot(std::max(outX, 0.0), std::max(outY, 0.0)) + std::min(std::max(outX, outY), 0.0) - radius;
    }
    uint32_t coverage(double x, double y) const {  // 0..255
        double outer = std::clamp(0.5 - distanceToEdge(box_, radius_, x, y), 0.0, 1.0);
        if (border_ > 0) {
            Rect hole{box_.x + border_, box_.y + border_, box_.width - 2 * border_, box_.height - 2 * border_};
            outer -= std::clamp(0.5 - distanceToEdge(hole, std::max(0.0, radius_ - border_), x, y), 0.0, 1.0);
        }
        return uint32_t(std::lround(std::max(0.0, outer) * 255));
    }

    Rect box_;
    double radius_, border_;
};

}  // namespace

// Draws some rows of a picture. Shapes that aren't round go to the SVG library, successive ones together.
class VectorPicture::Renderer {
public:
    Renderer(const VectorPicture& picture, int top, int rows, std::vector<std::string>& problems)
        : picture_(picture),
          size_(picture.size_),
          scale_(picture.scale_),
          problems_(problems),
          top_(top),
          result_(picture.width_, rows),
          across_(picture.width_ / size_.width),
          up_(picture.height_ / size_.height) {}

    Pixels draw() {
        auto source = picture_.sources_.begin();
        for (const Json& piece : picture_.pieces_) {
            if (!drawIfRound(piece) && !drawIfPath(piece) && !drawSource(piece, *source))
                problems_.push_back("no known piece: " + piece.dump());
            ++source;
        }
        drawShapes();
        return std::move(result_);
    }

private:
    double row(double y) const { return fromTop(y) * up_ - top_; }  // from the y of a piece to a row of the result
    double fromTop(double y) const { return size_.height - y; }
    static double at(const Json& list, int i) { return list[i].number(); }
    static Rect rect(const Json& list) { return {at(list, 0), at(list, 1), at(list, 2), at(list, 3)}; }
    Color color(const Json& value) const { return colorOf(value, problems_); }

    // Reads the fill or the border. "#RRGGBB 0.6" also sets the position of a colour in a gradient.
    Paint paint(const Json& piece, const char* key = "fill") {
        const Json& value = piece[key];
        Paint result;
        result.across = piece["across"].flag();
        if (value.isText()) {
            result.stops = {{0, color(value)}};
        } else {
            for (const Json& stop : value) {
                std::string text = stop.text();
                size_t space = text.find(' ');
                double evenPlace = double(result.stops.size()) / double(std::max<size_t>(1, value.size() - 1));
                result.stops.push_back(
                    {space == std::string::npos ? evenPlace : Json(text.substr(space + 1)).number(), color(stop)});
            }
        }
        result.fade(piece["opacity"].number(1));
        return result;
    }

    // --- Round shapes

    void drawBox(Rect box, double radius, const Json& piece) {
        drawShapes();
        Rect pixels{box.x * across_, row(box.top()), box.width * across_, box.height * up_};
        radius = std::min({radius, box.width / 2, box.height / 2}) * scale_;
        if (piece.has("fill")) Round(pixels, radius, 0).draw(result_, paint(piece));
        if (piece.has("border"))
            Round(pixels, radius, piece["width"].number(2) * scale_).draw(result_, paint(piece, "border"));
    }

    // Returns false if the piece is no round shape.
    bool drawIfRound(const Json& piece) {
        auto circle = [&](const Json& c) {
            double r = at(c, 2);
            drawBox({at(c, 0) - r, at(c, 1) - r, 2 * r, 2 * r}, r, piece);
        };
        if (piece.has("round")) {
            drawBox(rect(piece["round"]), piece["radius"].number(), piece);
        } else if (piece.has("circle")) {
            circle(piece["circle"]);
        } else {
            for (const Json& dot : piece["dots"]) circle(dot);
            return piece.has("dots");
        }
        return true;
    }

    // --- Paths

    static std::string number(double value) {
        char text[32];
        auto [end, error] = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 5);
        return std::string(text, end);
    }
    static std::string attribute(const char* name, double value) {
        return std::string(" ") + name + "='" + number(value) + "'";
    }
    static std::string colorAttributes(const std::string& name, const std::string& opacity, Color c) {
        char text[16];
        std::snprintf(text, sizeof text, "#%02x%02x%02x", c.r, c.g, c.b);
        return " " + name + "='" + text + "'" + attribute(opacity.c_str(), c.a / 255.0);
    }

    void addShape(const std::string& shape, const Json& piece, const Rect& box) {
        std::string style = " fill='none'";
        if (piece.has("fill")) {
            Paint filled = paint(piece);
            if (filled.stops.size() == 1) {
                style = colorAttributes("fill", "fill-opacity", filled.stops[0].color);
            } else {
                std::string id = "g" + std::to_string(++gradients_);
                document_ += "<linearGradient id='" + id + "' gradientUnits='userSpaceOnUse'" + attribute("x1", box.x) +
                             attribute("y1", fromTop(box.top())) +
                             attribute("x2", filled.across ? box.right() : box.x) +
                             attribute("y2", fromTop(filled.across ? box.top() : box.y)) + ">";
                for (const Stop& stop : filled.stops) {
                    document_ += "<stop" + attribute("offset", stop.place) +
                                 colorAttributes("stop-color", "stop-opacity", stop.color) + "/>";
                }
                document_ += "</linearGradient>";
                style = " fill='url(#" + id + ")'";
            }
        }
        double width = 0;
        if (piece.has("border")) {
            width = piece["width"].number(2);
            Paint border = paint(piece, "border");
            if (!border.stops.empty()) style += colorAttributes("stroke", "stroke-opacity", border.stops[0].color);
            style += attribute("stroke-width", width) + " stroke-linecap='round' stroke-linejoin='round'";
        }
        document_ += shape + style + "/>";
        touched_ = boxAround(touched_, {box.x - width, box.y - width, box.width + 2 * width, box.height + 2 * width});
    }
    bool drawIfPath(const Json& piece) {
        if (const Json& e = piece["ellipse"]; e.exists()) {
            std::string shape = "<ellipse" + attribute("cx", at(e, 0)) + attribute("cy", fromTop(at(e, 1))) +
                                attribute("rx", at(e, 2)) + attribute("ry", at(e, 3));
            addShape(shape, piece, {at(e, 0) - at(e, 2), at(e, 1) - at(e, 3), 2 * at(e, 2), 2 * at(e, 3)});
            return true;
        }
        if (const Json& points = piece.has("polygon") ? piece["polygon"] : piece["line"]; points.exists()) {
            Vec2 low{1e9, 1e9}, high{-1e9, -1e9};
            std::string steps;
            for (const Json& point : points) {
                Vec2 p{at(point, 0), at(point, 1)};
                low = {std::min(low.x, p.x), std::min(low.y, p.y)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y)};
                steps += (steps.empty() ? "M" : "L") + number(p.x) + " " + number(fromTop(p.y));
            }
            addShape("<path d='" + steps + (piece.has("polygon") ? "Z'" : "'"), piece,
                     {low.x, low.y, high.x - low.x, high.y - low.y});
            return true;
        }
        if (piece.has("svg")) {
            double opacity = piece["opacity"].number(1);  // of the whole, as if it were one shape
            if (opacity < 1) drawShapes();
            document_ += "<g>" + piece["svg"].text() + "</g>";
            touched_ = boxAround(touched_, piece.has("in") ? rect(piece["in"]) : Rect{0, 0, size_.width, size_.height});
            if (opacity < 1) drawShapes(opacity);
            return true;
        }
        return false;
    }

    void drawShapes(double opacity = 1) {
        if (document_.empty()) return;
        int left = std::max(0, clampedPixel(touched_.x * across_) - 1),
            top = std::max(0, clampedPixel(row(touched_.top())) - 1);
        int width = std::min(result_.width, clampedPixel(touched_.right() * across_) + 2) - left;
        int height = std::min(result_.height, clampedPixel(row(touched_.y)) + 2) - top;
        std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'" + attribute("width", width) +
                          attribute("height", height) + "><g transform='translate(" + number(-left) + " " +
                          number(-top - top_) + ") scale(" + number(across_) + " " + number(up_) + ")'>" + document_ +
                          "</g></svg>";
        document_.clear();
        touched_ = {};
        if (width <= 0 || height <= 0) return;
        SDL_RWops* source = SDL_RWFromConstMem(svg.data(), int(svg.size()));
        SDL_Surface* drawn = IMG_LoadSVG_RW(source);
        SDL_RWclose(source);
        if (!drawn || drawn->format->format != SDL_PIXELFORMAT_ABGR8888)
            return problems_.push_back(std::string("shapes: ") + SDL_GetError());
        blendSurface(drawn, left, top, uint32_t(std::clamp(opacity, 0.0, 1.0) * 255 + 0.5));
    }

    // The SVG library's colours aren't premultiplied, and red comes first.
    void blendSurface(SDL_Surface* drawn, int left, int top, uint32_t opacity) {
        for (int y = 0; y < drawn->h; ++y) {
            auto* from = reinterpret_cast<const uint32_t*>(static_cast<const char*>(drawn->pixels) + y * drawn->pitch);
            uint32_t* to = result_.row(top + y) + left;
            for (int x = 0; x < drawn->w; ++x) {
                uint32_t p = from[x], alpha = p >> 24;
                if (!alpha) continue;
                p = (p & 0xFF00FF00) | (p & 0xFF) << 16 | (p >> 16 & 0xFF);
                if (alpha < 255) p = (faded(p, alpha) & 0xFFFFFF) | alpha << 24;
                if (opacity < 255) p = faded(p, opacity);
                to[x] = p >> 24 == 255 ? p : blendedOver(p, to[x]);
            }
        }
        SDL_FreeSurface(drawn);
    }

    // --- Pictures, emoji and texts

    static Pixels turnedRight(const Pixels& from) {
        Pixels turned(from.height, from.width);
        for (int y = 0; y < from.height; ++y) {
            for (int x = 0; x < from.width; ++x) turned.row(x)[from.height - 1 - y] = from.row(y)[x];
        }
        return turned;
    }

    // Returns false if the piece is unknown.
    bool drawSource(const Json& piece, const PixelSource& source) {
        if (!source.pixels) return source.known;
        drawShapes();
        Pixels drawn = source.pixels();
        Vec2 centre{size_.width / 2, size_.height / 2};
        if (const Json& where = piece["at"]; where.exists()) centre = {at(where, 0), at(where, 1)};
        // Another picture fills the box `in`, or its own size from the lower left corner. Then it is turned.
        if (piece.has("picture")) {
            Rect box = piece.has("in") ? rect(piece["in"]) : Rect{0, 0, source.points.width, source.points.height};
            drawn = drawn.scaled(wholeSide(box.width * across_), wholeSide(box.height * up_));
            for (int64_t turn = piece["turn"].integer() % 360; turn >= 90; turn -= 90) drawn = turnedRight(drawn);
            centre = {box.x + box.width / 2, box.y + box.height / 2};
        }
        if (double opacity = piece["opacity"].number(1); opacity < 1) {
            for (uint32_t& pixel : drawn.data) pixel = faded(pixel, uint32_t(std::max(0.0, opacity) * 255));
        }
        result_.blend(drawn, clampedPixel(centre.x * across_ - drawn.width / 2.0 + 0.5),
                      clampedPixel(row(centre.y) - drawn.height / 2.0 + 0.5));
        return true;
    }

    const VectorPicture& picture_;
    Size size_;
    double scale_;
    std::vector<std::string>& problems_;
    int top_;  // the first row to draw
    Pixels result_;
    double across_, up_;    // pixels per point
    std::string document_;  // SVG of the shapes that aren't drawn yet
    Rect touched_;          // the box around these shapes
    int gradients_ = 0;
};

VectorPicture::VectorPicture(Json pieces, Size size, double pixelsPerPoint, std::vector<std::string>& problems)
    : pieces_(std::move(pieces)),
      size_(size),
      scale_(pixelsPerPoint),
      width_(wholeSide(size.width * pixelsPerPoint)),
      height_(wholeSide(size.height * pixelsPerPoint)) {
    for (const Json& piece : pieces_) sources_.push_back(sourceFor(piece, problems));
}

VectorPicture::PixelSource VectorPicture::sourceFor(const Json& piece, std::vector<std::string>& problems) const {
    if (piece.has("picture")) {
        const std::string name = piece["picture"].text();
        const FrameRef frame = Pictures::find(name);
        if (!frame) {
            problems.push_back("it needs the picture " + piece["picture"].dump());
            return {true};
        }
        const Json& in = piece["in"];
        const Size size = frame->size;
        const double larger = in.exists() ? std::max(in[2].number() / size.width, in[3].number() / size.height) : 1;
        return {true, size, Atlas::pixelsOf(Pictures::find(name, scale_ * larger))};
    }
    if (piece.has("emoji")) {
        double height = piece["height"].number(std::min(size_.width, size_.height));
        Fonts::PaintJob emoji = Fonts::emoji(piece["emoji"].text(), wholeSide(height * scale_));
        if (!emoji.draw) problems.push_back("no such emoji: " + piece["emoji"].text());
        return {true, {}, emoji.draw};
    }
    if (piece.has("text")) {
        TextStyle style;
        style.size = std::clamp(piece["font"].number(24), 1.0, kLargestFont);
        style.bold = piece["bold"].flag();
        if (piece.has("color")) style.color = colorOf(piece["color"], problems);
        if (piece.has("outline")) {
            style.outline = colorOf(piece["outline"], problems);
            style.outlineWidth = piece["width"].number(2);
        }
        return {true, {}, [pixels = Fonts::renderText(piece["text"].text(), style, scale_)] { return pixels; }};
    }
    return {};
}

Pixels VectorPicture::draw(int top, int rows, std::vector<std::string>& problems) const {
    return Renderer(*this, top, rows, problems).draw();
}
