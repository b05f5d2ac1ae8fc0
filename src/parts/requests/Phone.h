#pragma once
// What the phone does for the game without an answer.

#include <string>

namespace AM {
// Copies, and says so.
void copyToClipBoard(const std::string& content);

struct DownloadPage {
    std::string app_link;
    bool showNavBar = true, showTransition = false, landscape = false;
    int duration = 0;  // of the transition, in milliseconds
};
void openDownloadPage(const DownloadPage& page);  // of another game
}  // namespace AM
