#include "src/parts/popups/RetryDialog.h"

#include "engine/text/RichText.h"
#include "src/base/hub/MainScene.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/BaseGame.h"

BaseGame* showRetryDialog(const std::string& reason, std::function<void()> retry) {
    Connection::dropAllOverlays();
    BaseGame* dialog =
        DialogMg::showDialog(RichText::escaped(reason), {.showType = DialogMg::custom,
                                                         .func = std::move(retry),
                                                         .func2 = [] { MainScene::switchLater(MainScene::hall); },
                                                         .cofirmText = "重试",
                                                         .cancelText = "返回大厅"});
    LoadMg::suspendFor(dialog);
    return dialog;
}

BaseGame* AM::askToConnect(std::function<void()> connect) {
    return DialogMg::showDialog("", {.showType = DialogMg::network,
                                     .func = [] { Machine::requestMsg("logout", {}, {}, {.withAnimi = false}); },
                                     .func2 = std::move(connect)});
}
