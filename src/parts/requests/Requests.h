#pragma once
// Requests that several screens share: the start of a match, paged lists, the skin draw, the pet snake.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/requests/Loading.h"

class Node;
class Reply;

namespace TM {
inline constexpr const char* UPDATE_SOULSNAKE = "UPDATE_SOULSNAKE";  // the pet snake's data was loaded again
}

namespace AM {
// Sends a request that changes the account, such as a finished guide, and repeats it every few seconds until the server
// answers. This also continues after a new login of the same player.
// `answered` gets the first reply, or a failure if none comes, so that the player needn't wait. After a failure it gets
// only a successful reply, whatever screen is open by then: wrap it in `ifValid` if it uses a screen.
// `withAnimi` shows the link's loading overlay during the first try, if there is an `answered`. `ended` is called when
// the request won't be repeated any more.
void sendUntilAnswered(const std::string& link, const Json& params, std::function<void(const Reply&)> answered = {},
                       bool withAnimi = true, std::function<void()> ended = {});

// Sends the result of a match like `sendUntilAnswered`. If the game closes before the server has answered, the next login
// on this server sends the result again.
void sendResult(const std::string& link, const Json& params, std::function<void(const Reply&)> answered);
// The same for a result whose first report has already failed, which the player knows. `answered` gets only a successful
// reply.
void resendResult(const std::string& link, const Json& params, std::function<void(const Reply&)> answered);
// For a caller that reports the result itself: keeps it on the device until `removeResult`. Returns its number. A result
// with the same link and parameters is stored only once.
std::string storeResult(const std::string& link, const Json& params);
void removeResult(const std::string& number);

// Tell the server that a match of the endless or survival mode begins. `trial`: with the skin on trial. `callback` is
// called if the match may begin. Otherwise a toast tells the reason, and `failed` is called.
void endlessUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed = {});
void surviveUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed = {});

// Paged lists, see `loadPage`.
void getHappyCoinIncomeList(int curPage = 1, PageLoaded callback = {});
void getHappyCoinExpenditureList(int curPage = 1, PageLoaded callback = {});
void getHappyUndoneList(int curPage = 1, PageLoaded callback = {});
void getHappyDoneList(int curPage = 1, PageLoaded callback = {});

void getLimitedSkinLotteryData(std::function<void(bool loaded, const Json& dataOrCode)> callback = {});
void getSoulSnakeData(std::function<void()> callback = {});
void getSoulSnakeLevelAwardData(std::function<void()> callback = {});
void reqSkintipsInfo(std::function<void()> callback = {});  // the red dots of the skin house
void setGuideState(int type);                               // 1: team play, 2: the official account's red dot

// Asks which players are online, ten at a time. `update` gets the rows of each reply and returns whether they changed
// anything on the screen. If any did, `refresh` is called at the end.
struct OnlinePara {
    std::vector<std::string> ids;
    std::function<bool(const Json& list)> update;
    std::function<void()> refresh;
    std::function<void()> ended;  // called at the very end; then the next query may begin
    bool isBlackHole = false;     // to invite players to a room of the black hole mode
};
void checkUserOnlineState(OnlinePara para);

// Loads the season of the black hole mode. `callback` gets any reply, as long as `node` exists.
void reqDevourInfo(Node* node, std::function<void(const Reply&)> callback = {});
void checkHaveNewMail();  // dispatches UPDATE_MAIL_RED_POINT if there is new mail
}  // namespace AM
