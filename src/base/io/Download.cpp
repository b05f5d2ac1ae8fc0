/*
 * Fetches files and text over HTTP and reports through callbacks. `loadFile` checks the path and
 * looks for an existing file, then leaves the transfer to `dlRes`, which writes the body to disk.
 * Each request copies what its callback needs, because the reply may come after the caller has
 * returned.
 */
#include "src/base/io/Download.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "src/base/io/Log.h"

namespace AM {
void dlRes(const std::string& url, const std::string& name, const std::string& folder, std::function<void()> done,
           std::function<void(bool wasDownloaded)> failed) {
    if (url.empty() || name.empty()) return;
    const std::string path = (folder.empty() ? Files::writablePath() : folder) + name;
    Http::send({.url = url}, [=](const HttpReply& reply) {
        printLog({{"status", reply.status}, {"url", url}, {"path", path}}, "下载文件");
        if (!reply.ok()) {
            if (failed) failed(false);
        } else if (!Files::write(path, reply.body)) {
            printLog("文件打开失败" + url + " - " + path);
            if (failed) failed(true);
        } else if (done) {
            done();
        }
    });
}

void requestHttp(const std::string& url, std::function<void(std::string)> callback, const std::string& reqType,
                 const std::string& data) {
    if (url.empty()) return printLog("requestHttp url error");
    HttpRequest request{.method = reqType, .url = url};
    // For a GET, `data` is dropped without notice, so parameters must already be in the URL.
    if (reqType != "GET") request.body = data;
    Http::send(std::move(request), [callback](const HttpReply& reply) {
        printLog({{"status", reply.statusText}, {"body", reply.body}}, reply.ok() ? "http响应" : "http响应失败");
        // An empty body of a successful reply is passed on as it is; only a failure without a body
        // is replaced by the status.
        bool empty = !reply.ok() && reply.body.empty();
        if (callback) callback(empty ? Json{{"status", reply.status}}.dump() : reply.body);
    });
}

std::optional<std::string> getUrlFileName(const std::string& text, const std::string& separator, bool after) {
    size_t at = text.find(separator);
    // `find` reports an empty separator at position 0, so it is refused separately. The first
    // match counts: "a/b/c" split at "/" gives "a" or "b/c".
    if (separator.empty() || at == text.npos) return {};
    return after ? text.substr(at + separator.size()) : text.substr(0, at);
}

bool loadFile(const std::string& url, const std::string& subfolder, const std::string& name,
              std::function<void(bool)> done, std::function<void()> failed) {
    // Servers send parts of these paths.
    const bool isSafe = (subfolder.empty() || Files::isSafeRelative(subfolder)) && Files::isPlainName(name);
    if (url.empty() || !isSafe) {
        Log::warn("loadFile: no URL, or an unsafe path: " + subfolder + name);
        if (failed) failed();
        return false;
    }
    // The parts are joined without adding a slash: "skins/" and "a.png" give "skins/a.png" below
    // the writable folder.
    const std::string folder = Files::writablePath() + subfolder, path = folder + name;
    Files::makeFolder(folder);
    if (Files::isFile(path)) {
        // Runs before `loadFile` returns, so the caller must be ready for it by then.
        if (done) done(true);
        return true;
    }
    dlRes(
        url, name, folder,
        [done, path] {
            if (done) done(Files::isFile(path));
        },
        [failed](bool) {
            if (failed) failed();
        });
    // False does not mean failure here: the download has been handed over, and a callback tells
    // the result.
    return false;
}
}  // namespace AM
