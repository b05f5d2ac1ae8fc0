#pragma once
// What the player changes in the own profile. A change may cost diamonds, `costDiamonds` of the answer's data: the
// callback books them whatever screen is open then, so what touches a screen in it is wrapped in `alive`.

#include <functional>
#include <optional>
#include <string>

#include "engine/io/Json.h"

class Node;
class Reply;

namespace AM {
struct ProfileChange {  // what is absent stays
    std::optional<std::string> nickName, avatar;
    std::optional<int> avatarType;  // 1 one of the game's avatars, 2 an own picture
    std::optional<std::string> province, city, country;
};
void modifyUserInfo(const ProfileChange& change, std::function<void(const Reply&)> callback);  // also when refused

struct AgeSex {                   // what is absent stays
    std::optional<int> sex, age;  // 1 male, 2 female
};
// `button` is dead until it has ended: a change may cost.
void modifyAgeSex(const AgeSex& change, std::function<void(const Json& data)> callback, Node* button = nullptr);

void applyNick(const std::string& name);  // a new one, which all servers hear
// What nobody answered may have been done, and paid, all the same: the own record tells. `then` runs once it has; until then
// the profile is in doubt, and another change waits.
void reloadProfile(std::function<void()> then);
bool isProfileInDoubt();

// An uploaded file goes through a review before others see it.
struct Upload {
    enum Scene { avatar = 1, album, voice } scene = avatar;
    std::string filePath;              // its link
    std::optional<int> albumIdx;       // the picture's place in the album, from 0
    std::optional<int> audioDuration;  // seconds of a voice recording
};
enum class Review { passed = 1, rejected, waiting };
void reqReviewResource(const Upload& upload, std::function<void(Review)> callback, std::function<void()> failed = {});
}  // namespace AM
