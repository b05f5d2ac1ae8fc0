#pragma once
// The phone as the game sees it. The game sends every HTTP link and every action of the phone through `postMessage`, as
// a JSON envelope.

#include <functional>
#include <string>

enum class Platform { android, ios, windows };

// Game seconds after which the phone gives up on a request. Time in the background doesn't count.
inline constexpr double kRequestTimeoutSeconds = 15;
// Seconds that the game waits for the phone's reply.
inline constexpr double kReplyTimeoutSeconds = kRequestTimeoutSeconds + 5;

class PhoneShell {
public:
    virtual ~PhoneShell() = default;
    virtual Platform platform() const = 0;  // chosen when the game starts, so there is no #ifdef for it

    // Starts a request or an action. Returns false if the phone doesn't accept it, and then never calls `reply`.
    // Otherwise, `reply` is called once, on a later tick, also after a failure. If the envelope has `isRemove` false,
    // `reply` may be called any number of times.
    virtual bool postMessage(const std::string& envelope, std::function<void(const std::string& reply)> reply) = 0;
    // Reports an event for analytics.
    virtual void uploadDot(const std::string& entryId, const std::string& entryType, const std::string& actId,
                           const std::string& subActId, const std::string& materialId, const std::string& type) = 0;
    virtual void multipleTouchEnabled(bool on) = 0;
    virtual bool openURL(const std::string& address) = 0;  // only http and https addresses
};

PhoneShell& shell();  // the phone in use; throws if there is none
void useShell(PhoneShell* shell);
