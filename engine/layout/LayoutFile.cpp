#include "engine/layout/LayoutFile.h"

#include <algorithm>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/io/Fallback.h"
#include "engine/io/Files.h"

namespace {
struct Store {
    std::unordered_map<std::string, std::unique_ptr<LayoutFile>> byPath;
    // Outdated files. Screens that were built from them may still exist.
    std::vector<std::unique_ptr<LayoutFile>> replaced;
    // The file for each name. A change of the search paths clears it, because a resource pack may have brought a newer
    // file.
    std::unordered_map<std::string, const LayoutFile*> byName;
    int searchPathChanges = -1;

    const LayoutFile* cached(const std::string& name) {
        if (searchPathChanges != Files::searchPathChanges()) {
            byName.clear();
            searchPathChanges = Files::searchPathChanges();
        }
        auto found = byName.find(name);
        return found == byName.end() ? nullptr : found->second;
    }
};
Store& store() {
    static Store instance;
    return instance;
}

const std::string kFolder = "layouts/";
std::string fileOf(std::string_view layout) { return kFolder + layoutName(layout) + ".xml"; }

void findPlaceholders(LayoutFile& file) {
    const std::string& text = file.text;
    for (size_t at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
        size_t end = text.find_first_of("=}", at);
        if (end != text.npos) file.placeholders.insert(text.substr(at + 1, end - at - 1));
    }
}

std::unique_ptr<LayoutFile> parse(const std::string& name, const std::string& path, const char* rootName) {
    auto file = std::make_unique<LayoutFile>();
    file->name = layoutName(name.substr(name.starts_with(kFolder) ? kFolder.size() : 0));
    file->path = path;
    file->text = Files::read(path).value_or("");
    auto result =
        file->xml.load_buffer(file->text.data(), file->text.size(), pugi::parse_default | pugi::parse_ws_pcdata);
    if (result) file->root = file->xml.child(rootName);
    if (!file->root) {
        if (result) Log::warn(path + ":1: the outermost element must be <" + rootName + ">");
        else Log::warn(path + ":" + std::to_string(file->line(result.offset)) + ": " + result.description());
        const std::string replacement = Files::fallbackFor(path);
        return replacement.empty() ? std::move(file) : parse(name, replacement, rootName);
    }
    findPlaceholders(*file);
    file->clips = readClips(file->root, [&](pugi::xml_node at, const std::string& what) { file->warn(at, what); });
    return file;
}
}  // namespace

int LayoutFile::line(ptrdiff_t offset) const {
    size_t end = std::min(text.size(), size_t(std::max<ptrdiff_t>(offset, 0)));
    return 1 + int(std::count(text.begin(), text.begin() + end, '\n'));
}

void LayoutFile::warn(pugi::xml_node at, std::string_view what) const {
    std::string message = path + ":" + std::to_string(line(at.offset_debug())) + ": " + std::string(what);
    Log::warnOnce(message, message);
}

const LayoutFile* LayoutFile::find(std::string_view name) { return open(fileOf(name), "layout"); }

const LayoutFile& LayoutFile::styles() {
    static const LayoutFile none;
    const LayoutFile* file = open("styles.xml", "styles");
    return file ? *file : none;
}

const LayoutFile* LayoutFile::open(const std::string& name, const char* rootName) {
    if (const LayoutFile* file = store().cached(name)) return file->root ? file : nullptr;
    std::string path = Files::fullPath(name);
    if (path.empty()) return nullptr;
    auto& file = store().byPath[path];
    if (file && file->text != Files::read(path)) store().replaced.push_back(std::move(file));
    if (!file) file = parse(name, path, rootName);
    store().byName[name] = file.get();
    return file->root ? file.get() : nullptr;
}

bool LayoutFile::exists(std::string_view name) { return !Files::fullPath(fileOf(name)).empty(); }

void LayoutFile::forgetAll() { store() = {}; }

std::string layoutName(std::string_view name) {
    for (std::string_view ending : {".csb", ".xml"}) {
        if (name.ends_with(ending)) name.remove_suffix(ending.size());
    }
    return std::string(name);
}
