#pragma once
// Shown while a match of the black hole waits for its forty players. Counts them, and shows them on a train.

#include "src/parts/windows/BaseGame.h"

class DevourRoomInfoPanel final : public BaseGame {
public:
    explicit DevourRoomInfoPanel(std::function<void()> cancel) : cancel_(std::move(cancel)) {}
    void onEnter() override;
    void startMatch();  // after the match was created

private:
    struct Head {
        std::string url;
        int64_t frame = 0;
    };
    void requestRoom();
    void applyRoom(const Json& room);
    void step(double seconds);
    void updateTarget();
    void showCount();
    void growTrain();
    void addCar(size_t number);
    void lineUp();
    void depart();
    void showTip();

    std::function<void()> cancel_;
    std::vector<Head> heads_;
    std::vector<Ref<Node>> cars_;
    std::vector<Ref<Node>> lamps_;
    int64_t realPlayers_ = 1, searchStart_ = 0;  // without computer players; server time in seconds
    std::optional<int64_t> serverAhead_;         // seconds by which the server's clock is ahead
    Json schedule_;                              // for each second of the search: how many players to show
    int shown_ = 0, target_ = 0, stepTimer_ = 0, tipIndex_ = 0;
    double shownSeconds_ = 0, waitedSeconds_ = 0;
    bool isFirstReply_ = true, isRoomKnown_ = false, isTrainFull_ = false, isMatchCreated_ = false;
};
