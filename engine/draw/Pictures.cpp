#include "engine/draw/Pictures.h"

#include <SDL_image.h>

#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/draw/PictureBook.h"
#include "engine/draw/Sketch.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/text/Font.h"

namespace {
constexpr Size kUsualSize{80, 80};    // of a picture that names none
constexpr int kLargestRaster = 4096;  // pixels
constexpr int kLargestMasked = 512;   // pixels
constexpr size_t kPagesKept = 2;      // of the atlas: 32 MB

struct Sheet {
    bool loaded = false;
    bool leaving = false;  // unloaded as soon as nobody holds it
    int holds = 0;
};

struct Masked {
    std::weak_ptr<const Frame> picture, mask, result;
};

struct Store {
    PictureBook book;
    bool read = false;
    int searchPaths = 0;                               // the state they had when the frames were found
    std::unordered_map<std::string, FrameRef> frames;  // under the name that was asked for
    std::unordered_map<std::string, Sheet> sheets;
    std::map<std::pair<const Frame*, const Frame*>, Masked> masked;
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
    s.book = {};
    auto read = [&](const std::string& name) {
        if (auto text = Files::read(name)) s.book.read(Files::fullPath(name), *text);
    };
    read("pictures.json");
    for (const std::string& folder : Files::searchPaths()) {
        for (const std::string& name : Files::list(folder + "pictures")) {
            if (name.ends_with(".json")) read("pictures/" + name);
            if (name.ends_with(".svg")) {
                std::string file = "pictures/" + name;
                s.book.readDrawing(name.substr(0, name.size() - 4), Files::fullPath(file), Files::read(file).value_or(""));
            }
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

// A raster picture may be larger than the drawn one that it replaces; what stretches keeps its share.
FrameRef raster(const std::string& path, const std::string& name) {
    Pixels pixels = Pixels::from(IMG_Load(path.c_str()));
    if (pixels.empty()) {
        Log::warnOnce(path, path + " is no picture that can be read");
        return nullptr;
    }
    Size size{double(pixels.width), double(pixels.height)};
    // Graphics cards have their limits, and players send all kinds of portraits.
    if (double longest = std::max(size.width, size.height); longest > kLargestRaster) {
        double shrink = kLargestRaster / longest;
        pixels = pixels.scaled(std::max(1, int(size.width * shrink)), std::max(1, int(size.height * shrink)));
    }
    Json line = store().book.declares(name) ? store().book.picture(name) : Json();
    Rect middle = rectFrom(line["middle"]);
    if (double wide = line["size"][0].number(), high = line["size"][1].number(); wide > 0 && high > 0) {
        double across = size.width / wide, up = size.height / high;
        middle = {middle.x * across, middle.y * up, middle.width * across, middle.height * up};
    }
    return Atlas::put(pixels, size, name, middle);
}

FrameRef drawn(const std::string& name) {
    const PictureBook& book = store().book;
    Json line = book.picture(name);
    if (!line.exists()) return nullptr;
    const Json& given = line["size"];
    Size size = given.size() == 2 ? Size{given[0].number(), given[1].number()} : kUsualSize;
    constexpr double kLargest = 4096;
    std::vector<std::string> problems;
    if (!(size.width > 0 && size.height > 0 && size.width <= kLargest && size.height <= kLargest)) {
        problems.push_back("its size cannot be " + given.dump());
        size = kUsualSize;
    }
    // A picture of a single piece needs no list.
    Json pieces = line.has("draw") ? line["draw"] : Json::list({line});
    double scale = Stage::pixelsPerPoint();
    if (problems.empty() && shapesAlone(pieces)) {
        auto [wide, high] = sketchSize(size, scale);
        std::string where = book.source(name).where();
        const Json& home = line["home"];
        return Atlas::later(
            wide, high, size, name, {home[0].number(), home[1].number()}, rectFrom(line["middle"]),
            [pieces, size, scale](int top, int rows, std::vector<std::string>& found) {
                return sketchBand(pieces, size, scale, top, rows, found);
            },
            [where, name](const std::string& problem) {
                Log::warnOnce(where + problem, where + ": the picture \"" + name + "\": " + problem);
            });
    }
    Pixels pixels = sketch(pieces, size, scale, problems);
    for (const std::string& problem : problems) {
        std::string where = book.source(name).where();
        Log::warnOnce(where + problem, where + ": the picture \"" + name + "\": " + problem);
    }
    return Atlas::put(pixels, size, name, rectFrom(line["middle"]));
}

FrameRef look(std::string_view given) {
    std::string name(withoutEnding(given));
    if (std::string path = rasterFile(given); !path.empty()) return raster(path, name);
    if (store().book.declares(name)) return drawn(name);
    // The picture of a whole sheet: screens keep one to keep the sheet.
    if (store().book.isSheet(name)) return Atlas::put({}, {}, name);
    Log::warnOnce("picture " + name, "there is no picture \"" + std::string(given) + "\"");
    return nullptr;
}

// Screens unload their sheets when they close. What was drawn is kept while there is room, so they open quickly again.
void unload(const std::string& name, Sheet& sheet) {
    sheet.loaded = sheet.leaving = false;
    if (Atlas::pages() <= kPagesKept) return;
    std::erase_if(store().frames, [&](const auto& frame) {
        const auto& sheets = store().book.sheetsOf(withoutEnding(frame.first));
        return std::find(sheets.begin(), sheets.end(), name) != sheets.end();
    });
    Atlas::trim();
}
}  // namespace

namespace Pictures {
FrameRef find(std::string_view name) {
    if (name.empty()) return nullptr;
    Store& s = store();
    std::string key(name);
    if (auto known = s.frames.find(key); known != s.frames.end()) return known->second;
    s.frames[key] = nullptr;  // a picture that holds itself finds nothing
    FrameRef frame = look(name);
    s.frames[key] = frame;
    return frame;
}

bool declared(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    return store().book.declares(plain) || store().book.isSheet(plain);
}

bool frameLoaded(std::string_view name) {
    std::string_view plain = withoutEnding(name);
    const auto& sheets = store().book.sheetsOf(plain);
    bool loaded = sheets.empty() || std::any_of(sheets.begin(), sheets.end(), sheetLoaded);
    return loaded && (store().book.declares(plain) || !rasterFile(name).empty());
}

void loadSheet(const std::string& name) {
    std::string plain(withoutEnding(name));
    if (plain.empty()) return;
    if (!store().book.isSheet(plain)) Log::warnOnce("sheet " + plain, "there is no sprite sheet \"" + plain + "\"");
    Sheet& sheet = store().sheets[plain];
    sheet.loaded = true;
    sheet.leaving = false;
}

void unloadSheet(const std::string& name) {
    std::string plain(withoutEnding(name));
    auto sheet = store().sheets.find(plain);
    if (sheet == store().sheets.end() || !sheet->second.loaded) return;
    if (sheet->second.holds > 0) sheet->second.leaving = true;
    else unload(plain, sheet->second);
}

bool sheetLoaded(const std::string& name) {
    auto sheet = store().sheets.find(std::string(withoutEnding(name)));
    return sheet != store().sheets.end() && sheet->second.loaded;
}

void holdSheet(const std::string& name, int by) {
    std::string plain(withoutEnding(name));
    if (by > 0) loadSheet(plain);
    Sheet& sheet = store().sheets[plain];
    sheet.holds = std::max(0, sheet.holds + by);
    if (sheet.holds == 0 && sheet.leaving) unload(plain, sheet);
}

void loadLater(const std::string& name, std::function<void(FrameRef)> done) {
    Loop::post([name, done = std::move(done)] {
        FrameRef frame = find(name);
        if (done) done(frame);
    });
}

void drop(std::string_view name) { store().frames.erase(std::string(name)); }

void dropUnused() {
    std::erase_if(store().frames, [](const auto& frame) { return frame.second.use_count() <= 1; });
    Atlas::trim();
}

FrameRef fromFile(const std::string& path, bool fresh) {
    Store& s = store();
    if (auto known = s.frames.find(path); !fresh && known != s.frames.end()) return known->second;
    FrameRef frame = raster(path, path);
    if (frame) s.frames[path] = frame;
    return frame;
}

FrameRef grey(const FrameRef& frame) {
    if (!frame || !frame->texture) return frame;
    auto result = std::make_shared<Frame>(*frame);
    result->texture = std::shared_ptr<Texture>(frame->texture, const_cast<Texture*>(frame->texture->grey()));
    return result;
}

FrameRef masked(const FrameRef& picture, const FrameRef& mask) {
    if (!picture || !mask || picture->area.width <= 0 || mask->area.width <= 0) return picture;
    auto& known = store().masked;
    std::erase_if(known, [](const auto& one) { return one.second.result.expired(); });
    Masked& entry = known[{picture.get(), mask.get()}];
    if (FrameRef made = entry.result.lock(); made && entry.picture.lock() == picture && entry.mask.lock() == mask)
        return made;

    auto side = [](double a, double b) { return std::min(int(std::max(a, b)), kLargestMasked); };
    int wide = side(picture->area.width, mask->area.width), high = side(picture->area.height, mask->area.height);
    Pixels shown = picture->texture->read(picture->area).scaled(wide, high);
    Pixels cut = mask->texture->read(mask->area).scaled(wide, high);
    for (size_t i = 0; i < shown.data.size(); ++i) shown.data[i] = faded(shown.data[i], cut.data[i] >> 24);
    FrameRef result = Atlas::put(shown, mask->size, picture->name);
    entry = {picture, mask, result};
    return result;
}

FrameRef emoji(std::string_view text, double height) {
    Store& s = store();
    std::string key = "emoji " + std::string(text) + " " + std::to_string(height);
    if (auto known = s.frames.find(key); known != s.frames.end()) return known->second;
    double scale = Stage::pixelsPerPoint();
    Pixels pixels = Fonts::emoji(text, int(std::lround(height * scale)));
    FrameRef frame = pixels.empty() ? nullptr : Atlas::put(pixels, {pixels.width / scale, pixels.height / scale}, key);
    if (!frame) Log::warnOnce(key, "there is no emoji \"" + std::string(text) + "\"");
    s.frames[key] = frame;
    return frame;
}

std::vector<std::string> all() { return store().book.names(); }
Json section(std::string_view name) { return store().book.section(name); }

void reset() {
    rawStore() = {};
    Atlas::reset();
}
}  // namespace Pictures
