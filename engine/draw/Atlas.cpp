// Draws pictures on other threads, and places small ones on shared pages.
// A page consists of shelves, which are rows of pictures of similar height with free gaps.

#include <chrono>
#include <deque>
#include <list>
#include <unordered_map>

#include "engine/base/Workers.h"
#include "engine/draw/Texture.h"

namespace {
constexpr int kPageSide = 2048;
constexpr int kMaxSharedSide = 512;  // a picture with a longer side has a texture of its own
constexpr int kGap = 2;              // clear pixels between pictures
constexpr int kWhiteSide = 4;
constexpr size_t kMinPendingLimit = 100;

struct Gap {
    int from, to;
};
struct Shelf {
    int y, height;
    std::vector<Gap> gaps;
    bool empty() const { return gaps.size() == 1 && gaps[0].from == 0 && gaps[0].to == kPageSide; }
};

class Page : public Texture {
public:
    Page() : Texture(kPageSide, kPageSide) {
        hasWhite_ = true;
        Pixels white(kWhiteSide, kWhiteSide);
        std::fill(white.data.begin(), white.data.end(), 0xFFFFFFFF);
        write(0, 0, white);
    }

    // Returns the corner of a free place, or x = -1.
    std::pair<int, int> allocate(int width, int height) {
        Shelf* best = nullptr;
        size_t bestGap = 0;
        for (Shelf& shelf : shelves_) {
            bool fits = shelf.height >= height && (!best || shelf.height < best->height);
            if (!fits || (shelf.height > height * 3 / 2 && !shelf.empty())) continue;
            for (size_t i = 0; i < shelf.gaps.size(); ++i) {
                if (shelf.gaps[i].to - shelf.gaps[i].from < width) continue;
                best = &shelf;
                bestGap = i;
                break;
            }
        }
        if (!best) {
            int rounded = height < 64 ? (height + 3) / 4 * 4 : (height + 15) / 16 * 16;
            if (used_ + height > kPageSide) return {-1, 0};
            rounded = std::min(rounded, kPageSide - used_);
            shelves_.push_back({used_, rounded, {{0, kPageSide}}});
            used_ += rounded;
            best = &shelves_.back();
            bestGap = 0;
        }
        Gap& gap = best->gaps[bestGap];
        int x = gap.from;
        gap.from += width;
        if (gap.from == gap.to) best->gaps.erase(best->gaps.begin() + bestGap);
        return {x, best->y};
    }

    void release(int x, int y, int width) {
        auto shelf = std::find_if(shelves_.begin(), shelves_.end(), [&](const Shelf& s) { return s.y == y; });
        auto& gaps = shelf->gaps;
        auto gap = std::find_if(gaps.begin(), gaps.end(), [&](const Gap& other) { return other.from > x; });
        gap = gaps.insert(gap, {x, x + width});
        if (gap + 1 != gaps.end() && gap->to == (gap + 1)->from) {
            gap->to = (gap + 1)->to;
            gaps.erase(gap + 1);
        }
        if (gap != gaps.begin() && (gap - 1)->to == gap->from) {
            (gap - 1)->to = gap->to;
            gaps.erase(gap);
        }
        while (!shelves_.empty() && shelves_.back().empty()) {
            used_ = shelves_.back().y;
            shelves_.pop_back();
        }
    }

