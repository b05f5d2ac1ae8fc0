/*
 * Runs a callback once a permission is settled: at once on phones other than Android, otherwise
 * when the phone reports the grant or, if it was refused, when the player confirms in a panel.
 */
#include "src/app/Tools/AM/Permission.h"

#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

void AM::hasPermission(Permission type, const std::string& permissions, std::function<void()> callback) {
    if (!Machine::IsAndroid()) return callback();
    Machine::requestMsg("hasPermission", {{"permissions", permissions}}, [type, callback](Reply reply) {
        const Json& grant = reply["grant"];
        // A reply without `grant` ends here and the callback never runs, so callers must not rely
        // on being called.
        if (!grant.exists()) return;
        if (grant.flag()) return callback();
        Ref<BaseGame> panel = Panels::create("limitsConfirmPanel", {{"uiType", int(type)}});
        if (!panel || !MainScene::root()) return;
        Events::listen(panel, "limitsConfirmed", [callback](const Event&) { callback(); });
        MainScene::root()->addChild(panel, TM::tier::popup);
    });
}
