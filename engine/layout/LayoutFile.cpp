#include "engine/layout/LayoutFile.h"

#include <algorithm>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/io/Files.h"

namespace {
using FileTable = std::unordered_map<std::string, std::unique_ptr<LayoutFile>>;
FileTable& files() {  // by path, so that a resource pack which brings a newer one is seen at once
    static FileTable table;
    return table;
}

std::string pathOf(std::string_view name) { return Files::fullPath("layouts/" + layoutName(name) + ".xml"); }

void findPlaces(LayoutFile& file) {
    const std::string& text = file.text;
    for (size_t at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
        size_t end = text.find_first_of("=}", at);
        if (end != text.npos) file.places.insert(text.substr(at + 1, end - at - 1));
    }
}

std::unique_ptr<LayoutFile> parse(const std::string& name, const std::string& path, const char* rootName) {
    auto file = std::make_unique<LayoutFile>();
    file->name = name;
    file->path = path;
    file->text = Files::read(path).value_or("");
    auto result =
        file->xml.load_buffer(file->text.data(), file->text.size(), pugi::parse_default | pugi::parse_ws_pcdata);
    if (!result) {
        Log::warn(path + ":" + std::to_string(file->line(result.offset)) + ": " + result.description());
        return file;
    }
    file->root = file->xml.child(rootName);
    if (!file->root) Log::warn(path + ":1: the outermost element must be <" + rootName + ">");
    findPlaces(*file);
    file->clips = readClips(*file);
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

const LayoutFile* LayoutFile::find(std::string_view name) {
    std::string path = pathOf(name);
    if (path.empty()) return nullptr;
    auto& file = files()[path];
    if (!file) file = parse(layoutName(name), path, "layout");
    return file->root ? file.get() : nullptr;
}

bool LayoutFile::exists(std::string_view name) { return !pathOf(name).empty(); }

const LayoutFile& LayoutFile::styles() {
    std::string path = Files::fullPath("styles.xml");
    auto& file = files()[path];
    if (!file) file = path.empty() ? std::make_unique<LayoutFile>() : parse("styles", path, "styles");
    return *file;
}

void LayoutFile::forgetAll() { files().clear(); }

std::string layoutName(std::string_view asked) {
    for (std::string_view ending : {".csb", ".xml"}) {
        if (asked.ends_with(ending)) asked.remove_suffix(ending.size());
    }
    return std::string(asked);
}
