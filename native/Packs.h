#pragma once
// Downloads and unpacks resource packs.

#include <functional>
#include <string>

#include "engine/io/Json.h"

namespace Packs {
enum Status : int { done, failed, running };

// Downloads a pack. `order`: {`downloadPath`, `savePath`, `identifier`}. On later ticks, `onProgress` receives
// {`status`, `percent` from 1 to 100, `identifier`}. The last status is `done` or `failed`. If it is `failed` at 100
// percent, the pack was received but can't be written.
void download(const Json& order, std::function<void(const Json& notice)> onProgress);

// Returns false if any part fails. Refuses an archive before it writes anything if a name is absolute or contains "..",
// if there are links, or if the content is too large for a phone. May run in any thread. `progress` receives the share
// that is done.
bool unzip(const std::string& zip, const std::string& folder, const std::function<void(double share)>& progress = {});
}  // namespace Packs
