/*
 * Turns JSON descriptions of animations into parts and clips, and draws them. find() looks in a
 * cache by name without ending, and on a miss reads the file through Reader, which logs mistakes
 * with their line. The pictures are looked up later, by partPictures(), whose result the caller
 * hands to draw() with a clip and a time. draw() keeps no time of its own: it works out each pose
 * afresh from the seconds it is given.
 */
#include "engine/widgets/Animation.h"

#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"

namespace {
constexpr double kFramesPerSecond = 60;

// The cache is cleared when the search paths change, because a resource pack may bring a newer animation.
std::unordered_map<std::string, std::shared_ptr<Animation>>& cache() {
    // Clearing drops only the cache's own references: an animation that somebody still holds lives
    // on, while the next find() reads the file again.
    static std::unordered_map<std::string, std::shared_ptr<Animation>> animations;
    static int searchPathChanges = 0;
    if (searchPathChanges != Files::searchPathChanges()) {
        searchPathChanges = Files::searchPathChanges();
        animations.clear();
    }
    return animations;
}

std::string_view withoutEnding(std::string_view name) {
    for (std::string_view ending : {".skel", ".json", ".atlas", ".png"}) {
        if (name.ends_with(ending)) return name.substr(0, name.size() - ending.size());
    }
    return name;
}

Vec2 pair(const Json& json) { return {json[0].number(), json[1].number()}; }
Size sizeOf(const Json& json) { return {json[0].number(), json[1].number()}; }

// Returns the name of the animation's picture. Numbered animations such as "skin_12_3" may share the picture "skin_12".
std::string sharedPicture(const std::string& name) {
    // In "skin_12_3" the last non-digit is the "_" at 7, so the first 7 characters are tried.
    // "skin_" has no digits behind it and does not count as numbered. An empty result leaves the
    // part without a picture.
    if (Pictures::isDeclared(name)) return name;
    size_t lastNonDigit = name.find_last_not_of("0123456789");
    bool numbered = lastNonDigit != name.npos && lastNonDigit + 1 < name.size() && name[lastNonDigit] == '_';
    return numbered && Pictures::isDeclared(name.substr(0, lastNonDigit)) ? name.substr(0, lastNonDigit)
                                                                          : std::string();
}

// Without a clip, a part that is limited to certain clips stays hidden.
bool isVisibleIn(const Animation::Part& part, const Animation::Clip* clip) {
    return part.onlyInClips.empty() ||
           (clip && std::find(part.onlyInClips.begin(), part.onlyInClips.end(), clip->name) != part.onlyInClips.end());
}

// Holds the raw text beside the parsed JSON, only to find line numbers for messages. `path` must
// stay declared before `text`, which is read from it, and the string it refers to must outlive the
// reader.
struct Reader {
    const std::string& path;
    const std::string text = Files::read(path).value_or("");

    // Logs the problem with the number of the line that contains the string `quoted`.
    void reportWrong(const std::string& quoted, const std::string& problem) const {
        const size_t at = text.find('"' + quoted + '"');
        const auto line = 1 + std::count(text.begin(), text.begin() + (at == text.npos ? 0 : ptrdiff_t(at)), '\n');
        Log::warn(path + ":" + std::to_string(line) + ": " + problem);
    }

