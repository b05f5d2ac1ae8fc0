#include "engine/text/Face.h"

#include <fcntl.h>
#include <ft2build.h>
#include FT_OUTLINE_H
#include <SDL_ttf.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <mutex>

#include "engine/text/Utf8.h"

namespace {
constexpr int kMeasurePixels = 1000;  // large enough that whole pixels are exact
constexpr SDL_Color kWhite{255, 255, 255, 255};
constexpr const char* kNeutral = "中";  // keeps its distance to every letter

// Outlines of letters count in parts of a pixel.
constexpr int kSubpixels = 64;
constexpr FT_Pos kLargest = 4096;  // pixels; only damaged fonts have larger letters
constexpr double kLoose = 2.5,
                 kDense = 9;     // ems it goes one way: up to there strokes get as bold as asked, from there not
constexpr double kCorner = 0.3;  // the sine of its turn
constexpr double kRound = 0.1;   // ems before a corner where its curve begins
constexpr double kInner = 0.2;   // of that, where a corner points inwards
constexpr FT_Matrix kSlant{0x10000, 0x366A, 0, 0x10000};

// Fonts may be used side by side, but only one at a time may be opened or closed.
std::mutex& openMutex() {
    static std::mutex one;
    return one;
}

// Across and upwards apart, and less where the outline is long, since strokes lie close there: they keep their gaps.
void embolden(FT_Outline& outline, double by, double em) {
    double across = 0, up = 0;  // how far the outline goes
    for (int contour = 0, first = 0; contour < outline.n_contours; first = outline.contours[contour++] + 1) {
        const int last = outline.contours[contour];
        for (int i = first; i <= last; ++i) {
            const FT_Vector &from = outline.points[i], &to = outline.points[i < last ? i + 1 : first];
            across += double(std::abs(to.x - from.x)), up += double(std::abs(to.y - from.y));
        }
    }
    auto share = [em](double way) { return std::clamp((kDense - way / em) / (kDense - kLoose), 0.0, 1.0); };
    const auto wider = FT_Pos(by * share(up)), higher = FT_Pos(by * share(across));
    FT_Outline_EmboldenXY(&outline, wider, higher);
    FT_Outline_Translate(&outline, -wider / 2, -higher / 2);
}

// A line or curve of an outline.
struct Side {
    std::array<Vec2, 4> at;  // its ends, and between them what bends it
    bool bent;
    double round = 0;  // so far from its end the corner's curve begins

