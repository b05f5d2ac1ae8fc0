#pragma once
// While a match of the black hole gathers its forty players: they are counted in the hole's mouth, and ride in on a train.

#include "src/parts/windows/BaseGame.h"

class DevourRoomInfoPanel final : public BaseGame {
public:
    explicit DevourRoomInfoPanel(std::function<void()> cancel) : cancel_(std::move(cancel)) {}
    void onEnter() override;
    void setFinal();  // the match's room is there: it goes on to the match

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
    int64_t players_ = 1, since_ = 0;     // real ones; seconds, on the server's clock
    std::optional<int64_t> serverAhead_;  // seconds
    Json schedule_;                       // by the second: how many are to be seen
    int shown_ = 0, target_ = 0, stepTimer_ = 0, tip_ = 0;
    double clock_ = 0, waited_ = 0;
    bool first_ = true, roomKnown_ = false, full_ = false, final_ = false;
};
