#pragma once
// Finds pictures by name.
// An image file in the search paths takes precedence, so a resource pack can bring final art. Otherwise the picture is
// drawn as res/pictures.json declares it. A sheet is a group of frames that load together. A frame is found by its name
// alone, whatever its sheet.

#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/Frame.h"
#include "engine/io/Json.h"

namespace Pictures {
// Returns null if there is no such picture, which is logged once.
FrameRef find(std::string_view name);
// Returns the picture with at least this many pixels per point, if possible. For pictures that are shown larger than
// usual.
FrameRef find(std::string_view name, double pixelsPerPoint);
bool isFrameLoaded(std::string_view name);  // false until its sheet is loaded; some screens list only loaded frames
// Whether the picture files declare such a picture or sheet. The file extension doesn't matter.
bool isDeclared(std::string_view name);
bool exists(std::string_view name);  // declared, or a file with exactly this name, which may come with a resource pack

void loadSheet(const std::string& name);  // "common/prop", with or without ".plist" / ".png"
bool isSheetLoaded(const std::string& name);
void unload(std::string_view name);  // its memory is freed when no node shows it any more
void unloadUnused();

// Loads any image file on disk, again if `reload` is true. Returns null if the game can't read it.
FrameRef fromFile(const std::string& path, bool reload = false);
Color averageColor(const FrameRef& frame);  // ignores clear parts
// Returns the picture with its alpha multiplied by that of the mask.
FrameRef masked(const FrameRef& picture, const FrameRef& mask);
FrameRef emoji(std::string_view text, double height);  // a colour emoji, with its height in points
std::vector<std::string> declaredNames();              // every declared picture; for a range, its first one
// Returns another object of the picture files, such as "letters". The reference is valid until the search paths change.
const Json& section(std::string_view name);
void reset();
}  // namespace Pictures
