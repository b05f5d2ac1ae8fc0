/*
 * Brings a resource pack up to date, one numbered zip at a time. `downloadIni` fetches a small
 * file with the newest version, and `compareVersions` works out which zips are needed. The native
 * side downloads each zip and reports to `onNativePack`; after unpacking, `onUnpacked` stores the
 * number and starts the next one. All steps share `currentPack` and `MainConfig::dlVer`, so only
 * one pack can be under way at a time. Listeners learn the outcome from events.
 */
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
                 kMaxRetrySeconds = 30;              // the delay between two attempts doubles each time
constexpr const char* kPreferredFolder = "no_etc2";  // of a pack: its pictures replace others of the same name
constexpr int kToastAfterFailures = 3;               // failures in a row before the player is told
constexpr double kToastSeconds = 3600;

enum Status : int { done, failed, running };

// Set by `downloadIni`. Folder and address are derived from it at each step, so it must stay the
// same until the update ends.
MainConfig::Pack currentPack;

std::string environment() { return MainConfig::userReleaseLink ? "online" : "test"; }
std::string folder() { return Files::writablePath() + MainConfig::getFolderName(currentPack.name) + "/"; }
std::string address(const std::string& file) { return SET::host + "/packs/" + currentPack.name + "/" + file; }
// Version 1.2 on Android in the test environment gives "1.2_android_test", and its third zip is
// "1.2_android_test_3.zip". Platforms other than iOS use the Android files.
std::string fileNamePrefix() {
    const std::string kind = shell().platform() == Platform::ios ? "ios" : "android";
    return MainConfig::gameVersion + "_" + kind + "_" + environment();
}

// Only starts the download. Progress and result arrive later in `onNativePack`.
void downloadZip() {
    const std::string zip = MainConfig::getZipName(MainConfig::dlVer.numberCur);
    native().call(NativeCommand::downloadFile,
                  Json{{"downloadPath", address(zip)}, {"savePath", folder() + zip}, {"identifier", zip}}.dump());
}

// After a failure, shows a toast that stays until the next failure or success.
void updateFailureToast(bool failed) {
    Node* welcome = MainScene::panel(MainScene::welcome);
    if (!welcome) return;
    // Removed in every case, so that a new failure replaces the toast instead of adding a second
    // one.
    if (Node* oldToast = welcome->child("TipPanel")) oldToast->remove();
    if (!failed) return;
    // If the player has entered the address of another computer, the toast shows it, so that a mistake is visible.
    const std::string server = SET::host.substr(SET::host.find("//") + 2);
    const std::string shownServer = server.starts_with("127.") ? "" : " " + server;
    TipMg::showTip(AM::formatText(LG::loginTip::noServer, {shownServer}),
                   {.node = welcome, .delaytime = kToastSeconds});
}

// `received`: the file has arrived but can't be written or unpacked, so the server isn't to blame.
void retryOrFail(const std::string& file, bool received, std::function<void()> download) {
    // A pack without `againDL` gives up at the first failure, and listeners are told at once.
    if (!currentPack.againDL) {
        Log::info(file + " 下载失败");
        return Events::dispatch(MainConfig::downloadNoticeFail);
    }
    Log::info(file + " 下载失败，准备重新下载");
    // From 0 failures, the waits are 1, 2, 4, 8 and 16 seconds, then 30 each time. The counter
    // rises here, so the check below already includes this failure: the third in a row brings the
    // toast.
    Schedule::after(std::min(std::ldexp(kMinRetrySeconds, MainConfig::dlVer.failures++), kMaxRetrySeconds),
                    std::move(download));
    updateFailureToast(!received && MainConfig::dlVer.failures >= kToastAfterFailures);
}

void onIniFailed(bool received) {
    retryOrFail(MainConfig::getIniName(), received, [] { MainConfig::downloadIni(currentPack); });
}

void downloadNextZip() {
    Events::dispatch(MainConfig::downloadNoticeNext);
    downloadZip();
}

