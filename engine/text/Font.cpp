#include "engine/text/Font.h"

#include <array>
#include <cmath>
#include <map>

#include "engine/base/Log.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Display.h"
#include "engine/io/Files.h"
#include "engine/text/Face.h"
#include "engine/text/Graphemes.h"

namespace {
// Shares of the font size.
constexpr double kLineHeight = 1.25;
constexpr double kMiddle = 0.375;  // of Chinese characters and digits, above the baseline
constexpr double kEmojiHeight = 1.1, kEmojiAdvance = 1.25;
constexpr double kBolder = 0.04;  // the game's own letters are bold already
constexpr double kTitle = 0.03;   // bolder from size 40 on; up to 20 not at all
constexpr double kLineWidth = 0.06, kUnderline = -0.17, kStrike = 0.33;

constexpr int kSizeSteps = 4;                               // sizes are told apart by quarters of a pixel
constexpr size_t kMostPixels = 24'000'000;                  // painted letters are forgotten beyond this
constexpr std::array kZooms{0.5, 1.0, 1.5, 2.0, 3.0, 4.0};  // scaled texts are painted in one of these sizes
constexpr double kStretch = 1.2;  // a picture may grow by this much before a larger one is painted

constexpr std::string_view kEmojiVariation = "\uFE0F";  // asks for the coloured form of a symbol
constexpr uint32_t kUnknown = 0x10FFFF;                 // no font has it: its picture is the font's box
constexpr int kBlockLetters = 256, kBlocks = 0x110000 / kBlockLetters;
}  // namespace

// How a letter is painted, in pixels.
struct GlyphStyle {
    double size = 0, bolder = 0, outline = 0;
    bool slanted = false;
    bool operator==(const GlyphStyle&) const = default;
};

// `left` and `top`: from the pen to its corner, in pixels.
struct GlyphBitmap {
    Pixels pixels;
    int left, top;
};

// A picture of a sign as it was needed once.
struct Painted {
    GlyphStyle glyphStyle;
    int left = 0, top = 0;
    FrameRef frame;
};

struct Fonts::Sign {
    Face* face = nullptr;
    uint32_t letter = 0;
    std::string emoji;   // its text, when it is a colour picture
    double advance = 0;  // in ems
    bool blank = false;
    std::vector<Painted> painted;
};

