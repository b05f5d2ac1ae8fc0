#pragma once
// Pictures by name. A raster file in the search paths wins, so a resource pack can bring final art; without one the
// picture is drawn from its line in res/pictures.json. Sheets are groups of frames that load together; frame names
// are global.

#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/Frame.h"
#include "engine/io/Json.h"

namespace Pictures {
// A loaded frame, a declared picture or a file, in that order. Null when there is none; that is reported once a name.
FrameRef find(std::string_view name);
FrameRef find(std::string_view name, double pixelsPerPoint);  // with so many, where it is drawn: to be shown larger
bool frameLoaded(std::string_view name);  // false before its sheet is loaded: decides what some screens list
bool declared(std::string_view name);     // known to res/pictures.json, under any ending
bool exists(std::string_view name);       // declared, or a file of this very name: one may come with a resource pack

void loadSheet(const std::string& name);  // "common/prop", with or without ".plist" / ".png"
bool sheetLoaded(const std::string& name);
void unload(std::string_view name);  // its memory is freed once no node shows it
void unloadUnused();

FrameRef fromFile(const std::string& path, bool fresh = false);  // any file on disk; null when it does not decode
Color averageColor(const FrameRef& frame);                       // of its colours, as far as they cover
FrameRef masked(const FrameRef& picture, const FrameRef& mask);  // picture's colour, alpha times mask's alpha
FrameRef emoji(std::string_view text, double height);            // a colour emoji as a picture
std::vector<std::string> all();  // every declared picture, of a range its first; for the checks
// Returns another part of the picture files: "letters". Valid until the search paths change.
const Json& section(std::string_view name);
void reset();
}  // namespace Pictures
