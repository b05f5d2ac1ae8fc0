#pragma once
// The first screen of a run. It shows how the resource packs are updated, and then prepares the game for the login.

#include "src/parts/windows/BaseGame.h"

class Reply;

class WelcomePanel final : public BaseGame {
public:
    void onEnter() override;

private:
    void requestRelease();
    void show(const Reply& release);
    void showProgress(const Event& notice);
    void downloadSuccess();

    bool shown_ = false;
    Node* white_ = nullptr;  // covers the screen until the phone has answered
};
