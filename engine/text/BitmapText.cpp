#include "engine/text/BitmapText.h"

#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Json.h"
#include "engine/text/Font.h"

namespace {
constexpr double kDefaultSize = 24, kDefaultOutline = 2;
constexpr Color kOutlineColor = Color::hex(0x3B3D70);
constexpr double kPictureHeight = 1.1;  // of the font size

std::string withoutEnding(std::string font) { return font.ends_with(".fnt") ? font.substr(0, font.size() - 4) : font; }

TextStyle styleOf(const Json& font) {
    TextStyle style;
    style.size = font["size"].number(kDefaultSize);
    style.outline = kOutlineColor;
    style.outlineWidth = font["width"].number(kDefaultOutline);
    readColor(font["color"].text(), style.color);
    readColor(font["outline"].text(), style.outline);
    return style;
}

// Returns the longest replacement for the start of `text`, or null.
const Json::Member* replacementAt(const Json& signs, std::string_view text) {
    const Json::Member* best = nullptr;
    for (const Json::Member& sign : signs.members()) {
        if (text.starts_with(sign.first) && (!best || sign.first.size() > best->first.size())) best = &sign;
    }
    return best;
}
}  // namespace

// The placed letters and pictures.
struct BitmapText::Shape {
    // Some letters, or one picture.
    struct Piece {
        Fonts::Line letters;
        FrameRef picture;
        double width = 0;
    };
    TextStyle style;
    std::vector<Piece> pieces;

    double height() const { return Fonts::lineHeight(style); }
    void addText(std::string_view text) {
        if (text.empty()) return;
        Fonts::Line letters = Fonts::glyphs(text, style);
        double width = Fonts::width(letters);
        pieces.push_back({std::move(letters), nullptr, width});
    }
    void addPicture(FrameRef picture) {
        double width = picture->size.width * style.size * kPictureHeight / std::max(1.0, picture->size.height);
        pieces.push_back({{}, std::move(picture), width});
    }
};

BitmapText::BitmapText() : shape_(std::make_unique<Shape>()) {}

BitmapText::BitmapText(std::string font, std::string text) : BitmapText() {
    font_ = std::move(font);
    text_ = std::move(text);
    reshape();
}

BitmapText::~BitmapText() = default;

void BitmapText::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    reshape();
}

void BitmapText::setFont(std::string font) {
    font_ = std::move(font);
    reshape();
}

void BitmapText::reshape() {
    const Json& font = Pictures::section("letters")[withoutEnding(font_)];
    const Json& signs = font["signs"];
    Shape& shape = *shape_;
    shape.style = styleOf(font);
    shape.pieces.clear();
    size_t plainFrom = 0;
    for (size_t at = 0; at < text_.size();) {
        const Json::Member* replacement = replacementAt(signs, std::string_view(text_).substr(at));
        if (!replacement) {
            ++at;
            continue;
        }
        shape.addText(std::string_view(text_).substr(plainFrom, at - plainFrom));
        std::string name = replacement->second.text();
        FrameRef picture = Pictures::isDeclared(name) ? Pictures::find(name) : nullptr;
        if (picture) shape.addPicture(picture);
        else shape.addText(name);
        at = plainFrom = at + replacement->first.size();
    }
    shape.addText(std::string_view(text_).substr(plainFrom));
    double width = 0;
    for (const auto& piece : shape.pieces) width += piece.width;
    setSize({width, text_.empty() ? 0 : shape.height()});
}

void BitmapText::draw(Canvas& canvas) {
    const Shape& shape = *shape_;
    double x = 0;
    for (const auto& piece : shape.pieces) {
        if (piece.picture) {
            double height = shape.style.size * kPictureHeight;
            canvas.drawPicture(*piece.picture, {x, (shape.height() - height) / 2, piece.width, height});
        } else {
            Fonts::draw(canvas, piece.letters, {x, shape.height() - Fonts::ascent(shape.style)}, shape.style);
        }
        x += piece.width;
    }
}

Ref<Node> BitmapText::newInstance() const { return make<BitmapText>(); }

void BitmapText::copyLook(const Node& from, bool handlers) {
    Node::copyLook(from, handlers);
    const auto& other = static_cast<const BitmapText&>(from);
    font_ = other.font_;
    text_ = other.text_;
    *shape_ = *other.shape_;
}
