#include "engine/draw/Texture.h"

#include <SDL.h>

#include <algorithm>
#include <cstring>
#include <set>

namespace {
// Returns all textures that have a copy on a renderer. Their copies must be dropped before the renderer ends.
std::set<const Texture*>& texturesWithCopies() {
    static std::set<const Texture*> textures;
    return textures;
}

uint32_t timesAlpha(uint32_t pixel) {
    uint32_t alpha = pixel >> 24;
    return alpha == 255 ? pixel : (faded(pixel, alpha) & 0xFFFFFF) | alpha << 24;
}
}  // namespace

uint32_t premultiplied(Color c) {
    return timesAlpha(uint32_t(c.a) << 24 | uint32_t(c.r) << 16 | uint32_t(c.g) << 8 | c.b);
}

Pixels Pixels::from(SDL_Surface* surface) {
    if (!surface) return {};
    if (surface->format->format != SDL_PIXELFORMAT_ARGB8888) {
        SDL_Surface* converted = SDL_ConvertSurfaceFormat(surface, SDL_PIXELFORMAT_ARGB8888, 0);
        SDL_FreeSurface(surface);
        if (!converted) return {};
        surface = converted;
    }
    Pixels result(surface->w, surface->h);
    for (int y = 0; y < surface->h; ++y) {
        auto* from = reinterpret_cast<const uint32_t*>(static_cast<const char*>(surface->pixels) + y * surface->pitch);
        std::transform(from, from + surface->w, result.row(y), timesAlpha);
    }
    SDL_FreeSurface(surface);
    return result;
}

void Pixels::blend(const Pixels& over, int left, int top) {
    for (int y = std::max(0, -top); y < over.height && y + top < height; ++y) {
        uint32_t* to = row(y + top);
        const uint32_t* from = over.row(y);
        for (int x = std::max(0, -left); x < over.width && x + left < width; ++x) {
            if (uint32_t pixel = from[x]) to[x + left] = pixel >> 24 == 255 ? pixel : blendedOver(pixel, to[x + left]);
        }
    }
}

Pixels Pixels::part(int x, int y, int partWidth, int partHeight) const {
    Pixels result(partWidth, partHeight);
    for (int line = 0; line < partHeight; ++line) {
        if (y + line < 0 || y + line >= height) continue;
        int from = std::max(0, -x), to = std::min(partWidth, width - x);
        if (to > from) std::memcpy(result.row(line) + from, row(y + line) + x + from, size_t(to - from) * 4);
    }
    return result;
}

namespace {
// The source pixels that make up one pixel of the result, and their weights.
struct Share {
    int first = 0;
    std::vector<float> weights;
};

std::vector<Share> shares(int from, int to) {
    std::vector<Share> result(to);
    double step = double(from) / to;
    double reach = std::max(1.0, step);  // enlarged pictures blend the two nearest pixels
    for (int i = 0; i < to; ++i) {
        double centre = (i + 0.5) * step;
        int first = std::max(0, int(std::floor(centre - reach))), last = std::min(from - 1, int(centre + reach));
        Share& share = result[i];
        share.first = first;
        double sum = 0;
        for (int k = first; k <= last; ++k) {
            double weight = std::max(0.0, 1 - std::abs(k + 0.5 - centre) / reach);
            share.weights.push_back(float(weight));
            sum += weight;
        }
        for (float& weight : share.weights) weight /= float(sum);
    }
    return result;
}
}  // namespace

Pixels Pixels::scaled(int newWidth, int newHeight) const {
    if (empty() || newWidth <= 0 || newHeight <= 0) return {};
    if (newWidth == width && newHeight == height) return *this;
    struct Sum {
        float channel[4] = {};
        void add(const Sum& o, float by) {
            for (int c = 0; c < 4; ++c) channel[c] += o.channel[c] * by;
        }
    };
    auto across = shares(width, newWidth), down = shares(height, newHeight);
    std::vector<Sum> narrow(size_t(newWidth) * height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < newWidth; ++x) {
            Sum& sum = narrow[size_t(y) * newWidth + x];
            const uint32_t* from = row(y) + across[x].first;
            for (float weight : across[x].weights) {
                uint32_t pixel = *from++;
                for (int c = 0; c < 4; ++c) sum.channel[c] += float(pixel >> (c * 8) & 255) * weight;
            }
        }
    }
    Pixels result(newWidth, newHeight);
    for (int y = 0; y < newHeight; ++y) {
        for (int x = 0; x < newWidth; ++x) {
            Sum sum;
            const Sum* from = &narrow[size_t(down[y].first) * newWidth + x];
            for (float weight : down[y].weights) {
                sum.add(*from, weight);
                from += newWidth;
            }
            uint32_t pixel = 0;
            for (int c = 0; c < 4; ++c) pixel |= uint32_t(std::min(255.0f, sum.channel[c] + 0.5f)) << (c * 8);
            result.row(y)[x] = pixel;
        }
    }
    return result;
}

