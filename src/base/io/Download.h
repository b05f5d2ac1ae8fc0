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
// `callback` gets the reply's body. If the request failed without one, it gets {"status": 404}, for example.
void requestHttp(const std::string& url, std::function<void(std::string)> callback, const std::string& reqType = "GET",
                 const std::string& data = {});
// Returns the part of `text` before the separator, or after it.
std::optional<std::string> getUrlFileName(const std::string& text, const std::string& separator, bool after = false);

// Downloads the file `name` to `subfolder` (ends in "/") of the writable folder. If it exists already, returns true
// instead. Always calls one of the two functions.
bool loadFile(const std::string& url, const std::string& subfolder, const std::string& name,
              std::function<void(bool)> done, std::function<void()> failed = {});
}  // namespace AM
