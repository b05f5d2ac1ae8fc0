#pragma once
// The phone of the desktop game: HTTP links, ads, payment, permissions, sharing and so on. In a window, an action that
// the player must decide on shows a page. Headless, it succeeds at once. Tests and play scripts can replace the result
// of any action and push any notice.

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/io/Json.h"
#include "shell/PhoneShell.h"

struct PhoneOptions {
    Platform platform = Platform::android;
    std::string server = "http://127.0.0.1:7000";  // replaces "{host}" in the addresses of links
    bool usesRemoteServer = false;                 // `server` was not started by this game
    std::string package = "com.Quendel.morvane";   // of the sales channel
    std::string channel = "desktop", version = "2.0.3";
    bool release = true;     // the release environment; false: the test environment
    bool ads = true;         // ads are available
    bool showPages = false;  // asks the player on pages; false: all actions succeed at once
    // Payments use up play money, which the player gets every month. If this is false, the player can always pay.
    bool limitedMoney = false;
    bool canRecordScreen = false;
    std::string player;  // nickname of the first account on this device; "": a default one
    std::string accid;   // "": the account that played last on this device, or headless always the same one
};

// Changes the result of an action, for tests and play scripts.
//   reply: answers with `body`; without it, the action succeeds as usual
//   delay: like reply, but after `seconds`. If the action opens another app, the game spends them in the background
//   refuse: answers with `body`, or as if the player had refused
//   never: doesn't answer
struct PhoneScript {
    enum class Behavior { reply, delay, refuse, never } behavior = Behavior::reply;
    Json body;
    double seconds = 0;
    int times = -1;  // number of calls that it applies to; -1: all until `clearScripts`
};

class DesktopShell : public PhoneShell {
public:
    explicit DesktopShell(PhoneOptions options = {});
    ~DesktopShell() override;
    PhoneOptions& options();

    Platform platform() const override;
    bool postMessage(const std::string& envelope, std::function<void(const std::string& reply)> reply) override;
    void uploadDot(const std::string& entryId, const std::string& entryType, const std::string& actId,
                   const std::string& subActId, const std::string& materialId, const std::string& type) override;
    void multipleTouchEnabled(bool on) override;
    bool openURL(const std::string& address) override;

    std::string accid() const;  // the current account's id
    void setVisitor(bool on);   // a guest has to bind the account before paying

    bool hasAction(const std::string& name) const;
    // Scripts for the same action apply one after the other. A new script replaces one that applies to all calls.
    void script(const std::string& action, PhoneScript script);
    void clearScripts();
    void push(const std::string& type, Json data = {});  // sends a notice to the game; lost if the game isn't listening

    // Called for each request, action and analytics event, in order. Secrets are masked. Examples:
    //   link userInfo {}
    //   phone AD {"gameType":"vidfh"}
    //   dot 1300000 click 6
    std::function<void(std::string line)> observer;
    // Handles the back key when the game leaves it to the phone: closes the topmost window. If it returns false, the
    // player is asked whether to leave the game.
    std::function<bool()> closeTop;
    std::function<void()> quit;

    struct Impl;  // defined in DesktopShellImpl.h

private:
    std::unique_ptr<Impl> impl_;
};
