/*
 * Shows a dialog with the given reason and two ways on: run `retry`, or go back to the hall. The
 * reason is escaped first, so that markup characters in it show as plain text.
 */
#include "src/app/PanelTools/RetryDialog.h"

#include "engine/text/RichText.h"
#include "src/app/PanelTools/DialogPanel.h"
#include "src/app/views/MainScene.h"

BaseGame* showRetryDialog(const std::string& why, std::function<void()> retry) {
    return DialogMg::showDialog(RichText::escaped(why), {.showType = DialogMg::custom,
                                                         .func = std::move(retry),
                                                         .func2 = [] { MainScene::switchLater(MainScene::hall); },
                                                         .cofirmText = "重试",
                                                         .cancelText = "返回大厅"});
}
