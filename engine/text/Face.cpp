#include "engine/text/Face.h"

#include <fcntl.h>
#include <SDL_ttf.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

#include "engine/text/Utf8.h"

namespace {
constexpr int kMeasurePixels = 1000;  // large enough that whole pixels are exact
constexpr int kPointsPerInch = 72;
constexpr SDL_Color kWhite{255, 255, 255, 255};
constexpr const char* kNeutral = "中";  // keeps its distance to every letter

// Fonts may be used side by side, but only one at a time may be opened or closed.
std::mutex& opening() {
    static std::mutex one;
    return one;
}
}  // namespace

// Mapped, not read: of a font of twenty megabytes a run needs a few hundred letters.
struct Face::File {
    std::string path;
    void* bytes = MAP_FAILED;
    size_t size = 0;
    TTF_Font* font = nullptr;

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
        if (font) {
            std::lock_guard alone(opening());
            TTF_CloseFont(font);
        }
        if (bytes != MAP_FAILED) munmap(bytes, size);
    }
    TTF_Font* open(int index) const {
        return TTF_OpenFontIndexRW(SDL_RWFromConstMem(bytes, int(size)), 1, kMeasurePixels, index);
    }
};

std::unique_ptr<Face> Face::open(const std::string& path, std::string_view family) {
    std::lock_guard alone(opening());
    if (!TTF_WasInit()) TTF_Init();
    auto file = std::make_unique<File>(path);
    if (file->bytes == MAP_FAILED) return nullptr;
    file->font = file->open(0);
    if (!file->font) return nullptr;
    auto fits = [&](TTF_Font* font) { return family.empty() || TTF_FontFaceFamilyName(font) == family; };
    for (int i = 1; i < TTF_FontFaces(file->font) && !fits(file->font); ++i) {
        TTF_Font* other = file->open(i);
        if (other && fits(other)) std::swap(file->font, other);
        if (other) TTF_CloseFont(other);
    }
    TTF_SetFontHinting(file->font, TTF_HINTING_LIGHT);
    return std::unique_ptr<Face>(new Face(std::move(file)));
}

Face::Face(std::unique_ptr<File> file) : file_(std::move(file)) {}
Face::~Face() = default;

void Face::setSize(double pixels) {
    if (size_ == pixels) return;
    size_ = pixels;
    // The library takes whole points only; as resolution the size may have fractions.
    auto resolution = unsigned(std::lround(pixels * kPointsPerInch));
    TTF_SetFontSizeDPI(file_->font, 1, resolution, resolution);
}

bool Face::has(uint32_t letter) const { return TTF_GlyphIsProvided32(file_->font, letter); }

double Face::advance(uint32_t letter) {
    setSize(kMeasurePixels);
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
        setSize(kMeasurePixels);
        std::string a = Utf8::from(left), b = Utf8::from(right);
        int closer = measured(a + b) - measured(a) - measured(b) + measured({});
        known->second = float(closer) / kMeasurePixels;
    }
    return known->second;
}

Mask Face::mask(uint32_t letter, double pixels, bool slanted) {
    setSize(pixels);
    if (slanted) TTF_SetFontStyle(file_->font, TTF_STYLE_ITALIC);
    int left = 0, top = 0;
    TTF_GlyphMetrics32(file_->font, letter, &left, nullptr, nullptr, &top, nullptr);
    SDL_Surface* drawn = TTF_RenderGlyph32_Blended(file_->font, letter, kWhite);
    if (slanted) TTF_SetFontStyle(file_->font, TTF_STYLE_NORMAL);
    if (!drawn) return {};

    // The library moves a letter that would reach past the edge of its picture.
    Mask mask(drawn->w, drawn->h, std::min(0, left), std::max(TTF_FontAscent(file_->font), top));
    for (int y = 0; y < drawn->h; ++y) {
        auto* from = reinterpret_cast<const uint32_t*>(static_cast<const char*>(drawn->pixels) + y * drawn->pitch);
        std::transform(from, from + drawn->w, mask.row(y), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    }
    SDL_FreeSurface(drawn);
    return mask.cropped();
}

bool Face::single(const std::string& sign) {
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

Mask Mask::room(double by) const {
    int reach = int(std::ceil(by));
    Mask result;
    result.width = width + 2 * reach, result.height = height + 2 * reach;
    result.left = left - reach, result.top = top + reach;
    return result;
}

Mask Mask::grown(double by) const {
    int reach = int(std::ceil(by));
    Mask result = room(by);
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

Mask Mask::shrunk(int times) const {
    auto below = [times](int at) { return at >= 0 ? at / times : -((times - 1 - at) / times); };
    // Its first whole pixel, and where this mask starts inside it.
    int x0 = below(left), y0 = -below(-top), insideX = left - x0 * times, insideY = y0 * times - top;
    Mask result((insideX + width + times - 1) / times, (insideY + height + times - 1) / times, x0, y0);
    std::vector<int> sums(result.width);
    for (int y = 0; y < result.height; ++y) {
        std::fill(sums.begin(), sums.end(), 0);
        for (int line = 0; line < times; ++line) {
            int from = y * times + line - insideY;
            if (from < 0 || from >= height) continue;
            for (int x = 0; x < width; ++x) sums[(x + insideX) / times] += row(from)[x];
        }
        for (int x = 0; x < result.width; ++x) result.row(y)[x] = uint8_t(sums[x] / (times * times));
    }
    return result;
}

Mask Mask::cropped() const {
    int x0 = width, x1 = 0, y0 = height, y1 = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (!row(y)[x]) continue;
            x0 = std::min(x0, x), x1 = std::max(x1, x + 1);
            y0 = std::min(y0, y), y1 = std::max(y1, y + 1);
        }
    }
    if (x0 >= x1) return {};
    Mask result(x1 - x0, y1 - y0, left + x0, top - y0);
    for (int y = y0; y < y1; ++y) std::copy(row(y) + x0, row(y) + x1, result.row(y - y0));
    return result;
}

Pixels Mask::in(Color color) const {
    Pixels result(width, height);
    std::transform(cover.begin(), cover.end(), result.data.begin(), [color](uint8_t covered) {
        if (color == Color{}) return covered * 0x01010101u;
        return premultiplied({color.r, color.g, color.b, uint8_t(color.a * covered / 255)});
    });
    return result;
}
