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
constexpr const char* kNeutral = "中";  // a character without kerning

// Outlines are measured in parts of a pixel.
constexpr int kSubpixels = 64;
constexpr FT_Pos kMaxSide = 4096;  // pixels; only damaged fonts have larger letters
// Lengths of an outline in one direction, in ems. Up to `kLoose`, strokes become as bold as requested. From `kDense`
// on, they stay as they are.
constexpr double kLoose = 2.5, kDense = 9;
constexpr double kCorner = 0.3;  // sine of the smallest turn that counts as a corner
constexpr double kRound = 0.1;   // ems from a corner to the point where its curve begins
constexpr double kInner = 0.2;   // share of `kRound` for corners that point inwards
constexpr FT_Matrix kSlant{0x10000, 0x366A, 0, 0x10000};

// Several fonts may be used at the same time, but only one may be opened or closed.
std::mutex& openMutex() {
    static std::mutex mutex;
    return mutex;
}

// Makes a letter bolder, in width and height separately. Letters with long outlines get less, so that the gaps between
// their strokes stay open.
void embolden(FT_Outline& outline, double amount, double em) {
    double across = 0, up = 0;  // length of the outline in each direction
    for (int contour = 0, first = 0; contour < outline.n_contours; first = outline.contours[contour++] + 1) {
        const int last = outline.contours[contour];
        for (int i = first; i <= last; ++i) {
            const FT_Vector &from = outline.points[i], &to = outline.points[i < last ? i + 1 : first];
            across += double(std::abs(to.x - from.x));
            up += double(std::abs(to.y - from.y));
        }
    }
    auto share = [em](double length) { return std::clamp((kDense - length / em) / (kDense - kLoose), 0.0, 1.0); };
    const auto wider = FT_Pos(amount * share(up)), higher = FT_Pos(amount * share(across));
    FT_Outline_EmboldenXY(&outline, wider, higher);
    FT_Outline_Translate(&outline, -wider / 2, -higher / 2);
}

// A line or curve of an outline.
struct Side {
    std::array<Vec2, 4> points;  // start, two control points, end
    bool isCurve;                // a curve, not a line
    double cornerDistance = 0;   // distance from the end at which the corner's curve begins

    double length() const { return (points[3] - points[0]).length(); }
    Vec2 start() const { return direction((points[1] == points[0] ? points[2] : points[1]) - points[0]); }
    Vec2 end() const { return direction(points[3] - (points[2] == points[3] ? points[1] : points[2])); }
    void cutStart(double distance) {
        double share = distance / length();
        // Equal shares of a curve have different lengths.
        if (isCurve) share *= distance / (restFrom(share)[0] - points[0]).length();
        points = restFrom(std::min(0.99, share));  // the rest must keep a direction
    }
    void cutEnd(double distance) {
        std::reverse(points.begin(), points.end());
        cutStart(distance);
        std::reverse(points.begin(), points.end());
    }

private:
    static Vec2 direction(Vec2 vector) { return vector == Vec2{} ? vector : vector * (1 / vector.length()); }
    std::array<Vec2, 4> restFrom(double share) const {
        auto mix = [share](Vec2 a, Vec2 b) { return a + (b - a) * share; };
        const Vec2 a = mix(points[0], points[1]), b = mix(points[1], points[2]), c = mix(points[2], points[3]),
                   d = mix(b, c);
        return {mix(mix(a, b), d), d, c, points[3]};
    }
};

