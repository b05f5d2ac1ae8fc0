#pragma once
// Pixels in memory, and the textures and shared pages that hold them.
// All pixels are 0xAARRGGBB, premultiplied by alpha. So pictures scale without dark edges, and an alpha of 0 adds
// light. Small pictures and letters share large pages, so that a screen is drawn in few batches.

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

    // Converts a surface whose colours aren't premultiplied by alpha, and frees it. Returns no pixels for null.
    static Pixels from(SDL_Surface* surface);
    // Draws `over` on top, at this place.
    void blend(const Pixels& over, int x, int y);
    Pixels scaled(int newWidth, int newHeight) const;                // averages pixels when it shrinks
    Pixels part(int x, int y, int partWidth, int partHeight) const;  // transparent beyond the edges
};
uint32_t premultiplied(Color color);
inline uint32_t faded(uint32_t pixel, uint32_t alpha) {  // alpha: 0..255
    auto fadeTwoChannels = [alpha](uint32_t channels) {
        channels = channels * alpha + 0x800080;
        return (channels + (channels >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    };
    return fadeTwoChannels(pixel & 0xFF00FF) | fadeTwoChannels(pixel >> 8 & 0xFF00FF) << 8;
}
inline uint32_t blendedOver(uint32_t pixel, uint32_t below) { return pixel + faded(below, 255 - (pixel >> 24)); }
inline uint8_t greyOf(int r, int g, int b) { return uint8_t((r * 77 + g * 150 + b * 29) >> 8); }

class Texture : public std::enable_shared_from_this<Texture> {
public:
    // `clear`: false if the caller will write every pixel.
    Texture(int width, int height, bool clear = true);
    virtual ~Texture();
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    // the number of this texture's last write, counted over all textures
    int64_t lastWrite() const { return lastWrite_; }
    int width() const { return width_; }
    int height() const { return height_; }
    const uint32_t* row(int y) const { return pixels_.get() + size_t(y) * width_; }
    void write(int x, int y, const Pixels& from);
    // `write` in two steps: any thread copies pixels into an unused area, then the main thread marks it as changed.
    void copyIn(int x, int y, const Pixels& from);
    void markChanged(int x, int y, int width, int height);
    Pixels read(const Rect& area) const;                       // waits until the area is drawn
    Pixels copyOf(int x, int y, int width, int height) const;  // doesn't wait; for any thread, once the area is drawn

    // Pages of small pictures have a white spot in their top left corner, for plain colour.
    bool hasWhite() const { return hasWhite_; }
    static constexpr double kWhiteAt = 1.5;  // x and y of a place in the spot, in pixels

    const Texture* grey() const;                         // a bluish grey copy, for `DrawState::grey`
    SDL_Texture* copyFor(SDL_Renderer* renderer) const;  // the renderer's texture with the current pixels
    static void dropCopies(SDL_Renderer* renderer);      // call it when the renderer ends or has lost its textures

protected:
    bool hasWhite_ = false;

private:
    struct Free {
        void operator()(uint32_t* p) const;
    };
    struct Part {
        int x, y, width, height;
    };
    void dropCopy() const;

    int width_, height_, writtenHeight_ = 0;
    int64_t lastWrite_ = 0;
    std::unique_ptr<uint32_t[], Free> pixels_;
    mutable std::shared_ptr<Texture> grey_;
    mutable SDL_Texture* copy_ = nullptr;
    mutable SDL_Renderer* copyOn_ = nullptr;
    // Areas that have changed since `grey_` or `copy_` was updated.
    mutable std::vector<Part> changedSinceGrey_, changedSinceCopy_;
};

namespace Atlas {
// Returns a frame, on a shared page if it is small. When its texture is released, its place on the page becomes free.
FrameRef put(const Pixels& pixels, Size size, std::string name = {}, Rect centreSlice = {});
// Describes how to draw the pixels of a frame on other threads.
struct Work {
    int width, height;
    std::function<Pixels(int top, int rows, std::vector<std::string>& problems)> draw;  // called on any thread
    int rowsAtOnce;  // a large picture is drawn in bands of this many rows, in parallel
    std::function<void(const std::string& problem)> report;  // called on the main thread
    std::string key;                                         // identifies the pixels in the cache; empty: not cached
};
// Returns a frame at once, while other threads draw its pixels. `frame` has everything except the texture and the area.
// `waitUntilDrawn` collects the pixels and reports problems.
FrameRef putAsync(Frame frame, const Work& work);
// The same for a picture that `draw` draws in one call.
FrameRef putAsync(Frame frame, int width, int height, const std::function<Pixels()>& draw, std::string key = {});
// For the headless mode: draws pictures only when their pixels are needed, and caches those with a key, as tests show
// the same screens again and again.
void setCaching(bool on);
bool isCaching();
// Returns a function that waits for the frame's pixels and returns them, on any thread.
std::function<Pixels()> pixelsOf(const FrameRef& frame);
void waitUntilDrawn();
void waitUntilDrawn(double seconds);                            // waits at most this long
bool hasPending();                                              // whether any picture isn't drawn yet
bool isDrawn(const Frame& frame);                               // a frame that isn't drawn yet isn't shown
void waitUntilDrawn(const Texture& texture, const Rect& area);  // waits only for pictures in this area
std::shared_ptr<Texture> page();                                // the first shared page, for drawing plain colour
size_t pageCount();                                             // how many pages there are
void trim();                                                    // frees pages without pictures
void reset();
}  // namespace Atlas