namespace {
using Fonts::Sign;

// A font with the signs that were asked of it.
struct Alphabet {
    std::unique_ptr<Face> face;
    std::array<std::unique_ptr<std::array<Sign*, kBlockLetters>>, kBlocks> blocks;
};

struct Choice {
    Alphabet* alphabet = nullptr;
    double bolder = 0;
};

struct Store {
    std::map<std::string, std::unique_ptr<Alphabet>> alphabets;  // by file
    std::map<std::string, Alphabet*, std::less<>> named;         // by what a style calls them
    std::map<std::string, std::unique_ptr<Sign>, std::less<>> emoji;
    std::vector<std::unique_ptr<Sign>> signs;
    size_t pixels = 0;
    int searchPaths = 0;  // the state they had when these were painted: a pack may bring other signs
};

Store& store() {
    static Store& all = *new Store;  // outlives every static that may still draw
    return all;
}

Alphabet* open(const std::string& file, std::string_view family) {
    auto& alphabet = store().alphabets[file];
    if (!alphabet) {
        alphabet = std::make_unique<Alphabet>();
        alphabet->face = Face::open(file, family);
    }
    return alphabet->face ? alphabet.get() : nullptr;
}

// The game's own fonts: from a resource pack, else where the system keeps them.
Alphabet* openFirst(const std::string& file, std::string_view family, const char* package) {
    for (const char* folder : {"font/", "/usr/share/fonts/opentype/noto/", "/usr/share/fonts/truetype/noto/",
                               "/usr/share/fonts/noto-cjk/", "/usr/share/fonts/noto/", "/usr/local/share/fonts/"}) {
        std::string path = Files::fullPath(folder + file);
        if (path.empty()) continue;
        if (Alphabet* alphabet = open(path, family)) return alphabet;
    }
    Log::warnOnce("font " + file, "font " + file + " is missing: install " + package);
    return nullptr;
}

Alphabet* fontNamed(const std::string& name) {
    auto& known = store().named;
    if (auto it = known.find(name); it != known.end()) return it->second;
    Alphabet* found = nullptr;
    if (name == "emoji") {
        found = openFirst("NotoColorEmoji.ttf", {}, "fonts-noto-color-emoji");
    } else if (name == "regular") {
        found = openFirst("NotoSansCJK-Regular.ttc", "Noto Sans CJK SC", "fonts-noto-cjk");
    } else if (name.empty()) {
        found = openFirst("NotoSansCJK-Bold.ttc", "Noto Sans CJK SC", "fonts-noto-cjk");
        if (found) found->face->roundCorners();
    } else {
        // A font file that a pack brings. Family names, absent files and fonts of bitmaps mean the game's own.
        std::string path = name.find('.') == std::string::npos ? std::string() : Files::fullPath(name);
        found = path.empty() ? nullptr : open(path, {});
        if (!found || !found->face->hasOutlines()) found = fontNamed({});
    }
    return known[name] = found;
}

Choice choose(const TextStyle& style) {
    if (style.bold && style.font != "regular") return {fontNamed(style.font), kBolder};
    Alphabet *own = fontNamed({}), *alphabet = style.bold ? own : fontNamed(style.font);
    return {alphabet, alphabet == own ? kTitle * std::clamp(style.size / 20 - 1, 0.0, 1.0) : 0};
}

Sign* addSign(Face* face, uint32_t letter, double advance, bool blank) {
    auto sign = std::make_unique<Sign>();
    sign->face = face;
    sign->letter = letter;
    sign->advance = advance;
    sign->blank = blank;
    store().signs.push_back(std::move(sign));
    return store().signs.back().get();
}

Sign* makeSign(Alphabet& alphabet, uint32_t letter);

Sign* signOf(Alphabet& alphabet, uint32_t letter) {
    auto& block = alphabet.blocks[letter / kBlockLetters];
    if (!block) block = std::make_unique<std::array<Sign*, kBlockLetters>>();
    Sign*& sign = (*block)[letter % kBlockLetters];
    if (!sign) sign = makeSign(alphabet, letter);
    return sign;
}

bool chinese(uint32_t letter) { return letter >= 0x4E00 && letter < 0xA000; }
bool blank(uint32_t letter) {
    return letter == ' ' || letter == 0xA0 || letter == 0x3000 || (letter >= 0x2000 && letter < 0x200B);
}

Sign* makeSign(Alphabet& alphabet, uint32_t letter) {
    if (letter == '\t') return addSign(nullptr, letter, 1, true);
    if (isInvisible(letter)) return addSign(nullptr, letter, 0, true);
    Face& face = *alphabet.face;
    if (face.has(letter)) return addSign(&face, letter, chinese(letter) ? 1 : face.advance(letter), blank(letter));
    Alphabet* own = fontNamed({});
    if (own && own != &alphabet) return signOf(*own, letter);
    return letter == kUnknown ? addSign(&face, letter, 1, false) : signOf(alphabet, kUnknown);
}

bool isOwn(std::string_view emoji) { return bool(Fonts::ownEmoji(emoji, 1).draw); }

// What is shown for it: the game's own picture goes before the emoji font's, which is opened only for what players write
// themselves. A combination that neither knows is shown by its first part. Empty when there is none.
std::string shownFor(std::string_view emoji) {
    if (isOwn(emoji)) return std::string(emoji);
    size_t at = 0;
    const uint32_t letter = Utf8::next(emoji, at);
    const std::string first(emoji.substr(0, at));
    const bool plain = at == emoji.size() || emoji.substr(at) == kEmojiVariation;
    const Alphabet* font = fontNamed("emoji");
    if (!font || !font->face->has(letter)) return !plain && isOwn(first) ? first : "";
    return plain || !font->face->isSinglePicture(std::string(emoji)) ? first : std::string(emoji);
}

// Null when there is no picture for it.
Sign* emojiSign(std::string_view text) {
    auto& known = store().emoji;
    if (auto it = known.find(text); it != known.end()) return it->second.get();
    std::unique_ptr<Sign> sign;
    if (std::string shown = shownFor(text); !shown.empty()) {
        sign = std::make_unique<Sign>();
        sign->emoji = std::move(shown);
        sign->advance = kEmojiAdvance;
    }
    return known.emplace(text, std::move(sign)).first->second.get();
}

double toStep(double pixels) { return std::round(pixels * kSizeSteps) / kSizeSteps; }

Fonts::PaintJob emojiOf(const Sign& sign, int high) {
    if (Fonts::PaintJob own = Fonts::ownEmoji(sign.emoji, high); own.draw) return own;
    const Alphabet* font = fontNamed("emoji");
    Size full = font ? font->face->pictureSize(sign.emoji) : Size();
    if (full.height <= 0 || high <= 0) return {};
    int wide = std::max(1, int(std::lround(full.width * high / full.height)));
    auto draw = [face = font->face.get(), text = sign.emoji, wide, high] {
        return face->picture(text).scaled(wide, high);
    };
    return {wide, high, draw, "emoji " + sign.emoji + " " + std::to_string(high)};
}

bool isPicture(const Sign& sign) { return !sign.emoji.empty(); }

Mask maskOf(const Sign& sign, const GlyphStyle& cut) {
    return sign.face->mask(sign.letter, cut.size, cut.bolder, cut.slanted);
}

GlyphBitmap bitmapOf(const Mask& mask, Color color) { return {mask.toPixels(color), mask.left, mask.top}; }

// An emoji in a line of text: it stands in the middle of its room.
struct EmojiBitmap : Fonts::PaintJob {
    int left, top;
    EmojiBitmap(const Sign& sign, double size)
        : PaintJob(emojiOf(sign, std::max(1, int(std::lround(size * kEmojiHeight))))),
          left(int(std::lround((size * kEmojiAdvance - width) / 2))),
          top(int(std::lround(size * kMiddle + height / 2.0))) {}
};

GlyphBitmap renderBitmap(const Sign& sign, const GlyphStyle& cut, Color color) {
    if (isPicture(sign)) {
        EmojiBitmap emoji(sign, cut.size);
        return {emoji.draw ? emoji.draw() : Pixels(), emoji.left, emoji.top};
    }
    Mask mask = maskOf(sign, cut);
    return bitmapOf(cut.outline > 0 ? mask.grown(cut.outline) : mask, color);
}

const Painted* findPainted(const Sign& sign, const GlyphStyle& cut) {
    auto done =
        std::find_if(sign.painted.begin(), sign.painted.end(), [&](const Painted& p) { return p.glyphStyle == cut; });
    return done == sign.painted.end() ? nullptr : &*done;
}

const Painted& keepPainted(Sign& sign, const GlyphStyle& cut, const GlyphBitmap& print) {
    Size size{double(print.pixels.width), double(print.pixels.height)};
    store().pixels += print.pixels.data.size();
    return sign.painted.emplace_back(Painted{cut, print.left, print.top, Atlas::put(print.pixels, size)});
}

// The same, but other threads paint it.
const Painted& keepLater(Sign& sign, const GlyphStyle& cut, int left, int top, const Fonts::PaintJob& later) {
    Frame frame{.size = {double(later.width), double(later.height)}};
    store().pixels += size_t(later.width) * size_t(later.height);
    FrameRef drawn = Atlas::putAsync(std::move(frame), later.width, later.height, later.draw, later.key);
    return sign.painted.emplace_back(Painted{cut, left, top, std::move(drawn)});
}

const Painted& painted(Sign& sign, GlyphStyle cut) {
    if (const Painted* done = findPainted(sign, cut)) return *done;
    if (isPicture(sign)) {
        EmojiBitmap emoji(sign, cut.size);
        return keepLater(sign, cut, emoji.left, emoji.top, emoji);
    }
    if (cut.outline <= 0) return keepPainted(sign, cut, renderBitmap(sign, cut, {}));
    // The letter itself is needed next, and made on the way.
    GlyphStyle letter = cut;
    letter.outline = 0;
    Mask mask = maskOf(sign, letter);
    if (!findPainted(sign, letter)) keepPainted(sign, letter, bitmapOf(mask, {}));
    if (mask.cover.empty()) return keepPainted(sign, cut, bitmapOf(mask, {}));
    Mask around = mask.grownBounds(cut.outline);
    auto grown = [mask = std::move(mask), by = cut.outline] { return mask.grown(by).toPixels({}); };
    return keepLater(sign, cut, around.left, around.top, {around.width, around.height, grown, {}});
}

void forgetPainted() {
    for (auto& sign : store().signs) sign->painted.clear();
    for (auto& [text, sign] : store().emoji) {
        if (sign) sign->painted.clear();
    }
    store().pixels = 0;
}

// A style at the scale of the moment.
struct Brush {
    GlyphStyle letter, outline;
    double pointsPerPixel;  // own points a pixel
    bool outlined;