// Makes corners round. A corner takes up at most half of each side, so the end of a stroke becomes a semicircle.
class Rounding {
public:
    // Returns the rounded outline, which is valid until the next call. It stays as it is if it has other curves than
    // the game's own font, or would get too many points.
    FT_Outline of(FT_Outline outline, double em) {
        reach_ = em * kRound;
        outwards_ = FT_Outline_Get_Orientation(&outline) == FT_ORIENTATION_FILL_LEFT ? 1 : -1;
        points_.clear();
        tags_.clear();
        ends_.clear();
        for (int contour = 0, first = 0; contour < outline.n_contours; first = outline.contours[contour++] + 1) {
            const int last = outline.contours[contour];
            auto tag = [&](int i) { return i <= last ? FT_CURVE_TAG(outline.tags[i]) : FT_CURVE_TAG_ON; };
            auto point = [&](int i) {
                const FT_Vector& at = outline.points[i <= last ? i : first];
                return Vec2{double(at.x), double(at.y)};
            };
            sides_.clear();
            for (int i = first, next; i <= last; i = next) {
                const bool isCurve = tag(i + 1) == FT_CURVE_TAG_CUBIC;
                next = i + (isCurve ? 3 : 1);
                if (tag(i) != FT_CURVE_TAG_ON || tag(next) != FT_CURVE_TAG_ON) return outline;
                const Vec2 from = point(i), to = point(next), third = (to - from) * (1 / 3.0);
                if (isCurve) sides_.push_back({{from, point(i + 1), point(i + 2), to}, true});
                else if (from != to) sides_.push_back({{from, from + third, to - third, to}, false});
            }
            addRoundedContour();
        }
        if (points_.size() > FT_OUTLINE_POINTS_MAX) return outline;
        outline.n_points = decltype(outline.n_points)(points_.size());
        outline.n_contours = decltype(outline.n_contours)(ends_.size());
        outline.points = points_.data();
        outline.tags = tags_.data();
        outline.contours = ends_.data();
        return outline;
    }

private:
    using Tag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
    using End = std::remove_pointer_t<decltype(FT_Outline::contours)>;

