#pragma once
// The entrance to the revive cards. A red dot tells of a free one, and the hall counts down to the next.

#include <cstdint>
#include <vector>

class HallPanel;
class Json;

class ReviveCards {
public:
    explicit ReviveCards(HallPanel& hall) : hall_(hall) {}
    void initReviveCard();

private:
    void getReviveConf(bool again = false);  // beside the play, after a failure
    void show(const Json& offers);
    void reviveDownTime(std::vector<int64_t> left);  // seconds until each can be claimed again

    HallPanel& hall_;
    int timer_ = 0;
};
