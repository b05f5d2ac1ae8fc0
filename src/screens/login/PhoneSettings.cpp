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
    std::vector<std::string> parts = AM::splitStr(*text, "#");
    parts.resize(3);
    SET::testUserData.accid = parts[0];
    SET::testUserData.lt = parts[1];
    SET::testUserData.invitecode = parts[2];
}

void applyPhoneSettings(const Json& known) {
    PM.userReleaseLink = !known["isDebug"].flag();
    PM.gameLeftOrRight = int(known["gameLeftOrRight"].integer());
    PM.isPlayVibrate = known["isPlayVibrate"].flag();
    PM.isGameLength = known["isGameLength"].flag(PM.isGameLength);
    PM.isPlayMusic = known["isPlayMusic"].flag();
    native().call(NativeCommand::setMusic, asSwitch(PM.isPlayMusic));
    PM.isPlayEffect = known["isPlayEffect"].flag();
    native().call(NativeCommand::setEffect, asSwitch(PM.isPlayEffect));
    PM.redpacketFeedbackStatus = known["red_packet_feedback_status"].flag(PM.redpacketFeedbackStatus);
}

void applySalesChannel(const Json& known) {
    const std::string package = known["pkgname"].text();
    if (shell().platform() == Platform::ios) PM.phoneType = Parameters::package("ios");
    else if (Parameters::channel(package)) PM.phoneType = package;
    PM.basePackage = PM.isChannel("androidbase") || PM.isChannel("ios");
    PM.isColor = PM.isChannel("androidbase") || PM.isChannel("tiktok");
    PM.advOpen = true;
    if (PM.basePackage && !known["hideScreenRecord"].flag()) PM.lupingOpen = true;
}
