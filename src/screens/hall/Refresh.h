#pragma once
// What the hall asks the server for at each opening and at each new day: scores, rank, which entrances are open, red
// dots, and the windows that are due.

#include "engine/io/Json.h"

class HallPanel;

class Refresh {
public:
    explicit Refresh(HallPanel& hall) : hall_(hall) {}
    void refushHall();
    void requestInBackground() { request(false); }  // the player goes on meanwhile
    void showTier();
    void updateSignState();
    void requestReadName();  // who has not proved their identity does so first; then the routing goes on

private:
    void applyReply(const Json& data);
    void finishRouting();
    void blockTouches(bool on);
    void request(bool shielded);
    void retry(double later, bool shielded);

    HallPanel& hall_;
};
