#pragma once
// What follows a reward that raised the player's dress value: how much, the new level, the new place in the ranking.
//
//     UpDressMg::showUpDress(reply.data()["dressInfo"]);
//     RewardMg::showReward(rows, {.callback = UpDressMg::afterwards(reply.data()["dressInfo"])});

#include <functional>
#include <optional>

#include "engine/io/Json.h"

class Node;

struct UpDressPara {
    Node* node = nullptr;  // default: the root view
    std::optional<int> order;
    std::function<void()> callback;  // after the last of the popups; at once when the value did not rise
};

// `dressInfo`: as the reply to a reward brings it. Level and value are booked within the call, for the screens that
// show them.
namespace UpDressMg {
void showUpDress(const Json& dressInfo, UpDressPara para = {});
// Books now, and shows when it is called.
std::function<void()> storeAndShowLater(const Json& dressInfo, std::function<void()> callback = {});
// What a payment has added: no reply comes with one. Also when the player is back in the hall.
void askAfterPayment();
}  // namespace UpDressMg
