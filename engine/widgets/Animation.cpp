#include "engine/widgets/Animation.h"

#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"

namespace {
constexpr double kFramesPerSecond = 60;

// As of the present search paths: a resource pack may bring a newer one.
std::unordered_map<std::string, std::shared_ptr<Animation>>& cache() {
    static std::unordered_map<std::string, std::shared_ptr<Animation>> all;
    static int searchPaths = 0;
    if (std::exchange(searchPaths, Files::searchPathChanges()) != searchPaths) all.clear();
    return all;
}

std::string_view withoutEnding(std::string_view name) {
    for (std::string_view ending : {".skel", ".json", ".atlas", ".png"}) {
        if (name.ends_with(ending)) return name.substr(0, name.size() - ending.size());
    }
    return name;
}

Vec2 pair(const Json& json) { return {json[0].number(), json[1].number()}; }
Size sizeOf(const Json& json) { return {json[0].number(), json[1].number()}; }

// Animations whose names differ in a last "_" and number may share the picture that is named without them.
std::string sharedPicture(const std::string& name) {
    if (Pictures::declared(name)) return name;
    size_t digits = name.find_last_not_of("0123456789");
    bool numbered = digits != name.npos && digits + 1 < name.size() && name[digits] == '_';
    return numbered && Pictures::declared(name.substr(0, digits)) ? name.substr(0, digits) : std::string();
}

bool seenIn(const Animation::Part& part, const Animation::Clip* clip) {
    return part.onlyInClips.empty() ||
           (clip && std::find(part.onlyInClips.begin(), part.onlyInClips.end(), clip->name) != part.onlyInClips.end());
}

struct Reader {
    const std::string& path;
    const std::string text = Files::read(path).value_or("");

    // `written`: the text in the file that is wrong; it shows the line.
    void reportWrong(const std::string& written, const std::string& what) const {
        const size_t at = text.find('"' + written + '"');
        const auto line = 1 + std::count(text.begin(), text.begin() + (at == text.npos ? 0 : ptrdiff_t(at)), '\n');
        Log::warn(path + ":" + std::to_string(line) + ": " + what);
    }

    Motions motions(const std::string& written, size_t first = 0) const {
        Motions found;
        const auto names = splitWords(written);
        for (size_t i = first; i < names.size(); ++i) {
            if (Motion motion = findMotion(names[i])) found.push_back(motion);
            else reportWrong(written, "there is no motion \"" + std::string(names[i]) + "\"");
        }
        return found;
    }

    Animation::Part part(const Json& json) const {
        Animation::Part part;
        part.picture = json["picture"].text();
        part.emoji = json["emoji"].text();
        part.at = pair(json["at"]);
        part.size = sizeOf(json["size"]);
        part.delay = json["delay"].number();
        part.additive = json["blend"].text() == "add";
        part.motions = motions(json["motion"].text());
        part.extraMotions = motions(json["also"].text());
        for (const Json& clip : json["only"]) part.onlyInClips.push_back(clip.text());
        return part;
    }

    Animation::Clip clip(const std::string& name, const std::string& written) const {
        auto parts = splitWords(written);
        double frames = 0;
        if (parts.size() < 2 || !readNumber(parts[0], frames) || frames < 0) {
            reportWrong(name, "clip \"" + name + "\" should read like \"60 pop\": its frames and its motion");
            return {};
        }
        return {frames / kFramesPerSecond, motions(written, 1), name};
    }
};

std::shared_ptr<Animation> read(const std::string& name, const std::string& path) {
    Json json = Files::readJson(path);
    if (!json.exists()) return nullptr;
    Reader reader{path};
    auto animation = std::make_shared<Animation>();
    for (const Json& part : json["parts"]) animation->parts.push_back(reader.part(part));
    if (animation->parts.empty()) {
        Animation::Part only = reader.part(json);
        if (only.picture.empty() && only.emoji.empty()) only.picture = sharedPicture(name);
        animation->parts.push_back(only);
    }
    for (const auto& [clip, text] : json["clips"].members()) animation->clips[clip] = reader.clip(clip, text.text());
    return animation;
}
}  // namespace

std::string Animation::file(std::string_view name) {
    return name.empty() ? std::string() : Files::fullPath("animations/" + std::string(withoutEnding(name)) + ".json");
}

std::shared_ptr<Animation> Animation::find(const std::string& asked) {
    std::string name(withoutEnding(asked));
    if (auto known = cache().find(name); known != cache().end()) return known->second;
    std::string path = file(name);
    if (path.empty()) {
        Log::warnOnce("animation " + name, "there is no animation res/animations/" + name + ".json");
        return nullptr;
    }
    return cache()[name] = read(name, path);
}

bool Animation::loaded(const std::string& name) {
    auto known = cache().find(std::string(withoutEnding(name)));
    return known != cache().end() && known->second;
}

std::shared_ptr<const Animation::PartPictures> Animation::partPictures() {
    if (partPictures_) return partPictures_;
    auto look = std::make_shared<PartPictures>();
    for (const Part& part : parts) {
        constexpr double kEmojiHeight = 100;
        if (!part.emoji.empty())
            look->push_back(Pictures::emoji(part.emoji, part.size.height > 0 ? part.size.height : kEmojiHeight));
        else look->push_back(part.picture.empty() ? nullptr : Pictures::find(part.picture));
    }
    return partPictures_ = look;
}

void Animation::draw(Canvas& canvas, const PartPictures& look, const Clip* clip, double seconds) const {
    const DrawState rest = canvas.state();
    for (size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        if (!look[i] || !seenIn(part, clip)) continue;
        Size size = part.size == Size{} ? look[i]->size : part.size;
        Pose pose;
        auto add = [&](const Motions& motions) {
            for (Motion motion : motions) pose += clip ? motion(seconds - part.delay, clip->seconds) : motion(0, 1);
        };
        add(clip && part.motions.empty() ? clip->motions : part.motions);
        add(part.extraMotions);
        if (pose.opacity <= 0 || pose.scale.x == 0 || pose.scale.y == 0) continue;

        double pivot = pose.pivot * size.height, angle = pose.turn * kPi / 180;
        Vec2 at =
            Vec2{part.at.x * pose.spread.x, part.at.y * pose.spread.y} + pose.shift * size.height + Vec2{0, pivot};
        double c = std::cos(angle), s = std::sin(angle);
        DrawState state = rest;
        state.opacity *= pose.opacity;
        state.toWorld = rest.toWorld *
                        Transform{c * pose.scale.x, -s * pose.scale.x, s * pose.scale.y, c * pose.scale.y, at.x, at.y};
        canvas.setState(state);
        canvas.setAdditive(part.additive);
        canvas.picture(*look[i], {-size.width / 2, -size.height / 2 - pivot, size.width, size.height});
    }
    canvas.setAdditive(false);
    canvas.setState(rest);
}
