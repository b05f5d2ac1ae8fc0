#pragma once
// The hall's way to the families' event: when it shows, the player's task beside it, and a finger that points at it once.

class HallPanel;

class FamilyEventEntrance {
public:
    explicit FamilyEventEntrance(HallPanel& hall) : hall_(hall) {}
    void build();              // once the hall stands
    void onEntrancesSorted();  // the entrance may stand elsewhere now
    static void enter(HallPanel& hall);

private:
    void show();
    void checkGuide();
    HallPanel& hall_;
    int guideTimer_ = 0;
};
