#pragma once
// The player's own snake in the middle of the hall. When a skin on loan expires, replaces it with the first skin.

class HallPanel;

class HallSnake {
public:
    explicit HallSnake(HallPanel& hall) : hall_(hall) {}
    void updateSkin();
    void updatePendant();

private:
    void updateLimitSkin();  // checks whether the player still has the skin
    void scheduleExpiry(bool isListLoaded);
    void reset();

    HallPanel& hall_;
    int skinAction_ = 0;  // the timer that waits until the skin expires
};
