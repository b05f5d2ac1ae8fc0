/*
 * Reads the clips of a layout into tracks of keys, and sets a node to a track's state at a given
 * frame. `readClips` takes each clip, `readTrack` each element in it, `readKeys` splits the text
 * into keys, and `readValue` reads a key's value according to the property. A track whose name or
 * keys can't be read is reported and left out, while its clip stays. `applyTo` therefore finds at
 * least one key in each track from here, with rising frames.
 */
#include "engine/layout/Clips.h"

#include <algorithm>

#include "engine/widgets/Widgets.h"

namespace {
using Property = ClipTrack::Property;
// Both lists have the order of their enums.
constexpr std::string_view kProperties[] = {"move", "scale", "rotate", "opacity", "tint", "visible", "picture"};
constexpr std::string_view kEases[] = {"linear",  "in2",    "out2",      "inOut2",
                                       "in4",     "out4",   "inOut4",    "inOutExponential",
                                       "backOut", "backIn", "bounceOut", "sineInOut"};

template <size_t N>
int indexIn(const std::string_view (&list)[N], std::string_view word) {
    // The position is cast to the enum by the callers, and -1 stands for an unknown word, so it
    // has to be tested before the cast.
    auto found = std::find(std::begin(list), std::end(list), word);
    return found == std::end(list) ? -1 : int(found - std::begin(list));
}

bool readEase(std::string_view word, Ease& ease) {
    int index = indexIn(kEases, word);
    if (index >= 0) ease = Ease(index);
    return index >= 0;
}

// Gets the words of one key without its easing. Which fields of the key are filled depends on the
// property, and `applyTo` must read the same ones.
bool readValue(Property property, const std::vector<std::string_view>& value, ClipTrack::Key& key) {
    if (value.empty() || value.size() > 2) return false;
    std::string_view first = value[0];
    switch (property) {
        case Property::move:
            return value.size() == 2 && Measure::read(value[0], key.place.x) && Measure::read(value[1], key.place.y);
        case Property::tint:
            return readColor(first, key.color);
        case Property::picture:
            key.text = first;
            return true;
        case Property::visible:
            key.x = first == "true";
            return first == "true" || first == "false";
        default:
            // A single number serves for both axes: "0.8" gives x = y = 0.8, and "1 0.5" gives x =
            // 1, y = 0.5.
            return readNumber(first, key.x) && readNumber(value.back(), key.y);
    }
}

// Reads keys such as "0: 0.8  20: 1 backOut". A number with a colon begins each key.
bool readKeys(std::string text, Ease ease, ClipTrack& track) {
    // Puts a space after each colon, so that "0:0.8" splits into "0:" and "0.8". The search goes
    // on behind the inserted space.
    for (size_t at = text.find(':'); at != text.npos; at = text.find(':', at + 2)) text.insert(at + 1, " ");
    std::vector<std::string_view> words = splitWords(text);
    for (size_t at = 0; at < words.size();) {
        ClipTrack::Key key;
        key.ease = ease;
        double frame = 0;
        if (!words[at].ends_with(':') || !readNumber(words[at].substr(0, words[at].size() - 1), frame)) return false;
        // The fraction is cut off, so 10.2 and 10.8 are both frame 10, and the second is refused
        // below as not rising.
        key.frame = int(frame);
        std::vector<std::string_view> value;
        // Takes words up to the next one that ends with a colon. An easing among them replaces the
        // track's easing for this key only. "0: 0.8  20: 1 backOut" gives 0.8 at frame 0, and 1 at
        // frame 20, reached with backOut.
        while (++at < words.size() && !words[at].ends_with(':')) {
            if (!readEase(words[at], key.ease)) value.push_back(words[at]);
        }
        if (!readValue(track.property, value, key)) return false;
        // `applyTo` takes the first key behind the current frame, which works only if the frames
        // rise.
        if (!track.keys.empty() && key.frame <= track.keys.back().frame) return false;
        track.keys.push_back(key);
    }
    return !track.keys.empty();
}

void readTrack(pugi::xml_node at, ClipData& clip, const ClipWarning& warn) {
    ClipTrack track;
    int property = indexIn(kProperties, at.name());
    if (property < 0) return warn(at, "a clip knows no <" + std::string(at.name()) + ">");
    track.property = Property(property);
    track.node = at.attribute("node").value();
    track.at = at;
    Ease ease = Ease::linear;
    // An unknown easing costs only a warning. The track is kept, and stays linear where its keys
    // name no easing.
    if (pugi::xml_attribute name = at.attribute("ease"); name && !readEase(name.value(), ease)) {
        warn(at, "there is no easing \"" + std::string(name.value()) + "\"");
    }
    if (!readKeys(at.child_value(), ease, track))
        return warn(at, "keys should read like 0: 0.8  20: 1, in their order");
    clip.tracks.push_back(std::move(track));
}

double mix(double from, double to, double t) { return t >= 1 ? to : from + (to - from) * t; }
// A t below 0 can lead out of a byte's range: from 10 to 200 at -0.1 gives -9, which becomes 0.
// The casts to double choose the other `mix`; without them this one would call itself.
uint8_t mix(uint8_t from, uint8_t to, double t) {
    return uint8_t(std::lround(std::clamp(mix(double(from), double(to), t), 0.0, 255.0)));
}
}  // namespace

