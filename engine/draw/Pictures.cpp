#include "engine/draw/Pictures.h"

#include <SDL_image.h>

#include <filesystem>
#include <fstream>
#include <mutex>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "engine/base/Log.h"
#include "engine/draw/Display.h"
#include "engine/draw/PictureCatalog.h"
#include "engine/draw/Redraw.h"
#include "engine/draw/Texture.h"
#include "engine/draw/VectorPicture.h"
#include "engine/io/Fallback.h"
#include "engine/io/Files.h"
#include "engine/io/PictureHeader.h"
#include "engine/text/Font.h"

namespace fs = std::filesystem;

namespace {
constexpr std::string_view kDrawing = ".svg";
constexpr std::string_view kEmojiVariation = "\uFE0F";  // asks for the coloured form of an emoji
constexpr Size kUsualSize{80, 80};                      // of a picture that names none
constexpr int kLargestRaster = 4096;                    // pixels
constexpr int kLargestMasked = 512;                     // pixels
constexpr int kBand = 96;                               // rows of a large picture that are drawn in one go
constexpr size_t kMaxCacheBytes =
    96 << 20;                            // bytes of all pictures; beyond it, those go that were not used for longest
constexpr size_t kCheckBytes = 4 << 20;  // bytes of new pictures, after which this is looked into
constexpr int kDeepest = 8;              // pictures inside pictures
constexpr double kFinest = 4;            // times the usual pixels a point

struct CachedFrame {
    FrameRef frame;
    uint64_t used = 0;  // when it was last asked for or seen in use, counted by questions
};

struct Masked {
    std::weak_ptr<const Frame> picture, mask, result;
};

// A frame that was drawn for the scale of the moment, and how to ask for it again.
struct Scaled {
    std::weak_ptr<const Frame> frame;
    std::function<FrameRef()> drawAgain;
};

struct RedrawnFrame {
    std::shared_ptr<Frame> old;
    FrameRef fresh;
};

struct Store {
    PictureCatalogue catalogue;
    bool read = false;
    int searchPaths = 0;                                  // the state they had when the frames were found
    std::unordered_map<std::string, CachedFrame> frames;  // under the name that was asked for
    uint64_t lookups = 0;
    size_t newBytes = 0;           // bytes since the budget was looked at
    std::set<std::string> sheets;  // that were loaded
    std::map<std::pair<const Frame*, const Frame*>, Masked> masked;
    std::vector<Scaled> scaled;
    std::vector<RedrawnFrame> redrawnFrames;  // that are being drawn
};

Store& rawStore() {
    static Store one;
    return one;
}

// Files in res/pictures/ serve features that bring many pictures of their own.
Store& store() {
    Store& s = rawStore();
    if (s.searchPaths != Files::searchPathChanges()) {
        s.searchPaths = Files::searchPathChanges();
        s.frames.clear();
        s.read = false;
    }
    if (std::exchange(s.read, true)) return s;
    s.catalogue = {};
    std::set<std::string> names{"pictures.json"};
    for (const std::string& folder : Files::searchPaths()) {
        for (const std::string& name : Files::list(folder + "pictures")) names.insert("pictures/" + name);
    }
    for (const std::string& name : names) {
        // A pack's file goes before that of the same name in res/.
        if (name.ends_with(kDrawing)) s.catalogue.addDrawing(fs::path(name).stem(), Files::fullPath(name));
        if (!name.ends_with(".json")) continue;
        for (std::string path = Files::fullPath(name); !path.empty(); path = Files::fallbackFor(path)) {
            if (s.catalogue.read(path, Files::read(path).value_or(""))) break;
        }
    }
    return s;
}

std::string_view withoutEnding(std::string_view name) {
    static constexpr std::string_view kEndings[] = {".png",   ".jpg",   ".jpeg", ".webp",
                                                    ".plist", ".atlas", ".skel", ".json"};
    for (std::string_view ending : kEndings) {
        if (name.size() > ending.size() && name.ends_with(ending)) return name.substr(0, name.size() - ending.size());
    }
    return name;
}

std::string rasterFile(std::string_view name) {
    std::string plain(withoutEnding(name));
    if (plain.size() != name.size() && !name.ends_with(".json") && !name.ends_with(".plist")) {
        if (std::string path = Files::fullPath(name); !path.empty()) return path;
    }
    for (const char* ending : {".png", ".jpg"}) {
        if (std::string path = Files::fullPath(plain + ending); !path.empty()) return path;
    }
    return {};
}

Rect rectFrom(const Json& list) { return {list[0].number(), list[1].number(), list[2].number(), list[3].number()}; }

// What a line of the book says of a picture besides its pixels.
Frame described(const std::string& name, const Json& line, Size size) {
    Frame frame{.name = name, .size = size, .centreSlice = rectFrom(line["middle"])};
    if (const Json& home = line["home"]; home.exists()) frame.drawingCentre = {home[0].number(), home[1].number()};
    return frame;
}

// How far a picture goes beyond the design's edges. One without a home stands in the middle.
struct Overhang {
    explicit Overhang(const Frame& frame) {
        const Vec2 middle = frame.drawingCentre == Vec2{}
                                ? Vec2{Display::kDesignSize.width / 2, Display::kDesignSize.height / 2}
                                : frame.drawingCentre;
        left = frame.size.width / 2 - middle.x, right = frame.size.width - left - Display::kDesignSize.width;
        low = frame.size.height / 2 - middle.y, top = frame.size.height - low - Display::kDesignSize.height;
    }
    double left, right, low, top;
};

// Boards are drawn so far beyond the design on each side. On screens that show more, a picture that ends there is drawn
// out to the screen's edge; its other end stays where it is.
constexpr double kBeyond = 150, kNearly = 5;
Frame extendToScreen(Frame frame) {
    if (frame.centreSlice.width > 0) return frame;
    const Overhang reach(frame);
    const Size gap = Display::gap();
    auto more = [](double beyond, double edge) {
        return beyond > kBeyond - kNearly && beyond < edge ? edge - beyond : 0;
    };
    auto up = [&](double beyond) {  // what rises further is whole, such as the light around a moon
        return beyond < kBeyond + kNearly ? more(beyond, gap.height) : 0;
    };
    const double left = more(reach.left, gap.width), right = more(reach.right, gap.width);
    const double low = up(reach.low), top = up(reach.top);
    frame.size = {frame.size.width + left + right, frame.size.height + low + top};
    if (frame.drawingCentre != Vec2{})
        frame.drawingCentre = frame.drawingCentre + Vec2{(right - left) / 2, (top - low) / 2};
    return frame;
}

// The pixels of a picture that is drawn out upwards or downwards: its rows on the design stay as they are and those
// beyond it stretch, so what was drawn to fit together still does.
Atlas::Work extendToScreen(Atlas::Work work, const Frame& drawn, const Frame& shown) {
    if (drawn.size.height == shown.size.height) return work;
    const double scale = work.height / drawn.size.height;
    const Overhang was(drawn), is(shown);
    const int all = work.height;
    work.height = int(std::lround(shown.size.height * scale));
    auto drawnAt = [=, high = work.height](double row) {
        const double above = is.top * scale - row, below = row - high + is.low * scale;  // the design
        if (above > 0 && is.top > was.top) return was.top * scale - above * was.top / is.top;
        if (below > 0 && is.low > was.low) return all - was.low * scale + below * was.low / is.low;
        return row + (was.top - is.top) * scale;
    };
    work.draw = [=, draw = work.draw](int top, int rows, std::vector<std::string>& problems) {
        auto from = [&](int row) { return std::clamp(drawnAt(top + row + 0.5) - 0.5, 0.0, all - 1.0); };
        const int first = int(from(0)), last = std::min(all - 1, int(from(rows - 1)) + 1);
        const Pixels source = draw(first, last - first + 1, problems);
        Pixels result(source.width, rows);
        for (int y = 0; y < rows; ++y) {
            const int row = int(from(y));
            const auto share = uint32_t(std::lround((from(y) - row) * 255));
            const uint32_t *one = source.row(row - first), *next = source.row(std::min(row + 1, last) - first);
            std::transform(one, one + source.width, next, result.row(y),
                           [&](uint32_t a, uint32_t b) { return faded(a, 255 - share) + faded(b, share); });
        }
        return result;
    };
    if (!work.key.empty()) work.key += " " + std::to_string(work.height);
    return work;
}

// The library doesn't notice the end of a PNG file: it would look for the rest of a cut-off one for ever. And it unpacks
// all the texts in it, of which a few bytes fill megabytes, and complains of each faulty part.
bool isIntactPng(const std::string& png) {
    constexpr int kSignature = 8, kHead = 8, kSum = 4, kMostTexts = 16, kMostParts = 10'000;
    int texts = 0, parts = 0;
    std::ifstream in(png, std::ios::binary);
    in.ignore(kSignature);
    for (char head[kHead]; texts <= kMostTexts && parts <= kMostParts && in.read(head, kHead); ++parts) {
        const std::string_view name(head + 4, 4);
        if (name == "IEND") return true;
        if (name == "zTXt" || name == "iTXt") ++texts;
        int64_t length = 0;
        for (int i = 0; i < 4; ++i) length = length << 8 | uint8_t(head[i]);
        in.ignore(length + kSum);
    }
    return false;
}

// A JPEG may be drawn in any number of layers, and a small file has thousands: hours of work. Honest ones have up to 18, and a
// few more in the small pictures that cameras put beside the large one.
bool hasFewLayers(std::string_view jpeg) {
    constexpr std::string_view kLayer("\xFF\xDA\0", 3);  // its mark, and a length below 256
    constexpr int kMostLayers = 40;
    int layers = 0;
    for (size_t at = 0; (at = jpeg.find(kLayer, at)) != jpeg.npos; ++at) ++layers;
    return layers <= kMostLayers;
}

// As the kind whose measures were looked at, not as whatever the library takes the file for.
Pixels unpacked(const std::string& path, PictureHeader::Kind kind) {
    static std::mutex turn;  // one after the other: a few large ones together would take gigabytes
    const std::lock_guard mine(turn);
    const std::string bytes = Files::read(path).value_or("");
    SDL_RWops* file = SDL_RWFromConstMem(bytes.data(), int(bytes.size()));
    if (!file) return {};
    SDL_Surface* surface = nullptr;
    if (kind == PictureHeader::Kind::png) surface = IMG_LoadPNG_RW(file);
    if (kind == PictureHeader::Kind::jpeg && hasFewLayers(bytes)) surface = IMG_LoadJPG_RW(file);
    if (kind == PictureHeader::Kind::webp) surface = IMG_LoadWEBP_RW(file);
    SDL_RWclose(file);
    return Pixels::from(surface);
}

// A raster picture may be larger than the drawn one that it replaces; what stretches keeps its share.
FrameRef loadRaster(const std::string& path, const std::string& name, double largest = kLargestRaster) {
    PictureHeader head = PictureHeader::of(path);
    if (head.hasUsableSize() && head.kind == PictureHeader::Kind::png && !isIntactPng(path)) head = {};
    if (!head.hasUsableSize()) {
        const std::string measures = std::to_string(head.width) + " x " + std::to_string(head.height);
        Log::warnOnce(path, path + (head.width ? " is too large: " + measures : " is no picture that can be read"));
        return nullptr;
    }
    static const int ready = IMG_Init(IMG_INIT_PNG | IMG_INIT_JPG | IMG_INIT_WEBP);  // before other threads ask
    (void)ready;
    Size size{double(head.width), double(head.height)};
    Json line = store().catalogue.declares(name) ? store().catalogue.picture(name) : Json();
    Frame frame = extendToScreen(described(name, line, size));
    if (double wide = line["size"][0].number(), high = line["size"][1].number(); wide > 0 && high > 0) {
        double across = size.width / wide, up = size.height / high;
        Rect& middle = frame.centreSlice;
        middle = {middle.x * across, middle.y * up, middle.width * across, middle.height * up};
    }
    // Graphics cards have their limits.
    double shrink = std::min(1.0, largest / std::max(size.width, size.height));
    int wide = std::max(1, int(size.width * shrink)), high = std::max(1, int(size.height * shrink));
    auto draw = [path, wide, high, kind = head.kind](int, int, std::vector<std::string>& problems) {
        Pixels pixels = unpacked(path, kind);
        if (pixels.empty()) problems.push_back(path + " is no picture that can be read");
        return pixels.scaled(wide, high);
    };
    return Atlas::putAsync(std::move(frame), {wide, high, draw, high, [](const std::string& why) { Log::warn(why); }});
}

// All that a drawn picture depends on: its line, and those of the pictures and emoji inside it. None when a
// raster file is among them.
std::string keyOf(const std::string& name, int depth = 0) {
    const Json line = store().catalogue.picture(name);
    std::string key = line.dump();
    for (const Json& piece : line.has("draw") ? line["draw"] : Json::list({line})) {
        std::string inner;
        if (piece.has("picture")) {
            const std::string inside = piece["picture"].text();
            if (depth <= kDeepest && rasterFile(inside).empty()) inner = keyOf(inside, depth + 1);
        } else if (piece.has("emoji")) {
            inner = Fonts::emoji(piece["emoji"].text(), 1).key;
        } else {
            continue;
        }
        if (inner.empty()) return {};
        key += inner;
    }
    return key;
}

FrameRef trackScale(FrameRef frame, std::function<FrameRef()> again) {
    store().scaled.push_back({frame, std::move(again)});
    return frame;
}

FrameRef drawPicture(const std::string& name, double finer) {
    const PictureCatalogue& book = store().catalogue;
    Json line = book.picture(name);
    if (!line.exists()) return nullptr;
    auto tell = [where = book.source(name).where(), name](const std::string& problem) {
        Log::warnOnce(where + problem, where + ": the picture \"" + name + "\": " + problem);
    };
    const Json& given = line["size"];
    Size size = given.size() == 2 ? Size{given[0].number(), given[1].number()} : kUsualSize;
    if (!(size.width > 0 && size.height > 0 && size.width <= kLargestRaster && size.height <= kLargestRaster)) {
        tell("its size cannot be " + given.dump());
        size = kUsualSize;
    }
    const double scale = Display::pixelsPerPoint() * std::clamp(line["finer"].number(1), finer, kFinest);
    // A picture of a single piece needs no list.
    std::vector<std::string> problems;
    VectorPicture sketch(line.has("draw") ? line["draw"] : Json::list({line}), size, scale, problems);
    std::for_each(problems.begin(), problems.end(), tell);
    int wide = sketch.width(), high = sketch.height();
    auto draw = [sketch = std::move(sketch)](int top, int rows, auto& found) { return sketch.draw(top, rows, found); };
    std::string key = Atlas::isCaching() ? keyOf(name) : "";
    if (!key.empty()) key += std::to_string(scale);
    const Frame plain = described(name, line, size), shown = extendToScreen(plain);
    return trackScale(
        Atlas::putAsync(shown, extendToScreen({wide, high, draw, kBand, tell, std::move(key)}, plain, shown)),
        [name, finer] { return Pictures::find(name, Display::pixelsPerPoint() * finer); });
}

FrameRef loadPicture(std::string_view given, double finer = 1) {
    std::string name(withoutEnding(given));
    for (std::string path = rasterFile(given); !path.empty(); path = Files::fallbackFor(path)) {
        if (FrameRef frame = loadRaster(path, name)) return frame;
    }
    if (store().catalogue.declares(name)) return drawPicture(name, finer);
    // The picture of a whole sheet: screens keep one to keep the sheet.
    if (store().catalogue.isSheet(name)) return Atlas::put({}, {}, name);
    Log::warnOnce("picture " + name, "there is no picture \"" + std::string(given) + "\"");
    return nullptr;
}

size_t bytesOf(const FrameRef& frame) {
    return frame ? size_t(frame->area.width) * size_t(frame->area.height) * sizeof(uint32_t) : 0;
}

// Closed screens open quickly again while there is room for their pictures.
void keepToBudget() {
    Store& s = store();
    std::vector<std::pair<uint64_t, std::string>> idle;
    size_t all = 0;
    s.newBytes = 0;
    std::erase_if(s.scaled, [](const Scaled& one) { return one.frame.expired(); });
    for (auto& [name, held] : s.frames) {
        all += bytesOf(held.frame);
        if (held.frame.use_count() > 1) held.used = s.lookups;
        else if (held.frame) idle.emplace_back(held.used, name);
    }
    const auto budget = size_t(kMaxCacheBytes * std::max(1.0, Display::pixelsPerPoint()));  // finer ones take more
    if (all <= budget) return;
    std::sort(idle.begin(), idle.end());
    for (auto at = idle.begin(); at != idle.end() && all > budget; ++at) {
        auto gone = s.frames.find(at->second);
        all -= bytesOf(gone->second.frame);
        s.frames.erase(gone);
    }
    Atlas::trim();
}

FrameRef cacheFrame(const std::string& name, FrameRef frame) {
    Store& s = store();
    s.frames[name] = {frame, ++s.lookups};
    s.newBytes += bytesOf(frame);
    if (s.newBytes > kCheckBytes) keepToBudget();
    return frame;
}

// What is made of a frame takes the pixels that this one is about to get.
FrameRef newest(const FrameRef& frame) {
    const auto& all = rawStore().redrawnFrames;
    const auto found = std::find_if(all.begin(), all.end(), [&](const RedrawnFrame& one) { return one.old == frame; });
    return found == all.end() ? frame : found->fresh;
}

// Null when nobody has asked for it yet.
const FrameRef* findCached(const std::string& name) {
    Store& s = store();
    auto found = s.frames.find(name);
    if (found == s.frames.end()) return nullptr;
    found->second.used = ++s.lookups;
    return &found->second.frame;
}
}  // namespace

