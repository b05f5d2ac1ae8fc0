#include "src/features/start/MainConfig.h"

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/Engine.h"
#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "engine/scene/Events.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Schedule.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/io/Download.h"
#include "src/base/settings/Setting.h"
#include "src/base/settings/Version.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/TipPanel.h"

namespace {
constexpr double kMinRetrySeconds = 1,
                 kMaxRetrySeconds = 30;          // between two tries, each twice as long as the one before
constexpr const char* kFirstFolder = "no_etc2";  // of a pack: its pictures go before the others
constexpr int kToastAfterFailures = 3;           // failures one after the other, from which on the player hears of them
constexpr double kToastSeconds = 3600;

enum Status : int { done, failed, running };

MainConfig::Pack current;

std::string environment() { return MainConfig::userReleaseLink ? "online" : "test"; }
std::string folder() { return Files::writablePath() + MainConfig::getFolderName(current.name) + "/"; }
std::string address(const std::string& file) { return SET::host + "/packs/" + current.name + "/" + file; }
std::string stem() {
    const std::string kind = shell().platform() == Platform::ios ? "ios" : "android";
    return MainConfig::gameVersion + "_" + kind + "_" + environment();
}

void downloadZip() {
    const std::string zip = MainConfig::getZipName(MainConfig::dlVer.numberCur);
    native().call(NativeCommand::downloadFile,
                  Json{{"downloadPath", address(zip)}, {"savePath", folder() + zip}, {"identifier", zip}}.dump());
}

// One toast, from a failure until the next one or until something has come.
void updateFailureToast(bool failed) {
    Node* welcome = MainScene::panel(MainScene::welcome);
    if (!welcome) return;
    if (Node* before = welcome->child("TipPanel")) before->remove();
    if (!failed) return;
    // That of another machine was typed by somebody, who can see here what is wrong with it.
    const std::string server = SET::host.substr(SET::host.find("//") + 2);
    const std::string which = server.starts_with("127.") ? "" : " " + server;
    TipMg::showTip(AM::formatText(LG::loginTip::noServer, {which}), {.node = welcome, .delaytime = kToastSeconds});
}

// `came`: the server is there; only what it sent cannot be written or unpacked.
void tryAgain(const std::string& what, bool came, std::function<void()> download) {
    if (!current.againDL) {
        Log::info(what + " 下载失败");
        return Events::dispatch(MainConfig::downloadNoticeFail);
    }
    Log::info(what + " 下载失败，准备重新下载");
    Schedule::after(std::min(std::ldexp(kMinRetrySeconds, MainConfig::dlVer.failures++), kMaxRetrySeconds),
                    std::move(download));
    updateFailureToast(!came && MainConfig::dlVer.failures >= kToastAfterFailures);
}

void onIniFailed(bool came) {
    tryAgain(MainConfig::getIniName(), came, [] { MainConfig::downloadIni(current); });
}

void nextZip() {
    Events::dispatch(MainConfig::downloadNoticeNext);
    downloadZip();
}

void compareVersions() {
    const std::string ini = MainConfig::getIniName();
    const Json about = Json::parse(Files::read(folder() + ini).value_or(""));
    constexpr int kNone = -1;
    const int newest = int(about["version"].integer(kNone)), installed = MainConfig::getNumber();
    if (newest == kNone) return onIniFailed(false);  // another server
    Log::info(ini + " 下载成功");
    updateFailureToast(false);
    if (newest <= installed) {
        Log::info("客户端版本号 >= 服务器版本号，不需要下载 version = " + std::to_string(newest));
        return Events::dispatch(MainConfig::downloadNoticeFail);
    }
    MainConfig::dlVer = {
        .numberMax = newest, .numberCur = installed + 1, .oneCount = newest - installed, .oneCountCur = 1};
    nextZip();
}

void onUnpacked(const std::string& zip, bool unpacked) {
    MainConfig::Update& update = MainConfig::dlVer;
    Files::removeFile(folder() + zip);
    Log::info(zip + (unpacked ? " 解压成功" : " 解压失败"));
    if (!unpacked) return tryAgain(zip, true, downloadZip);
    update.failures = 0;
    MainConfig::setNumber(update.numberCur);
    if (update.numberCur >= update.numberMax) {
        MainConfig::addZipPath(current);  // what was looked up before may have a new file now
        return Events::dispatch(MainConfig::downloadNoticeSuccess);
    }
    ++update.numberCur;
    ++update.oneCountCur;
    nextZip();
}

// Beside the game; headless, all happens in the game's own time.
void unpack() {
    auto work = [zip = MainConfig::getZipName(MainConfig::dlVer.numberCur), to = folder()] {
        const bool done = native().unzip(to + zip, to);
        Loop::post([zip, done] { onUnpacked(zip, done); });
    };
    if (Engine::instance()->options().headless) work();
    else Workers::run(std::move(work));
}
}  // namespace

namespace MainConfig {
std::string getFolderName(const std::string& pack) { return pack + "_" + gameVersion + "_" + environment(); }
std::string getIniName() { return stem() + ".ini"; }
std::string getZipName(int number) { return stem() + "_" + std::to_string(number) + ".zip"; }

int getNumber() { return int(Storage::integer(getFolderName())); }
bool setNumber(int number) { return Storage::setInteger(getFolderName(), number); }

void addZipPath(const Pack& pack) {
    const std::string path = Files::writablePath() + getFolderName(pack.name) + "/";
    Files::makeFolder(path);
    Files::addSearchPath(path, true);
    Files::addSearchPath(path + kFirstFolder, true);
}

void downloadIni(const Pack& pack) {
    current = pack;
    const bool desktop = shell().platform() == Platform::windows;
    if (!pack.open || (desktop && !pack.windows)) return Events::dispatch(downloadNoticeFail);
    AM::dlRes(address(getIniName()), getIniName(), folder(), compareVersions, onIniFailed);
}

void onNativePack(int key, const std::string& value) {
    if (key != NativeCommand::downloadFileInfo) return;
    const Json notice = Json::parse(value);
    const int64_t status = notice["status"].integer(failed);
    if (status != failed) updateFailureToast(false);
    switch (status) {
        case done:
            return unpack();
        case running:
            return Events::dispatch(downloadNoticeProcess, value);
        default:
            return tryAgain(getZipName(dlVer.numberCur), notice["percent"].integer() == 100, downloadZip);
    }
}
}  // namespace MainConfig
