/*
 * Asks the phone for a permission and runs the callback at once off Android or on an older server,
 * else after the phone's grant or after the player agrees in the window.
 */
#include "src/parts/windows/Permission.h"

#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Version.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kAlbumServerVersion = 184, kMicrophoneServerVersion = 195;  // servers from these versions on
}

void AM::hasPermission(Permission type, const std::string& permissions, std::function<void()> callback) {
    // With server version 190 the phone is asked about the album, since 190 >= 184, but a
    // microphone request goes straight to the callback, since 190 < 195.
    const int asks = type == Permission::album ? kAlbumServerVersion : kMicrophoneServerVersion;
    if (!Machine::IsAndroid() || MainConfig::gameVersionServer < asks) return callback();
    Machine::requestMsg("hasPermission", {{"permissions", permissions}}, [type, callback](Reply reply) {
        const Json& grant = reply["grant"];
        // A reply without `grant` ends here, and the callback doesn't run.
        if (!grant.exists()) return;
        if (grant.flag()) return callback();
        Ref<BaseGame> panel = Panels::create("limitsConfirmPanel", {{"uiType", int(type)}});
        if (!panel || !MainScene::root()) return;
        panel->whenDecided([callback](const Json& confirmed) {
            if (confirmed.isSet()) callback();
        });
        MainScene::root()->addChild(panel, TM::tier::popup);
    });
}