    double length() const { return (at[3] - at[0]).length(); }
    Vec2 start() const { return direction((at[1] == at[0] ? at[2] : at[1]) - at[0]); }
    Vec2 end() const { return direction(at[3] - (at[2] == at[3] ? at[1] : at[2])); }
    void cutStart(double by) {
        double share = by / length();
        if (bent) share *= by / (from(share)[0] - at[0]).length();  // a curve's pace changes
        at = from(std::min(0.99, share));                           // what is left still has a direction
    }
    void cutEnd(double by) {
        std::reverse(at.begin(), at.end());
        cutStart(by);
        std::reverse(at.begin(), at.end());
    }

private:
    static Vec2 direction(Vec2 way) { return way == Vec2{} ? way : way * (1 / way.length()); }
    std::array<Vec2, 4> from(double share) const {
        auto mix = [share](Vec2 a, Vec2 b) { return a + (b - a) * share; };
        const Vec2 a = mix(at[0], at[1]), b = mix(at[1], at[2]), c = mix(at[2], at[3]), d = mix(b, c);
        return {mix(mix(a, b), d), d, c, at[3]};
    }
};

// Makes corners round. Their curves begin in the middle of a side at most: so a stroke ends in half a circle.
class Rounding {
public:
    // The same outline, which lives until the next one. One with other curves than the game's own font has stays as it is,
    // and so does one that would get too many points.
    FT_Outline of(FT_Outline outline, double em) {
        reach_ = em * kRound;
        outwards_ = FT_Outline_Get_Orientation(&outline) == FT_ORIENTATION_FILL_LEFT ? 1 : -1;
        points_.clear(), tags_.clear(), ends_.clear();
        for (int contour = 0, first = 0; contour < outline.n_contours; first = outline.contours[contour++] + 1) {
            const int last = outline.contours[contour];
            auto tag = [&](int i) { return i <= last ? FT_CURVE_TAG(outline.tags[i]) : FT_CURVE_TAG_ON; };
            auto point = [&](int i) {
                const FT_Vector& at = outline.points[i <= last ? i : first];
                return Vec2{double(at.x), double(at.y)};
            };
            sides_.clear();
            for (int i = first, next; i <= last; i = next) {
                const bool bent = tag(i + 1) == FT_CURVE_TAG_CUBIC;
                next = i + (bent ? 3 : 1);
                if (tag(i) != FT_CURVE_TAG_ON || tag(next) != FT_CURVE_TAG_ON) return outline;
                const Vec2 from = point(i), to = point(next), third = (to - from) * (1 / 3.0);
                if (bent) sides_.push_back({{from, point(i + 1), point(i + 2), to}, true});
                else if (from != to) sides_.push_back({{from, from + third, to - third, to}, false});
            }
            addRound();
        }
        if (points_.size() > FT_OUTLINE_POINTS_MAX) return outline;
        outline.n_points = decltype(outline.n_points)(points_.size());
        outline.n_contours = decltype(outline.n_contours)(ends_.size());
        outline.points = points_.data(), outline.tags = tags_.data(), outline.contours = ends_.data();
        return outline;
    }

private:
    using Tag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
    using End = std::remove_pointer_t<decltype(FT_Outline::contours)>;

    void addRound() {
        const size_t count = sides_.size();
        auto each = [&](auto&& corner) {
            for (size_t i = 0; i < count; ++i) corner(sides_[i], sides_[(i + 1) % count]);
        };
        each([this](Side& side, const Side& next) {
            const Vec2 in = side.end(), out = next.start();
            const double turn = in.x * out.y - in.y * out.x, reach = turn * outwards_ > 0 ? reach_ : reach_ * kInner;
            if (std::abs(turn) > kCorner) side.round = std::min({reach, side.length() / 2, next.length() / 2});
        });
        each([](Side& side, Side& next) {
            if (side.round > 0) side.cutEnd(side.round), next.cutStart(side.round);
        });
        each([this](const Side& side, const Side& next) {
            put(side.at[0], FT_CURVE_TAG_ON);
            if (side.bent) put(side.at[1], FT_CURVE_TAG_CUBIC), put(side.at[2], FT_CURVE_TAG_CUBIC);
            if (side.round == 0) return;
            const Vec2 in = side.end(), out = next.start();
            const double half = std::sqrt(std::max(0.0, (1 + in.x * out.x + in.y * out.y) / 2));  // the turn's cosine
            const double pull = (next.at[0] - side.at[3]).length() * 2 / (3 + 3 * half);          // of a circle
            put(side.at[3], FT_CURVE_TAG_ON);
            put(side.at[3] + in * pull, FT_CURVE_TAG_CUBIC), put(next.at[0] - out * pull, FT_CURVE_TAG_CUBIC);
        });
        if (count > 0) ends_.push_back(End(points_.size() - 1));
    }
    void put(Vec2 at, int tag) {
        points_.push_back({std::lround(at.x), std::lround(at.y)});
        tags_.push_back(Tag(tag));
    }

    double reach_ = 0, outwards_ = 1;
    std::vector<Side> sides_;  // of one contour
    std::vector<FT_Vector> points_;
    std::vector<Tag> tags_;
    std::vector<End> ends_;
};
}  // namespace