    bool empty() const { return shelves_.empty(); }

private:
    std::list<Shelf> shelves_;
    int used_ = kWhiteSide + kGap;
};

// A place on a page. It is free again when this object is destroyed.
struct Place {
    std::shared_ptr<Page> page;
    int x, y, width;
    ~Place() { page->release(x, y, width); }
};

std::vector<std::shared_ptr<Page>>& allPages() {
    static std::vector<std::shared_ptr<Page>> pages;
    return pages;
}

std::shared_ptr<Place> findPlace(int width, int height) {
    for (auto& page : allPages()) {
        if (auto [x, y] = page->allocate(width, height); x >= 0)
            return std::shared_ptr<Place>(new Place{page, x, y, width});
    }
    allPages().push_back(std::make_shared<Page>());
    auto& page = allPages().back();
    auto [x, y] = page->allocate(width, height);
    return std::shared_ptr<Place>(new Place{page, x, y, width});
}

// Some rows of a picture.
struct Band {
    Pixels pixels;  // empty if they are in the texture already
    std::vector<std::string> problems;
};
Band drawBand(const auto& draw, int width, int top, int rows) {
    Band band;
    try {
        band.pixels = draw(top, rows, band.problems);
    } catch (const std::exception& error) {  // such as a lack of memory
        band.problems.push_back(error.what());
    }
    if (band.pixels.width != width || band.pixels.height != rows) band.pixels = band.pixels.part(0, 0, width, rows);
    return band;
}

// The texture of a large picture, or the pixels of a small one.
struct CachedDrawing {
    std::shared_ptr<Texture> texture;
    Pixels pixels;
    size_t bytes() const {
        const size_t own = texture ? size_t(texture->width()) * texture->height() : 0;
        return (own + pixels.data.size()) * sizeof(uint32_t);
    }
};
// For the headless mode. The oldest drawings are dropped first.
class DrawingCache {
public:
    const CachedDrawing* find(const std::string& key) const {
        const auto found = drawings_.find(key);
        return found == drawings_.end() ? nullptr : &found->second;
    }
    void add(const std::string& key, CachedDrawing drawn) {
        const auto [entry, isNew] = drawings_.try_emplace(key, std::move(drawn));
        if (!isNew) return;
        keys_.push_back(key);
        for (bytes_ += entry->second.bytes(); bytes_ > kMaxBytes && keys_.size() > 1; keys_.pop_front()) {
            const auto oldest = drawings_.find(keys_.front());
            bytes_ -= oldest->second.bytes();
            drawings_.erase(oldest);
        }
    }

private:
    static constexpr size_t kMaxBytes = 400 << 20;
    std::unordered_map<std::string, CachedDrawing> drawings_;
    std::deque<std::string> keys_;  // the oldest first
    size_t bytes_ = 0;
};
bool caching = false;
DrawingCache& drawingCache() {
    static DrawingCache cache;
    return cache;
}

constexpr auto kForever = std::chrono::steady_clock::time_point::max();

// A picture whose pixels aren't in its texture yet. Other threads write a large picture into its own texture. The main
// thread copies a small one to its shared page.
struct Pending {
    std::shared_ptr<Texture> texture;
    // The picture's area in the texture, with the clear rim.
    int x = 0, y = 0, width = 0, height = 0;
    std::vector<std::shared_future<Band>> bands;
    Atlas::Work work;  // kept so that its captures are destroyed on the main thread

    void begin() {
        if (!bands.empty()) return;
        if (width == work.width) {  // has its own texture
            for (int top = 0; top < height; top += work.rowsAtOnce) {
                int rows = std::min(work.rowsAtOnce, height - top);
                bands.push_back(Workers::runAsync([draw = work.draw, wide = width, top, rows, to = texture] {
                    Band band = drawBand(draw, wide, top, rows);
                    to->copyIn(0, top, std::exchange(band.pixels, {}));
                    return band;
                }));
            }
        } else {
            bands.push_back(Workers::runAsync([draw = work.draw, width = work.width, height = work.height] {
                Band band = drawBand(draw, width, 0, height);
                band.pixels = band.pixels.part(-1, -1, width + kGap, height + kGap);
                return band;
            }));
        }
    }
    bool overlaps(const Texture& other, const Rect& area) const {
        return texture.get() == &other && x < area.right() && area.x < x + width && y < area.top() &&
               area.y < y + height;
    }
    // Returns false if the time is over first. `help`: works on queued jobs while it waits.
    bool waitUntil(std::chrono::steady_clock::time_point end, bool help) const {
        constexpr std::chrono::microseconds kPollInterval{200};
        for (const auto& band : bands) {
            while (band.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
                if (std::chrono::steady_clock::now() >= end) return false;
                if (!help || !Workers::runQueuedJob()) band.wait_for(kPollInterval);
            }
        }
        return true;
    }
    void drawNow() {
        begin();
        waitUntil(kForever, true);
        finish();
    }
    void finish() {
        bool complete = true;
        for (const auto& future : bands) {
            const Band& band = future.get();
            if (!band.pixels.empty()) texture->copyIn(x, y, band.pixels);
            for (const std::string& problem : band.problems) {
                if (work.report) work.report(problem);
                complete = false;
            }
        }
        texture->markChanged(x, y, width, height);
        if (!complete || !caching || work.key.empty()) return;
        const Pixels& drawn = bands[0].get().pixels;
        drawingCache().add(work.key, drawn.empty() ? CachedDrawing{texture, {}} : CachedDrawing{{}, drawn});
    }
};
std::vector<Pending>& pending() {
    static std::vector<Pending> pictures;
    return pictures;
}

size_t pendingLimit = 0;  // the number of pending pictures at which `dropUnused` is called
// Drops pending pictures without a frame, and frees their places. In the headless mode, most pictures are never needed.
void dropUnused() {
    std::erase_if(pending(), [](const Pending& picture) { return picture.texture.use_count() == 1; });
    pendingLimit = 2 * pending().size() + kMinPendingLimit;
}
}  // namespace

