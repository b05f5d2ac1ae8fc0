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
constexpr double kMiddle = 0.375;  // middle of Chinese characters and digits, above the baseline
constexpr double kEmojiHeight = 1.1, kEmojiAdvance = 1.25;
constexpr double kBoldStroke = 0.04;  // added to bold text; the game's own font is bold without it
// Added to large text: in full from size 40 on, nothing up to size 20.
constexpr double kTitleStroke = 0.03;
constexpr double kLineWidth = 0.06, kUnderline = -0.17, kStrike = 0.33;

constexpr int kSizeSteps = 4;                               // sizes are rounded to quarters of a pixel
constexpr size_t kMaxPixels = 24'000'000;                   // then all rendered letters are dropped
constexpr std::array kZooms{0.5, 1.0, 1.5, 2.0, 3.0, 4.0};  // scales at which text is rendered
constexpr double kMaxStretch = 1.2;                         // letters are enlarged by up to this factor

constexpr std::string_view kEmojiVariation = "\uFE0F";  // asks for the coloured form of a symbol
constexpr uint32_t kUnknown = 0x10FFFF;                 // shown as the font's sign for missing characters
constexpr int kBlockLetters = 256, kBlocks = 0x110000 / kBlockLetters;
}  // namespace

// In pixels. `bolder` is added to each stroke.
struct GlyphStyle {
    double size = 0, bolder = 0, outline = 0;
    bool slanted = false;
    bool operator==(const GlyphStyle&) const = default;
};

// `left` and `top` lead from the pen to the top left corner, in pixels.
struct GlyphBitmap {
    Pixels pixels;
    int left, top;
};

struct CachedGlyph {
    GlyphStyle glyphStyle;
    int left = 0, top = 0;
    FrameRef frame;
};

struct Fonts::Sign {
    Face* face = nullptr;
    uint32_t letter = 0;
    std::string emoji;   // if it is a colour picture
    double advance = 0;  // in ems
    bool blank = false;
    std::vector<CachedGlyph> cached;
};

