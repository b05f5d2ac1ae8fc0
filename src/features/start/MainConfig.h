#pragma once
// The hot update of the client's resource packs, which runs once before the login. The server's ini file tells the newest
// pack number; the numbered zips that are missing here are fetched one by one and unpacked into a folder that stands first
// in the search paths: so a pack brings new layouts, pictures or tables without a new program. Their names are version,
// phone, environment and number: 203_android_online_1.zip.

#include <string>

namespace MainConfig {
inline bool userReleaseLink = false;  // the release environment, from the release check
inline bool IsHideLogo = false;       // this sales channel shows no logo

struct Pack {
    std::string name = "gamezip";
    bool open = true;      // it is updated at all
    bool windows = false;  // also on the desktop kind
    bool againDL = true;   // a failed download is repeated until it succeeds
};
inline Pack gamezip;

// The update as it goes: from `numberCur` to `numberMax`, the `oneCountCur`th of `oneCount` zips.
struct Update {
    int numberMax = 0, numberCur = 0, oneCount = 0, oneCountCur = 0;
    int failures = 0;  // one after the other
};
inline Update dlVer;

// What it tells on the event bus. The end without a new pack is a "fail", also when there was nothing to do.
inline const std::string downloadNoticeFail = "downloadNoticeFail", downloadNoticeSuccess = "downloadNoticeSuccess",
                         downloadNoticeProcess = "downloadNoticeProcess", downloadNoticeNext = "downloadNoticeNext";

void addZipPath(const Pack& pack);
void downloadIni(const Pack& pack);
void onNativePack(int key, const std::string& value);

int getNumber();  // the installed pack
bool setNumber(int number);

std::string getFolderName(const std::string& pack = gamezip.name);  // gamezip_203_online
std::string getIniName();                                           // 203_android_online.ini
std::string getZipName(int number);                                 // 203_android_online_5.zip
}  // namespace MainConfig
