#pragma once
// Changes the player's own profile. A change may cost diamonds. The reply names the amount (`costDiamonds`), and the
// callback subtracts it. The callback also runs after its screen has closed, so wrap code that touches a screen in
// `ifValid`.

#include <functional>
#include <optional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Reply;

namespace AM {
struct ProfileChange {  // an absent field stays unchanged
    std::optional<std::string> nickName, avatar;
    std::optional<int> avatarType;  // 1: an avatar of the game, 2: an own picture
    std::optional<std::string> province, city, country;
};
// `callback` is also called if the server refuses.
void modifyUserInfo(const ProfileChange& change, std::function<void(const Reply&)> callback);

struct AgeSex {                   // an absent field stays unchanged
    std::optional<int> sex, age;  // sex: 1 male, 2 female
};
// `button` is disabled until the request has ended, because a change may cost diamonds.
void modifyAgeSex(const AgeSex& change, std::function<void(const Json& data)> callback, Node* button = nullptr);

void applyNick(const std::string& name);  // stores a new name and sends it to the game server
// If a change got no answer, the server may still have made it and charged its price. This function loads the profile
// again and then calls `callback`. Until then, isProfileInDoubt() is true, and another change of the name has to wait.
void reloadProfile(std::function<void()> callback);
bool isProfileInDoubt();

// An uploaded file goes through a review before others see it.
struct Upload {
    enum Scene { avatar = 1, album, voice } scene = avatar;
    std::string filePath;              // the file's address
    std::optional<int> albumIdx;       // index in the album
    std::optional<int> audioDuration;  // seconds of a voice recording
};
enum class Review { passed = 1, rejected, waiting };
void reqReviewResource(const Upload& upload, std::function<void(Review)> callback, std::function<void()> failed = {});
}  // namespace AM
