#pragma once
// The phone shell as the game sees it: every HTTP link and every shell action goes through
// `postMessage` as one JSON envelope.

#include <functional>
#include <string>

enum class Platform { android, ios, windows };

// Seconds of the game after which the phone gives up on a request; in the background none pass.
inline constexpr double kRequestTimeoutSeconds = 15;
inline constexpr double kReplyTimeoutSeconds = kRequestTimeoutSeconds + 5;  // so long one waits for it to say so

class PhoneShell {
public:
    virtual ~PhoneShell() = default;
    virtual Platform platform() const = 0;  // data, never #ifdef

    // False: the call was not taken, and no reply comes. Otherwise one reply on a later tick, also on failure; any
    // number of them for an envelope with `isRemove` false.
    virtual bool postMessage(const std::string& envelope, std::function<void(const std::string& reply)> reply) = 0;
    virtual void uploadDot(const std::string& entryId, const std::string& entryType, const std::string& actId,
                           const std::string& subActId, const std::string& materialId, const std::string& type) = 0;
    virtual void multipleTouchEnabled(bool on) = 0;
    virtual bool openURL(const std::string& address) = 0;  // http and https only
};

PhoneShell& shell();  // the one in use
void useShell(PhoneShell* shell);
