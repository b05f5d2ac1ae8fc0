/*
 * Copies fields of a reply into the global settings PM and tells the native side whether music and
 * effects are on. The test account is a separate path, which fills SET::testUserData from a local
 * file and does nothing unless the desktop runs in test mode.
 */
#include "src/screens/login/PhoneSettings.h"

#include "engine/io/Files.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Text.h"

namespace {
constexpr const char* kTestAccount = "test_accid.txt";

const char* asSwitch(bool on) { return on ? "1" : "0"; }
}  // namespace

bool isDesktop() { return shell().platform() == Platform::windows; }
bool usesTestAccount() { return isDesktop() && SET::testUserData.isTest; }

void readTestAccount() {
    if (!usesTestAccount()) return;
    auto text = Files::read(kTestAccount);
    if (!text) return;
    // The text holds accid, lt and invitecode in this order. The resize guarantees three parts, so
    // "a#b" gives an empty invitecode, and a fourth part is dropped.
    std::vector<std::string> parts = AM::splitStr(*text, "#");
    parts.resize(3);
    SET::testUserData.accid = parts[0];
    SET::testUserData.lt = parts[1];
    SET::testUserData.invitecode = parts[2];
}

void applyPhoneSettings(const Json& reply) {
    PM.userReleaseLink = !reply["isDebug"].flag();
    PM.gameLeftOrRight = int(reply["gameLeftOrRight"].integer());
    PM.isPlayVibrate = reply["isPlayVibrate"].flag();
    PM.isGameLength = reply["isGameLength"].flag(PM.isGameLength);
    PM.isPlayMusic = reply["isPlayMusic"].flag();
    native().call(NativeCommand::setMusic, asSwitch(PM.isPlayMusic));
    PM.isPlayEffect = reply["isPlayEffect"].flag();
    native().call(NativeCommand::setEffect, asSwitch(PM.isPlayEffect));
    PM.redpacketFeedbackStatus = reply["red_packet_feedback_status"].flag(PM.redpacketFeedbackStatus);
}

void applySalesChannel(const Json& reply) {
    const std::string package = reply["pkgname"].text();
    // On iOS the package name is ignored. Elsewhere, a package without a known channel leaves
    // phoneType as it was.
    if (shell().platform() == Platform::ios) PM.phoneType = Parameters::package("ios");
    else if (Parameters::channel(package)) PM.phoneType = package;
    PM.basePackage = PM.isChannel("androidbase") || PM.isChannel("ios");
    PM.isColor = PM.isChannel("androidbase") || PM.isChannel("tiktok");
    PM.advOpen = true;
    if (PM.basePackage && !reply["hideScreenRecord"].flag()) PM.lupingOpen = true;
}
