/*
 * Opens the dialogs for a failed step through one helper, which clears the loading overlays first
 * and then suspends loading for the dialog; the callers supply the text and the two callbacks.
 */
#include "src/parts/popups/RetryDialog.h"

#include "engine/text/RichText.h"
#include "src/base/hub/MainScene.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"

namespace {
// The game goes on trying to connect and to load data. The loading overlay of these requests would cover the dialog.
BaseGame* showUncovered(const std::string& content, DialogPara para) {
    Connection::dropAllOverlays();
    BaseGame* dialog = DialogMg::showDialog(content, std::move(para));
    // Takes the dialog that was just opened, so it can't move up next to the overlay call.
    LoadMg::suspendFor(dialog);
    return dialog;
}
}  // namespace

BaseGame* showRetryDialog(const std::string& reason, std::function<void()> retry) {
    return showUncovered(RichText::escaped(reason), {.showType = DialogMg::custom,
                                                     .func = std::move(retry),
                                                     .func2 = [] { MainScene::switchLater(MainScene::hall); },
                                                     .cofirmText = "重试",
                                                     .cancelText = "返回大厅"});
}

// The slots are the other way round than in showRetryDialog: here `func2` carries the new try, and
// `func` sends "logout".
BaseGame* AM::askToConnect(std::function<void()> connect) {
    return showUncovered("", {.showType = DialogMg::network,
                              .func = [] { Machine::requestMsg("logout", {}, {}, {.withAnimi = false}); },
                              .func2 = std::move(connect)});
}
