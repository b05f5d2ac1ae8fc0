#pragma once
// Sharing: the request to the phone, and the pulsing share button of the results screens.

#include <functional>
#include <string>

#include "engine/io/Json.h"
#include "src/base/tables/Share.h"

class Node;
class Reply;

namespace AM {
// `shareType`: "1" WeChat, "2" QQ. The fields of `addData` are sent too, and replace others of the same name.
void reqShare(Share::Codes codes, const std::string& actentryid, const std::string& shareType, const Json& addData = {},
              std::function<void(const Reply&)> callback = {});
}  // namespace AM

struct HonorTier;

namespace PD {
std::string tierIconUrl(const HonorTier& tier);  // address of the tier's medal, for cards that friends see
Json getShareBackgroundImageUrl(int gameType);   // the mode's row in `mode_share`; an empty object if it has none

struct ShareButton {
    Node* inviteBtn = nullptr;  // holds "Button_share" and "Image_prize_bg"
    int gameType = 0;           // a number of PD::funcEnums: 1 endless, 3 survival, 22 melee, 23 pipeline
    Share::Codes codes;
    std::string actentryid;  // page id for the analytics of the share
    std::string shareType = "1";
    std::string actentryid2;  // page id for the analytics of the tap
    Json addData;             // more fields for the card, such as `snakeLength`
};
void showShareByType(ShareButton para);  // hides the button if the mode can't be shared
}  // namespace PD