FrameRef Atlas::putAsync(Frame frame, const Work& work) {
    const int width = work.width, height = work.height;
    Pending picture;
    picture.work = work;
    frame.area = {0, 0, double(width), double(height)};
    const CachedDrawing* cached = caching ? drawingCache().find(work.key) : nullptr;
    if (cached && cached->texture) {
        frame.texture = cached->texture;
        return std::make_shared<Frame>(std::move(frame));
    }
    if (width > kMaxSharedSide || height > kMaxSharedSide) {
        picture.texture = std::make_shared<Texture>(width, height, false);
        picture.width = width;
        picture.height = height;
    } else {
        // The clear rim is written, too, as the place may have been used before.
        picture.width = width + kGap;
        picture.height = height + kGap;
        auto place = findPlace(picture.width, picture.height);
        picture.texture = std::shared_ptr<Texture>(place, place->page.get());
        picture.x = place->x;
        picture.y = place->y;
        frame.area.x = place->x + 1;
        frame.area.y = place->y + 1;
        if (cached) {
            place->page->write(place->x, place->y, cached->pixels);
            frame.texture = picture.texture;
            return std::make_shared<Frame>(std::move(frame));
        }
    }
    frame.texture = picture.texture;
    if (!caching) picture.begin();
    else if (pending().size() > pendingLimit) dropUnused();
    pending().push_back(std::move(picture));
    return std::make_shared<Frame>(std::move(frame));
}

FrameRef Atlas::putAsync(Frame frame, int width, int height, const std::function<Pixels()>& draw, std::string key) {
    auto drawWhole = [draw](int, int, std::vector<std::string>&) { return draw(); };
    return putAsync(std::move(frame), {width, height, drawWhole, height, {}, std::move(key)});
}

void Atlas::setCaching(bool on) { caching = on; }
bool Atlas::isCaching() { return caching; }

std::function<Pixels()> Atlas::pixelsOf(const FrameRef& frame) {
    std::vector<std::shared_future<Band>> bands;
    for (Pending& picture : pending()) {
        if (!picture.overlaps(*frame->texture, frame->area)) continue;
        picture.begin();
        bands = picture.bands;
    }
    // Doesn't use the frame later, as it may have got other pixels by then (Redraw.h).
    return [texture = frame->texture, area = frame->area, bands] {
        int width = int(area.width), height = int(area.height);
        for (const auto& band : bands) {
            if (!band.get().pixels.empty()) return band.get().pixels.part(1, 1, width, height);
        }
        return texture->copyOf(int(area.x), int(area.y), width, height);
    };
}

void Atlas::waitUntilDrawn(double seconds) {
    auto timeout =
        std::chrono::duration_cast<std::chrono::steady_clock::duration>(std::chrono::duration<double>(seconds));
    auto end = std::chrono::steady_clock::now() + timeout;
    for (Pending& picture : pending()) picture.begin();
    std::erase_if(pending(), [&](Pending& picture) {
        bool done = picture.waitUntil(end, false);
        if (done) picture.finish();
        return done;
    });
}

void Atlas::waitUntilDrawn() {
    for (Pending& picture : pending()) picture.begin();
    for (Pending& picture : std::exchange(pending(), {})) picture.drawNow();
}

void Atlas::waitUntilDrawn(const Texture& texture, const Rect& area) {
    std::erase_if(pending(), [&](Pending& picture) {
        bool isInArea = picture.overlaps(texture, area);
        if (isInArea) picture.drawNow();
        return isInArea;
    });
}

bool Atlas::isDrawn(const Frame& frame) {
    return std::none_of(pending().begin(), pending().end(),
                        [&](const Pending& picture) { return picture.overlaps(*frame.texture, frame.area); });
}

bool Atlas::hasPending() { return !pending().empty(); }

FrameRef Atlas::put(const Pixels& pixels, Size size, std::string name, Rect centreSlice) {
    auto frame = std::make_shared<Frame>();
    frame->name = std::move(name);
    frame->size = size;
    frame->centreSlice = centreSlice;
    frame->area = {0, 0, double(pixels.width), double(pixels.height)};
    if (pixels.empty()) {
        frame->texture = page();
        frame->area = {};
    } else if (pixels.width > kMaxSharedSide || pixels.height > kMaxSharedSide) {
        frame->texture = std::make_shared<Texture>(pixels.width, pixels.height);
        frame->texture->write(0, 0, pixels);
    } else {
        // The clear rim is written, too, as the place may have been used before.
        auto place = findPlace(pixels.width + kGap, pixels.height + kGap);
        place->page->write(place->x, place->y, pixels.part(-1, -1, pixels.width + kGap, pixels.height + kGap));
        frame->area.x = place->x + 1;
        frame->area.y = place->y + 1;
        frame->texture = std::shared_ptr<Texture>(place, place->page.get());
    }
    return frame;
}

std::shared_ptr<Texture> Atlas::page() {
    if (allPages().empty()) allPages().push_back(std::make_shared<Page>());
    return allPages().front();
}

size_t Atlas::pageCount() { return allPages().size(); }

void Atlas::trim() {
    std::erase_if(pending(),
                  [](const Pending& picture) { return picture.bands.empty() && picture.texture.use_count() == 1; });
    std::erase_if(allPages(), [](const auto& page) { return page->empty(); });
}

void Atlas::reset() {
    std::erase_if(pending(), [](const Pending& picture) { return picture.bands.empty(); });
    waitUntilDrawn();
    allPages().clear();
    pendingLimit = 0;
}
