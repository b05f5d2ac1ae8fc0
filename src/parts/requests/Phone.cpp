/*
 * Passes actions to the phone shell through Machine::requestMsg, with no callback and no loading
 * overlay, so a failure goes unnoticed here.
 */
#include "src/parts/requests/Phone.h"

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"

namespace AM {
void copyToClipBoard(const std::string& content) {
    Machine::requestMsg("copyToClipBoard", {{"content", content}}, {}, {.withAnimi = false});
    // Shown at once, without waiting for the shell's reply.
    TipMg::showTip("已复制");
}

void openDownloadPage(const DownloadPage& page) {
    Machine::requestMsg("openDownloadPage",
                        {{"app_link", page.app_link},
                         {"showNavBar", page.showNavBar},
                         {"showTransition", page.showTransition},
                         {"duration", page.duration},
                         {"landscape", page.landscape}},
                        {}, {.withAnimi = false});
}
}  // namespace AM
