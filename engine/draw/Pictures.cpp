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
constexpr std::string_view kSvgEnding = ".svg";
constexpr std::string_view kEmojiVariation = "\uFE0F";  // asks for the coloured form of an emoji
constexpr Size kUsualSize{80, 80};                      // points, if the declaration has no size
constexpr int kLargestRaster = 4096;                    // pixels
constexpr int kLargestMasked = 512;                     // pixels
constexpr int kRowsAtOnce = 96;                         // rows of a large picture that are drawn in one call
constexpr size_t kMaxCacheBytes = 96 << 20;  // beyond this, unused pictures are freed, the least recently used first
constexpr size_t kCheckBytes = 4 << 20;      // bytes of new pictures between two checks of the cache
constexpr int kMaxNesting = 8;               // pictures inside pictures
constexpr double kMaxResolution = 4;         // times the usual pixels per point

struct CachedFrame {
    FrameRef frame;
    uint64_t lastUse = 0;  // `Store::lookups` at its last use
};

struct Masked {
    std::weak_ptr<const Frame> picture, mask, result;
};

// A frame for the current scale, and how to draw it for another.
struct Scaled {
    std::weak_ptr<const Frame> frame;
    std::function<FrameRef()> drawAgain;
};

// A frame in use, and the frame whose pixels it will get.
struct RedrawnFrame {
    std::shared_ptr<Frame> old;
    FrameRef fresh;
};

struct Store {
    PictureCatalog catalogue;
    bool catalogueRead = false;
    int searchPathVersion = 0;                            // `Files::searchPathChanges()` when the frames were found
    std::unordered_map<std::string, CachedFrame> frames;  // by the name that was asked for
    uint64_t lookups = 0;
    size_t newBytes = 0;           // since the size of the cache was checked
    std::set<std::string> sheets;  // the loaded ones
    std::map<std::pair<const Frame*, const Frame*>, Masked> masked;
    std::vector<Scaled> scaled;
    std::vector<RedrawnFrame> redrawnFrames;  // frames in use whose new pixels are still being drawn
};

Store& rawStore() {
    static Store store;
    return store;
}