// --- Texture

void Texture::Free::operator()(uint32_t* p) const { std::free(p); }

// The system provides cleared memory without using any until it is written.
Texture::Texture(int width, int height, bool clear)
    : width_(width),
      height_(height),
      pixels_(static_cast<uint32_t*>(clear ? std::calloc(size_t(width) * height, 4)
                                           : std::malloc(size_t(width) * height * 4))) {
    if (!pixels_) throw std::bad_alloc();
}

Texture::~Texture() { dropCopy(); }

void Texture::write(int x, int y, const Pixels& from) {
    copyIn(x, y, from);
    markChanged(x, y, from.width, from.height);
}

void Texture::copyIn(int x, int y, const Pixels& from) {
    int wide = std::min(from.width, width_ - x), high = std::min(from.height, height_ - y);
    for (int line = 0; line < high; ++line) {
        std::memcpy(pixels_.get() + size_t(y + line) * width_ + x, from.row(line), size_t(wide) * 4);
    }
}

void Texture::markChanged(int x, int y, int width, int height) {
    int wide = std::min(width, width_ - x), high = std::min(height, height_ - y);
    writtenHeight_ = std::max(writtenHeight_, y + high);
    static int64_t writes = 0;
    lastWrite_ = ++writes;
    if (grey_) changedSinceGrey_.push_back({x, y, wide, high});
    if (copy_) changedSinceCopy_.push_back({x, y, wide, high});
}

Pixels Texture::read(const Rect& area) const {
    Atlas::waitUntilDrawn(*this, area);
    return copyOf(int(area.x), int(area.y), int(area.width), int(area.height));
}

Pixels Texture::copyOf(int left, int top, int width, int height) const {
    Pixels result(width, height);
    for (int y = 0; y < height; ++y) std::memcpy(result.row(y), row(top + y) + left, size_t(width) * 4);
    return result;
}

SDL_Texture* Texture::copyFor(SDL_Renderer* renderer) const {
    if (copyOn_ != renderer) dropCopy();
    if (!copy_) {
        copy_ = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, width_, height_);
        if (!copy_) return nullptr;
        static const SDL_BlendMode kOver = SDL_ComposeCustomBlendMode(
            SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD, SDL_BLENDFACTOR_ONE,
            SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD);
        SDL_SetTextureBlendMode(copy_, kOver);
        SDL_SetTextureScaleMode(copy_, SDL_ScaleModeLinear);
        copyOn_ = renderer;
        texturesWithCopies().insert(this);
        changedSinceCopy_ = {{0, 0, width_, writtenHeight_}};
    }
    for (const Part& part : changedSinceCopy_) {
        SDL_Rect area{part.x, part.y, part.width, part.height};
        SDL_UpdateTexture(copy_, &area, row(part.y) + part.x, width_ * 4);
    }
    changedSinceCopy_.clear();
    return copy_;
}

const Texture* Texture::grey() const {
    if (!grey_) {
        grey_ = std::make_shared<Texture>(width_, height_);
        grey_->hasWhite_ = hasWhite_;
        changedSinceGrey_ = {{0, 0, width_, writtenHeight_}};
    }
    for (const Part& part : changedSinceGrey_) {
        Pixels copy = copyOf(part.x, part.y, part.width, part.height);
        for (uint32_t& pixel : copy.data) {
            uint32_t light = greyOf(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
            // Turns it slightly blue, towards #C9CADF.
            uint32_t blue = std::min(light * 277 / 256, pixel >> 24);
            pixel = (pixel & 0xFF000000) | (light * 249 / 256) << 16 | (light * 250 / 256) << 8 | blue;
        }
        grey_->write(part.x, part.y, copy);
    }
    changedSinceGrey_.clear();
    return grey_.get();
}

void Texture::dropCopy() const {
    if (!copy_) return;
    SDL_DestroyTexture(copy_);
    copy_ = nullptr;
    copyOn_ = nullptr;
    texturesWithCopies().erase(this);
}

void Texture::dropCopies(SDL_Renderer* renderer) {
    auto textures = texturesWithCopies();  // a copy, as `dropCopy` changes the set
    for (const Texture* texture : textures) {
        if (texture->copyOn_ == renderer) texture->dropCopy();
    }
}
