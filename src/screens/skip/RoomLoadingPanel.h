#pragma once
// Base class of the loading screens before a match with other players. Requests a room, unless another screen has done
// that. Then loads the match's configuration and connects to the match server.

#include "src/base/settings/ParMg.h"
#include "src/parts/windows/BaseGame.h"

class RoomLoadingPanel : public BaseGame {
public:
    explicit RoomLoadingPanel(FightMode mode);

protected:
    static constexpr int kPage = 1130006;

    virtual void onRoomReady() = 0;  // called when the room's data have been stored (modes/NextMatch.h)
    // Returns true if another screen has already stored the room. Otherwise, requests a room.
    bool ensureRoom();
    void gotoFight();
    virtual std::string speedField() const = 0;

private:
    void requestRoom();
    void configure();
    void loadConfiguration(int version);
    void apply(const std::string& text);
    void preload();
    void connect();
    void offerRetry(const std::string& reason, std::function<void()> retry);

    const FightMode mode_;
    bool hasRoom_ = false;
};
