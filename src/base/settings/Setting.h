#pragma once
// SET: what developers change between builds. Secrets and addresses of test environments stand in
// a local file, not here.

#include <string>
#include <vector>

namespace SET {
inline bool SHOW_LOG = true;          // debug lines are printed
inline bool saveLogToFile = false;    // the native file log records
inline int saveLogSpecial = 0;        // 0: every record; else only records marked with the number
inline bool openNetEndless = false;   // the endless button starts the online mode
inline bool delelopWithAd = true;     // false: ads answer at once that they were watched
inline bool checkChatVersion = true;  // private chat asks the partner's version once
inline bool newAiByPhp = true;        // the server chooses the computer players' version
inline bool configByPhp = true;       // match configuration from the server, on debug links
inline constexpr int apptypeid = 100010;
inline std::string testLogCode = "3816";  // searched for among friends, it opens the log on the screen

struct Server {
    std::string ip;
    int port = 0;
};
// The servers that the desktop build connects to: 1 test, 2 release.
inline std::vector<Server> server{{"127.0.0.1", 9801}, {"127.0.0.1", 9201}};
inline std::vector<Server> serverChat{{"127.0.0.1", 10001}, {"127.0.0.1", 10001}};
inline int serverSel = 1, serverChatSel = 1;

// Where game servers are asked for, in pairs of test and release: older clients, new-version clients, server version
// 171 and later.
inline std::vector<std::string> gateway{
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer",    "https://127.0.0.1/ferrule/gateway/getGameServer",
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer170", "https://127.0.0.1/ferrule/gateway/getGameServer170",
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer171", "https://127.0.0.1/ferrule/gateway/getGameServer193"};

// Host of links, pictures, maps and packs.
inline std::string host = "http://127.0.0.1:9705";
// There, before a number: portraits of the computer players. The 0 made new links of them when the portraits changed.
inline std::string computerHeads = "/avatar/head_icon_0";

inline const std::vector<std::string> folders{"logs/", "chat/", "resource/"};  // made below the writable path

// The desktop build's test account.
struct TestUser {
    bool isTest = true;
    std::string appver = "2.0.1", accid, lt, invitecode;
    std::string isEncrypt;  // the test server's debug switch code
};
inline TestUser testUserData;

// Sheets that stay loaded for the whole run, those of the hall, and those of a match (with the
// fight modes that need them).
extern const std::vector<std::string> loadForeverImage, loadHallImage;
struct FightSheet {
    std::string sheet;
    std::vector<int> modes;  // none: all
};
extern const std::vector<FightSheet> loadFightImage;
std::vector<std::string> loadhd_element(int mapId);  // the black-hole map's sheets; all of them for an unknown map

// Reads the local settings file: server addresses and the test account. Missing: the values above.
void loadLocal(const std::string& file);
// All addresses at one server; how the program points the game at its own servers. `web`: of its links, with http://.
void useServer(const std::string& web, const std::string& name, int gamePort, int chatPort);
}  // namespace SET
