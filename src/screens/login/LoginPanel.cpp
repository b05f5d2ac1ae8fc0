/*
 * Takes the player from the start screen to the game in a chain of steps: settings from the phone,
 * the user's record, two configurations, the gateway's addresses, and the connections to the game
 * and chat servers. `wait_` names the current step, and the main reply handlers drop replies that
 * belong to another one. Each step goes through `waitFor`, which shows the status and restarts the
 * timeout; failures lead to `offerRetry`, which repeats a chosen step. Between the user's record
 * and the configurations, control passes through `PD::applyLogin`, which comes back by the part
 * registered here.
 */
#include "src/screens/login/LoginPanel.h"

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Download.h"
#include "src/base/io/FightLog.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/settings/Version.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/start/MainConfig.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/AgePanel.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/LoadPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/CloudConfig.h"
#include "src/parts/requests/FightConfig.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Reports.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/player/Login.h"
#include "src/player/User.h"
#include "src/screens/login/FoodBar.h"
#include "src/screens/login/PhoneSettings.h"
#include "src/screens/login/Texts.h"
#include "src/screens/samples/TestLog.h"

namespace {
constexpr double kStartDelay = 0.1, kDesktopUserDelay = 0.2, kLogoutDelay = 3;
constexpr int kNoAnswer = -1;  // the phone's error code if the server could not be reached
constexpr double kBarSeconds = 0.3;
// Indexed by the number of the `Wait` value, so a new value needs an entry at the same position.
constexpr int kWaitPercent[] = {0, 15, 40, 60, 75, 95};  // progress of the bar for each value of `Wait`
constexpr int kPage = 1000009;
constexpr int kGiftBanner = 10001, kOnlineBanner = 10002;
constexpr const char* kSheetHolder = "foreverImageNode";

MainScene::StatePanel login(MainScene::login, [] {
    MainAssist::loginSpine();
    return Ref<Node>(make<LoginPanel>());
});

// PD::applyLogin calls this when it reaches "requestConfig" in its list (player/Login.cpp).
PD::LoginPart config("requestConfig", [](const Json&) {
    // The panel may be gone by now. The visit is reported even then.
    if (LoginPanel* panel = LoginPanel::current()) panel->requestConfig();
    Machine::uploadDot(GPD::ID(1000011), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
});

// The phone lets the player choose an account, and then asks the game to log in again.
void logOut() { Machine::requestMsg("logout", {}, {}, {.withAnimi = false}); }

void removeBanners() {
    // Several banners may carry the same number, so each number is looked up until no child is
    // left.
    for (int banner : {kGiftBanner, kOnlineBanner}) {
        while (Node* shownBanner = MainScene::root()->child(banner)) shownBanner->remove();
    }
}

// These dialogs are about the last login, but their answers would change the new one.
void removeDialogs() {
    for (const char* name : {"DialogPanel", "GroupTipPanel"})
        while (Node* dialog = MainScene::root()->child(name)) dialog->remove();
}

// The gateways lie in three pairs, each with the ordinary address first and the release link
// second. From server version 171 on, the last pair wins whatever `gameVersionNew` says: with a
// release link that is index 2 * 2 + 1 = 5. An older version without both flags gets index 0.
const std::string& gatewayUrl() {
    constexpr int kNewestGateway = 171;
    size_t pair = MainConfig::gameVersionNew ? 1 : 0;
    if (MainConfig::gameVersionServer >= kNewestGateway) pair = 2;
    return SET::gateway[pair * 2 + (PM.userReleaseLink ? 1 : 0)];
}

// Codes 1 and 2 have their own texts. Otherwise a status is appended if there is one, and a reply
// with neither, such as an empty one, gets the general text.
std::string gatewayError(const Json& reply) {
    if (reply["code"].integer() == 1) return LG::loginTip::fwqycSB;
    if (reply["code"].integer() == 2) return LG::loginTip::fwqycLJFM;
    if (reply.has("status")) return LG::loginTip::fwqycCWM + reply["status"].text();
    return LG::loginTip::fwqyc;
}

ServerPort portOf(const Json& server) { return {server["ip"].text(), int(server["port"].integer())}; }

void reportServer(AM::ConnectReport report, const ServerPort& server, const std::string& gateway) {
    AM::reportConnectSocketInfo(report, {{"ip", server.ip}, {"port", server.port}, {"gateway", gateway}}, false);
}
}  // namespace

// Gives null if the login state has no panel at the moment, so callers must test the result.
LoginPanel* LoginPanel::current() { return dynamic_cast<LoginPanel*>(MainScene::panel(MainScene::login)); }

// The listeners are added before `showLogin`, because that may start the first request at once.
void LoginPanel::onEnter() {
    readTestAccount();
    listen(TM::UPDATE_USERINFO, [this](const Event& reply) { onUser(reply.value.text()); });
    listen(TM::UPDATE_ResetconnectGame, [this] {
        if (wait_ == Wait::gateway) return;  // both connections may ask for it at the same time
        AM::reportConnectSocketInfo(AM::ConnectReport::noAddress,
                                    {{"userReleaseLink", PM.userReleaseLink}, {"status", "end"}});
        connectGame();
    });
    // Raising `tries_` first makes the requests still under way outdated before the old account's
    // data is cleared. The layout is already loaded, so only the requests start over.
    listen(TM::LOGIN_AGAIN, [this] {
        ++tries_;
        initLogin();
        requestLogin();
    });
    initLogin();
    showLogin();
}

// Removes everything that belongs to the last account.
void LoginPanel::initLogin() {
    removeDialogs();  // before the connections are closed, because one of the dialogs would open them again
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    PM.init();
    PD::init();
    PMG::init();
    ModuleMgr::init();
    AM::clearTestLog();
    Machine::uploadDot(GPD::ID(kPage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
    removeBanners();
}

void LoginPanel::showLogin() {
    load("login/login.csb");
    setVisible("bg/logo", !MainConfig::IsHideLogo);
    AM::setSizeRefresh(node("imgbg"), 4);
    AM::addSpine(node("node_ani"), "spine/login/login", {.pos = Vec2{}});
    AM::addAgePanel(this);
    // The holder hangs on the root and outlives this panel. It marks that the sheets were dealt
    // with before, so a later login goes straight to the request.
    if (MainScene::root()->child(kSheetHolder)) return requestLogin();
    Node* holder = MainScene::root()->add<Node>();
    holder->setName(kSheetHolder);
    holder->setVisible(false);
    loadForeverImage(0);
}

// Loads one sheet per tick, so that the screen keeps moving. The sheets stay in memory for the whole run.
void LoginPanel::loadForeverImage(size_t from) {
    // The end of the list leads on to the login. A sheet without a .plist file is skipped, so it
    // can't stop the chain.
    if (from >= SET::loadForeverImage.size()) return requestLogin();
    const std::string& sheet = SET::loadForeverImage[from];
    AM::printLog("load image " + sheet);
    if (Pictures::exists(sheet + ".plist")) Pictures::loadSheet(sheet);
    after(0, [this, from] { loadForeverImage(from + 1); });
}

// --- The account

void LoginPanel::requestLogin() {
    // Passing this same method as the retry step means that a timeout repeats the request from
    // here.
    waitFor(Wait::release, LG::loginStatus::account, &LoginPanel::requestLogin);
    // A second call within the delay replaces the first, so only one check is sent.
    cancel(startTimer_);
    startTimer_ = after(kStartDelay, [this] { checkIsRelease(); });
}

void LoginPanel::checkIsRelease() {
    AM::getCloudControlSwitchData();
    AM::getTrackAuthorizedStatus();
    Machine::requestMsg("checkIsRelease", {}, unlessRestarted([this](const Reply& release) { onRelease(release); }),
                        {.withAnimi = false});
}

void LoginPanel::onRelease(const Reply& release) {
    // A reply that comes after the login has moved on would set it back to an earlier step.
    if (wait_ != Wait::release) return;
    PD::setPublicParam(native().reSaveJsonData(release.text));
    const Json& settings = release.json;
    PD::setAppcqid(settings["appcqid"].text());
    // The test account takes precedence over the phone's account. If both are empty, the settings
    // below are still applied, and the login then waits for an account.
    const std::string accid = usesTestAccount() ? SET::testUserData.accid : settings["ttaccid"].text();
    if (usesTestAccount()) AM::getBigFightBasicConfData();
    if (!accid.empty()) PD::setAccid(accid);
    applyPhoneSettings(settings);
    AM::getBigFightBasicConfData();
    applySalesChannel(settings);
    AM::regCommonFunc();
    if (accid.empty()) return waitForAccount();
    PD::isVisitor = settings["isVisitor"].flag();
    AM::setNewAI();
    FightLog::recordFilePath(isDesktop() ? Files::writablePath() + "logs/" : settings["externalFilesDirectory"].text());
    // Must come before the request, since `onUser` accepts a record only in this step. A retry
    // goes back to `requestLogin`, so the phone's settings are read again as well.
    waitFor(Wait::user, LG::loginStatus::player, &LoginPanel::requestLogin);
    if (isDesktop()) after(kDesktopUserDelay, unlessRestarted([this] { requestUser(); }));
    else requestUser();
}

// The phone sends a notice when the player has logged in.
void LoginPanel::waitForAccount() {
    Log::info("accid为空");
    // No retry step means no timeout: the player may take as long as he likes.
    waitFor(Wait::nothing, LG::loginStatus::nobody, nullptr);
    onClick(logOut);
    // Must follow `waitFor`, which turns touches off. Without it, the tap that opens the choice of
    // accounts would not arrive.
    setTouchEnabled(true);
    // Elsewhere the choice of accounts waits for a tap. On iOS it is asked for at once.
    if (shell().platform() != Platform::ios) return;
    TipMg::showTip(LG::loginStatus::noAccid);
    logOut();
}

// The reply isn't handled here but sent out as an event, which the listener from `onEnter` passes
// to `onUser`.
void LoginPanel::requestUser() {
    Machine::requestMsg("userInfo", {},
                        unlessRestarted([](const Reply& reply) { Events::dispatch(TM::UPDATE_USERINFO, reply.text); }),
                        {.withAnimi = false});
}

void LoginPanel::onUser(const std::string& text) {
    if (wait_ != Wait::user) return;
    const Reply reply(text);
    // A reply without a code counts as no answer, just like the phone's own -1.
    const int64_t code = reply["code"].integer(kNoAnswer);
    if (code == 0 && reply.data().size() > 0) return PD::applyLogin(reply.data());
    // Success with empty data is treated like a missing answer: trying again may help. Any other
    // code is a decision about the account, which a retry wouldn't change.
    if (code == 0 || code == kNoAnswer) return offerRetry(reply["message"].text(), &LoginPanel::requestLogin);
    onAccountRefused(reply.message());
}

// The server refuses this account. The player may choose another one.
void LoginPanel::onAccountRefused(const std::string& message) {
    // Stays off until `connectGame` turns it on again, so a refused account doesn't count as one
    // to be reconnected.
    PM.autoConnect = false;
    SocketClient::disConnect();
    SocketChatClient::disConnect();
    waitFor(Wait::nothing, LG::loginStatus::refused, nullptr);
    showConfirmation(message, [this] {
        // The earlier `waitFor` had no timeout. This one has, so the player is offered a new login
        // if the logout leads to nothing.
        waitFor(Wait::nothing, LG::loginStatus::logout, &LoginPanel::requestLogin);
        after(kLogoutDelay, unlessRestarted(logOut));
    });
}

// --- The servers

void LoginPanel::requestConfig() {
    if (!PM.fight["fight_aiData_dj_old"].empty()) return connectGame();  // loaded by an earlier login
    waitFor(Wait::config, LG::loginStatus::config, &LoginPanel::requestConfig);
    AM::reqAiConfig(
        unlessRestarted([this] { requestMeleeConfig(); }),
        unlessRestarted([this](const std::string& reason) { offerRetry(reason, &LoginPanel::requestConfig); }));
}

void LoginPanel::requestMeleeConfig() {
    waitFor(Wait::config, LG::loginStatus::config, &LoginPanel::requestMeleeConfig);
    AM::reqBigFight_config(
        "", unlessRestarted([this] { connectGame(); }),
        unlessRestarted([this](const std::string& reason) { offerRetry(reason, &LoginPanel::requestMeleeConfig); }));
}

// Reached after the configurations, on a request to reset the connection, and on a retry. It asks
// for the addresses each time instead of using the stored ones.
void LoginPanel::connectGame() {
    PM.autoConnect = true;
    waitFor(Wait::gateway, LG::loginStatus::gateway, &LoginPanel::connectGame);
    const std::string url = gatewayUrl();
    Log::info("serverUrl = " + url);
    AM::requestHttp(url, unlessRestarted([this, url](const std::string& text) { onServers(url, text); }), "POST",
                    "accid=" + PD::user.accid + "&publicParams=" + PD::publicParam);
}

void LoginPanel::onServers(const std::string& url, const std::string& text) {
    if (wait_ != Wait::gateway) return;
    const Json reply = Json::parse(text);
    AM::printLog(reply, "gateway");
    // The chat server's address lies inside the game server's data. Both must be known, because
    // one without the other leads to a retry and nothing is stored.
    const ServerPort game = portOf(reply["data"]), chat = portOf(reply["data"]["chat"]);
    const bool areServersKnown = reply["code"].integer(kNoAnswer) == 0 && game.isKnown() && chat.isKnown();
    if (!areServersKnown) return offerRetry(gatewayError(reply), &LoginPanel::connectGame);
    PM.serverPort = game;
    PM.serverPortChat = chat;
    reportServer(AM::ConnectReport::game, game, url);
    reportServer(AM::ConnectReport::chat, chat, url);
    // Sets the step and its timeout before the connections are opened, so that both are in place
    // however soon a server reacts.
    waitForServers();
    SocketClient::connect();
    SocketChatClient::connect();
}

// This timeout is for a server that accepts the connection but doesn't answer. Other code retries a lost connection,
// and then asks the player.
void LoginPanel::waitForServers() {
    waitFor(Wait::servers, LG::loginStatus::servers, nullptr);
    // Set after `waitFor`, which cancels the old timer and, without a retry step, leaves
    // `timeoutTimer_` at 0. In the other order this timer would be lost.
    timeoutTimer_ = after(kReplyTimeoutSeconds, [this] {
        // Without a working game connection this timeout has nothing to judge, so it starts
        // afresh. With one, the server has been silent too long: both connections are closed
        // before the player is asked.
        if (!SocketClient::checkSocket()) return waitForServers();
        SocketClient::disConnect();
        SocketChatClient::disConnect();
        offerRetry("", &LoginPanel::connectGame);
    });
}

// --- Waiting and retries

void LoginPanel::waitFor(Wait what, const char* status, Step again) {
    wait_ = what;
    setTouchEnabled(false);
    if (::isValid(dialog_)) dialog_->remove();
    if (Text* line = maybe<Text>("status")) line->setText(status);
    showFoodProgress(maybe<Bar>("load2"), kWaitPercent[int(what)], kBarSeconds);
    // The old timer must go first, or it would later report a timeout for a step that is already
    // done.
    cancel(timeoutTimer_);
    timeoutTimer_ = again ? after(kReplyTimeoutSeconds, [this, again] { offerRetry("", again); }) : 0;
}

void LoginPanel::offerRetry(const std::string& reason, Step again) {
    showConfirmation(reason.empty() ? LG::loginTip::fwqyc : reason, [this, again] {
        ++tries_;  // replies to the earlier attempts are too late
        // The step calls `waitFor`, which removes the dialog. Running it a tick later keeps that
        // out of the dialog's own callback.
        after(0, [this, again] { (this->*again)(); });
    });
}

void LoginPanel::showConfirmation(const std::string& text, std::function<void()> confirmed) {
    // While the player reads the dialog, a timeout would replace it with another one.
    cancel(timeoutTimer_);
    LoadMg::removeLoad(true);  // it would cover the dialog
    if (::isValid(dialog_)) dialog_->remove();
    // The reference is weak because the dialog can disappear by other ways, such as
    // `removeDialogs`. That is why it is tested with `isValid` before each use.
    dialog_ = Weak<Node>(DialogMg::showDialog(
        text, {.showType = DialogMg::okOnly, .func = ifValid(this, confirmed), .isFailure = true}));
}
