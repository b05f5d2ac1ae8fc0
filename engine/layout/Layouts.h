#pragma once
// Screens as data: "hall/hall.csb" (the ending may be left out) is read from res/layouts/hall/hall.xml as a tree of
// named nodes. docs/content.md lists all elements and attributes.

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

struct ClipData;  // Clips.h

namespace Layouts {
// On the desktop kind, where layouts are worked on, a missing one and a name with blanks around it fail out loud.
inline bool strict = false;
// A new tree, its sprite sheets loaded. Null when the file is missing or malformed, which is
// reported with file and line.
Ref<Node> load(const std::string& name);
bool exists(const std::string& name);
// Edge bindings and relative places, rows and columns are applied again below `node`, after its size has changed.
void refresh(Node& node);
std::vector<std::string> all();  // every layout there is; for the checks
void reset();                    // forget what was read
}  // namespace Layouts

// The animations that stand in layout files: named clips of 60 frames a second.
namespace Timelines {
const ClipData* clip(const std::string& layout, const std::string& name);

// Plays a layout's clip on any existing node made from it (or holding nodes of the same names). The end comes
// (end - start) / 60 s after the start, on the next tick for a clip that does not exist; removing the node cancels it.
// A new one on the same node replaces the old. The nodes keep the last frame and are then free.
void play(Node* node, const std::string& layout, const std::string& clip = "animation0", bool loop = false,
          std::function<void()> ended = {});
bool isPlaying(const Node* node);
void reset();
}  // namespace Timelines
