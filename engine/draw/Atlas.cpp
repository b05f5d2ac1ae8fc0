// Pages of small pictures: rows of equal height ("shelves"), each with its free gaps.

#include <list>

#include "engine/base/Workers.h"
#include "engine/draw/Texture.h"

namespace {
constexpr int kPageSide = 2048;
constexpr int kLargest = 512;  // a picture with a longer side has a texture of its own
constexpr int kGap = 2;        // clear pixels between pictures, so that none shines into its neighbour
constexpr int kWhiteSide = 4;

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

using Problems = std::vector<std::string>;
using Tell = std::function<void(const std::string& problem)>;
struct Pending {
    std::shared_ptr<Texture> texture;
    int x, y, width, height;
    std::vector<std::future<Problems>> bands;
    Tell tell;
};
std::vector<Pending>& pending() {
    static std::vector<Pending> all;
    return all;
}
constexpr int kBand = 96;  // rows
}  // namespace

FrameRef Atlas::later(int width, int height, Size points, std::string name, Vec2 home, Rect middle, Band draw, Tell tell) {
    auto frame = std::make_shared<Frame>(Frame{std::move(name), nullptr, {0, 0, double(width), double(height)}, points, middle, home});
    Pending one;
    one.tell = std::move(tell);
    if (width > kLargest || height > kLargest) {
        frame->texture = one.texture = std::make_shared<Texture>(width, height);
        one.x = one.y = 0, one.width = width, one.height = height;
        for (int top = 0; top < height; top += kBand) {
            int rows = std::min(kBand, height - top);
            one.bands.push_back(Workers::result([=, to = one.texture.get()] {
                Problems problems;
                to->copyIn(0, top, draw(top, rows, problems));
                return problems;
            }));
        }
    } else {
        // The clear rim is written too: the place may have been used before.
        auto place = findPlace(width + kGap, height + kGap);
        frame->area.x = place->x + 1;
        frame->area.y = place->y + 1;
        frame->texture = one.texture = std::shared_ptr<Texture>(place, place->page.get());
        one.x = place->x, one.y = place->y, one.width = width + kGap, one.height = height + kGap;
        one.bands.push_back(Workers::result([=, to = one.texture.get(), x = one.x, y = one.y] {
            Problems problems;
            to->copyIn(x, y, draw(0, height, problems).part(-1, -1, width + kGap, height + kGap));
            return problems;
        }));
    }
    pending().push_back(std::move(one));
    return frame;
}

bool Atlas::finish(double seconds) {
    using Time = std::chrono::steady_clock;
    auto start = Time::now();
    auto late = [&] { return std::chrono::duration<double>(Time::now() - start).count() > seconds; };
    auto& all = pending();
    size_t kept = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        bool there = true;
        for (auto& band : all[i].bands) {
            while (there && band.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
                if (late()) there = false;
                else if (seconds < 1 || !Workers::help()) band.wait_for(std::chrono::microseconds(200));
            }
        }
        if (!there) {
            std::swap(all[kept++], all[i]);
            continue;
        }
        for (auto& band : all[i].bands) {
            for (const std::string& problem : band.get()) all[i].tell(problem);
        }
        all[i].texture->changed(all[i].x, all[i].y, all[i].width, all[i].height);
    }
    all.resize(kept);
    return all.empty();
}

FrameRef Atlas::put(const Pixels& pixels, Size points, std::string name, Rect middle) {
    auto frame = std::make_shared<Frame>();
    frame->name = std::move(name);
    frame->size = points;
    frame->middle = middle;
    frame->area = {0, 0, double(pixels.width), double(pixels.height)};
    if (pixels.empty()) {
        frame->texture = page();
        frame->area = {};
    } else if (pixels.width > kLargest || pixels.height > kLargest) {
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
    std::erase_if(allPages(), [](const auto& page) { return page->empty(); });
}

void Atlas::reset() {
    finish();
    allPages().clear();
}