    Brush(const TextStyle& style, double pixelsPerPoint, double zoom) {
        double scale = pixelsPerPoint * zoom;
        pointsPerPixel = 1 / scale;
        letter.size = std::max(1.0, toStep(style.size * scale));
        letter.bolder = toStep(letter.size * choose(style).bolder);
        letter.slanted = style.italics;
        outlined = style.outlineWidth > 0 && style.outline.a > 0;
        // An outline in the text's own colour would fill dense characters; it is meant to make them bolder.
        if (outlined && style.outline == style.color) {
            outlined = false;
            letter.bolder = std::max(letter.bolder, toStep(letter.size * kBolder));
        }
        outline = letter;
        if (outlined) outline.outline = std::max(1.0 / kSizeSteps, toStep(style.outlineWidth * scale));
    }
};

double zoomFor(const Transform& toWorld) {
    double scale = std::sqrt(std::abs(toWorld.determinant())) / kStretch;
    auto zoom = std::lower_bound(kZooms.begin(), kZooms.end(), scale);
    return zoom == kZooms.end() ? kZooms.back() : *zoom;
}

// One layer of a line: all its letters in one colour.
void drawLayer(Canvas& canvas, std::span<const Fonts::Glyph> line, Vec2 pen, const GlyphStyle& cut, double point,
               Color color, bool withPictures) {
    for (const Fonts::Glyph& glyph : line) {
        if (Sign* sign = glyph.sign; sign && !sign->blank && (withPictures || !isPicture(*sign))) {
            bool colored = isPicture(*sign);
            const Painted& done = painted(*sign, colored ? GlyphStyle{cut.size} : cut);
            const Rect& area = done.frame->area;
            Rect where{pen.x + done.left * point, pen.y + (done.top - area.height) * point, area.width * point,
                       area.height * point};
            canvas.picture(*done.frame, where, colored ? Color{255, 255, 255, color.a} : color);
        }
        pen.x += glyph.advance;
    }
}

// Above or below what can be seen: long texts in a scroll view draw the lines in view only.
bool isHidden(const DrawState& state, Vec2 baseline, const TextStyle& style) {
    if (!state.toWorld.axisAligned()) return false;
    double reach = (style.size + style.outlineWidth + std::abs(style.shadowOffset.y)) * 1.5 * std::abs(state.toWorld.d);
    double y = state.toWorld.apply(baseline).y;
    return y - reach > state.clip.top() || y + reach < state.clip.y;
}

void drawBar(Canvas& canvas, std::span<const Fonts::Glyph> line, Vec2 pen, const TextStyle& style, double height) {
    double thick = std::max(1 / Display::pixelsPerPoint(), style.size * kLineWidth);
    Rect bar{pen.x, pen.y + style.size * height - thick / 2, Fonts::width(line), thick};
    double w = style.outlineWidth;
    if (w > 0) canvas.fill({bar.x - w, bar.y - w, bar.width + 2 * w, bar.height + 2 * w}, style.outline);
    canvas.fill(bar, style.color);
}
}  // namespace

