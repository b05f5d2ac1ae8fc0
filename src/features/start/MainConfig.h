#pragma once
// Updates the game's resource packs, once before the login. The server's ini file contains the number of the newest
// pack. The game downloads each missing zip and unpacks it into a folder that comes first in the search paths. So a
// pack can bring new layouts, pictures or tables without a new program. The file names contain version, phone,
// environment and number: 203_android_online_1.zip.

#include <string>

namespace MainConfig {
inline bool userReleaseLink = false;  // whether this is the release environment, as the release check says
inline bool IsHideLogo = false;       // this sales channel shows no logo

struct Pack {
    std::string name = "gamezip";
    bool open = true;      // whether it is updated at all
    bool windows = false;  // also on the desktop platform
    bool againDL = true;   // whether a failed download is repeated until it succeeds
};
inline Pack gamezip;

// Progress of an update: it installs the packs up to `numberMax`, and now `numberCur`. That is zip `oneCountCur` of
// `oneCount`.
struct Update {
    int numberMax = 0, numberCur = 0, oneCount = 0, oneCountCur = 0;
    int failures = 0;  // in a row
};
inline Update dlVer;

// Events of the update. If it ends without a new pack, it dispatches downloadNoticeFail, even if there was nothing to
// do.
inline const std::string downloadNoticeFail = "downloadNoticeFail", downloadNoticeSuccess = "downloadNoticeSuccess",
                         downloadNoticeProcess = "downloadNoticeProcess", downloadNoticeNext = "downloadNoticeNext";

void addZipPath(const Pack& pack);
void downloadIni(const Pack& pack);
void onNativePack(int key, const std::string& value);

int getNumber();  // number of the installed pack
bool setNumber(int number);

std::string getFolderName(const std::string& pack = gamezip.name);  // gamezip_203_online
std::string getIniName();                                           // 203_android_online.ini
std::string getZipName(int number);                                 // 203_android_online_5.zip
}  // namespace MainConfig
