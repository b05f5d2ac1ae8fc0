#pragma once
// Pixels, and the textures that hold them. Everything is kept as 0xAARRGGBB with the colour already multiplied by
// alpha: so pictures scale without dark rims, and adding light is the same blending with an alpha of 0. Small pictures
// and letters share large pages, so that a screen is drawn in few batches.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/Frame.h"

struct SDL_Renderer;
struct SDL_Surface;
struct SDL_Texture;

struct Pixels {
    Pixels() = default;
    Pixels(int width, int height) : width(width), height(height), data(size_t(width) * height) {}

    int width = 0, height = 0;
    std::vector<uint32_t> data;
    uint32_t* row(int y) { return data.data() + size_t(y) * width; }
    const uint32_t* row(int y) const { return data.data() + size_t(y) * width; }
    bool empty() const { return data.empty(); }

    static Pixels from(SDL_Surface* surface);  // any format, plain alpha; takes the surface; empty for null
    void blend(const Pixels& over, int x, int y);
    Pixels scaled(int newWidth, int newHeight) const;  // averages areas when it shrinks
    Pixels part(int x, int y, int partWidth, int partHeight) const;
};
uint32_t premultiplied(Color color);
inline uint32_t faded(uint32_t pixel, uint32_t alpha) {  // alpha: 0..255
    auto pair = [alpha](uint32_t two) {
        two = two * alpha + 0x800080;
        return (two + (two >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    };
    return pair(pixel & 0xFF00FF) | pair(pixel >> 8 & 0xFF00FF) << 8;
}
inline uint32_t blendedOver(uint32_t pixel, uint32_t below) { return pixel + faded(below, 255 - (pixel >> 24)); }
inline uint8_t greyOf(int r, int g, int b) { return uint8_t((r * 77 + g * 150 + b * 29) >> 8); }

class Texture : public std::enable_shared_from_this<Texture> {
public:
    Texture(int width, int height, bool clear = true);  // or else all of it will be written
    virtual ~Texture();
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    int64_t lastWrite() const { return lastWrite_; }  // its number among the writes to all textures
    int width() const { return width_; }
    int height() const { return height_; }
    const uint32_t* row(int y) const { return pixels_.get() + size_t(y) * width_; }
    void write(int x, int y, const Pixels& from);
    // Its two halves: any thread may copy into what nobody reads yet; then the main thread says so.
    void copyIn(int x, int y, const Pixels& from);
    void markChanged(int x, int y, int width, int height);
    Pixels read(const Rect& area) const;                       // waits for what is still being drawn there
    Pixels copyOf(int x, int y, int width, int height) const;  // does not; any thread may ask for what is drawn

    // Pages of small pictures keep a white spot in their top left corner: plain colour needs no texture of its own.
    bool hasWhite() const { return hasWhite_; }
    static constexpr double kWhiteAt = 1.5;

    const Texture* grey() const;                         // the same in true grey, made when first asked for
    SDL_Texture* copyFor(SDL_Renderer* renderer) const;  // the renderer's copy, brought up to date
    static void dropCopies(SDL_Renderer* renderer);      // it goes, or has lost its copies

protected:
    bool hasWhite_ = false;

private:
    struct Free {
        void operator()(uint32_t* p) const;
    };
    // A derived copy, and what has been written since it was last brought up to date.
    struct Part {
        int x, y, width, height;
    };
    void dropCopy() const;

    int width_, height_, usedHeight_ = 0;
    int64_t lastWrite_ = 0;
    std::unique_ptr<uint32_t[], Free> pixels_;
    mutable std::shared_ptr<Texture> grey_;
    mutable SDL_Texture* copy_ = nullptr;
    mutable SDL_Renderer* copyOn_ = nullptr;
    mutable std::vector<Part> newForGrey_, newForCopy_;
};

namespace Atlas {
// A frame with these pixels, on a page shared with others where it is small enough. Its place is free again once nobody
// holds the frame's texture.
FrameRef put(const Pixels& pixels, Size points, std::string name = {}, Rect middle = {});
// The same at once, for a frame whose name, measures and so on are filled in, while other threads draw its pixels. It
// counts as drawn after `finish`; what could not be drawn is told then, too.
struct Work {
    int width, height;
    std::function<Pixels(int top, int rows, std::vector<std::string>& problems)> draw;  // on any thread
    int rowsAtOnce;  // of a large one: bands of so many rows, side by side
    std::function<void(const std::string& problem)> report;
    std::string key;  // says all that the pixels depend on; else empty
};
FrameRef putAsync(Frame frame, const Work& work);
// A small one, in one go.
FrameRef putAsync(Frame frame, int width, int height, const std::function<Pixels()>& draw, std::string key = {});
// Headless: work begins when its pixels are asked for, and with a key it is done once in the life of the process. So tests
// need not draw the same screens again and again.
void setCaching(bool on);
bool isCaching();
std::function<Pixels()> pixelsOf(const FrameRef& frame);  // for such work: waits there for what is still being drawn
void waitUntilDrawn();                                    // waits for all of them
void waitUntilDrawn(double seconds);                      // at most so long
bool hasPending();                                        // for any
bool isDrawn(const Frame& frame);                         // until then it is not shown
void waitUntilDrawn(const Texture& texture, const Rect& area);  // only for what is drawn there
std::shared_ptr<Texture> page();                                // one with a white spot
size_t pages();
void trim();  // pages without a picture go
void reset();
}  // namespace Atlas
