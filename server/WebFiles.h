#pragma once
// What the servers hand out as files: resource packs, arena maps, avatars, and the pictures that players uploaded. Pictures
// that come by link, such as the goods of the carnival, lie in res/packs/: "{host}/packs/carnival/bear.png".

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "server/WebAnswer.h"

class WebFiles {
public:
    // `pictureFolder`: "" keeps uploaded pictures in memory.
    WebFiles(std::string packFolder, std::string pictureFolder);

    // By the path of the address; status 404 for all that it does not know.
    WebAnswer get(const std::string& path);
    // The path under which the picture is served from now on; "" when it is none, or too large, packed or unpacked, or when
    // the disk has less than `room` bytes left: they are for the players' records.
    std::string keep(const std::string& picture, uintmax_t room = 1 << 30);

private:
    using Bytes = std::shared_ptr<const std::string>;
    WebAnswer pack(const std::string& pack, const std::string& file);
    WebAnswer map(const std::string& version, const std::string& file);
    WebAnswer picture(const std::string& file);
    WebAnswer fromFile(const std::string& file, const std::string& type);
    WebAnswer drawn(const std::string& kind, int number);

    std::string packs_, pictures_;
    std::map<std::string, Bytes> kept_;
    std::map<std::string, std::weak_ptr<const std::string>> leaving_;  // files that somebody is just getting
    std::map<std::string, Bytes> drawn_;
};

inline constexpr int kAvatars = 12;  // that players can wear: "/avatar/0.png" and so on