Fonts::Line Fonts::glyphs(std::string_view text, const TextStyle& style) {
    // Between two pictures of the screen, never while one is drawn.
    const int searchPaths = Files::searchPathChanges();
    if (std::exchange(store().searchPaths, searchPaths) != searchPaths || store().pixels > kMostPixels) forgetPainted();
    Line line;
    Alphabet* alphabet = choose(style).alphabet;
    if (!alphabet) return line;
    line.reserve(text.size() < 16 ? text.size() : text.size() / 2);
    bool afterLetter = false;
    for (size_t at = 0; at < text.size();) {
        Grapheme next = nextGrapheme(text, at);
        Sign* sign = next.emoji ? emojiSign(next.text) : nullptr;
        if (!sign) sign = signOf(*alphabet, next.letter);
        bool letter = next.letter > ' ' && next.letter < 0x7F && (next.letter < '0' || next.letter > '9');
        if (letter && afterLetter)
            line.back().advance += alphabet->face->kerning(line.back().letter, next.letter) * style.size;
        afterLetter = letter;
        int letters = next.text.size() == 1 ? 1 : Utf8::length(next.text);
        line.push_back({sign, sign->advance * style.size, next.letter, letters});
    }
    return line;
}

double Fonts::width(std::span<const Glyph> line) {
    double sum = 0;
    for (const Glyph& glyph : line) sum += glyph.advance;
    return sum;
}

