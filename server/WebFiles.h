#pragma once
// What the servers hand out as files: resource packs, arena maps, avatars, and the pictures that players uploaded. Pictures
// that come by link, such as the goods of the carnival, lie in res/packs/: "{host}/packs/carnival/bear.png".

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "server/WebReply.h"

class WebFiles {
public:
    // `pictureFolder`: "" keeps uploaded pictures in memory.
    WebFiles(std::string packFolder, std::string pictureFolder);

    // By the path of the address; status 404 for all that it does not know.
    WebReply get(const std::string& path);
    // The path under which the picture is served from now on; "" when it is none, or too large, packed or unpacked, or when
    // the disk has less than `room` bytes left: they are for the players' records.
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
    std::map<std::string, std::weak_ptr<const std::string>> filesInUse_;  // files that somebody is just getting
    std::map<std::string, Bytes> builtInPictures_;
};

inline constexpr int kAvatars = 12;  // that players can wear: "/avatar/0.png" and so on
