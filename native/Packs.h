#pragma once
// Resource packs: fetched with progress, unpacked with care.

#include <functional>
#include <string>

#include "engine/io/Json.h"

namespace Packs {
enum Status : int { done, failed, running };

// {`downloadPath`, `savePath`, `identifier`}. `tell` hears {`status` 2 running, 0 done, 1 failed; `percent` 1-100;
// `identifier`} on later ticks; the last notice is 0 or 1. What failed at 100 percent has come, but cannot be written.
void download(const Json& order, std::function<void(const Json& notice)> tell);

// False when any part fails. Absolute names, ".." and links are refused before anything is written, and what would fill
// the phone. On any thread; `progress` hears the share that is done.
bool unzip(const std::string& zip, const std::string& folder, const std::function<void(double share)>& progress = {});
}  // namespace Packs
