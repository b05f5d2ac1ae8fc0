#pragma once
// The login: from a fresh start to connected servers. It resets all that belongs to an account, learns from the phone
// who plays, fetches the player's record, asks the gateway for the servers and connects. The player watches; whatever
// fails is told in a dialog that tries again.

#include "src/parts/windows/BaseGame.h"

class Reply;

class LoginPanel final : public BaseGame {
public:
    static LoginPanel* open();  // the one on show; null outside the login state
    void onEnter() override;
    void requestConfig();

private:
    // What it waits for. A reply that comes when it waits for something else is late.
    enum class Wait { nothing, release, user, config, gateway, servers };
    using Step = void (LoginPanel::*)();

    void initLogin();
    void showLogin();
    void loadForeverImage(size_t from);

    void requestLogin();
    void checkIsRelease();
    void onRelease(const Reply& release);
    void waitForAccount();
    void requestUser();
    void onUser(const std::string& text);
    void onAccountRefused(const std::string& message);

    void requestMeleeConfig();
    void connectGame();
    void onServers(const std::string& url, const std::string& text);
    void waitForServers();

    void waitFor(Wait what, const char* status, Step again);  // `again`: what a retry starts with, when nothing comes
    void offerRetry(const std::string& why, Step again);
    void showConfirmation(const std::string& what, std::function<void()> confirmed);
    // `fn`, unless the player has started over meanwhile.
    template <class F>
    auto unlessRestarted(F fn) {
        return ifValid(this, [this, fn = std::move(fn), asked = tries_](const auto&... values) {
            if (asked == tries_) fn(values...);
        });
    }

    Wait wait_ = Wait::nothing;
    int tries_ = 0, limit_ = 0, start_ = 0;
    Weak<Node> question_;
};