void compareVersions() {
    const std::string ini = MainConfig::getIniName();
    // A missing or unreadable file becomes an empty text, which yields `kNoVersion` below.
    const Json info = Json::parse(Files::read(folder() + ini).value_or(""));
    constexpr int kNoVersion = -1;
    const int newest = int(info["version"].integer(kNoVersion)), installed = MainConfig::getNumber();
    if (newest == kNoVersion) return onIniFailed(false);  // some other kind of server has answered
    Log::info(ini + " 下载成功");
    updateFailureToast(false);
    // The failure event also ends an update that has nothing to load.
    if (newest <= installed) {
        Log::info("客户端版本号 >= 服务器版本号，不需要下载 version = " + std::to_string(newest));
        return Events::dispatch(MainConfig::downloadNoticeFail);
    }
    // With 3 installed and 5 as the newest, zips 4 and 5 are loaded in turn: `numberCur` starts at
    // 4 and `oneCount` is 2.
    MainConfig::dlVer = {
        .numberMax = newest, .numberCur = installed + 1, .oneCount = newest - installed, .oneCountCur = 1};
    downloadNextZip();
}

void onUnpacked(const std::string& zip, bool unpacked) {
    MainConfig::Update& update = MainConfig::dlVer;
    // Deleted even if unpacking failed, since the retry downloads the zip again.
    Files::removeFile(folder() + zip);
    Log::info(zip + (unpacked ? " 解压成功" : " 解压失败"));
    if (!unpacked) return retryOrFail(zip, true, downloadZip);
    update.failures = 0;
    // Stored after each zip, not at the end, so an interrupted update continues with the next
    // missing one.
    MainConfig::setNumber(update.numberCur);
    if (update.numberCur >= update.numberMax) {
        MainConfig::addZipPath(currentPack);  // forgets old lookups, because the pack may contain these files
        return Events::dispatch(MainConfig::downloadNoticeSuccess);
    }
    ++update.numberCur;
    ++update.oneCountCur;
    downloadNextZip();
}

// Unpacks in another thread. Headless, it unpacks at once, so that each run gives the same result.
void unpack() {
    // Names and folder are copied before the work starts, so the other thread doesn't read the
    // shared state. The result goes back through the loop, because `onUnpacked` changes that state
    // and dispatches events.
    auto work = [zip = MainConfig::getZipName(MainConfig::dlVer.numberCur), targetFolder = folder()] {
        const bool done = native().unzip(targetFolder + zip, targetFolder);
        Loop::post([zip, done] { onUnpacked(zip, done); });
    };
    if (Engine::instance()->options().headless) work();
    else Workers::run(std::move(work));
}
}  // namespace

namespace MainConfig {
std::string getFolderName(const std::string& pack) { return pack + "_" + gameVersion + "_" + environment(); }
std::string getIniName() { return fileNamePrefix() + ".ini"; }
std::string getZipName(int number) { return fileNamePrefix() + "_" + std::to_string(number) + ".zip"; }

// The folder name is the key, so each game version and environment counts its zips separately.
int getNumber() { return int(Storage::integer(getFolderName())); }
bool setNumber(int number) { return Storage::setInteger(getFolderName(), number); }

void addZipPath(const Pack& pack) {
    const std::string path = Files::writablePath() + getFolderName(pack.name) + "/";
    Files::makeFolder(path);
    Files::addSearchPath(path, true);
    Files::addSearchPath(path + kPreferredFolder, true);
}

void downloadIni(const Pack& pack) {
    currentPack = pack;
    const bool desktop = shell().platform() == Platform::windows;
    // Closed packs, and on Windows those not meant for it, end here without any download.
    if (!pack.open || (desktop && !pack.windows)) return Events::dispatch(downloadNoticeFail);
    AM::dlRes(address(getIniName()), getIniName(), folder(), compareVersions, onIniFailed);
}

void onNativePack(int key, const std::string& value) {
    if (key != NativeCommand::downloadFileInfo) return;
    const Json notice = Json::parse(value);
    // A notice without a readable status counts as a failure, so the update retries or ends
    // instead of waiting forever.
    const int64_t status = notice["status"].integer(failed);
    if (status != failed) updateFailureToast(false);
    switch (status) {
        case done:
            return unpack();
        case running:
            return Events::dispatch(downloadNoticeProcess, value);
        default:
            // At 100 percent the zip had arrived in full, so the server isn't blamed in a toast.
            return retryOrFail(getZipName(dlVer.numberCur), notice["percent"].integer() == 100, downloadZip);
    }
}
}  // namespace MainConfig
