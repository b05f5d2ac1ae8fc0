#pragma once
// The popups that follow a reward if it has raised the player's dress value: the increase, the new level, the new rank.
//
//     UpDressMg::showUpDress(reply.data()["dressInfo"]);
//     RewardMg::showReward(rows, {.callback = UpDressMg::storeAndShowLater(reply.data()["dressInfo"])});

#include <functional>
#include <optional>

#include "engine/io/Json.h"

class Node;

struct UpDressPara {
    Node* node = nullptr;  // parent; if null, the root view
    std::optional<int> order;
    std::function<void()> callback;  // called after the last popup, or at once if the value hasn't risen
};

// `dressInfo` comes with the reply that grants the reward. Its level and value are stored at once, for the screens that
// show them.
namespace UpDressMg {
void showUpDress(const Json& dressInfo, UpDressPara para = {});
// Returns a function that shows the popups.
std::function<void()> storeAndShowLater(const Json& dressInfo, std::function<void()> callback = {});
// Asks the server what a payment has added to the dress value, and shows it. The reply to a payment doesn't contain it.
void askAfterPayment();
}  // namespace UpDressMg
