// Plain downloads and requests.

#include "src/base/io/Download.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"
#include "src/base/io/Log.h"

namespace AM {
void dlRes(const std::string& url, const std::string& name, const std::string& folder, std::function<void()> done,
           std::function<void(bool came)> failed) {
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

void requestHttp(const std::string& url, std::function<void(std::string)> key, const std::string& reqType,
                 const std::string& data) {
    if (url.empty()) return printLog("requestHttp url error");
    HttpRequest request{.method = reqType, .url = url};
    if (reqType != "GET") request.body = data;
    Http::send(std::move(request), [key](const HttpReply& reply) {
        printLog({{"status", reply.statusText}, {"body", reply.body}}, reply.ok() ? "http响应" : "http响应失败");
        bool empty = !reply.ok() && reply.body.empty();
        if (key) key(empty ? Json{{"status", reply.status}}.dump() : reply.body);
    });
}

std::optional<std::string> getUrlFileName(const std::string& strurl, const std::string& strchar, bool bafter) {
    size_t at = strurl.find(strchar);
    if (strchar.empty() || at == strurl.npos) return {};
    return bafter ? strurl.substr(at + strchar.size()) : strurl.substr(0, at);
}

bool loadFile(const std::string& rootUrl, const std::string& fileUrl, const std::string& name,
              std::function<void(bool)> callBack, std::function<void()> failed) {
    // Parts of these paths come from servers.
    const bool inside = (fileUrl.empty() || Files::isSafeRelative(fileUrl)) && Files::isPlainName(name);
    if (rootUrl.empty() || !inside) {
        Log::warn("loadFile: no link, or no place below the writable path: " + fileUrl + name);
        if (failed) failed();
        return false;
    }
    const std::string folder = Files::writablePath() + fileUrl, path = folder + name;
    Files::makeFolder(folder);
    if (Files::isFile(path)) {
        if (callBack) callBack(true);
        return true;
    }
    dlRes(
        rootUrl, name, folder,
        [callBack, path] {
            if (callBack) callBack(Files::isFile(path));
        },
        [failed](bool) {
            if (failed) failed();
        });
    return false;
}
}  // namespace AM
