#include "engine/layout/LayoutFile.h"

#include <algorithm>
#include <charconv>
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

std::vector<std::string_view> words(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    std::vector<std::string_view> found;
    for (size_t at = text.find_first_not_of(kBlanks); at != text.npos;) {
        size_t end = std::min(text.find_first_of(kBlanks, at), text.size());
        found.push_back(text.substr(at, end - at));
        at = text.find_first_not_of(kBlanks, end);
    }
    return found;
}

bool readNumber(std::string_view text, double& out) {
    if (text.starts_with('+')) text.remove_prefix(1);
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out);
    return error == std::errc() && end == text.data() + text.size() && std::isfinite(out);
}

bool readColor(std::string_view text, Color& out) {
    uint32_t value = 0;
    if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return false;
    auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
    if (error != std::errc() || end != text.data() + text.size()) return false;
    bool withAlpha = text.size() == 9;
    out = Color::hex(withAlpha ? value >> 8 : value);
    if (withAlpha) out.a = uint8_t(value);
    return true;
}

bool Measure::read(std::string_view text, Measure& out) {
    out = {};
    size_t percent = text.find('%');
    if (percent == text.npos) return readNumber(text, out.points);
    if (!readNumber(text.substr(0, percent), out.share)) return false;
    out.share /= 100;
    text.remove_prefix(percent + 1);
    return text.empty() || ((text[0] == '+' || text[0] == '-') && readNumber(text, out.points));
}
