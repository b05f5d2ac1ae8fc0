#pragma once
// Requests whose answers several screens share: the start of a match, paged lists, the skin draw, the pet snake.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/requests/Loading.h"

class Node;
class Reply;

namespace TM {
inline constexpr const char* UPDATE_SOULSNAKE = "UPDATE_SOULSNAKE";  // the pet's record has come afresh
}

namespace AM {
// What the game reports by itself, and what changes the account: asked again under its number, a few seconds apart, until
// somebody answers, over a new login of the same player, too. `answered` hears the first answer or silence, so that nobody
// waits; after that only an answer that went well, whatever stands on the screen by then (`alive` for what touches one).
// `withAnimi`: the link's loading overlay the first time; never where nobody hears the answer. `ended`: it isn't asked any
// more, also after a late refusal.
void sendUntilAnswered(const std::string& link, const Json& params, std::function<void(const Reply&)> answered = {},
                       bool withAnimi = true, std::function<void()> ended = {});
// ... where the player has been told of the silence already: only what goes well is heard.
void resendUntilAnswered(const std::string& link, const Json& params, std::function<void(const Reply&)> answered);

// Tell the server that a match begins, with or without the skin on trial. `callback` only when it may; else the player
// reads why, and `failed` follows.
void endlessUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed = {});
void surviveUseSYSkin(bool trial, std::function<void()> callback, std::function<void()> failed = {});

// Paged lists (Loading.h).
void getHappyCoinIncomeList(int curPage = 1, PageLoaded callback = {});
void getHappyCoinExpenditureList(int curPage = 1, PageLoaded callback = {});
void getHappyUndoneList(int curPage = 1, PageLoaded callback = {});
void getHappyDoneList(int curPage = 1, PageLoaded callback = {});

void getLimitedSkinLotteryData(std::function<void(bool loaded, const Json& dataOrCode)> callback = {});
void getSoulSnakeData(std::function<void()> callback = {});
void getSoulSnakeLevelAwardData(std::function<void()> callback = {});
void reqSkintipsInfo(std::function<void()> callback = {});  // the red dots of the skin house
void setGuideState(int type);                               // 1 team play, 2 the official account's red dot

// Who of a list is online, ten at a time. `update` gets the rows of each answer and tells whether that changed anything
// shown; if any did, `refresh` follows at the end.
struct OnlinePara {
    std::vector<std::string> ids;
    std::function<bool(const Json& list)> update;
    std::function<void()> refresh;
    std::function<void()> ended;  // in any case: the next look may begin
    bool isBlackHole = false;     // for a room of that mode
};
void checkUserOnlineState(OnlinePara para);

// The black-hole mode's season. `callback` gets the answer whatever it is, while `node` is there.
void reqDevourInfo(Node* node, std::function<void(const Reply&)> callback = {});
void checkHaveNewMail();  // told as UPDATE_MAIL_RED_POINT
}  // namespace AM
