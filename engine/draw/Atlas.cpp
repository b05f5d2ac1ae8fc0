// Pages of small pictures: rows of equal height ("shelves"), each with its free gaps.

#include <chrono>
#include <deque>
#include <list>
#include <unordered_map>

#include "engine/base/Workers.h"
#include "engine/draw/Texture.h"

namespace {
constexpr int kPageSide = 2048;
constexpr int kMaxSharedSide = 512;  // a picture with a longer side has a texture of its own
constexpr int kGap = 2;              // clear pixels between pictures, so that none shines into its neighbour
constexpr int kWhiteSide = 4;
constexpr size_t kFewUnseen = 100;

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

    // The top left corner of a free place, or x = -1.
    std::pair<int, int> take(int width, int height) {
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

    void giveBack(int x, int y, int width) {
        auto shelf = std::find_if(shelves_.begin(), shelves_.end(), [&](const Shelf& s) { return s.y == y; });
        auto& gaps = shelf->gaps;
        auto at = std::find_if(gaps.begin(), gaps.end(), [&](const Gap& gap) { return gap.from > x; });
        at = gaps.insert(at, {x, x + width});
        if (at + 1 != gaps.end() && at->to == (at + 1)->from) {
            at->to = (at + 1)->to;
            gaps.erase(at + 1);
        }
        if (at != gaps.begin() && (at - 1)->to == at->from) {
            (at - 1)->to = at->to;
            gaps.erase(at);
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

// Holds one picture's place on its page.
struct Place {
    std::shared_ptr<Page> page;
    int x, y, width;
    ~Place() { page->giveBack(x, y, width); }
};

std::vector<std::shared_ptr<Page>>& allPages() {
    static std::vector<std::shared_ptr<Page>> pages;
    return pages;
}

std::shared_ptr<Place> findPlace(int width, int height) {
    for (auto& page : allPages()) {
        if (auto [x, y] = page->take(width, height); x >= 0)
            return std::shared_ptr<Place>(new Place{page, x, y, width});
    }
    allPages().push_back(std::make_shared<Page>());
    auto& page = allPages().back();
    auto [x, y] = page->take(width, height);
    return std::shared_ptr<Place>(new Place{page, x, y, width});
}

// Some rows of a picture that other threads draw.
struct Band {
    Pixels pixels;  // none when they are in place already
    std::vector<std::string> problems;
};
Band bandOf(const auto& draw, int width, int top, int rows) {
    Band band;
    try {
        band.pixels = draw(top, rows, band.problems);
    } catch (const std::exception& error) {  // no memory for it
        band.problems.push_back(error.what());
    }
    if (band.pixels.width != width || band.pixels.height != rows) band.pixels = band.pixels.part(0, 0, width, rows);
    return band;
}

// Drawn before, in this process: a texture of its own, or what goes onto a page.
struct CachedDrawing {
    std::shared_ptr<Texture> texture;
    Pixels pixels;
    size_t bytes() const {
        const size_t own = texture ? size_t(texture->width()) * texture->height() : 0;
        return (own + pixels.data.size()) * sizeof(uint32_t);
    }
};
// Those of the last screens; the oldest go first.
class DrawingCache {
public:
    const CachedDrawing* find(const std::string& key) const {
        const auto known = all_.find(key);
        return known == all_.end() ? nullptr : &known->second;
    }
    void keep(const std::string& key, CachedDrawing drawn) {
        const auto [place, isNew] = all_.try_emplace(key, std::move(drawn));
        if (!isNew) return;
        order_.push_back(key);
        for (bytes_ += place->second.bytes(); bytes_ > kMost && order_.size() > 1; order_.pop_front()) {
            const auto oldest = all_.find(order_.front());
            bytes_ -= oldest->second.bytes();
            all_.erase(oldest);
        }
    }

private:
    static constexpr size_t kMost = 400 << 20;
    std::unordered_map<std::string, CachedDrawing> all_;
    std::deque<std::string> order_;
    size_t bytes_ = 0;
};
bool caching = false;
DrawingCache& drawingCache() {
    static DrawingCache all;
    return all;
}

// A picture that is being drawn. Other threads write into a large texture of its own; what goes onto a shared page is
// written there by the main thread.
struct Pending {
    std::shared_ptr<Texture> texture;
    int x = 0, y = 0, width = 0, height = 0;
    std::vector<std::shared_future<Band>> bands;
    Atlas::Work work;  // what it holds goes on the main thread

    void begin() {
        if (!bands.empty()) return;
        if (width == work.width) {  // a texture of its own
            for (int top = 0; top < height; top += work.rowsAtOnce) {
                int rows = std::min(work.rowsAtOnce, height - top);
                bands.push_back(Workers::runAsync([draw = work.draw, wide = width, top, rows, to = texture] {
                    Band band = bandOf(draw, wide, top, rows);
                    to->copyIn(0, top, std::exchange(band.pixels, {}));
                    return band;
                }));
            }
        } else {
            bands.push_back(Workers::runAsync([draw = work.draw, wide = work.width, high = work.height] {
                Band band = bandOf(draw, wide, 0, high);
                band.pixels = band.pixels.part(-1, -1, wide + kGap, high + kGap);
                return band;
            }));
        }
    }
    bool overlaps(const Texture& on, const Rect& area) const {
        return texture.get() == &on && x < area.right() && area.x < x + width && y < area.top() && area.y < y + height;
    }
    bool waitUntil(std::chrono::steady_clock::time_point end, bool help) const {
        constexpr std::chrono::microseconds kLook{200};
        for (const auto& band : bands) {
            while (band.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
                if (std::chrono::steady_clock::now() >= end) return false;
                if (!help || !Workers::runQueuedJob()) band.wait_for(kLook);
            }
        }
        return true;
    }
    void finish() {
        bool whole = true;
        for (const auto& drawing : bands) {
            const Band& band = drawing.get();
            if (!band.pixels.empty()) texture->copyIn(x, y, band.pixels);
            for (const std::string& problem : band.problems) {
                if (work.report) work.report(problem);
                whole = false;
            }
        }
        texture->markChanged(x, y, width, height);
        if (!whole || !caching || work.key.empty()) return;
        const Pixels& drawn = bands[0].get().pixels;
        drawingCache().keep(work.key, drawn.empty() ? CachedDrawing{texture, {}} : CachedDrawing{{}, drawn});
    }
};
std::vector<Pending>& pending() {
    static std::vector<Pending> all;
    return all;
}

// Headless, most pictures are never looked at: their places are free again once nobody holds them.
size_t mostPending = 0;  // with more of them it is worth a look
void dropUnseen() {
    std::erase_if(pending(), [](const Pending& one) { return one.texture.use_count() == 1; });
    mostPending = 2 * pending().size() + kFewUnseen;
}
constexpr auto kForever = std::chrono::steady_clock::time_point::max();
}  // namespace

FrameRef Atlas::putAsync(Frame frame, const Work& work) {
    const int width = work.width, height = work.height;
    Pending one;
    one.work = work;
    frame.area = {0, 0, double(width), double(height)};
    const CachedDrawing* known = caching ? drawingCache().find(work.key) : nullptr;
    if (known && known->texture) {
        frame.texture = known->texture;
        return std::make_shared<Frame>(std::move(frame));
    }
    if (width > kMaxSharedSide || height > kMaxSharedSide) {
        one.texture = std::make_shared<Texture>(width, height, false);
        one.width = width, one.height = height;
    } else {
        // The clear rim is written too: the place may have been used before.
        one.width = width + kGap, one.height = height + kGap;
        auto place = findPlace(one.width, one.height);
        one.texture = std::shared_ptr<Texture>(place, place->page.get());
        one.x = place->x, one.y = place->y;
        frame.area.x = place->x + 1, frame.area.y = place->y + 1;
        if (known) {
            place->page->write(place->x, place->y, known->pixels);
            frame.texture = one.texture;
            return std::make_shared<Frame>(std::move(frame));
        }
    }
    frame.texture = one.texture;
    if (!caching) one.begin();
    else if (pending().size() > mostPending) dropUnseen();
    pending().push_back(std::move(one));
    return std::make_shared<Frame>(std::move(frame));
}

FrameRef Atlas::putAsync(Frame frame, int width, int height, const std::function<Pixels()>& draw, std::string key) {
    auto all = [draw](int, int, std::vector<std::string>&) { return draw(); };
    return putAsync(std::move(frame), {width, height, all, height, {}, std::move(key)});
}

void Atlas::setCaching(bool on) { caching = on; }
bool Atlas::isCaching() { return caching; }

std::function<Pixels()> Atlas::pixelsOf(const FrameRef& frame) {
    std::vector<std::shared_future<Band>> bands;
    for (Pending& one : pending()) {
        if (one.overlaps(*frame->texture, frame->area)) one.begin(), bands = one.bands;
    }
    return [texture = frame->texture, area = frame->area, bands] {  // the frame itself may get other pixels meanwhile
        int wide = int(area.width), high = int(area.height);
        for (const auto& band : bands) {
            if (!band.get().pixels.empty()) return band.get().pixels.part(1, 1, wide, high);
        }
        return texture->copyOf(int(area.x), int(area.y), wide, high);
    };
}

void Atlas::waitUntilDrawn(double seconds) {
    auto patience =
        std::chrono::duration_cast<std::chrono::steady_clock::duration>(std::chrono::duration<double>(seconds));
    auto end = std::chrono::steady_clock::now() + patience;
    for (Pending& one : pending()) one.begin();
    std::erase_if(pending(), [&](Pending& one) {
        bool there = one.waitUntil(end, false);
        if (there) one.finish();
        return there;
    });
}

void Atlas::waitUntilDrawn() {
    for (Pending& one : pending()) one.begin();
    for (Pending& one : std::exchange(pending(), {})) one.waitUntil(kForever, true), one.finish();
}

void Atlas::waitUntilDrawn(const Texture& texture, const Rect& area) {
    std::erase_if(pending(), [&](Pending& one) {
        bool meant = one.overlaps(texture, area);
        if (meant) one.begin(), one.waitUntil(kForever, true), one.finish();
        return meant;
    });
}

bool Atlas::isDrawn(const Frame& frame) {
    return std::none_of(pending().begin(), pending().end(),
                        [&](const Pending& one) { return one.overlaps(*frame.texture, frame.area); });
}

bool Atlas::hasPending() { return !pending().empty(); }

FrameRef Atlas::put(const Pixels& pixels, Size points, std::string name, Rect middle) {
    auto frame = std::make_shared<Frame>();
    frame->name = std::move(name);
    frame->size = points;
    frame->centreSlice = middle;
    frame->area = {0, 0, double(pixels.width), double(pixels.height)};
    if (pixels.empty()) {
        frame->texture = page();
        frame->area = {};
    } else if (pixels.width > kMaxSharedSide || pixels.height > kMaxSharedSide) {
        frame->texture = std::make_shared<Texture>(pixels.width, pixels.height);
        frame->texture->write(0, 0, pixels);
    } else {
        // The clear rim is written too: the place may have been used before.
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

size_t Atlas::pages() { return allPages().size(); }

void Atlas::trim() {
    std::erase_if(pending(), [](const Pending& one) { return one.bands.empty() && one.texture.use_count() == 1; });
    std::erase_if(allPages(), [](const auto& page) { return page->empty(); });
}

void Atlas::reset() {
    std::erase_if(pending(), [](const Pending& one) { return one.bands.empty(); });
    waitUntilDrawn();
    allPages().clear();
    mostPending = 0;
}
