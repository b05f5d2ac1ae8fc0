/*
 * Brings the game from a fresh or used process to its first tick: old state is cleared, tables are
 * loaded, server and settings are chosen, hooks are installed, and then the root scene runs. The
 * order carries dependencies, since the test account is read from the request table and the scene
 * comes last, when everything it may use is ready. The hooks in `app.game` let a caller ask for
 * the game's state, open a panel or compare the sums on screen with the server's account.
 */
#include "src/Game.h"
#include "server/Money.h"

#include <set>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/input/Touch.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ReqMg.h"
#include "src/features/phone/NativeBridge.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace {
constexpr const char* kLocalSettings = "local.json";  // a developer's settings (see Game.h)

// Resets what an earlier game in this process has left.
void resetGlobals() {
    PM = {};
    TM::R_BUTTONSTATE = true;
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    SocketFightClient::disConnect();
    Machine::init();
}

// Returns the test account, which is part of the phone's default answer.
SET::TestUser testAccount() {
    // Without a row, the fields are read from an empty Json.
    const LinkRow* row = ReqMg::getPlatformCallData("checkIsRelease");
    const Json defaultAnswer = row ? Json::parse(row->defaultDatas) : Json();
    return {.accid = defaultAnswer["ttaccid"].text(),
            .lt = defaultAnswer["login_token"].text(),
            .invitecode = defaultAnswer["invitecode"].text()};
}

// Reports each exception to the server once. One that occurs in every tick would flood it.
void reportFailures() {
    // The set belongs to the handler, so a new start of the game reports everything afresh. The
    // key is place plus message: the same message from another place is reported too, and so is a
    // message whose text changes.
    setFailureHandler([reported = std::set<std::string>()](const std::string& where, const std::string& what) mutable {
        if (reported.insert(where + what).second) Machine::getScriptLog(what, where);
    });
}

// Warns if two screens or services have the same name, because then only one of them can be opened.
void checkNames(const std::string& what, const std::vector<std::string>& names) {
    std::set<std::string> known;
    for (const std::string& name : names)
        if (!known.insert(name).second) Log::warnOnce(what + " " + name, "two " + what + " are called " + name);
}

// Compares the money, the items and the dress value that the player sees with the server's account. Returns "" or the
// differences.
std::string findWrongSums(App& app) {
    // Stays empty as long as all sums agree. Each difference adds a sentence, such as "95 coins
    // shown, 100 held. "
    std::string differences;
    auto compare = [&](const char* what, double shown, const Json& held) {
        // The comparison is exact, but the shown number is printed without its fraction.
        if (shown != held.number())
            differences += std::to_string(int64_t(shown)) + " " + what + " shown, " + held.dump() + " held. ";
    };
    // Before the hall, nothing is compared and the result is "".
    if (MainScene::status < MainScene::hall) return differences;
    app.runOnServer([&](LocalServer& server) {
        const Json& account = server.account(PD::user.accid);
        compare("coins", PD::user.coin, account["wallet"]["gold"]);
        // With 120 points held and 20 of them untold, the game should show 100.
        compare("diamonds", PD::user.diamond, account["wallet"]["diamonds"]);
        // The next reward reports the part that the game doesn't know yet.
        compare("points of dress value", PD::user.dressVal,
                account["user"]["dress_val"].number() - account["dressUntold"].number());
        // These counters are kept apart from the game's bag, so they are checked against the
        // server's bag on their own. The loop over the bag below checks the count by item id.
        for (const auto& [what, shown, id] : {std::tuple{"revive cards", PD::packet.reviveCard, TM::ID_REVIVECARD},
                                              {"tickets", PD::packet.ticket, TM::ID_TICKET},
                                              {"bugles", PD::packet.bugle, TM::ID_CHATLABA},
                                              {"stepping stones", PD::packet.stepstone, TM::ID_STEPSTONE},
                                              {"waking stones", PD::packet.awaken, TM::ID_AWAKEN}})
            compare(what, shown, account["bag"][std::to_string(id)]);
        // Timed items are added to this local bag, because the game's count for an id is compared
        // with lasting and timed items together.
        Json bag = account["bag"];
        constexpr int64_t kRemovalSeconds = 2;  // time that an expired item may stay in the bag
        std::set<std::string> expiring;         // not compared
        for (const Json& item : account["timedItems"]) {
            const int64_t secondsLeft = item["limit"].integer() - PD::getServerTime_Sec();
            // With a limit of 100, the item counts at 99, is left out from 100 to 102, and from
            // 103 on is no longer expected, so a game that still shows it is reported.
            if (secondsLeft > 0) bag.addTo(item["id"].text(), item["num"].integer());
            else if (secondsLeft >= -kRemovalSeconds) expiring.insert(item["id"].text());
        }
        // Drops the id entirely, with its lasting items, as the right count is uncertain for this
        // moment. It runs after the loop, so that another timed item of the same id can't bring
        // the entry back.
        for (const std::string& id : expiring) bag.erase(id);
        for (const auto& [id, held] : bag.members())
            compare(("of item " + id).c_str(), double(BD::GetBackpackCountByItemId(std::stoll(id))), held);
        const int64_t shownAdFree = PD::secondsUntil(PD::user.vipEndTime),
                      serverAdFree = vipSeconds(account, server.now());
        // Both sides are seconds left, each by its own clock. A difference of 15 seconds still
        // passes, 16 are reported.
        if (std::abs(shownAdFree - serverAdFree) > kRequestTimeoutSeconds)
            compare("ad-free seconds", double(shownAdFree), serverAdFree);
    });
    return differences;
}

