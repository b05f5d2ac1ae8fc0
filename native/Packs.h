#pragma once
// Resource packs: fetched with progress, unpacked with care.

#include <functional>
#include <string>

#include "engine/io/Json.h"

namespace Packs {
// {`downloadPath`, `savePath`, `identifier`}. `tell` hears {`status` 2 running, 0 done, 1 failed; `percent` 1-100;
// `identifier`} on later ticks; the last notice is 0 or 1.
void download(const Json& order, std::function<void(const Json& notice)> tell);

// False when any part fails. Absolute names, ".." and links are refused before anything is written.
bool unzip(const std::string& zip, const std::string& folder);
}  // namespace Packs
