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
constexpr const char* kLocalSettings = "local.json";  // a developer's own, in the user's folder

// What an earlier game of this process has left.
void startAfresh() {
    PM = {};
    TM::R_BUTTONSTATE = true;
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    SocketFightClient::disConnect();
    Machine::init();
}

// Whom the desktop kind plays as at a server of our own.
SET::TestUser ownAccount() {
    const LinkRow* row = ReqMg::getPlatformCallData("checkIsRelease");
    const Json sample = row ? Json::parse(row->defaultDatas) : Json();
    return {.accid = sample["ttaccid"].text(),
            .lt = sample["login_token"].text(),
            .invitecode = sample["invitecode"].text()};
}

// The server hears of each failure once: one that comes back every tick would drown it.
void reportFailures() {
    setFailureHandler([told = std::set<std::string>()](const std::string& where, const std::string& what) mutable {
        if (told.insert(where + what).second) Machine::getScriptLog(what, where);
    });
}

// Of two screens of one name, only one can be opened.
void checkNames(const std::string& what, const std::vector<std::string>& names) {
    std::set<std::string> known;
    for (const std::string& name : names)
        if (!known.insert(name).second) Log::warnOnce(what + " " + name, "two " + what + " are called " + name);
}

// What the header and the bag show is what the server has.
std::string wrongSums(App& house) {
    std::string wrong;
    auto compare = [&](const char* what, double shown, const Json& held) {
        if (shown != held.number())
            wrong += std::to_string(int64_t(shown)) + " " + what + " shown, " + held.dump() + " held. ";
    };
    if (MainScene::status < MainScene::hall) return wrong;
    house.runOnServer([&](LocalServer& server) {
        const Json& account = server.account(PD::user.accid);
        compare("coins", PD::user.coin, account["wallet"]["gold"]);
        compare("diamonds", PD::user.diamond, account["wallet"]["diamonds"]);
        for (const auto& [what, shown, id] : {std::tuple{"revive cards", PD::packet.reviveCard, TM::ID_REVIVECARD},
                                              {"tickets", PD::packet.ticket, TM::ID_TICKET},
                                              {"bugles", PD::packet.bugle, TM::ID_CHATLABA},
                                              {"stepping stones", PD::packet.stepstone, TM::ID_STEPSTONE},
                                              {"waking stones", PD::packet.awaken, TM::ID_AWAKEN}})
            compare(what, shown, account["bag"][std::to_string(id)]);
        Json bag = account["bag"];
        constexpr int64_t kSweep = 2;   // seconds that the bag may still show what is over
        std::set<std::string> leaving;  // nobody can tell their counts
        for (const Json& lent : account["timedItems"]) {
            const int64_t left = lent["limit"].integer() - PD::getServerTime_Sec();
            if (left > 0) bag.addTo(lent["id"].text(), lent["num"].integer());
            else if (left >= -kSweep) leaving.insert(lent["id"].text());
        }
        for (const std::string& id : leaving) bag.erase(id);
        for (const auto& [id, held] : bag.members())
            compare(("of item " + id).c_str(), double(BD::GetBackpackCountByItemId(std::stoll(id))), held);
        const int64_t free = PD::secondsUntil(PD::user.vipEndTime), held = vipSeconds(account, server.now());
        if (std::abs(free - held) > kRequestTimeoutSeconds) compare("seconds without adverts", double(free), held);
    });
    return wrong;
}

void showRoot(App& house) {
    auto scene = make<Node>();
    scene->setName("Scene");
    scene->setAnchor({0, 0});
    scene->setSize(Stage::size());
    auto root = make<MainScene>();
    root->setSize(Stage::size());
    scene->addChild(root);
    auto wayOut = std::make_shared<KeyNavigation>();
    if (house.phone().options().platform != Platform::ios)
        scene->onKey([wayOut](int key, bool down) { wayOut->handleKey(key, down); });
    Events::listen(scene, "APP_ENTER_FOREGROUND_EVENT", [wayOut](const Event&) { wayOut->resetKeys(); });
    house.phone().closeTop = [wayOut] { return wayOut->tapFoundButton(); };
    Stage::run(scene);
}
}  // namespace

void startGame(App& house) {
    startAfresh();
    SET::SHOW_LOG = !house.engine().options().headless;  // there a script's own lines are what one wants to read
    GD::load();
    ReqMg::load();
    const App::Address server = house.address();
    SET::useServer(house.phone().options().server, server.host, server.game, server.chat);
    SET::testUserData = ownAccount();
    SET::loadLocal(Files::writablePath() + kLocalSettings);
    checkNames("screens", Panels::names());
    checkNames("services", MainAssist::Service::names());
    bindNativeBridge();
    reportFailures();
    house.game.state = [] { return std::string(MainScene::stateName(MainScene::status)); };
    house.game.openPanel = [](const std::string& panel, const std::string& para) {
        return Panels::open(panel, Json::parse(para)) != nullptr;
    };
    house.game.check = [&house] { return wrongSums(house); };
    Layouts::strict = shell().platform() == Platform::windows;
    showRoot(house);
    house.engine().tick(1);
}
