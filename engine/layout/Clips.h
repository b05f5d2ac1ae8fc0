#pragma once
// The animations of a layout file. Each track changes one property of one node. `Timelines` (Layouts.h) plays them.

#include <functional>
#include <memory>
#include <pugixml.hpp>
#include <string>
#include <vector>

#include "engine/layout/Measure.h"
#include "engine/scene/Action.h"

class Node;

struct ClipTrack {
    enum class Property : uint8_t { move, scale, rotate, opacity, tint, visible, picture };
    struct Key {
        int frame = 0;
        Ease ease = Ease::linear;  // on the way from the previous key
        Place place;               // for `move`
        double x = 0, y = 0;       // for `scale`, `rotate`, `opacity` and `visible`
        Color color;               // for `tint`
        std::string text;          // for `picture`
    };

    std::string node;  // name of the node; empty for the root
    Property property = Property::move;
    std::vector<Key> keys;  // at least one
    pugi::xml_node at;      // the element in the file, for messages

    void applyTo(Node& node, double frame) const;
};

struct ClipData {
    std::string name = "animation0";
    int start = 0, end = 0;  // frames
    bool automatic = false;  // starts when the layout is loaded, and repeats
    std::vector<ClipTrack> tracks;
};

// Called for each fault, with its element.
using ClipWarning = std::function<void(pugi::xml_node at, const std::string& what)>;
std::vector<std::shared_ptr<const ClipData>> readClips(pugi::xml_node layout, const ClipWarning& warn);