    // Unknown names are logged and left out; the other motions still count. `first` lets clip()
    // skip the word with the frames.
    Motions motions(const std::string& description, size_t first = 0) const {
        Motions found;
        const auto names = splitWords(description);
        for (size_t i = first; i < names.size(); ++i) {
            if (Motion motion = findMotion(names[i])) found.push_back(motion);
            else reportWrong(description, "there is no motion \"" + std::string(names[i]) + "\"");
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

    Animation::Clip clip(const std::string& name, const std::string& description) const {
        auto words = splitWords(description);
        double frames = 0;
        // "60 pop" passes and lasts 60 / 60 = 1 second. A faulty description gives a clip without
        // length, motions or name, which read() still enters under its key.
        if (words.size() < 2 || !readNumber(words[0], frames) || frames < 0) {
            reportWrong(name, "clip \"" + name + "\" should read like \"60 pop\": its frames and its motion");
            return {};
        }
        return {frames / kFramesPerSecond, motions(description, 1), name};
    }
};

std::shared_ptr<Animation> read(const std::string& name, const std::string& path) {
    Json json = Files::readJson(path);
    if (!json.exists()) return nullptr;
    Reader reader{path};
    auto animation = std::make_shared<Animation>();
    for (const Json& part : json["parts"]) animation->parts.push_back(reader.part(part));
    // A file without "parts" is itself the description of a single part. Only such a part can get
    // its picture from the animation's name.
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

std::shared_ptr<Animation> Animation::find(const std::string& nameOrFile) {
    std::string name(withoutEnding(nameOrFile));
    // The entry may be null: a file that could not be read is remembered too and not tried again
    // until the search paths change. A missing file gets no entry, so it is looked for at each
    // call.
    if (auto known = cache().find(name); known != cache().end()) return known->second;
    std::string path = file(name);
    if (path.empty()) {
        Log::warnOnce("animation " + name, "there is no animation res/animations/" + name + ".json");
        return nullptr;
    }
    return cache()[name] = read(name, path);
}

// Never loads anything, and is false for a file that was tried and could not be read.
bool Animation::isLoaded(const std::string& name) {
    auto known = cache().find(std::string(withoutEnding(name)));
    return known != cache().end() && known->second;
}

// Looked up at the first call and then shared by all users of this animation. Parts without a
// picture get a null entry, because draw() pairs pictures and parts by index.
std::shared_ptr<const Animation::PartPictures> Animation::partPictures() {
    if (partPictures_) return partPictures_;
    auto pictures = std::make_shared<PartPictures>();
    for (const Part& part : parts) {
        constexpr double kEmojiHeight = 100;
        // An emoji takes precedence over a picture. It is requested at the part's height, or at
        // 100 if the part has none.
        if (!part.emoji.empty())
            pictures->push_back(Pictures::emoji(part.emoji, part.size.height > 0 ? part.size.height : kEmojiHeight));
        else pictures->push_back(part.picture.empty() ? nullptr : Pictures::find(part.picture));
    }
    return partPictures_ = pictures;
}

// `pictures` needs an entry for each part. Each part starts from the canvas state found here, so
// poses do not add up from part to part.
void Animation::draw(Canvas& canvas, const PartPictures& pictures, const Clip* clip, double seconds) const {
    const DrawState baseState = canvas.state();
    for (size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        if (!pictures[i] || !isVisibleIn(part, clip)) continue;
        Size size = part.size == Size{} ? pictures[i]->size : part.size;
        Pose pose;
        auto add = [&](const Motions& motions) {
            // A delayed part gets a time below 0 until its delay has passed. Without a clip, the
            // part holds the first moment of its own motions.
            for (Motion motion : motions) pose += clip ? motion(seconds - part.delay, clip->seconds) : motion(0, 1);
        };
        add(clip && part.motions.empty() ? clip->motions : part.motions);
        add(part.extraMotions);
        if (pose.opacity <= 0 || pose.scale.x == 0 || pose.scale.y == 0) continue;

        // Moves the origin to the pivot, then draws the picture shifted back by as much. With
        // height 100 and pivot -0.5, pivotY is -50 and the picture spans 0 to 100 above the
        // origin, so at double height its bottom stays and its top rises by 100.
        double pivotY = pose.pivot * size.height, angle = pose.turn * kPi / 180;
        Vec2 position =
            Vec2{part.at.x * pose.spread.x, part.at.y * pose.spread.y} + pose.shift * size.height + Vec2{0, pivotY};
        double cosine = std::cos(angle), sine = std::sin(angle);
        DrawState state = baseState;
        state.opacity *= pose.opacity;
        // Scales along the part's own axes before turning, so a stretched part keeps its shape
        // when it turns.
        state.toWorld = baseState.toWorld * Transform{cosine * pose.scale.x, -sine * pose.scale.x, sine * pose.scale.y,
                                                      cosine * pose.scale.y, position.x,           position.y};
        canvas.setState(state);
        canvas.setAdditive(part.additive);
        canvas.drawPicture(*pictures[i], {-size.width / 2, -size.height / 2 - pivotY, size.width, size.height});
    }
    canvas.setAdditive(false);
    canvas.setState(baseState);
}
