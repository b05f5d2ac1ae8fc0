/*
 * Hands two small requests to the phone through `Machine`. Neither has a reply handler, so callers
 * learn nothing about the outcome.
 */
#include "src/app/Tools/AM/Phone.h"

#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Tools/Machine.h"

namespace AM {
void copyToClipBoard(const std::string& content) {
    Machine::requestMsg("copyToClipBoard", {{"content", content}}, {}, {.withAnimi = false});
    // Shown as soon as the request is sent, without waiting for the phone to confirm the copy.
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
