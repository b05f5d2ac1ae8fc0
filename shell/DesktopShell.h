#pragma once
// The phone that a desktop program plays: HTTP links, ads, payment, permissions, share and the rest. In a window the
// actions that a player decides on show a page; headless they succeed at once. Any of them can be scripted, and any
// notice pushed.

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/io/Json.h"
#include "shell/PhoneShell.h"

struct PhoneOptions {
    Platform platform = Platform::android;
    std::string server = "http://127.0.0.1:7000";  // what "{host}" stands for in the links' addresses
    bool usesRemoteServer = false;                 // that one is elsewhere, not the game's own
    std::string package = "com.Quendel.morvane";   // the channel's
    std::string channel = "desktop", version = "2.0.3";
    bool release = true;        // the release environment, else the test one
    bool ads = true;            // there are ads to show
    bool showPages = false;     // shows its pages
    bool limitedMoney = false;  // payments take play money, of which there is some each month; else it is never short
    bool canRecordScreen = false;  // the screen can be recorded
    std::string player;            // the name of who is new on this machine; "": made up
    std::string accid;             // "": headless always the same one, else whoever played last on this machine
};

// What a test or a play script does to an action.
//   reply: `body` answers, else the action's success     delay: the player is away for `seconds`, or takes so long
//   refuse: the action's own refusal                     never: no answer
struct PhoneScript {
    enum class Behavior { reply, delay, refuse, never } behavior = Behavior::reply;
    Json body;
    double seconds = 0;
    int times = -1;  // how often; -1: until cleared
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

    std::string accid() const;  // who plays
    void setVisitor(bool on);   // a guest has to bind an account before paying

    bool hasAction(const std::string& name) const;
    void script(const std::string& action, PhoneScript script);
    void clearScripts();
    void push(const std::string& type, Json data = {});  // a notice of the phone; lost while the game listens to none

    // Hears of all that the game hands over, one a line and in order: `link userInfo {}`, `phone AD
    // {"gameType":"vidfh"}`, `dot 1300000 click 6`. Secrets are masked.
    std::function<void(std::string line)> observer;
    // The back key, where the game leaves it to the phone: closes what lies on top. False: nothing does, and the player is
    // asked whether to leave the game.
    std::function<bool()> closeTop;
    std::function<void()> quit;

    struct Body;  // for the shell's own files

private:
    std::unique_ptr<Body> body_;
};
