#pragma once
// A match of several players is being prepared: its room is there, or is asked for; the configuration follows, then the
// connection to the match's own server.

#include "src/base/settings/ParMg.h"
#include "src/parts/windows/BaseGame.h"

class RoomLoadingPanel : public BaseGame {
public:
    explicit RoomLoadingPanel(FightMode mode);

protected:
    static constexpr int kPage = 1130006;

    virtual void onRoomReady() = 0;  // stored in the player's data
    bool ensureRoom();               // true: a room screen has stored it already. Else it is asked for now
    void gotoFight();
    virtual std::string speedField() const = 0;

private:
    void requestRoom();
    void configure();
    void loadConfiguration(int version);
    void apply(const std::string& kept);
    void preload();
    void connect();
    void offerRetry(const std::string& why, std::function<void()> retry);

    const FightMode mode_;
    bool hasRoom_ = false;
};