    void addRoundedContour() {
        const size_t count = sides_.size();
        auto forEachCorner = [&](auto&& corner) {
            for (size_t i = 0; i < count; ++i) corner(sides_[i], sides_[(i + 1) % count]);
        };
        forEachCorner([this](Side& side, const Side& next) {
            const Vec2 in = side.end(), out = next.start();
            const double turn = in.x * out.y - in.y * out.x, reach = turn * outwards_ > 0 ? reach_ : reach_ * kInner;
            if (std::abs(turn) > kCorner) side.cornerDistance = std::min({reach, side.length() / 2, next.length() / 2});
        });
        forEachCorner([](Side& side, Side& next) {
            if (side.cornerDistance <= 0) return;
            side.cutEnd(side.cornerDistance);
            next.cutStart(side.cornerDistance);
        });
        forEachCorner([this](const Side& side, const Side& next) {
            addPoint(side.points[0], FT_CURVE_TAG_ON);
            if (side.isCurve) {
                addPoint(side.points[1], FT_CURVE_TAG_CUBIC);
                addPoint(side.points[2], FT_CURVE_TAG_CUBIC);
            }
            if (side.cornerDistance == 0) return;
            const Vec2 in = side.end(), out = next.start();
            // Cosine of half the turn between the sides.
            const double cosine = std::sqrt(std::max(0.0, (1 + in.x * out.x + in.y * out.y) / 2));
            // The control points are as far away as those of an arc.
            const double pull = (next.points[0] - side.points[3]).length() * 2 / (3 + 3 * cosine);
            addPoint(side.points[3], FT_CURVE_TAG_ON);
            addPoint(side.points[3] + in * pull, FT_CURVE_TAG_CUBIC);
            addPoint(next.points[0] - out * pull, FT_CURVE_TAG_CUBIC);
        });
        if (count > 0) ends_.push_back(End(points_.size() - 1));
    }
    void addPoint(Vec2 at, int tag) {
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

// The font file. It is mapped into memory, not read, as a run needs only a few hundred letters of some twenty
// megabytes.
struct Face::File {
    std::string path;
    void* bytes = MAP_FAILED;
    size_t size = 0;
    TTF_Font* font = nullptr;
    int index = 0;  // of the font in its collection
    // The same font, opened with FreeType for its outlines, which SDL_ttf doesn't provide.
    FT_Library library = nullptr;
    FT_Face outlines = nullptr;
    Rounding rounding;

    explicit File(std::string file) : path(std::move(file)) {
        int handle = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (handle < 0) return;
        struct stat info {};
        if (fstat(handle, &info) == 0 && info.st_size > 0) {
            size = size_t(info.st_size);
            bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, handle, 0);
        }
        ::close(handle);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() {
        if (library) FT_Done_FreeType(library);
        if (font) {
            std::lock_guard lock(openMutex());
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
    std::lock_guard lock(openMutex());
    if (!TTF_WasInit()) TTF_Init();
    auto file = std::make_unique<File>(path);
    if (file->bytes == MAP_FAILED) return nullptr;
    file->font = file->open(0);
    if (!file->font) return nullptr;
    auto isWanted = [&](TTF_Font* font) { return family.empty() || TTF_FontFaceFamilyName(font) == family; };
    for (int i = 1; i < TTF_FontFaces(file->font) && !isWanted(file->font); ++i) {
        TTF_Font* other = file->open(i);
        if (other && isWanted(other)) {
            std::swap(file->font, other);
            file->index = i;
        }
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

int Face::widthBetween(std::string_view text) {
    int width = 0;
    std::string joined = kNeutral + std::string(text) + kNeutral;
    TTF_SizeUTF8(file_->font, joined.c_str(), &width, nullptr);
    return width;
}

double Face::kerning(uint32_t left, uint32_t right) {
    auto [entry, isNew] = kernings_.try_emplace(left << 16 | right, 0.0f);
    if (isNew) {
        std::string a = Utf8::from(left), b = Utf8::from(right);
        int difference = widthBetween(a + b) - widthBetween(a) - widthBetween(b) + widthBetween({});
        entry->second = float(difference) / kMeasurePixels;
    }
    return entry->second;
}

bool Face::hasOutlines() const {
    FT_Face face = file_->outlineFace();
    return face && FT_IS_SCALABLE(face);
}

Mask Face::mask(uint32_t letter, double pixels, double bolder, bool slanted) {
    FT_Face face = file_->outlineFace();
    if (!face || FT_Set_Char_Size(face, 0, std::lround(pixels * kSubpixels), 0, 0)) return {};
    const auto index = FT_UInt(TTF_GlyphIsProvided32(file_->font, letter));  // the glyph that `advance` has measured
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT)) return {};
    FT_GlyphSlot glyph = face->glyph;
    if (glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    if (bolder > 0) embolden(glyph->outline, bolder * kSubpixels, pixels * kSubpixels);
    if (slanted) FT_Outline_Transform(&glyph->outline, &kSlant);
    if (round_) glyph->outline = file_->rounding.of(glyph->outline, pixels * kSubpixels);
    FT_BBox box;
    FT_Outline_Get_CBox(&glyph->outline, &box);
    if (std::max(box.xMax - box.xMin, box.yMax - box.yMin) > kMaxSide * kSubpixels) return {};
    if (FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL)) return {};
    const FT_Bitmap& painted = glyph->bitmap;
    Mask mask(int(painted.width), int(painted.rows), glyph->bitmap_left, glyph->bitmap_top);
    for (int y = 0; y < mask.height; ++y) std::copy_n(painted.buffer + y * painted.pitch, mask.width, mask.row(y));
    return mask;
}

bool Face::isSinglePicture(const std::string& emoji) {
    int firstWidth = 0, width = 0;
    size_t at = 0;
    TTF_GlyphMetrics32(file_->font, Utf8::next(emoji, at), nullptr, nullptr, nullptr, nullptr, &firstWidth);
    TTF_SizeUTF8(file_->font, emoji.c_str(), &width, nullptr);
    return width < firstWidth * 3 / 2;
}

Size Face::pictureSize(const std::string& anyEmoji) {
    int width = 0, height = 0;
    if (pictureSize_ == Size{} && TTF_SizeUTF8(file_->font, anyEmoji.c_str(), &width, &height) == 0)
        pictureSize_ = {double(width), double(height)};
    return pictureSize_;
}

// Each thread opens the file for itself. The library's colours are already premultiplied.
Pixels Face::picture(const std::string& emoji) const {
    thread_local std::map<std::string, std::unique_ptr<Face>> faces;
    std::unique_ptr<Face>& face = faces[file_->path];
    if (!face) face = open(file_->path);
    SDL_Surface* drawn = face ? TTF_RenderUTF8_Blended(face->file_->font, emoji.c_str(), kWhite) : nullptr;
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

Mask Mask::grownBounds(double pixels) const {
    int reach = int(std::ceil(pixels));
    Mask result;
    result.width = width + 2 * reach;
    result.height = height + 2 * reach;
    result.left = left - reach;
    result.top = top + reach;
    return result;
}

Mask Mask::grown(double pixels) const {
    int reach = int(std::ceil(pixels));
    Mask result = grownBounds(pixels);
    result.coverage.resize(size_t(result.width) * size_t(result.height));
    for (int dy = -reach; dy <= reach; ++dy) {
        for (int dx = -reach; dx <= reach; ++dx) {
            int share = int(std::clamp(pixels + 1 - std::hypot(dx, dy), 0.0, 1.0) * 256);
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
    std::transform(coverage.begin(), coverage.end(), result.data.begin(), [color](uint8_t covered) {
        if (color == Color{}) return covered * 0x01010101u;
        return premultiplied({color.r, color.g, color.b, uint8_t(color.a * covered / 255)});
    });
    return result;
}