// The first call reads the picture files. They are read again when the search paths have changed.
Store& store() {
    Store& s = rawStore();
    if (s.searchPathVersion != Files::searchPathChanges()) {
        s.searchPathVersion = Files::searchPathChanges();
        s.frames.clear();
        s.catalogueRead = false;
    }
    if (s.catalogueRead) return s;
    s.catalogueRead = true;
    s.catalogue = {};
    std::set<std::string> names{"pictures.json"};
    for (const std::string& folder : Files::searchPaths()) {
        for (const std::string& name : Files::list(folder + "pictures")) names.insert("pictures/" + name);
    }
    for (const std::string& name : names) {
        // A resource pack's file replaces that of the same name in res/.
        if (name.ends_with(kSvgEnding)) s.catalogue.addDrawing(fs::path(name).stem(), Files::fullPath(name));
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

// Returns all that a declaration says about a picture, except its pixels.
Frame described(const std::string& name, const Json& declaration, Size size) {
    Frame frame{.name = name, .size = size, .centreSlice = rectFrom(declaration["middle"])};
    if (const Json& home = declaration["home"]; home.exists())
        frame.drawingCentre = {home[0].number(), home[1].number()};
    return frame;
}

// How far a picture reaches beyond the design size. Without a declared centre, it is in the middle.
struct Overhang {
    explicit Overhang(const Frame& frame) {
        const Vec2 middle = frame.drawingCentre == Vec2{}
                                ? Vec2{Display::kDesignSize.width / 2, Display::kDesignSize.height / 2}
                                : frame.drawingCentre;
        left = frame.size.width / 2 - middle.x;
        right = frame.size.width - left - Display::kDesignSize.width;
        bottom = frame.size.height / 2 - middle.y;
        top = frame.size.height - bottom - Display::kDesignSize.height;
    }
    double left, right, bottom, top;
};

// Backgrounds are drawn up to this many points beyond the design size. On larger screens, a picture that ends there is
// extended to the screen's edge.
constexpr double kBleed = 150, kBleedTolerance = 5;
Frame extendToScreen(Frame frame) {
    if (frame.centreSlice.width > 0) return frame;
    const Overhang reach(frame);
    const Size gap = Display::marginBeyondDesign();
    auto extension = [](double beyond, double edge) {
        return beyond > kBleed - kBleedTolerance && beyond < edge ? edge - beyond : 0;
    };
    // A picture that reaches further up or down is complete, such as the light around a moon.
    auto verticalExtension = [&](double beyond) {
        return beyond < kBleed + kBleedTolerance ? extension(beyond, gap.height) : 0;
    };
    const double left = extension(reach.left, gap.width), right = extension(reach.right, gap.width);
    const double bottom = verticalExtension(reach.bottom), top = verticalExtension(reach.top);
    frame.size = {frame.size.width + left + right, frame.size.height + bottom + top};
    if (frame.drawingCentre != Vec2{})
        frame.drawingCentre = frame.drawingCentre + Vec2{(right - left) / 2, (top - bottom) / 2};
    return frame;
}

// Stretches a picture that was extended upwards or downwards, but only its rows beyond the design size. So pictures
// that fit together still do.
class Stretch {
public:
    Stretch(const Frame& drawn, const Frame& shown, int drawnRows)
        : before_(drawn),
          after_(shown),
          scale_(drawnRows / drawn.size.height),
          drawnRows_(drawnRows),
          rows_(int(std::lround(shown.size.height * scale_))) {}

    int rows() const { return rows_; }

    // `draw` draws rows of the original picture.
    Pixels apply(const auto& draw, int top, int rows, std::vector<std::string>& problems) const {
        const int first = int(drawnRow(top)), last = std::min(drawnRows_ - 1, int(drawnRow(top + rows - 1)) + 1);
        const Pixels drawn = draw(first, last - first + 1, problems);
        Pixels result(drawn.width, rows);
        for (int y = 0; y < rows; ++y) {
            const double exactRow = drawnRow(top + y);
            const int row = int(exactRow);
            const auto share = uint32_t(std::lround((exactRow - row) * 255));
            const uint32_t *upper = drawn.row(row - first), *lower = drawn.row(std::min(row + 1, last) - first);
            std::transform(upper, upper + drawn.width, lower, result.row(y),
                           [&](uint32_t a, uint32_t b) { return faded(a, 255 - share) + faded(b, share); });
        }
        return result;
    }

private:
    // Returns the row of the original picture from which a row is taken.
    double drawnRow(int row) const { return std::clamp(drawnPlace(row + 0.5) - 0.5, 0.0, drawnRows_ - 1.0); }
    double drawnPlace(double y) const {
        const double above = after_.top * scale_ - y;             // pixels beyond the design's upper edge
        const double below = y - rows_ + after_.bottom * scale_;  // pixels beyond its lower edge
        if (above > 0 && after_.top > before_.top) return before_.top * scale_ - above * before_.top / after_.top;
        if (below > 0 && after_.bottom > before_.bottom)
            return drawnRows_ - before_.bottom * scale_ + below * before_.bottom / after_.bottom;
        return y + (before_.top - after_.top) * scale_;
    }

    Overhang before_, after_;
    double scale_;
    int drawnRows_, rows_;
};

Atlas::Work extendToScreen(Atlas::Work work, const Frame& drawn, const Frame& shown) {
    if (drawn.size.height == shown.size.height) return work;
    const Stretch stretch(drawn, shown, work.height);
    work.height = stretch.rows();
    work.draw = [stretch, draw = work.draw](int top, int rows, std::vector<std::string>& problems) {
        return stretch.apply(draw, top, rows, problems);
    };
    if (!work.key.empty()) work.key += " " + std::to_string(work.height);
    return work;
}

// Checks a PNG file before the library decodes it. The library never stops reading a truncated file. It also unpacks
// all texts, of which a few bytes can fill megabytes, and logs each faulty chunk.
bool isIntactPng(const std::string& path) {
    constexpr int kSignature = 8, kChunkHeader = 8, kChecksum = 4, kMaxTexts = 16, kMaxChunks = 10'000;
    int texts = 0, chunks = 0;
    std::ifstream in(path, std::ios::binary);
    in.ignore(kSignature);
    for (char header[kChunkHeader]; texts <= kMaxTexts && chunks <= kMaxChunks && in.read(header, kChunkHeader);
         ++chunks) {
        const std::string_view name(header + 4, 4);
        if (name == "IEND") return true;
        if (name == "zTXt" || name == "iTXt") ++texts;
        int64_t length = 0;
        for (int i = 0; i < 4; ++i) length = length << 8 | uint8_t(header[i]);
        in.ignore(length + kChecksum);
    }
    return false;
}

// A small JPEG file can have thousands of scans, which take hours to decode. Normal files have up to 18, and a few more
// in their thumbnails.
bool hasFewScans(std::string_view jpeg) {
    constexpr std::string_view kStartOfScan("\xFF\xDA\0", 3);  // the marker, and a length below 256
    constexpr int kMaxScans = 40;
    int scans = 0;
    for (size_t at = 0; (at = jpeg.find(kStartOfScan, at)) != jpeg.npos; ++at) ++scans;
    return scans <= kMaxScans;
}

// Decodes a file only as the kind whose size was checked.
Pixels decodeFile(const std::string& path, PictureHeader::Kind kind) {
    static std::mutex mutex;  // one at a time, as several large pictures take gigabytes
    const std::lock_guard lock(mutex);
    const std::string bytes = Files::read(path).value_or("");
    SDL_RWops* file = SDL_RWFromConstMem(bytes.data(), int(bytes.size()));
    if (!file) return {};
    SDL_Surface* surface = nullptr;
    if (kind == PictureHeader::Kind::png) surface = IMG_LoadPNG_RW(file);
    if (kind == PictureHeader::Kind::jpeg && hasFewScans(bytes)) surface = IMG_LoadJPG_RW(file);
    if (kind == PictureHeader::Kind::webp) surface = IMG_LoadWEBP_RW(file);
    SDL_RWclose(file);
    return Pixels::from(surface);
}

// Loads an image file. It may be larger than the drawn picture that it replaces. The nine-slice then grows with it.
FrameRef loadRaster(const std::string& path, const std::string& name, double maxSide = kLargestRaster) {
    PictureHeader header = PictureHeader::ofFile(path);
    if (header.hasUsableSize() && header.kind == PictureHeader::Kind::png && !isIntactPng(path)) header = {};
    if (!header.hasUsableSize()) {
        const std::string measures = std::to_string(header.width) + " x " + std::to_string(header.height);
        Log::warnOnce(path, path + (header.width ? " is too large: " + measures : " is no picture that can be read"));
        return nullptr;
    }
    // Initialises the library before other threads use it.
    static const int ready = IMG_Init(IMG_INIT_PNG | IMG_INIT_JPG | IMG_INIT_WEBP);
    (void)ready;
    Size size{double(header.width), double(header.height)};
    Json declaration = store().catalogue.declares(name) ? store().catalogue.picture(name) : Json();
    Frame frame = extendToScreen(described(name, declaration, size));
    if (double declaredWidth = declaration["size"][0].number(), declaredHeight = declaration["size"][1].number();
        declaredWidth > 0 && declaredHeight > 0) {
        double scaleX = size.width / declaredWidth, scaleY = size.height / declaredHeight;
        Rect& middle = frame.centreSlice;
        middle = {middle.x * scaleX, middle.y * scaleY, middle.width * scaleX, middle.height * scaleY};
    }
    // Graphics cards limit the size of a texture.
    double shrink = std::min(1.0, maxSide / std::max(size.width, size.height));
    int width = std::max(1, int(size.width * shrink)), height = std::max(1, int(size.height * shrink));
    auto draw = [path, width, height, kind = header.kind](int, int, std::vector<std::string>& problems) {
        Pixels pixels = decodeFile(path, kind);
        if (pixels.empty()) problems.push_back(path + " is no picture that can be read");
        return pixels.scaled(width, height);
    };
    return Atlas::putAsync(std::move(frame),
                           {width, height, draw, height, [](const std::string& why) { Log::warn(why); }});
}

// Returns all that a drawn picture depends on: its declaration, and those of the pictures and emoji in it. Returns ""
// if an image file is among them.
std::string keyOf(const std::string& name, int depth = 0) {
    const Json declaration = store().catalogue.picture(name);
    std::string key = declaration.dump();
    for (const Json& piece : declaration.has("draw") ? declaration["draw"] : Json::list({declaration})) {
        std::string innerKey;
        if (piece.has("picture")) {
            const std::string innerName = piece["picture"].text();
            if (depth <= kMaxNesting && rasterFile(innerName).empty()) innerKey = keyOf(innerName, depth + 1);
        } else if (piece.has("emoji")) {
            innerKey = Fonts::emoji(piece["emoji"].text(), 1).key;
        } else {
            continue;
        }
        if (innerKey.empty()) return {};
        key += innerKey;
    }
    return key;
}

// Remembers how to draw a frame again when the scale changes.
FrameRef trackScale(FrameRef frame, std::function<FrameRef()> drawAgain) {
    store().scaled.push_back({frame, std::move(drawAgain)});
    return frame;
}

// Draws a declared picture. `resolution`: times the usual pixels per point.
FrameRef drawPicture(const std::string& name, double resolution) {
    const PictureCatalog& catalogue = store().catalogue;
    Json declaration = catalogue.picture(name);
    if (!declaration.exists()) return nullptr;
    auto warn = [where = catalogue.source(name).where(), name](const std::string& problem) {
        Log::warnOnce(where + problem, where + ": the picture \"" + name + "\": " + problem);
    };
    const Json& declaredSize = declaration["size"];
    Size size = declaredSize.size() == 2 ? Size{declaredSize[0].number(), declaredSize[1].number()} : kUsualSize;
    if (!(size.width > 0 && size.height > 0 && size.width <= kLargestRaster && size.height <= kLargestRaster)) {
        warn("its size cannot be " + declaredSize.dump());
        size = kUsualSize;
    }
    const double scale =
        Display::pixelsPerPoint() * std::clamp(declaration["finer"].number(1), resolution, kMaxResolution);
    // A single piece needs no list.
    std::vector<std::string> problems;
    VectorPicture vectorPicture(declaration.has("draw") ? declaration["draw"] : Json::list({declaration}), size, scale,
                                problems);
    std::for_each(problems.begin(), problems.end(), warn);
    int width = vectorPicture.width(), height = vectorPicture.height();
    auto draw = [vectorPicture = std::move(vectorPicture)](int top, int rows, auto& drawProblems) {
        return vectorPicture.draw(top, rows, drawProblems);
    };
    std::string key = Atlas::isCaching() ? keyOf(name) : "";
    if (!key.empty()) key += std::to_string(scale);
    const Frame declaredFrame = described(name, declaration, size), shownFrame = extendToScreen(declaredFrame);
    return trackScale(
        Atlas::putAsync(shownFrame, extendToScreen({width, height, draw, kRowsAtOnce, warn, std::move(key)},
                                                   declaredFrame, shownFrame)),
        [name, resolution] { return Pictures::find(name, Display::pixelsPerPoint() * resolution); });
}

FrameRef loadPicture(std::string_view requestedName, double resolution = 1) {
    std::string name(withoutEnding(requestedName));
    for (std::string path = rasterFile(requestedName); !path.empty(); path = Files::fallbackFor(path)) {
        if (FrameRef frame = loadRaster(path, name)) return frame;
    }
    if (store().catalogue.declares(name)) return drawPicture(name, resolution);
    // Screens can also ask for a whole sheet, and get an empty picture.
    if (store().catalogue.isSheet(name)) return Atlas::put({}, {}, name);
    Log::warnOnce("picture " + name, "there is no picture \"" + std::string(requestedName) + "\"");
    return nullptr;
}

size_t bytesOf(const FrameRef& frame) {
    return frame ? size_t(frame->area.width) * size_t(frame->area.height) * sizeof(uint32_t) : 0;
}

// Keeps unused pictures while there is room, so that closed screens open again quickly.
void trimCache() {
    Store& s = store();
    std::vector<std::pair<uint64_t, std::string>> unused;
    size_t totalBytes = 0;
    s.newBytes = 0;
    std::erase_if(s.scaled, [](const Scaled& scaled) { return scaled.frame.expired(); });
    for (auto& [name, cached] : s.frames) {
        totalBytes += bytesOf(cached.frame);
        if (cached.frame.use_count() > 1) cached.lastUse = s.lookups;
        else if (cached.frame) unused.emplace_back(cached.lastUse, name);
    }
    // Pictures take more memory on finer screens.
    const auto budget = size_t(kMaxCacheBytes * std::max(1.0, Display::pixelsPerPoint()));
    if (totalBytes <= budget) return;
    std::sort(unused.begin(), unused.end());
    for (auto at = unused.begin(); at != unused.end() && totalBytes > budget; ++at) {
        auto oldest = s.frames.find(at->second);
        totalBytes -= bytesOf(oldest->second.frame);
        s.frames.erase(oldest);
    }
    Atlas::trim();
}

FrameRef cacheFrame(const std::string& name, FrameRef frame) {
    Store& s = store();
    s.frames[name] = {frame, ++s.lookups};
    s.newBytes += bytesOf(frame);
    if (s.newBytes > kCheckBytes) trimCache();
    return frame;
}

// Returns the frame whose pixels this one is about to get, or this one. New pictures are made from the newest pixels.
FrameRef newest(const FrameRef& frame) {
    const auto& redrawn = rawStore().redrawnFrames;
    const auto found = std::find_if(redrawn.begin(), redrawn.end(),
                                    [&](const RedrawnFrame& candidate) { return candidate.old == frame; });
    return found == redrawn.end() ? frame : found->fresh;
}

// Returns null if the name hasn't been looked up yet.
const FrameRef* findCached(const std::string& name) {
    Store& s = store();
    auto found = s.frames.find(name);
    if (found == s.frames.end()) return nullptr;
    found->second.lastUse = ++s.lookups;
    return &found->second.frame;
}
}  // namespace

namespace Pictures {
FrameRef find(std::string_view name) {
    if (name.empty()) return nullptr;
    std::string key(name);
    if (const FrameRef* frame = findCached(key)) return *frame;
    cacheFrame(key, nullptr);  // ends the search if the picture contains itself
    return cacheFrame(key, loadPicture(name));
}

FrameRef find(std::string_view name, double pixelsPerPoint) {
    const FrameRef usual = newest(find(name));
    const double resolution = std::min(pixelsPerPoint / Display::pixelsPerPoint(), kMaxResolution);
    if (!usual || !(resolution > 1)) return usual;
    const std::string key = std::string(name) + " x" + std::to_string(resolution);
    if (const FrameRef* frame = findCached(key)) return *frame ? *frame : usual;
    cacheFrame(key, nullptr);
    return cacheFrame(key, loadPicture(name, resolution));
}

bool isDeclared(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    return store().catalogue.declares(plain) || store().catalogue.isSheet(plain);
}

bool exists(std::string_view name) { return isDeclared(name) || Files::exists(name); }

bool isFrameLoaded(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    const auto& sheets = store().catalogue.sheetsOf(plain);
    bool loaded = sheets.empty() || std::any_of(sheets.begin(), sheets.end(), isSheetLoaded);
    return loaded && (store().catalogue.declares(plain) || !rasterFile(name).empty());
}

void loadSheet(const std::string& name) {
    std::string plain(withoutEnding(name));
    if (plain.empty()) return;
    if (!store().catalogue.isSheet(plain))
        Log::warnOnce("sheet " + plain, "there is no sprite sheet \"" + plain + "\"");
    store().sheets.insert(plain);
}

bool isSheetLoaded(const std::string& name) { return store().sheets.contains(std::string(withoutEnding(name))); }

void unload(std::string_view name) { store().frames.erase(std::string(name)); }

void unloadUnused() {
    std::erase_if(store().frames, [](const auto& frame) { return frame.second.frame.use_count() <= 1; });
    Atlas::trim();
}

void redraw() {
    Store& s = store();
    s.redrawnFrames.clear();  // frames that weren't ready before this change of the scale
    std::unordered_set<const Frame*> old;
    for (const Scaled& scaled : s.scaled) old.insert(scaled.frame.lock().get());
    // Takes frames in use out of the cache until the end of this function, so that no picture is made from their old
    // pixels.
    std::unordered_map<std::string, CachedFrame> inUse;
    for (auto at = s.frames.begin(); at != s.frames.end();) {
        const auto entry = at++;
        if (!old.contains(entry->second.frame.get())) continue;
        if (entry->second.frame.use_count() == 1) s.frames.erase(entry);
        else inUse.insert(s.frames.extract(entry));
    }
    for (const Scaled& scaled : std::exchange(s.scaled, {})) {
        const FrameRef usedFrame = scaled.frame.lock();
        if (!usedFrame) continue;
        s.scaled.push_back(scaled);
        if (FrameRef fresh = scaled.drawAgain())
            s.redrawnFrames.push_back({std::const_pointer_cast<Frame>(usedFrame), fresh});
    }
    for (const auto& [frames, entry] : s.masked) {
        const FrameRef result = entry.result.lock(), picture = entry.picture.lock(), mask = entry.mask.lock();
        const FrameRef newPicture = newest(picture), newMask = newest(mask);
        if (!result || !picture || !mask || (newPicture == picture && newMask == mask)) continue;
        s.redrawnFrames.push_back({std::const_pointer_cast<Frame>(result), masked(newPicture, newMask)});
    }
    for (auto& [name, cached] : inUse) s.frames[name] = std::move(cached);
}

void applyRedrawn() {
    std::erase_if(rawStore().redrawnFrames, [](const RedrawnFrame& redrawn) {
        if (!Atlas::isDrawn(*redrawn.fresh)) return false;
        redrawn.old->texture = redrawn.fresh->texture;
        redrawn.old->area = redrawn.fresh->area;
        return true;
    });
}

FrameRef fromFile(const std::string& path, bool reload) {
    if (const FrameRef* frame = reload ? nullptr : findCached(path)) return *frame;
    constexpr double kLargest = 2048;  // pixels; players upload portraits of any size
    FrameRef frame = loadRaster(path, path, kLargest);
    return frame ? cacheFrame(path, std::move(frame)) : nullptr;
}

Color averageColor(const FrameRef& frame) {
    if (!frame || !frame->texture || frame->area.width <= 0) return {};
    const uint32_t pixel = frame->texture->read(frame->area).scaled(1, 1).data[0], alpha = std::max(1u, pixel >> 24);
    auto channel = [&](int shift) { return uint8_t(std::min(255u, (pixel >> shift & 255) * 255 / alpha)); };
    return {channel(16), channel(8), channel(0)};
}

FrameRef masked(const FrameRef& picture, const FrameRef& mask) {
    if (!picture || !mask || picture->area.width <= 0 || mask->area.width <= 0) return picture;
    auto& cache = store().masked;
    std::erase_if(cache, [](const auto& one) { return one.second.result.expired(); });
    Masked& entry = cache[{picture.get(), mask.get()}];
    if (FrameRef made = entry.result.lock(); made && entry.picture.lock() == picture && entry.mask.lock() == mask)
        return made;

    auto maskedSide = [](double a, double b) { return std::min(int(std::max(a, b)), kLargestMasked); };
    const Rect pictureArea = newest(picture)->area, maskArea = newest(mask)->area;
    int width = maskedSide(pictureArea.width, maskArea.width), height = maskedSide(pictureArea.height, maskArea.height);
    auto draw = [width, height, picturePixels = Atlas::pixelsOf(newest(picture)),
                 maskPixels = Atlas::pixelsOf(newest(mask))] {
        Pixels shown = picturePixels().scaled(width, height), cut = maskPixels().scaled(width, height);
        size_t count = std::min(shown.data.size(), cut.data.size());  // a broken file has no pixels
        for (size_t i = 0; i < count; ++i) shown.data[i] = faded(shown.data[i], cut.data[i] >> 24);
        return shown;
    };
    FrameRef result = Atlas::putAsync({.name = picture->name, .size = mask->size}, width, height, draw);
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
        Frame description{.name = key, .size = {emoji.width / scale, emoji.height / scale}};
        frame = trackScale(Atlas::putAsync(std::move(description), emoji.width, emoji.height, emoji.draw, emoji.key),
                           [text = std::string(text), height] { return Pictures::emoji(text, height); });
    } else {
        Log::warnOnce(key, "there is no emoji \"" + std::string(text) + "\"");
    }
    return cacheFrame(key, std::move(frame));
}

std::vector<std::string> declaredNames() { return store().catalogue.names(); }
const Json& section(std::string_view name) { return store().catalogue.section(name); }

void reset() {
    rawStore() = {};
    Atlas::reset();
}
}  // namespace Pictures