namespace Pictures {
FrameRef find(std::string_view name) {
    if (name.empty()) return nullptr;
    std::string key(name);
    if (const FrameRef* frame = findCached(key)) return *frame;
    cacheFrame(key, nullptr);  // a picture that holds itself finds nothing
    return cacheFrame(key, loadPicture(name));
}

FrameRef find(std::string_view name, double pixelsPerPoint) {
    const FrameRef usual = newest(find(name));
    const double finer = std::min(pixelsPerPoint / Display::pixelsPerPoint(), kFinest);
    if (!usual || !(finer > 1)) return usual;
    const std::string key = std::string(name) + " x" + std::to_string(finer);
    if (const FrameRef* frame = findCached(key)) return *frame ? *frame : usual;
    cacheFrame(key, nullptr);
    return cacheFrame(key, loadPicture(name, finer));
}

bool declared(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    return store().catalogue.declares(plain) || store().catalogue.isSheet(plain);
}

bool exists(std::string_view name) { return declared(name) || Files::exists(name); }

bool frameLoaded(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    const auto& sheets = store().catalogue.sheetsOf(plain);
    bool loaded = sheets.empty() || std::any_of(sheets.begin(), sheets.end(), sheetLoaded);
    return loaded && (store().catalogue.declares(plain) || !rasterFile(name).empty());
}

void loadSheet(const std::string& name) {
    std::string plain(withoutEnding(name));
    if (plain.empty()) return;
    if (!store().catalogue.isSheet(plain))
        Log::warnOnce("sheet " + plain, "there is no sprite sheet \"" + plain + "\"");
    store().sheets.insert(plain);
}

bool sheetLoaded(const std::string& name) { return store().sheets.contains(std::string(withoutEnding(name))); }

void unload(std::string_view name) { store().frames.erase(std::string(name)); }

void unloadUnused() {
    std::erase_if(store().frames, [](const auto& frame) { return frame.second.frame.use_count() <= 1; });
    Atlas::trim();
}

void redraw() {
    Store& s = store();
    s.redrawnFrames.clear();  // what came too late for an earlier change
    std::unordered_set<const Frame*> old;
    for (const Scaled& one : s.scaled) old.insert(one.frame.lock().get());
    std::unordered_map<std::string, CachedFrame> names;  // forgotten meanwhile: nothing new is made of what is old
    for (auto at = s.frames.begin(); at != s.frames.end();) {
        const auto one = at++;
        if (!old.contains(one->second.frame.get())) continue;
        if (one->second.frame.use_count() == 1) s.frames.erase(one);
        else names.insert(s.frames.extract(one));
    }
    for (const Scaled& one : std::exchange(s.scaled, {})) {
        const FrameRef held = one.frame.lock();
        if (!held) continue;
        s.scaled.push_back(one);
        if (FrameRef fresh = one.drawAgain()) s.redrawnFrames.push_back({std::const_pointer_cast<Frame>(held), fresh});
    }
    for (const auto& [frames, one] : s.masked) {
        const FrameRef result = one.result.lock(), picture = one.picture.lock(), mask = one.mask.lock();
        const FrameRef face = newest(picture), shape = newest(mask);
        if (!result || !picture || !mask || (face == picture && shape == mask)) continue;
        s.redrawnFrames.push_back({std::const_pointer_cast<Frame>(result), masked(face, shape)});
    }
    for (auto& [name, held] : names) s.frames[name] = std::move(held);
}

void applyRedrawn() {
    std::erase_if(rawStore().redrawnFrames, [](const RedrawnFrame& one) {
        if (!Atlas::isDrawn(*one.fresh)) return false;
        one.old->texture = one.fresh->texture;
        one.old->area = one.fresh->area;
        return true;
    });
}

FrameRef fromFile(const std::string& path, bool fresh) {
    if (const FrameRef* frame = fresh ? nullptr : findCached(path)) return *frame;
    constexpr double kLargest = 2048;  // pixels: players send all kinds of portraits
    FrameRef frame = loadRaster(path, path, kLargest);
    return frame ? cacheFrame(path, std::move(frame)) : nullptr;
}

Color averageColor(const FrameRef& frame) {
    if (!frame || !frame->texture || frame->area.width <= 0) return {};
    const uint32_t pixel = frame->texture->read(frame->area).scaled(1, 1).data[0], alpha = std::max(1u, pixel >> 24);
    auto part = [&](int shift) { return uint8_t(std::min(255u, (pixel >> shift & 255) * 255 / alpha)); };
    return {part(16), part(8), part(0)};
}

FrameRef masked(const FrameRef& picture, const FrameRef& mask) {
    if (!picture || !mask || picture->area.width <= 0 || mask->area.width <= 0) return picture;
    auto& known = store().masked;
    std::erase_if(known, [](const auto& one) { return one.second.result.expired(); });
    Masked& entry = known[{picture.get(), mask.get()}];
    if (FrameRef made = entry.result.lock(); made && entry.picture.lock() == picture && entry.mask.lock() == mask)
        return made;

    auto side = [](double a, double b) { return std::min(int(std::max(a, b)), kLargestMasked); };
    const Rect face = newest(picture)->area, shape = newest(mask)->area;
    int wide = side(face.width, shape.width), high = side(face.height, shape.height);
    auto draw = [wide, high, face = Atlas::pixelsOf(newest(picture)), shape = Atlas::pixelsOf(newest(mask))] {
        Pixels shown = face().scaled(wide, high), cut = shape().scaled(wide, high);
        size_t known = std::min(shown.data.size(), cut.data.size());  // a broken file has no pixels
        for (size_t i = 0; i < known; ++i) shown.data[i] = faded(shown.data[i], cut.data[i] >> 24);
        return shown;
    };
    FrameRef result = Atlas::putAsync({.name = picture->name, .size = mask->size}, wide, high, draw);
    entry = {picture, mask, result};
    return result;
}

FrameRef emoji(std::string_view text, double height) {
    std::string key = "emoji " + std::string(text) + " " + std::to_string(height);
    if (const FrameRef* frame = findCached(key)) return *frame;
    double scale = Display::pixelsPerPoint();
    Fonts::PaintJob emoji = Fonts::emoji(text, std::clamp(int(std::lround(height * scale)), 1, kLargestMasked));
    FrameRef frame;
    if (emoji.draw) {
        Frame about{.name = key, .size = {emoji.width / scale, emoji.height / scale}};
        frame = trackScale(Atlas::putAsync(std::move(about), emoji.width, emoji.height, emoji.draw, emoji.key),
                           [text = std::string(text), height] { return Pictures::emoji(text, height); });
    } else {
        Log::warnOnce(key, "there is no emoji \"" + std::string(text) + "\"");
    }
    return cacheFrame(key, std::move(frame));
}

std::vector<std::string> all() { return store().catalogue.names(); }
const Json& section(std::string_view name) { return store().catalogue.section(name); }

void reset() {
    rawStore() = {};
    Atlas::reset();
}
}  // namespace Pictures

