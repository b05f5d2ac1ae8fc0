#pragma once
// Loads the hall's data when it opens, and again when they may have changed: scores, rank, open entrances, red dots,
// and due windows.

#include "engine/io/Json.h"

class HallPanel;

class Refresh {
public:
    explicit Refresh(HallPanel& hall) : hall_(hall) {}
    void refushHall();                              // blocks the hall until the first attempt has ended
    void requestInBackground() { request(false); }  // the player can use the hall meanwhile
    void showTier();
    void updateSignState();
    // Queues the form for the player's identity if it isn't verified. Otherwise calls AM::realNameCallBack.
    void requestReadName();

private:
    void applyReply(const Json& data);
    void finishRouting();
    void blockTouches(bool on);
    void request(bool blocksHall);
    void sendRequest(bool blocksHall);
    void retry(double delaySeconds, bool blocksHall);

    HallPanel& hall_;
};
