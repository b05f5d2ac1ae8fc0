#pragma once
// Sharing: the link that the phone carries out, and the breathing button of the results screens.

#include <functional>
#include <string>

#include "engine/io/Json.h"
#include "src/base/tables/Share.h"

class Node;
class Reply;

namespace AM {
// `shareType`: "1" WeChat, "2" QQ. What `addData` holds is sent along, and wins.
void reqShare(Share::Codes codes, const std::string& actentryid, const std::string& shareType, const Json& addData = {},
              std::function<void(const Reply&)> callback = {});
}  // namespace AM

struct HonorTier;

namespace PD {
std::string tierIconUrl(const HonorTier& tier);  // its medal on the resource host, for cards that friends get
Json getShareBackgroundImageUrl(int gameType);   // the mode's row of `mode_share`; an empty record without one

struct ShareButton {
    Node* inviteBtn = nullptr;  // holds "Button_share" and "Image_prize_bg"
    int gameType = 0;           // by the feature's number: 1 endless, 3 survival, 22 melee, 23 pipeline
    Share::Codes codes;
    std::string actentryid;  // the page that the share is counted for
    std::string shareType = "1";
    std::string actentryid2;  // the page that the tap is counted for
    Json addData;             // more for the card: `snakeLength`
};
void showShareByType(ShareButton para);  // hidden for a mode that is not shared
}  // namespace PD