std::vector<std::shared_ptr<const ClipData>> readClips(pugi::xml_node layout, const ClipWarning& warn) {
    std::vector<std::shared_ptr<const ClipData>> clips;
    for (pugi::xml_node at : layout.children("clip")) {
        auto clip = std::make_shared<ClipData>();
        clip->name = at.attribute("name").as_string("animation0");
        clip->automatic = at.attribute("auto").as_bool();
        std::vector<double> frames;
        for (std::string_view word : splitWords(at.attribute("frames").value())) {
            if (!readNumber(word, frames.emplace_back())) frames.clear();
        }
        // One number is the last frame, and two are the first and the last: "40" gives 0 to 40,
        // "10 40" gives 10 to 40. After a warning the clip is still added, with both frames at 0.
        if (frames.empty() || frames.size() > 2 || frames.back() < (frames.size() == 2 ? frames[0] : 0)) {
            warn(at, "frames should be the last frame, or the first and the last");
        } else {
            clip->start = frames.size() == 2 ? int(frames[0]) : 0;
            clip->end = int(frames.back());
        }
        for (pugi::xml_node track : at.children()) {
            // Passes over comments and loose text between the tracks.
            if (track.type() == pugi::node_element) readTrack(track, *clip, warn);
        }
        clips.push_back(std::move(clip));
    }
    return clips;
}

void ClipTrack::applyTo(Node& node, double frame) const {
    auto next = std::find_if(keys.begin(), keys.end(), [&](const Key& key) { return key.frame > frame; });
    // `from` is the last key at or before the frame, and `to` the first one after it. Before the
    // first key and from the last one on, both are the same key, so its value holds. This needs at
    // least one key.
    const Key& from = next == keys.begin() ? *next : *std::prev(next);
    const Key& to = next == keys.end() ? from : *next;
    // The easing belongs to the key that is being approached. Between keys at 0 and 20, frame 5
    // gives 0.25 before easing.
    double t = &from == &to ? 1 : eased(to.ease, (frame - from.frame) / (to.frame - from.frame));
    double x = mix(from.x, to.x, t), y = mix(from.y, to.y, t);
    switch (property) {
        case Property::move: {
            // Measures become points at each call, so percentages follow the parent's present
            // size, and a percentage can be mixed with a fixed measure. In a parent 400 wide,
            // halfway from 50% to 120 is 160.
            Size parentSize = node.parent() ? node.parent()->size() : Size{};
            Vec2 a = from.place.inPoints(parentSize), b = to.place.inPoints(parentSize);
            return node.setPosition({mix(a.x, b.x, t), mix(a.y, b.y, t)});
        }
        case Property::scale:
            return node.setScale(x, y);
        case Property::rotate:
            return node.setRotation(x);
        case Property::opacity:
            return node.setOpacity(int(std::lround(x)));
        case Property::tint:
            return node.setTint(
                {mix(from.color.r, to.color.r, t), mix(from.color.g, to.color.g, t), mix(from.color.b, to.color.b, t)});
        case Property::visible:
            // Visibility and picture can't be mixed. They keep the value of `from`, and change
            // when the next key's frame is reached.
            return node.setVisible(from.x != 0);
        case Property::picture:
            // A node that isn't an Image is passed over, and a picture that is already shown isn't
            // set again at each frame.
            if (auto* image = dynamic_cast<Image*>(&node); image && image->picture() != from.text)
                image->setPicture(from.text);
    }
}
