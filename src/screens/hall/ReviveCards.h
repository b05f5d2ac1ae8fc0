#pragma once
// The entrance to the revive cards. A red dot tells of a free one, and the hall counts down to the next.

#include <cstdint>

class HallPanel;
class Json;

class ReviveCards {
public:
    explicit ReviveCards(HallPanel& hall) : hall_(hall) {}
    void initReviveCard();

private:
    void getReviveConf(bool again = false);  // beside the play, after a failure
    void show(const Json& offers);
    void awaitNext(int64_t moment);  // at which one can be claimed again; 0: none will

    HallPanel& hall_;
    int timer_ = 0, next_ = 0;
};
