/*
 * Fetches packs over HTTP into files and unpacks zip files through libzip. `download` hands the
 * HTTP layer two callbacks, one for progress and one for the end, and both send their notices
 * through the same lambda. `unzip` goes through the archive twice: the first pass checks names,
 * kinds and the total size, and the second writes. So a refused archive leaves the target folder
 * untouched, while a failure in the second pass leaves the entries that were already written.
 */
#include "native/Packs.h"

#include <sys/stat.h>
#include <zip.h>

#include <filesystem>

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Http.h"

namespace {
constexpr int64_t kLargestPack = int64_t(1) << 30;  // bytes
constexpr uint64_t kMaxUnpackedBytes = 256 << 20;

std::string folderOf(const std::string& path) { return std::filesystem::path(path).parent_path().string(); }

// A zip file. `count` returns -1 if it can't be opened.
class Archive {
public:
    explicit Archive(const std::string& path) : zip_(zip_open(path.c_str(), ZIP_RDONLY, nullptr)) {}
    ~Archive() {
        // Frees the handle without writing an archive back.
        if (zip_) zip_discard(zip_);
    }
    // A copy would discard the same handle a second time.
    Archive(const Archive&) = delete;
    Archive& operator=(const Archive&) = delete;

    // With -1, the loops in `unzip` run zero times, and its last line returns false.
    int64_t count() const { return zip_ ? zip_get_num_entries(zip_, 0) : -1; }

    std::string name(int64_t entry) const {
        const char* name = zip_get_name(zip_, zip_uint64_t(entry), 0);
        return name ? name : "";
    }

    // Allows only files and folders whose names stay inside the target folder.
    bool isSafe(int64_t entry) const {
        zip_uint8_t system = 0;
        zip_uint32_t attributes = 0;
        zip_file_get_external_attributes(zip_, zip_uint64_t(entry), 0, &system, &attributes);
        // Unix keeps the file mode in the upper 16 bits. For a symbolic link, 0xA1FF0000 becomes
        // 0xA1FF, and the mask leaves 0xA000, which is neither a file nor a folder. 0 means that
        // no kind is given.
        const mode_t mode = system == ZIP_OPSYS_UNIX ? mode_t(attributes >> 16) & S_IFMT : 0;
        return Files::isSafeRelative(name(entry)) && (mode == 0 || mode == S_IFREG || mode == S_IFDIR);
    }

    uint64_t size(int64_t entry) const {
        zip_stat_t stat;
        return zip_stat_index(zip_, zip_uint64_t(entry), 0, &stat) == 0 ? stat.size : 0;
    }

    std::optional<std::string> read(int64_t entry) const {
        const uint64_t size = this->size(entry);
        zip_file_t* file = zip_fopen_index(zip_, zip_uint64_t(entry), 0);
        if (!file) return std::nullopt;
        std::string content(size, '\0');
        char extraByte;  // libzip tests the checksum only at the end of the file
        const bool complete =
            zip_fread(file, content.data(), size) == zip_int64_t(size) && zip_fread(file, &extraByte, 1) == 0;
        zip_fclose(file);
        if (!complete) return std::nullopt;
        return content;
    }

private:
    zip_t* zip_;
};

bool unpack(const Archive& archive, int64_t entry, const std::string& folder) {
    const std::string path = folder + "/" + archive.name(entry);
    // Zip marks a folder by a slash at the end. `path` holds at least the added slash, so `back`
    // is valid.
    if (path.back() == '/') return Files::makeFolder(path);
    const auto content = archive.read(entry);
    // The content is read first, so a damaged entry creates neither folder nor file. The parent
    // folder is made because an archive needn't list it.
    return content && Files::makeFolder(folderOf(path)) && Files::write(path, *content);
}
}  // namespace

namespace Packs {
void download(const Json& order, std::function<void(const Json&)> onProgress) {
    const auto report = [identifier = order["identifier"], onProgress = std::move(onProgress)](Status status,
                                                                                               int percent) {
        // A share of 0.004 becomes 0 percent and is raised to 1 here.
        onProgress({{"status", status}, {"percent", std::clamp(percent, 1, 100)}, {"identifier", identifier}});
    };
    // The path is copied because `order` may be gone when the reply arrives.
    const auto finish = [report, path = order["savePath"].text()](const HttpReply& reply) {
        const bool saved =
            reply.ok() && !path.empty() && Files::makeFolder(folderOf(path)) && Files::write(path, reply.body);
        const std::string reason = reply.ok() ? "the file cannot be written" : "status " + std::to_string(reply.status);
        if (!saved) Log::warn("the pack " + path + " was not saved: " + reason);
        report(saved ? done : failed, reply.ok() ? 100 : 1);
    };
    Http::send({.url = order["downloadPath"].text(), .maxReplyBytes = kLargestPack}, finish,
               [report](double share) { report(running, int(share * 100)); });
}

bool unzip(const std::string& zip, const std::string& folder, const std::function<void(double)>& progress) {
    const Archive archive(zip);
    uint64_t totalBytes = 0, unpackedBytes = 0;
    for (int64_t i = 0; i < archive.count(); ++i) {
        if (!archive.isSafe(i)) {
            Log::warn(zip + " is not unpacked: it holds the unsafe name \"" + archive.name(i) + "\"");
            return false;
        }
        // The cap keeps the sum from wrapping around: the total is at most the limit before each
        // addition, so it stays below twice the limit plus 2.
        totalBytes += std::min(archive.size(i), kMaxUnpackedBytes + 1);
        if (totalBytes <= kMaxUnpackedBytes) continue;
        Log::warn(zip + " is not unpacked: it would fill more than " + std::to_string(kMaxUnpackedBytes >> 20) + " MB");
        return false;
    }
    for (int64_t i = 0; i < archive.count(); ++i) {
        if (!unpack(archive, i, folder)) {
            Log::warn(zip + " cannot be unpacked: \"" + archive.name(i) + "\"");
            return false;
        }
        // The maximum avoids a division by zero if the archive holds only folders and empty files.
        // Progress is reported only when the whole percentage grows: three files of 1000 bytes
        // give 33, 66 and 100.
        const uint64_t percentBefore = unpackedBytes * 100 / std::max<uint64_t>(1, totalBytes);
        unpackedBytes += archive.size(i);
        if (progress && unpackedBytes * 100 / std::max<uint64_t>(1, totalBytes) > percentBefore)
            progress(double(unpackedBytes) / double(totalBytes));
    }
    // An archive without entries succeeds and still leaves a folder.
    return archive.count() >= 0 && Files::makeFolder(folder);
}
}  // namespace Packs