namespace {
using Fonts::Sign;

// A font with the signs used so far.
struct Alphabet {
    std::unique_ptr<Face> face;
    std::array<std::unique_ptr<std::array<Sign*, kBlockLetters>>, kBlocks> blocks;  // by character
};

// `bolder`: added to each stroke, in ems.
struct FontChoice {
    Alphabet* alphabet = nullptr;
    double bolder = 0;
};

struct Store {
    std::map<std::string, std::unique_ptr<Alphabet>> alphabets;  // by file
    std::map<std::string, Alphabet*, std::less<>> named;         // by the name in a style
    std::map<std::string, std::unique_ptr<Sign>, std::less<>> emoji;
    std::vector<std::unique_ptr<Sign>> signs;
    size_t pixels = 0;  // in all rendered letters
    // `Files::searchPathChanges()` when they were rendered.
    int searchPathVersion = 0;
};

Store& store() {
    static Store& store = *new Store;  // outlives all static objects that may still draw
    return store;
}

Alphabet* openFont(const std::string& file, std::string_view family) {
    auto& alphabet = store().alphabets[file];
    if (!alphabet) {
        alphabet = std::make_unique<Alphabet>();
        alphabet->face = Face::open(file, family);
    }
    return alphabet->face ? alphabet.get() : nullptr;
}

// Opens one of the game's own fonts, from a resource pack or from the system.
Alphabet* openFirst(const std::string& file, std::string_view family, const char* package) {
    for (const char* folder : {"font/", "/usr/share/fonts/opentype/noto/", "/usr/share/fonts/truetype/noto/",
                               "/usr/share/fonts/noto-cjk/", "/usr/share/fonts/noto/", "/usr/local/share/fonts/"}) {
        std::string path = Files::fullPath(folder + file);
        if (path.empty()) continue;
        if (Alphabet* alphabet = openFont(path, family)) return alphabet;
    }
    Log::warnOnce("font " + file, "font " + file + " is missing: install " + package);
    return nullptr;
}

Alphabet* fontNamed(const std::string& name) {
    auto& fonts = store().named;
    if (auto it = fonts.find(name); it != fonts.end()) return it->second;
    Alphabet* found = nullptr;
    if (name == "emoji") {
        found = openFirst("NotoColorEmoji.ttf", {}, "fonts-noto-color-emoji");
    } else if (name == "regular") {
        found = openFirst("NotoSansCJK-Regular.ttc", "Noto Sans CJK SC", "fonts-noto-cjk");
    } else if (name.empty()) {
        found = openFirst("NotoSansCJK-Bold.ttc", "Noto Sans CJK SC", "fonts-noto-cjk");
        if (found) found->face->roundCorners();
    } else {
        // A font file. Family names, missing files and bitmap fonts stand for the game's own font.
        std::string path = name.find('.') == std::string::npos ? std::string() : Files::fullPath(name);
        found = path.empty() ? nullptr : openFont(path, {});
        if (!found || !found->face->hasOutlines()) found = fontNamed({});
    }
    return fonts[name] = found;
}

FontChoice chooseFont(const TextStyle& style) {
    if (style.bold && style.font != "regular") return {fontNamed(style.font), kBoldStroke};
    Alphabet *own = fontNamed({}), *alphabet = style.bold ? own : fontNamed(style.font);
    return {alphabet, alphabet == own ? kTitleStroke * std::clamp(style.size / 20 - 1, 0.0, 1.0) : 0};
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

// Takes missing characters from the game's own font.
Sign* makeSign(Alphabet& alphabet, uint32_t letter);

Sign* signOf(Alphabet& alphabet, uint32_t letter) {
    auto& block = alphabet.blocks[letter / kBlockLetters];
    if (!block) block = std::make_unique<std::array<Sign*, kBlockLetters>>();
    Sign*& sign = (*block)[letter % kBlockLetters];
    if (!sign) sign = makeSign(alphabet, letter);
    return sign;
}

bool isChinese(uint32_t letter) { return letter >= 0x4E00 && letter < 0xA000; }
bool isBlank(uint32_t letter) {
    return letter == ' ' || letter == 0xA0 || letter == 0x3000 || (letter >= 0x2000 && letter < 0x200B);
}

Sign* makeSign(Alphabet& alphabet, uint32_t letter) {
    if (letter == '\t') return addSign(nullptr, letter, 1, true);
    if (isInvisible(letter)) return addSign(nullptr, letter, 0, true);
    Face& face = *alphabet.face;
    if (face.has(letter)) return addSign(&face, letter, isChinese(letter) ? 1 : face.advance(letter), isBlank(letter));
    Alphabet* own = fontNamed({});
    if (own && own != &alphabet) return signOf(*own, letter);
    return letter == kUnknown ? addSign(&face, letter, 1, false) : signOf(alphabet, kUnknown);
}

bool hasOwnPicture(std::string_view emoji) { return bool(Fonts::ownEmoji(emoji, 1).draw); }

// Returns the emoji to show, or "". The game's own pictures take precedence, so the emoji font is opened only for emoji
// that players write. An unknown combination is shown as its first part.
std::string shownEmoji(std::string_view emoji) {
    if (hasOwnPicture(emoji)) return std::string(emoji);
    size_t at = 0;
    const uint32_t letter = Utf8::next(emoji, at);
    const std::string first(emoji.substr(0, at));
    const bool isSingle = at == emoji.size() || emoji.substr(at) == kEmojiVariation;
    const Alphabet* font = fontNamed("emoji");
    if (!font || !font->face->has(letter)) return !isSingle && hasOwnPicture(first) ? first : "";
    return isSingle || !font->face->isSinglePicture(std::string(emoji)) ? first : std::string(emoji);
}

// Returns null if there is no picture.
Sign* emojiSign(std::string_view text) {
    auto& cache = store().emoji;
    if (auto it = cache.find(text); it != cache.end()) return it->second.get();
    std::unique_ptr<Sign> sign;
    if (std::string shown = shownEmoji(text); !shown.empty()) {
        sign = std::make_unique<Sign>();
        sign->emoji = std::move(shown);
        sign->advance = kEmojiAdvance;
    }
    return cache.emplace(text, std::move(sign)).first->second.get();
}

double roundToStep(double pixels) { return std::round(pixels * kSizeSteps) / kSizeSteps; }

Fonts::PaintJob emojiJob(const Sign& sign, int height) {
    if (Fonts::PaintJob own = Fonts::ownEmoji(sign.emoji, height); own.draw) return own;
    const Alphabet* font = fontNamed("emoji");
    Size fullSize = font ? font->face->pictureSize(sign.emoji) : Size();
    if (fullSize.height <= 0 || height <= 0) return {};
    int width = std::max(1, int(std::lround(fullSize.width * height / fullSize.height)));
    auto draw = [face = font->face.get(), text = sign.emoji, width, height] {
        return face->picture(text).scaled(width, height);
    };
    return {width, height, draw, "emoji " + sign.emoji + " " + std::to_string(height)};
}

bool isPicture(const Sign& sign) { return !sign.emoji.empty(); }

Mask maskOf(const Sign& sign, const GlyphStyle& glyphStyle) {
    return sign.face->mask(sign.letter, glyphStyle.size, glyphStyle.bolder, glyphStyle.slanted);
}

GlyphBitmap bitmapOf(const Mask& mask, Color color) { return {mask.toPixels(color), mask.left, mask.top}; }

// An emoji in a line, centred in its advance.
struct EmojiBitmap : Fonts::PaintJob {
    int left, top;
    EmojiBitmap(const Sign& sign, double size)
        : PaintJob(emojiJob(sign, std::max(1, int(std::lround(size * kEmojiHeight))))),
          left(int(std::lround((size * kEmojiAdvance - width) / 2))),
          top(int(std::lround(size * kMiddle + height / 2.0))) {}
};

GlyphBitmap renderBitmap(const Sign& sign, const GlyphStyle& glyphStyle, Color color) {
    if (isPicture(sign)) {
        EmojiBitmap emoji(sign, glyphStyle.size);
        return {emoji.draw ? emoji.draw() : Pixels(), emoji.left, emoji.top};
    }
    Mask mask = maskOf(sign, glyphStyle);
    return bitmapOf(glyphStyle.outline > 0 ? mask.grown(glyphStyle.outline) : mask, color);
}

const CachedGlyph* findCached(const Sign& sign, const GlyphStyle& glyphStyle) {
    auto found = std::find_if(sign.cached.begin(), sign.cached.end(),
                              [&](const CachedGlyph& p) { return p.glyphStyle == glyphStyle; });
    return found == sign.cached.end() ? nullptr : &*found;
}

const CachedGlyph& cacheGlyph(Sign& sign, const GlyphStyle& glyphStyle, const GlyphBitmap& bitmap) {
    Size size{double(bitmap.pixels.width), double(bitmap.pixels.height)};
    store().pixels += bitmap.pixels.data.size();
    return sign.cached.emplace_back(CachedGlyph{glyphStyle, bitmap.left, bitmap.top, Atlas::put(bitmap.pixels, size)});
}

// Other threads render the pixels.
const CachedGlyph& cacheAsync(Sign& sign, const GlyphStyle& glyphStyle, int left, int top, const Fonts::PaintJob& job) {
    Frame frame{.size = {double(job.width), double(job.height)}};
    store().pixels += size_t(job.width) * size_t(job.height);
    FrameRef drawn = Atlas::putAsync(std::move(frame), job.width, job.height, job.draw, job.key);
    return sign.cached.emplace_back(CachedGlyph{glyphStyle, left, top, std::move(drawn)});
}

const CachedGlyph& cachedGlyph(Sign& sign, GlyphStyle glyphStyle) {
    if (const CachedGlyph* found = findCached(sign, glyphStyle)) return *found;
    if (isPicture(sign)) {
        EmojiBitmap emoji(sign, glyphStyle.size);
        return cacheAsync(sign, glyphStyle, emoji.left, emoji.top, emoji);
    }
    if (glyphStyle.outline <= 0) return cacheGlyph(sign, glyphStyle, renderBitmap(sign, glyphStyle, {}));
    // The letter without its outline is drawn next, so it is cached, too.
    GlyphStyle plainStyle = glyphStyle;
    plainStyle.outline = 0;
    Mask mask = maskOf(sign, plainStyle);
    if (!findCached(sign, plainStyle)) cacheGlyph(sign, plainStyle, bitmapOf(mask, {}));
    if (mask.coverage.empty()) return cacheGlyph(sign, glyphStyle, bitmapOf(mask, {}));
    Mask bounds = mask.grownBounds(glyphStyle.outline);
    auto grown = [mask = std::move(mask), width = glyphStyle.outline] { return mask.grown(width).toPixels({}); };
    return cacheAsync(sign, glyphStyle, bounds.left, bounds.top, {bounds.width, bounds.height, grown, {}});
}

void dropCache() {
    for (auto& sign : store().signs) sign->cached.clear();
    for (auto& [text, sign] : store().emoji) {
        if (sign) sign->cached.clear();
    }
    store().pixels = 0;
}

// A text's style in pixels, at the current scale.
struct Brush {
    GlyphStyle letter, outline;
    double pointsPerPixel;  // in the node's own points
    bool outlined;

    Brush(const TextStyle& style, double pixelsPerPoint, double zoom) {
        double scale = pixelsPerPoint * zoom;
        pointsPerPixel = 1 / scale;
        letter.size = std::max(1.0, roundToStep(style.size * scale));
        letter.bolder = roundToStep(letter.size * chooseFont(style).bolder);
        letter.slanted = style.italics;
        outlined = style.outlineWidth > 0 && style.outline.a > 0;
        // An outline in the text's own colour means bolder text. A real one would fill dense characters.
        if (outlined && style.outline == style.color) {
            outlined = false;
            letter.bolder = std::max(letter.bolder, roundToStep(letter.size * kBoldStroke));
        }
        outline = letter;
        if (outlined) outline.outline = std::max(1.0 / kSizeSteps, roundToStep(style.outlineWidth * scale));
    }
};

// Returns one of `kZooms`.
double zoomFor(const Transform& toWorld) {
    double scale = std::sqrt(std::abs(toWorld.determinant())) / kMaxStretch;
    auto zoom = std::lower_bound(kZooms.begin(), kZooms.end(), scale);
    return zoom == kZooms.end() ? kZooms.back() : *zoom;
}

// Draws all letters of a line in one colour.
void drawLayer(Canvas& canvas, std::span<const Fonts::Glyph> line, Vec2 pen, const GlyphStyle& glyphStyle,
               double pointsPerPixel, Color color, bool withPictures) {
    for (const Fonts::Glyph& glyph : line) {
        if (Sign* sign = glyph.sign; sign && !sign->blank && (withPictures || !isPicture(*sign))) {
            bool colored = isPicture(*sign);
            const CachedGlyph& cached = cachedGlyph(*sign, colored ? GlyphStyle{glyphStyle.size} : glyphStyle);
            const Rect& area = cached.frame->area;
            Rect where{pen.x + cached.left * pointsPerPixel, pen.y + (cached.top - area.height) * pointsPerPixel,
                       area.width * pointsPerPixel, area.height * pointsPerPixel};
            canvas.drawPicture(*cached.frame, where, colored ? Color{255, 255, 255, color.a} : color);
        }
        pen.x += glyph.advance;
    }
}

// Whether a line is out of view, as most lines of a long text in a scroll view are.
bool isHidden(const DrawState& state, Vec2 baseline, const TextStyle& style) {
    if (!state.toWorld.isAxisAligned()) return false;
    double reach = (style.size + style.outlineWidth + std::abs(style.shadowOffset.y)) * 1.5 * std::abs(state.toWorld.d);
    double y = state.toWorld.apply(baseline).y;
    return y - reach > state.clip.top() || y + reach < state.clip.y;
}

void drawBar(Canvas& canvas, std::span<const Fonts::Glyph> line, Vec2 pen, const TextStyle& style, double height) {
    double thickness = std::max(1 / Display::pixelsPerPoint(), style.size * kLineWidth);
    Rect bar{pen.x, pen.y + style.size * height - thickness / 2, Fonts::width(line), thickness};
    double w = style.outlineWidth;
    if (w > 0) canvas.fill({bar.x - w, bar.y - w, bar.width + 2 * w, bar.height + 2 * w}, style.outline);
    canvas.fill(bar, style.color);
}
}  // namespace

Fonts::Line Fonts::glyphs(std::string_view text, const TextStyle& style) {
    // This function isn't called while the screen is drawn, so no cached letter is in use.
    const int searchPathVersion = Files::searchPathChanges();
    if (store().searchPathVersion != searchPathVersion || store().pixels > kMaxPixels) dropCache();
    store().searchPathVersion = searchPathVersion;
    Line line;
    Alphabet* alphabet = chooseFont(style).alphabet;
    if (!alphabet) return line;
    line.reserve(text.size() < 16 ? text.size() : text.size() / 2);
    bool afterLatin = false;
    for (size_t at = 0; at < text.size();) {
        Grapheme grapheme = nextGrapheme(text, at);
        Sign* sign = grapheme.emoji ? emojiSign(grapheme.text) : nullptr;
        if (!sign) sign = signOf(*alphabet, grapheme.letter);
        bool isLatin =
            grapheme.letter > ' ' && grapheme.letter < 0x7F && (grapheme.letter < '0' || grapheme.letter > '9');
        if (isLatin && afterLatin)
            line.back().advance += alphabet->face->kerning(line.back().letter, grapheme.letter) * style.size;
        afterLatin = isLatin;
        int letterCount = grapheme.text.size() == 1 ? 1 : Utf8::length(grapheme.text);
        line.push_back({sign, sign->advance * style.size, grapheme.letter, letterCount});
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
    auto layer = [&](Vec2 pen, const GlyphStyle& glyphStyle, Color color, bool withPictures) {
        drawLayer(canvas, line, pen, glyphStyle, brush.pointsPerPixel, color, withPictures);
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
    auto layer = [&](const GlyphStyle& glyphStyle, Color color, bool withPictures) {
        double pen = rim;
        for (const Glyph& glyph : line) {
            if (Sign* sign = glyph.sign; sign && !sign->blank && (withPictures || !isPicture(*sign))) {
                GlyphBitmap bitmap = renderBitmap(*sign, glyphStyle, color);
                result.blend(bitmap.pixels, int(std::lround(pen)) + bitmap.left, baseline - bitmap.top);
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
    constexpr double kReadable = 0.22;  // colours up to this lightness stay as they are
    constexpr double kDark = 0.18;      // lightness of all others: a contrast of 4.5 : 1 on white
    constexpr double kWhite = 0.7;      // share of its white that a pale colour loses, so that it becomes a clear one
    if (lightness(color) <= kReadable) return color;
    const int white = int(kWhite * std::min({color.r, color.g, color.b}));
    const Color clear{uint8_t(color.r - white), uint8_t(color.g - white), uint8_t(color.b - white)};
    auto channel = [factor = std::sqrt(kDark / lightness(clear))](uint8_t value) {
        return uint8_t(std::min(255.0, value * factor));
    };
    return {channel(clear.r), channel(clear.g), channel(clear.b), color.a};
}

Fonts::PaintJob Fonts::emoji(std::string_view text, int pixelsHigh) {
    Sign* sign = text.empty() ? nullptr : emojiSign(text);
    return sign ? emojiJob(*sign, pixelsHigh) : PaintJob();
}

void Fonts::reset() {
    dropCache();
    store().named.clear();
}
