#pragma once
// The hall's entrance to the families' event. It shows the player's task beside the entrance, and points at the
// entrance once with a guide.

class HallPanel;

class FamilyEventEntrance {
public:
    explicit FamilyEventEntrance(HallPanel& hall) : hall_(hall) {}
    void build();              // call it when the hall has been built
    void onEntrancesSorted();  // moves the guide to the entrance's new place
    static void enter(HallPanel& hall);

private:
    void show();
    void checkGuide();
    HallPanel& hall_;
    int guideTimer_ = 0;
};