void showRoot(App& app) {
    auto scene = make<Node>();
    scene->setName("Scene");
    scene->setAnchor({0, 0});
    scene->setSize(Stage::size());
    auto root = make<MainScene>();
    root->setSize(Stage::size());
    scene->addChild(root);
    // Shared by the callbacks below, which keep it alive after this function returns.
    auto navigation = std::make_shared<KeyNavigation>();
    // On iOS no key handler is installed, but `closeTop` still works through the same navigation.
    if (app.phone().options().platform != Platform::ios)
        scene->onKey([navigation](int key, bool down) { navigation->handleKey(key, down); });
    // A key released while the app was in the background may never report it, and would still
    // count as held.
    Events::listen(scene, "APP_ENTER_FOREGROUND_EVENT", [navigation](const Event&) { navigation->resetKeys(); });
    app.phone().closeTop = [navigation] { return navigation->tapFoundButton(); };
    // Runs the scene only after its listeners are in place.
    Stage::run(scene);
}
}  // namespace

void startGame(App& app) {
    // Comes first, so that nothing set below is wiped again.
    resetGlobals();
    SET::SHOW_LOG = !app.engine().options().headless;  // headless, only the script's output is of interest
    GD::load();
    ReqMg::load();
    const App::Address server = app.address();
    SET::useServer(app.phone().options().server, server.host, server.game, server.chat);
    // Needs the request table, so it must follow `ReqMg::load`.
    SET::testUserData = testAccount();
    // Follows the server and the test account, so that a value that the local file sets for them
    // is the one that stays.
    SET::loadLocal(Files::writablePath() + kLocalSettings);
    checkNames("screens", Panels::names());
    checkNames("services", MainAssist::Service::names());
    bindNativeBridge();
    reportFailures();
    app.game.state = [] { return std::string(MainScene::stateName(MainScene::status)); };
    // `para` is JSON text. The result tells whether a panel was opened.
    app.game.openPanel = [](const std::string& panel, const std::string& para) {
        return Panels::open(panel, Json::parse(para)) != nullptr;
    };
    // Holds `app` by reference, so `app` must outlive this hook.
    app.game.check = [&app] { return findWrongSums(app); };
    Layouts::strict = shell().platform() == Platform::windows;
    showRoot(app);
    // The root scene has had one tick before the caller goes on.
    app.engine().tick(1);
}
