#pragma once
// The player's own snake in the middle of the hall. A skin that was lent for a time is taken off when the time is over.

class HallPanel;

class HallSnake {
public:
    explicit HallSnake(HallPanel& hall) : hall_(hall) {}
    void updateSkin();
    void updatePendant();

private:
    void updateLimitSkin();  // is it still the player's?
    void scheduleExpiry(bool listed);
    void reset();

    HallPanel& hall_;
    int skinAction_ = 0;  // waits for the end of the time
};