// Mapped, not read: of a font of twenty megabytes a run needs a few hundred letters.
struct Face::File {
    std::string path;
    void* bytes = MAP_FAILED;
    size_t size = 0;
    TTF_Font* font = nullptr;
    int index = 0;  // the font's, in its collection
    // The same once more, for its outlines: the library that measures keeps them to itself.
    FT_Library library = nullptr;
    FT_Face outlines = nullptr;
    Rounding rounding;

    explicit File(std::string file) : path(std::move(file)) {
        int handle = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (handle < 0) return;
        struct stat about {};
        if (fstat(handle, &about) == 0 && about.st_size > 0) {
            size = size_t(about.st_size);
            bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, handle, 0);
        }
        ::close(handle);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() {
        if (library) FT_Done_FreeType(library);
        if (font) {
            std::lock_guard alone(openMutex());
            TTF_CloseFont(font);
        }
        if (bytes != MAP_FAILED) munmap(bytes, size);
    }
    FT_Face outlineFace() {
        if (!library && FT_Init_FreeType(&library) == 0)
            FT_New_Memory_Face(library, static_cast<const FT_Byte*>(bytes), FT_Long(size), index, &outlines);
        return outlines;
    }
    TTF_Font* open(int index) const {
        return TTF_OpenFontIndexRW(SDL_RWFromConstMem(bytes, int(size)), 1, kMeasurePixels, index);
    }
};

std::unique_ptr<Face> Face::open(const std::string& path, std::string_view family) {
    std::lock_guard alone(openMutex());
    if (!TTF_WasInit()) TTF_Init();
    auto file = std::make_unique<File>(path);
    if (file->bytes == MAP_FAILED) return nullptr;
    file->font = file->open(0);
    if (!file->font) return nullptr;
    auto fits = [&](TTF_Font* font) { return family.empty() || TTF_FontFaceFamilyName(font) == family; };
    for (int i = 1; i < TTF_FontFaces(file->font) && !fits(file->font); ++i) {
        TTF_Font* other = file->open(i);
        if (other && fits(other)) std::swap(file->font, other), file->index = i;
        if (other) TTF_CloseFont(other);
    }
    TTF_SetFontHinting(file->font, TTF_HINTING_LIGHT);
    return std::unique_ptr<Face>(new Face(std::move(file)));
}

Face::Face(std::unique_ptr<File> file) : file_(std::move(file)) {}
Face::~Face() = default;

bool Face::has(uint32_t letter) const { return TTF_GlyphIsProvided32(file_->font, letter); }

double Face::advance(uint32_t letter) {
    int advance = 0;
    TTF_GlyphMetrics32(file_->font, letter, nullptr, nullptr, nullptr, nullptr, &advance);
    return double(advance) / kMeasurePixels;
}

int Face::measured(std::string_view between) {
    int width = 0;
    std::string text = kNeutral + std::string(between) + kNeutral;
    TTF_SizeUTF8(file_->font, text.c_str(), &width, nullptr);
    return width;
}

double Face::kerning(uint32_t left, uint32_t right) {
    auto [known, fresh] = kernings_.try_emplace(left << 16 | right, 0.0f);
    if (fresh) {
        std::string a = Utf8::from(left), b = Utf8::from(right);
        int closer = measured(a + b) - measured(a) - measured(b) + measured({});
        known->second = float(closer) / kMeasurePixels;
    }
    return known->second;
}

bool Face::hasOutlines() const {
    FT_Face face = file_->outlineFace();
    return face && FT_IS_SCALABLE(face);
}

