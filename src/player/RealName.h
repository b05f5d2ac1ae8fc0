#pragma once
// PD: the check of the player's identity, and what it is rewarded with.

namespace PD {
struct ReadNameInfo {
    static constexpr int kUnknown = 6;
    int status =
        kUnknown;  // as the server knows it: 0 not verified; 1 minor; 2 adult; 3, 4 being verified; below 0 failed
    int status_push =
        kUnknown;  // the phone's last notice: 1 not verified; 2 being verified; 3 minor; 4 adult; 5 failed
    double gold = 0, diamonds = 0;
};
inline ReadNameInfo readNameInfo;
}  // namespace PD
