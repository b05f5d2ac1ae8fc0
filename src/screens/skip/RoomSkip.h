#pragma once
// A match of several players is being prepared: its room is there, or is asked for; the configuration follows, then the
// connection to the match's own server.

#include "src/base/settings/ParMg.h"
#include "src/parts/windows/BaseGame.h"

class RoomSkip : public BaseGame {
public:
    explicit RoomSkip(FightMode mode);

protected:
    static constexpr int kPage = 1130006;

    virtual void roomIsThere() = 0;  // stored in the player's data
    bool takeRoom();                 // true: a room screen has stored it already. Else it is asked for now
    void gotoFight();
    virtual std::string speedField() const = 0;

private:
    void ask();
    void configure();
    void loadConfiguration(int version);
    void apply(const std::string& kept);
    void preload();
    void connect();
    void offerWayOut(const std::string& why, std::function<void()> retry);

    const FightMode mode_;
    bool known_ = false;
};
