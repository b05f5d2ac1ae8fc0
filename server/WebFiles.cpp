#include "server/WebFiles.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "engine/base/FileOwner.h"
#include "engine/io/PictureHeader.h"
#include "server/Accounts.h"
#include "server/Requests.h"

namespace {
constexpr size_t kLargestPicture = 8 << 20;
constexpr size_t kLongestName = 120;
constexpr int kMapSize = 6000;

const std::string kComputerPrefix = "head_icon_";  // pictures of computer players have this before their number
// PNG files by their names in pictures.svg, such as "portrait-3". tools/make_pictures.cpp creates them.
const std::map<std::string, std::string_view> kDrawings{
#include "pictures.inc"
};

const WebReply kMissing{404, "", "text/plain"};

// Returns whether this can be a part of a path: letters, digits and "_-.", but nothing that leads out of the folder.
bool isAllowedName(const std::string& name) {
    return !name.empty() && name.size() <= kLongestName && name[0] != '.' &&
           std::all_of(name.begin(), name.end(),
                       [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-' || c == '.'; });
}

bool endsWith(const std::string& text, const std::string& end) {
    return text.size() > end.size() && text.compare(text.size() - end.size(), end.size(), end) == 0;
}

// Splits the rest of a path after `prefix` at its slashes. Returns nothing if the path begins differently or if a part
// is not allowed.
std::vector<std::string> partsAfter(const std::string& path, const std::string& prefix) {
    if (path.compare(0, prefix.size(), prefix) != 0) return {};
    std::vector<std::string> parts;
    for (size_t at = prefix.size(); at <= path.size();) {
        size_t end = std::min(path.find('/', at), path.size());
        parts.push_back(path.substr(at, end - at));
        if (!isAllowedName(parts.back())) return {};
        at = end + 1;
    }
    return parts;
}

// Returns "7" for "/avatar/7.png" in the folder "/avatar/", and "" for other paths.
std::string numberIn(const std::string& path, const std::string& folder) {
    const auto parts = partsAfter(path, folder);
    if (parts.size() != 1 || !endsWith(parts[0], ".png")) return {};
    std::string number = parts[0].substr(0, parts[0].size() - 4);
    if (number.starts_with(kComputerPrefix)) number.erase(0, kComputerPrefix.size());
    const bool isNumber = !number.empty() && number.size() <= 4 && std::all_of(number.begin(), number.end(), ::isdigit);
    return isNumber ? number : std::string();
}

std::string pictureType(const std::string& bytes) {
    if (bytes.compare(0, 4, "\x89PNG") == 0) return "png";
    if (bytes.compare(0, 3, "\xff\xd8\xff") == 0) return "jpg";
    return {};
}

// Returns true if the free space is unknown.
bool hasRoom(const std::string& folder, uintmax_t bytes) {
    std::error_code ignored;
    FileOwner::makeFolder(folder);
    return std::filesystem::space(folder, ignored).available >= bytes;
}

std::string typeOf(const std::string& file) { return endsWith(file, ".png") ? "image/png" : "image/jpeg"; }
}  // namespace

WebFiles::WebFiles(std::string packFolder, std::string pictureFolder)
    : packFolder_(std::move(packFolder)), pictureFolder_(std::move(pictureFolder)) {}

WebReply WebFiles::get(const std::string& path) {
    if (auto parts = partsAfter(path, "/packs/"); parts.size() == 2) return pack(parts[0], parts[1]);
    if (auto parts = partsAfter(path, "/app/resource/"); parts.size() == 2) return map(parts[0], parts[1]);
    if (auto parts = partsAfter(path, "/picture/"); parts.size() == 1) return picture(parts[0]);
    for (const std::string kind : {"avatar", "portrait", "photo", "sweet", "coin"})
        if (const std::string number = numberIn(path, "/" + kind + "/"); !number.empty())
            return builtInPicture(kind == "avatar" ? "portrait" : kind, std::stoi(number));
    return kMissing;
}

// Numbers after the last picture begin again with the first.
WebReply WebFiles::builtInPicture(const std::string& kind, int number) {
    int count = 0;
    while (kDrawings.contains(kind + "-" + std::to_string(count))) ++count;
    if (count == 0) return kMissing;
    const std::string name = kind + "-" + std::to_string(number % count);
    Bytes& picture = builtInPictures_[name];
    if (!picture) picture = std::make_shared<std::string>(kDrawings.at(name));
    return {.type = "image/png", .file = picture};
}

WebReply WebFiles::fromFile(const std::string& file, const std::string& type) {
    std::erase_if(filesInUse_, [](const auto& entry) { return entry.second.expired(); });
    Bytes bytes = filesInUse_[file].lock();
    if (!bytes) {
        std::string content;
        if (!readFile(file, content)) return kMissing;
        filesInUse_[file] = bytes = std::make_shared<std::string>(std::move(content));
    }
    return {.type = type, .file = bytes};
}

// The folder contains the resource packs as PACK/GAME_PLATFORM_KIND_N.zip. An .ini file tells the newest N. If it is
// missing, this function finds the highest N.
WebReply WebFiles::pack(const std::string& pack, const std::string& file) {
    std::string folder = packFolder_ + "/" + pack + "/";
    WebReply found = packFolder_.empty()
                         ? kMissing
                         : fromFile(folder + file, endsWith(file, ".html") ? "text/html" : "application/octet-stream");
    if (found.status == 200 || !endsWith(file, ".ini")) return found;
    int newest = 0;
    std::string stem = folder + file.substr(0, file.size() - 4) + "_";
    while (!packFolder_.empty() && std::filesystem::is_regular_file(stem + std::to_string(newest + 1) + ".zip"))
        ++newest;
    return {200, Json{{"version", newest}}.dump(), "application/json"};
}

// Returns a map from the packs' folder. If it isn't there, returns an empty field.
WebReply WebFiles::map(const std::string& version, const std::string& file) {
    if (file.compare(0, 3, "map") != 0 || !endsWith(file, ".json")) return kMissing;
    if (!packFolder_.empty()) {
        WebReply found = fromFile(packFolder_ + "/resource/" + version + "/" + file, "application/json");
        if (found.status == 200) return found;
    }
    std::string id = file.substr(3, file.size() - 8);
    Json field{{"id", id}, {"version", version}, {"width", kMapSize}, {"height", kMapSize}, {"elements", Json::list()}};
    return {200, field.dump(), "application/json"};
}

WebReply WebFiles::picture(const std::string& file) {
    if (auto found = storedPictures_.find(file); found != storedPictures_.end())
        return {.type = typeOf(file), .file = found->second};
    return pictureFolder_.empty() ? kMissing : fromFile(pictureFolder_ + "/" + file, typeOf(file));
}

std::string WebFiles::storePicture(const std::string& picture, uintmax_t room) {
    std::string type = pictureType(picture);
    if (type.empty() || picture.size() > kLargestPicture || !PictureHeader::read(picture).hasUsableSize()) return {};
    std::string name = sha256(picture).substr(0, 32) + "." + type;
    if (pictureFolder_.empty()) storedPictures_[name] = std::make_shared<std::string>(picture);
    else if (!hasRoom(pictureFolder_, room) || !writeFileAtomically(pictureFolder_ + "/" + name, picture)) return {};
    return "/picture/" + name;
}
