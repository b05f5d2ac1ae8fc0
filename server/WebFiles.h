#pragma once
// Serves files over HTTP: resource packs, arena maps, avatars, and pictures that players uploaded. Replies can also
// refer to pictures in res/packs/, such as "{host}/packs/carnival/bear.png".

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "server/WebReply.h"

class WebFiles {
public:
    // With an empty `pictureFolder`, uploaded pictures are kept in memory.
    WebFiles(std::string packFolder, std::string pictureFolder);

    // Returns the file for the path of an address, or status 404.
    WebReply get(const std::string& path);
    // Stores an uploaded picture and returns the path under which it is served. Returns "" if it is no picture, if it
    // is too large, or if the disk has less than `room` bytes left. They are reserved for the accounts.
    std::string storePicture(const std::string& picture, uintmax_t room = 1 << 30);

private:
    using Bytes = std::shared_ptr<const std::string>;
    WebReply pack(const std::string& pack, const std::string& file);
    WebReply map(const std::string& version, const std::string& file);
    WebReply picture(const std::string& file);
    WebReply fromFile(const std::string& file, const std::string& type);
    WebReply builtInPicture(const std::string& kind, int number);

    std::string packFolder_, pictureFolder_;
    std::map<std::string, Bytes> storedPictures_;
    std::map<std::string, std::weak_ptr<const std::string>> filesInUse_;  // files that are being sent
    std::map<std::string, Bytes> builtInPictures_;
};

inline constexpr int kAvatars = 12;  // avatars that players can choose: "/avatar/0.png" and so on
