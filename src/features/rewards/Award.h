#pragma once
// Credits a reward that the server has granted, and shows it in a popup.
//
//     if (reply.ok()) AM::showCommonAward(reply.data());

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "src/features/rewards/RewardPanel.h"

class Reply;

namespace AM {
struct AwardPara {
    std::function<void()> callback;  // called when the reward popup has closed
    std::string tipStr;              // a line of text in the popup
    std::optional<RewardPara::Button> addBtnData;
    std::function<void()> allEndCallback;  // called when the popups about the dress value have closed, too
    bool chestsByMail = false;             // its chests are in the mail, not in the bag
    bool hidden = false;                   // only credits it, because its screen has closed
    int64_t alreadyShownSkin = 0;          // only credits this skin, because the screen has already shown it
    int frame = RewardMg::grid;
};
// Credits and shows the reward record of a reply: `gold`, `diamonds`, `coin`, `prop`, `dressInfo`. Further fields tell
// how to show it: `style`, `hidePanel`, `showDouble`, `filterDouble`, `gotoFaimily`. Returns whether a popup has
// opened. If there is nothing to show, the callbacks run at once. If the reward is hidden, they don't run.
bool showCommonAward(const Json& data, AwardPara para = {});
// Credits the reward now and returns a function that shows it. Call that when a wheel has stopped, for example, or
// never if the screen has closed.
std::function<bool()> creditCommonAward(const Json& data, AwardPara para = {});
// For a screen that closes while its wheel is still turning: shows the prize over the hall. `show` is empty if the
// player has already seen it.
void showOverHall(std::function<bool()> show);

// One kind of goods in a reward. `rewardItems` lists gold, diamonds and then the items.
struct RewardItem {
    int64_t id = 0;
    Json num;
};
std::vector<RewardItem> rewardItems(const Json& reward);

// Claims a reward when `button` is tapped. The button is disabled until the reply. Then the reward is credited and
// shown, or a toast tells why the server refuses.
//
//     AM::claimAward(node("btn_get"), "task_reward", {{"id", id}},
//                    {.reload = [this] { request(); }, .alsoDisabled = node("list")});
struct ClaimAwardPara {
    // Called when the reward was granted, even if the screen has closed. Store the change in the player's data.
    std::function<void(const Json& data)> onGranted;
    std::function<void()> onSuccess;  // called after `onGranted`, if the screen still exists
    // Reloads what can be claimed. Called after a success without `onSuccess`, and after a refusal, because the screen
    // was outdated. Also called if no reply came, because the server may still have granted the reward.
    std::function<void()> reload;
    std::function<void()> onPopupClosed;  // called when the player has closed the popup, if the screen still exists
    std::function<Json(const Json& data)> award;  // returns the reward record, if it isn't the reply's whole data
    // Reports a refusal instead of the toast. Returns whether to reload.
    std::function<bool(const Reply& reply)> onRefused;
    Node* alsoDisabled = nullptr;       // is disabled, too: the button's list, or other buttons for the same reward
    std::string adPlacement;            // placement of an ad that the player must watch first
    std::function<void()> onAdWatched;  // called when the player has watched the whole ad
    int frame = RewardMg::grid;         // the frame of the reward popup
    bool withAnimi = true;              // the link's loading overlay
};
void claimAward(Node* button, const std::string& linkName, Json params, ClaimAwardPara para = {});

// Credits and shows the items of a socket message: a list of `itemId` and `itemNum`.
void showCommonAward2(const Json& items, AwardPara para = {}, bool gotoFaimily = false);

// Returns the rows of a reward popup, for callers that open it themselves. With `isUpdata`, also credits gold,
// diamonds, revive cards and tickets.
std::vector<RewardRow> setAwardData(const Json& data, bool isUpdata = false);
}  // namespace AM
