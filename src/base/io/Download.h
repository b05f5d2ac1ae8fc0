#pragma once
// Plain downloads and requests, past the table of links. Pictures for nodes: Avatar.h.

#include <functional>
#include <optional>
#include <string>

namespace AM {
// Into the file `name` of `folder` (default: the writable path). `done` once the file is whole; `failed` otherwise,
// with whether it came and only could not be written.
void dlRes(const std::string& url, const std::string& name, const std::string& folder = {},
           std::function<void()> done = {}, std::function<void(bool came)> failed = {});
// `key` gets the body, or {"status": 404} where a failure brought none.
void requestHttp(const std::string& url, std::function<void(std::string)> key, const std::string& reqType = "GET",
                 const std::string& data = {});
// What stands before `strchar` in a text, or, with `bafter`, after it; none where it does not occur.
std::optional<std::string> getUrlFileName(const std::string& strurl, const std::string& strchar, bool bafter = false);

// The file `name` in `fileUrl` (ends in "/") below the writable path, fetched from `rootUrl` if it is not there yet.
// True: it was. Either callback ends it.
bool loadFile(const std::string& rootUrl, const std::string& fileUrl, const std::string& name,
              std::function<void(bool)> callBack, std::function<void()> failed = {});
}  // namespace AM
