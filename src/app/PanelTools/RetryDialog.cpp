#include "src/app/PanelTools/RetryDialog.h"

#include "engine/scene/Events.h"
#include "engine/text/RichText.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/PanelTools/DialogPanel.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

BaseGame* showRetryDialog(const std::string& why, std::function<void()> retry) {
    BaseGame* dialog =
        DialogMg::showDialog(RichText::escaped(why), {.showType = DialogMg::custom,
                                                      .func = std::move(retry),
                                                      .func2 = [] { MainScene::switchLater(MainScene::hall); },
                                                      .cofirmText = "重试",
                                                      .cancelText = "返回大厅"});
    if (dialog) Events::listen(dialog, TM::SCENE_LEFT, [dialog](const Event&) { dialog->close(); });
    return dialog;
}