Mask Face::mask(uint32_t letter, double pixels, double bolder, bool slanted) {
    FT_Face face = file_->outlineFace();
    if (!face || FT_Set_Char_Size(face, 0, std::lround(pixels * kSubpixels), 0, 0)) return {};
    const auto index = FT_UInt(TTF_GlyphIsProvided32(file_->font, letter));  // so the shape is the one that is measured
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT)) return {};
    FT_GlyphSlot glyph = face->glyph;
    if (glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    if (bolder > 0) embolden(glyph->outline, bolder * kSubpixels, pixels * kSubpixels);
    if (slanted) FT_Outline_Transform(&glyph->outline, &kSlant);
    if (round_) glyph->outline = file_->rounding.of(glyph->outline, pixels * kSubpixels);
    FT_BBox box;
    FT_Outline_Get_CBox(&glyph->outline, &box);
    if (std::max(box.xMax - box.xMin, box.yMax - box.yMin) > kLargest * kSubpixels) return {};
    if (FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL)) return {};
    const FT_Bitmap& painted = glyph->bitmap;
    Mask mask(int(painted.width), int(painted.rows), glyph->bitmap_left, glyph->bitmap_top);
    for (int y = 0; y < mask.height; ++y) std::copy_n(painted.buffer + y * painted.pitch, mask.width, mask.row(y));
    return mask;
}

bool Face::isSinglePicture(const std::string& sign) {
    int one = 0, width = 0;
    size_t at = 0;
    TTF_GlyphMetrics32(file_->font, Utf8::next(sign, at), nullptr, nullptr, nullptr, nullptr, &one);
    TTF_SizeUTF8(file_->font, sign.c_str(), &width, nullptr);
    return width < one * 3 / 2;
}

Size Face::pictureSize(const std::string& anySign) {
    int width = 0, height = 0;
    if (pictureSize_ == Size{} && TTF_SizeUTF8(file_->font, anySign.c_str(), &width, &height) == 0)
        pictureSize_ = {double(width), double(height)};
    return pictureSize_;
}

// Each thread has the file open for itself. The library's colours are multiplied by their alpha already.
Pixels Face::picture(const std::string& sign) const {
    thread_local std::map<std::string, std::unique_ptr<Face>> own;
    std::unique_ptr<Face>& face = own[file_->path];
    if (!face) face = open(file_->path);
    SDL_Surface* drawn = face ? TTF_RenderUTF8_Blended(face->file_->font, sign.c_str(), kWhite) : nullptr;
    if (!drawn) return {};
    Pixels result(drawn->w, drawn->h);
    for (int y = 0; y < drawn->h; ++y) {
        auto* from = reinterpret_cast<const uint32_t*>(static_cast<const char*>(drawn->pixels) + y * drawn->pitch);
        std::copy(from, from + drawn->w, result.row(y));
    }
    SDL_FreeSurface(drawn);
    return result;
}

// --- Mask

Mask Mask::grownBounds(double by) const {
    int reach = int(std::ceil(by));
    Mask result;
    result.width = width + 2 * reach, result.height = height + 2 * reach;
    result.left = left - reach, result.top = top + reach;
    return result;
}

Mask Mask::grown(double by) const {
    int reach = int(std::ceil(by));
    Mask result = grownBounds(by);
    result.cover.resize(size_t(result.width) * size_t(result.height));
    for (int dy = -reach; dy <= reach; ++dy) {
        for (int dx = -reach; dx <= reach; ++dx) {
            int share = int(std::clamp(by + 1 - std::hypot(dx, dy), 0.0, 1.0) * 256);
            if (share == 0) continue;
            for (int y = 0; y < height; ++y) {
                const uint8_t* from = row(y);
                uint8_t* to = result.row(y + reach + dy) + reach + dx;
                for (int x = 0; x < width; ++x) to[x] = std::max(to[x], uint8_t(from[x] * share >> 8));
            }
        }
    }
    return result;
}

Pixels Mask::toPixels(Color color) const {
    Pixels result(width, height);
    std::transform(cover.begin(), cover.end(), result.data.begin(), [color](uint8_t covered) {
        if (color == Color{}) return covered * 0x01010101u;
        return premultiplied({color.r, color.g, color.b, uint8_t(color.a * covered / 255)});
    });
    return result;
}
