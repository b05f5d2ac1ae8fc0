#pragma once
// The hall's entrance to the shop for revive cards. A red dot shows that the player can get a card for an ad.

#include <cstdint>

class HallPanel;
class Json;

class ReviveCards {
public:
    explicit ReviveCards(HallPanel& hall) : hall_(hall) {}
    void initReviveCard();

private:
    void getReviveConf(bool isRetry = false);  // a retry runs in the background
    void show(const Json& offers);
    void awaitNext(int64_t moment);  // loads the offers again at this moment, when one becomes available; 0: never

    HallPanel& hall_;
    int cooldownTimer_ = 0, retryTimer_ = 0;
};
