#pragma once
// The login screen. It resets all data of the last account, asks the phone for the account, loads the player's data,
// and connects to the servers that the gateway names. If a step fails, a dialog tells the player, and then repeats the
// step.

#include "src/parts/windows/BaseGame.h"

class Reply;

class LoginPanel final : public BaseGame {
public:
    static LoginPanel* current();  // null in other states of the game
    void onEnter() override;
    void requestConfig();

private:
    // The reply that the login waits for. It ignores other replies, because they are late.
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

    void waitFor(Wait what, const char* status, Step again);  // `again`: the step to repeat if nothing comes in time
    void offerRetry(const std::string& reason, Step again);
    void showConfirmation(const std::string& text, std::function<void()> confirmed);
    // Returns a function that calls `fn`, unless the login has been restarted meanwhile.
    template <class F>
    auto unlessRestarted(F fn) {
        return ifValid(this, [this, fn = std::move(fn), attempt = tries_](const auto&... values) {
            if (attempt == tries_) fn(values...);
        });
    }

    Wait wait_ = Wait::nothing;
    int tries_ = 0, timeoutTimer_ = 0, startTimer_ = 0;
    Weak<Node> dialog_;
};
