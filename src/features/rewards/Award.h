#pragma once
// Rewards: what the server has granted is credited at once, and once; then it is shown.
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
    std::function<void()> callback;  // the reward popup has closed
    std::string tipStr;              // a line of text in it
    std::optional<RewardPara::Button> addBtnData;
    std::function<void()> allEndCallback;  // the popup of the dress value behind it has closed, too
    bool chestsByMail = false;             // the chests among it wait there, and not in the bag
    bool hidden = false;                   // credited, but not shown: its screen has gone
    int64_t alreadyShownSkin = 0;          // a skin that the screen has shown already: credited alone
    int frame = RewardMg::grid;
};
// `data`: a reply's reward record: `gold`, `diamonds`, `coin`, `prop`, `dressInfo`, and how it is shown (`style`,
// `hidePanel`, `showDouble`, `filterDouble`, `gotoFaimily`). False: no popup came up; unless hidden, it ends at once.
bool showCommonAward(const Json& data, AwardPara para = {});
// Credits it now, and shows it when what it gives is called: after a wheel has stopped, or never,
// where the screen has gone.
std::function<bool()> creditCommonAward(const Json& data, AwardPara para = {});
// The screen closes while its wheel still turns: what was won is shown over the hall. Empty: it has been seen.
void showOverHall(std::function<bool()> show);

// What a reward record holds, as lists show it: gold, diamonds, then its items.
struct RewardItem {
    int64_t id = 0;
    Json num;
};
std::vector<RewardItem> rewardItems(const Json& reward);

// The usual button that claims: dead until the answer is there. What it brings is credited and shown; a refusal is told.
//
//     AM::claimAward(node("btn_get"), "task_reward", {{"id", id}}, {.afresh = [this] { request(); }, .others = node("list")});
struct ClaimAwardPara {
    // It was granted. The screen may have gone: keep it in the player's data.
    std::function<void(const Json& data)> onGranted;
    std::function<void()> onSuccess;  // after that, while the screen is there
    // Asks for what can be claimed: after a success that isn't `shown`, after a refusal, since what was on the screen is
    // no longer so, and when nobody answered, as it may have been granted all the same.
    std::function<void()> reload;
    std::function<void()> onPopupClosed;                // the player has looked at what came, and the screen is there
    std::function<Json(const Json& data)> award;        // the reward record, where the reply's data is none
    std::function<bool(const Reply& reply)> onRefused;  // tells it in place of a toast; false: nothing follows
    Node* others = nullptr;  // dead meanwhile, too: the list in which the button stands, other ways to the same goods
    std::string ad;          // an advert comes first, by its placement
    std::function<void()> onAdWatched;  // ... and was seen to its end
    int frame = RewardMg::grid;         // of the reward popup
    bool withAnimi = true;              // the link's loading overlay
};
void claimAward(Node* button, const std::string& linkName, Json params, ClaimAwardPara para = {});

// The item list of a socket message: `itemId`, `itemNum`.
void showCommonAward2(const Json& items, AwardPara para = {}, bool gotoFaimily = false);

// The rows of a reward popup for callers that open it themselves. `isUpdata`: and credits gold, diamonds, revive cards
// and tickets.
std::vector<RewardRow> setAwardData(const Json& data, bool isUpdata = false);
}  // namespace AM