// A picture line of such a name doesn't count: it could ask for this very emoji and never end.
Fonts::PaintJob Fonts::ownEmoji(std::string_view sign, int pixelsHigh) {
    if (pixelsHigh <= 0) return {};
    std::string name = "signs/" + std::string(sign);
    for (size_t at; (at = name.find(kEmojiVariation)) != name.npos;) name.erase(at, kEmojiVariation.size());
    for (std::string path = rasterFile(name); !path.empty(); path = Files::fallbackFor(path)) {
        const FrameRef frame = loadRaster(path, name);
        if (!frame) continue;
        const int wide = std::max(1, int(std::lround(frame->area.width * pixelsHigh / frame->area.height)));
        auto draw = [pixels = Atlas::pixelsOf(frame), wide, pixelsHigh] { return pixels().scaled(wide, pixelsHigh); };
        return {wide, pixelsHigh, draw, {}};
    }
    if (!store().catalogue.isInDrawing(name)) return {};
    const Json part = store().catalogue.picture(name);
    const Size size{part["size"][0].number(), part["size"][1].number()};
    std::vector<std::string> problems;
    VectorPicture sketch(part["draw"], size, pixelsHigh / size.height, problems);
    const int wide = sketch.width(), high = sketch.height();
    auto draw = [sketch = std::move(sketch), high] {
        std::vector<std::string> found;  // a part is a picture like any other: what is wrong with it is told there
        return sketch.draw(0, high, found);
    };
    return {wide, high, draw, Atlas::isCaching() ? part.dump() + " " + std::to_string(high) : ""};
}
