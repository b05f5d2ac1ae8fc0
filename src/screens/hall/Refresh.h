#pragma once
// Loads from the server what the hall shows, when it opens and whenever this may have changed: scores, the rank, open
// entrances, red dots, and the windows that are due.

#include "engine/io/Json.h"

class HallPanel;

class Refresh {
public:
    explicit Refresh(HallPanel& hall) : hall_(hall) {}
    void refushHall();                              // blocks the hall until the first reply
    void requestInBackground() { request(false); }  // the player can use the hall meanwhile
    void showTier();
    void updateSignState();
    // Asks the server whether the player's identity has been verified. If not, queues the form. Otherwise, the player
    // may be sent on to a match (AM::realNameCallBack).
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
