#pragma once
// Downloads and HTTP requests to any address, without the table of links. For pictures of nodes, see Avatar.h.

#include <functional>
#include <optional>
#include <string>

namespace AM {
// Downloads the file `name` to `folder` (by default, the writable folder). Calls `done` when the file is complete,
// otherwise `failed`. If only writing the file failed, `wasDownloaded` is true. Does nothing without a URL or a name.
void dlRes(const std::string& url, const std::string& name, const std::string& folder = {},
           std::function<void()> done = {}, std::function<void(bool wasDownloaded)> failed = {});
// `callback` gets the body of the reply. If the request failed without a body, it gets {"status": 404}, for example.
void requestHttp(const std::string& url, std::function<void(std::string)> callback, const std::string& reqType = "GET",
                 const std::string& data = {});
// Returns the part of `text` before `separator` or, if `after` is set, after it. Nothing if there is no separator.
std::optional<std::string> getUrlFileName(const std::string& text, const std::string& separator, bool after = false);

// Makes sure that the file `name` exists in `subfolder` (ends in "/") of the writable folder, and downloads it from
// `url` if it doesn't. Returns true if it existed already. Calls one of the two functions in any case.
bool loadFile(const std::string& url, const std::string& subfolder, const std::string& name,
              std::function<void(bool)> done, std::function<void()> failed = {});
}  // namespace AM
