#pragma once
// SET: settings that developers change between builds. Secrets and the addresses of test servers belong in a local file
// (`loadLocal`), not here.

#include <string>
#include <vector>

namespace SET {
inline bool SHOW_LOG = true;          // prints the debug log
inline bool saveLogToFile = false;    // the native layer writes a log file
inline int saveLogSpecial = 0;        // 0: writes everything to it; otherwise only records with this number
inline bool openNetEndless = false;   // nothing reads it yet
inline bool delelopWithAd = true;     // false: shows no ads, and treats them as watched
inline bool checkChatVersion = true;  // checks whether a partner's game has private chat
inline bool newAiByPhp = true;        // the server decides who plays against the new computer players
inline bool configByPhp = true;       // debug links load the configuration of room matches from the server
inline constexpr int apptypeid = 100010;
inline std::string testLogCode = "3816";  // typed into the search for friends, it shows the log on the screen

struct Server {
    std::string ip;
    int port = 0;
};
// The servers for the desktop build. `serverSel` and `serverChatSel` choose one: 1 is the test server, 2 the release
// server.
inline std::vector<Server> server{{"127.0.0.1", 9801}, {"127.0.0.1", 9201}};
inline std::vector<Server> serverChat{{"127.0.0.1", 10001}, {"127.0.0.1", 10001}};
inline int serverSel = 1, serverChatSel = 1;

// The addresses at which the game asks for a game server. There are three pairs, each for test and release. The first
// is for older clients, the second for newer ones (`gameVersionNew`), the third for servers from version 171.
inline std::vector<std::string> gateway{
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer",    "https://127.0.0.1/ferrule/gateway/getGameServer",
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer170", "https://127.0.0.1/ferrule/gateway/getGameServer170",
    "http://127.0.0.1:9705/ferrule/gateway/getGameServer171", "https://127.0.0.1/ferrule/gateway/getGameServer193"};

// The host of links, pictures, maps and resource packs.
inline std::string host = "http://127.0.0.1:9705";
// The computer players' portraits on that host, without number and ".png". The 0 was added when the portraits changed,
// so that no game shows old ones from its cache.
inline std::string computerHeads = "/avatar/head_icon_0";

inline const std::vector<std::string> folders{"logs/", "chat/", "resource/"};  // created in the writable folder

// The desktop build's test account.
struct TestUser {
    bool isTest = true;
    std::string appver = "2.0.1", accid, lt, invitecode;
    std::string isEncrypt;  // a code that switches on the test server's debug mode
};
inline TestUser testUserData;

// Texture sheets to load for the whole run, for the hall, and for matches.
extern const std::vector<std::string> loadForeverImage, loadHallImage;
struct FightSheet {
    std::string sheet;
    std::vector<int> modes;  // fight modes that need the sheet; empty: all
};
extern const std::vector<FightSheet> loadFightImage;
std::vector<std::string> loadhd_element(int mapId);  // for a black-hole map; all of them if the map is unknown

// Reads the host, the test account and the server's version from a local file. Missing fields stay unchanged.
void loadLocal(const std::string& file);
// Points all addresses to one server. `webUrl` is for links and starts with http://.
void useServer(const std::string& webUrl, const std::string& ip, int gamePort, int chatPort);
}  // namespace SET
