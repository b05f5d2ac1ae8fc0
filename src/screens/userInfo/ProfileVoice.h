#pragma once
// A player's voice recording on the profile's first page. Everybody can play it once it has passed its review. Its
// owner records it here.

#include "src/parts/windows/BaseGame.h"

class ProfileVoice {
public:
    void build(BaseGame* page, const std::string& accid);
    void show(const std::string& address, int status, int64_t seconds);
    void showPlayCount(const Json& total);
    void stop();  // call this when the page closes

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void record();
    void play(bool on);
    void applyState(int state);
    BaseGame* page_ = nullptr;
    std::string accid_, address_;
    bool own_ = false, playing_ = false;
    bool playRequested_ = false;  // the phone is to play, and hasn't reported the end
    int waveTimer_ = 0;           // animates the sound waves
};
