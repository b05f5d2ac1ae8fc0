#pragma once
// Actions of the phone that give no answer.

#include <string>

namespace AM {
// Copies the text and shows a toast.
void copyToClipBoard(const std::string& content);

struct DownloadPage {
    std::string app_link;
    bool showNavBar = true, showTransition = false, landscape = false;
    int duration = 0;  // of the transition, in milliseconds
};
void openDownloadPage(const DownloadPage& page);  // for another game
}  // namespace AM