// The game's own emoji are image files or parts of SVG drawings. A JSON declaration doesn't count, as it could contain
// the same emoji.
Fonts::PaintJob Fonts::ownEmoji(std::string_view emoji, int pixelsHigh) {
    if (pixelsHigh <= 0) return {};
    std::string name = "signs/" + std::string(emoji);
    for (size_t at; (at = name.find(kEmojiVariation)) != name.npos;) name.erase(at, kEmojiVariation.size());
    for (std::string path = rasterFile(name); !path.empty(); path = Files::fallbackFor(path)) {
        const FrameRef frame = loadRaster(path, name);
        if (!frame) continue;
        const int width = std::max(1, int(std::lround(frame->area.width * pixelsHigh / frame->area.height)));
        auto draw = [pixels = Atlas::pixelsOf(frame), width, pixelsHigh] { return pixels().scaled(width, pixelsHigh); };
        return {width, pixelsHigh, draw, {}};
    }
    if (!store().catalogue.isInDrawing(name)) return {};
    const Json part = store().catalogue.picture(name);
    const Size size{part["size"][0].number(), part["size"][1].number()};
    std::vector<std::string> problems;
    VectorPicture vectorPicture(part["draw"], size, pixelsHigh / size.height, problems);
    const int width = vectorPicture.width(), height = vectorPicture.height();
    auto draw = [vectorPicture = std::move(vectorPicture), height] {
        std::vector<std::string> ignoredProblems;  // reported when the part is shown as a picture
        return vectorPicture.draw(0, height, ignoredProblems);
    };
    return {width, height, draw, Atlas::isCaching() ? part.dump() + " " + std::to_string(height) : ""};
}
