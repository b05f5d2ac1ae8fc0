#pragma once
// Creates screens from layout files. "hall/hall.csb", or just "hall/hall", is read from res/layouts/hall/hall.xml, and
// becomes a tree of named nodes. docs/content.md lists all elements and attributes.

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

struct ClipData;  // Clips.h

namespace Layouts {
// If true, a missing layout and a name with spaces around it throw an exception. The game sets this for the platform
// `windows`.
inline bool strict = false;
// Returns a new tree of nodes. Returns null if the file is missing or malformed, and logs why.
Ref<Node> load(const std::string& name);
bool exists(const std::string& name);
// Call this after the size of `node` has changed. It updates all positions and sizes below `node` that depend on their
// parents, and arranges rows, columns and grids again.
void refresh(Node& node);
std::vector<std::string> allNames();  // the names of all layouts; for tests
void reset();                         // clears the cache
}  // namespace Layouts

// Plays the animations in layout files. They are named clips with 60 frames per second.
namespace Timelines {
// Returns null if the layout has no such clip.
const ClipData* clip(const std::string& layout, const std::string& name);

// Plays a clip on a node that was created from the layout, or that contains nodes with the same names. `ended` is
// called (end - start) / 60 s later, or in the next tick if there is no such clip. It is not called if the node is
// removed, or if another clip replaces this one. A new clip on the same node replaces the old one. After the end, the
// nodes stay as in the last frame.
void play(Node* node, const std::string& layout, const std::string& clip = "animation0", bool loop = false,
          std::function<void()> ended = {});
bool isPlaying(const Node* node);
void reset();
}  // namespace Timelines
