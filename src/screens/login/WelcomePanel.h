#pragma once
// The first screen of a run: it shows how the resource packs are brought up to date, and then makes the game ready for
// the login. The player only watches.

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
    Node* white_ = nullptr;  // until it is known what to show
};