double Fonts::width(std::string_view text, const TextStyle& style) { return width(glyphs(text, style)); }
double Fonts::lineHeight(const TextStyle& style) { return std::ceil(style.size * kLineHeight); }
double Fonts::ascent(const TextStyle& style) { return lineHeight(style) / 2 + style.size * kMiddle; }

void Fonts::draw(Canvas& canvas, std::span<const Glyph> line, Vec2 baseline, const TextStyle& style) {
    if (line.empty() || isHidden(canvas.state(), baseline, style)) return;
    Brush brush(style, Display::pixelsPerPoint(), zoomFor(canvas.state().toWorld));
    auto layer = [&](Vec2 pen, const GlyphStyle& cut, Color color, bool withPictures) {
        drawLayer(canvas, line, pen, cut, brush.pointsPerPixel, color, withPictures);
    };
    if (style.shadowOffset != Vec2{}) layer(baseline + style.shadowOffset, brush.outline, style.shadow, false);
    if (brush.outlined) layer(baseline, brush.outline, style.outline, false);
    if (style.underline) drawBar(canvas, line, baseline, style, kUnderline);
    layer(baseline, brush.letter, style.color, true);
    if (style.strike) drawBar(canvas, line, baseline, style, kStrike);
}

Pixels Fonts::renderText(std::string_view text, const TextStyle& style, double pixelsPerPoint) {
    Brush brush(style, pixelsPerPoint, 1);
    Line line = glyphs(text, style);
    int rim = int(std::ceil(brush.outline.outline)) + 1;
    Pixels result(int(std::ceil(width(line) * pixelsPerPoint)) + 2 * rim,
                  int(std::ceil(lineHeight(style) * pixelsPerPoint)) + 2 * rim);
    int baseline = rim + int(std::lround(ascent(style) * pixelsPerPoint));
    auto layer = [&](const GlyphStyle& cut, Color color, bool withPictures) {
        double pen = rim;
        for (const Glyph& glyph : line) {
            if (Sign* sign = glyph.sign; sign && !sign->blank && (withPictures || !isPicture(*sign))) {
                GlyphBitmap one = renderBitmap(*sign, cut, color);
                result.blend(one.pixels, int(std::lround(pen)) + one.left, baseline - one.top);
            }
            pen += glyph.advance * pixelsPerPoint;
        }
    };
    if (brush.outlined) layer(brush.outline, style.outline, false);
    layer(brush.letter, style.color, true);
    return result;
}

double Fonts::lightness(Color color) {
    const double r = color.r / 255.0, g = color.g / 255.0, b = color.b / 255.0;
    return 0.21 * r * r + 0.72 * g * g + 0.07 * b * b;
}

Color Fonts::darkenedForPaper(Color color) {
    constexpr double kReadable = 0.22, kDark = 0.18;  // at most; what is paler becomes so dark: 4.5 : 1 on white
    constexpr double kWhite = 0.7;  // what is taken out of it, so that a pale colour becomes a clear one
    if (lightness(color) <= kReadable) return color;
    const int white = int(kWhite * std::min({color.r, color.g, color.b}));
    const Color clear{uint8_t(color.r - white), uint8_t(color.g - white), uint8_t(color.b - white)};
    auto part = [by = std::sqrt(kDark / lightness(clear))](uint8_t of) { return uint8_t(std::min(255.0, of * by)); };
    return {part(clear.r), part(clear.g), part(clear.b), color.a};
}

Fonts::PaintJob Fonts::emoji(std::string_view text, int pixelsHigh) {
    Sign* sign = text.empty() ? nullptr : emojiSign(text);
    return sign ? emojiOf(*sign, pixelsHigh) : PaintJob();
}

void Fonts::reset() {
    forgetPainted();
    store().named.clear();
}
