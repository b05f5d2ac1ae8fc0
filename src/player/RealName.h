#pragma once
// Stores the result of the player's identity check, and its reward.

namespace PD {
struct ReadNameInfo {
    static constexpr int kUnknown = 6;
    // The server's answer. 0: not verified, 1: minor, 2: adult, 3: adult, being verified, 4: minor, being verified,
    // below 0: failed.
    int status = kUnknown;
    // The phone's last notice. 1: not verified, 2: being verified, 3: minor, 4: adult, 5: failed.
    int status_push = kUnknown;
    double gold = 0, diamonds = 0;
};
inline ReadNameInfo readNameInfo;
}  // namespace PD
