#pragma once
// A request that charges or rewards the player. The server executes it only once, and the player sees the result even
// if a reply gets lost:
//
//   1. The request carries a number (`requestId`).
//   2. If no reply comes, the server may still have executed the request. The game therefore reloads the bag and the
//      account, and remembers the number for some minutes.
//   3. If the same request is made again, it gets the same number. The player's next tap repeats a request that was
//      tapped. `AM::sendUntilAnswered` and `AM::sendResult` repeat reports that the game sends by itself.
//   4. If the server has already executed this number, it repeats its reply and marks it as `repeated`.
//   5. The game shows what a repeated reply grants, but doesn't add it to wallet and bag. It reloads both instead.
//
// If a reply arrives while the bag is being loaded, that load may lack its changes. The bag is then loaded once more.

#include <cstdint>
#include <functional>
#include <string>

class Json;
class Reply;

class IdempotentRequest {
public:
    IdempotentRequest() = default;
    // `request`: link and parameters, or "" for an action of the phone. `choiceKey`: what the request sets, if it is a
    // choice such as a skin. A later choice replaces an unanswered earlier one, which then counts as a new request if
    // it is made again. `callerReloads`: see Machine::ClaimPara.
    IdempotentRequest(std::string request, const std::string& choiceKey, bool callerReloads);
    // For a caller that repeats the request itself, see Machine::AttemptPara.
    static IdempotentRequest attempt(const std::string& number, bool isRetry);
    const std::string& number() const { return number_; }
    // Calls `apply`, which adds to wallet and bag what the reply grants. Then reloads whatever may be outdated.
    void handleReply(const Reply& reply, const std::function<void()>& apply) const;

    static constexpr int64_t kRememberSeconds = 10 * 60;  // how long an unanswered request keeps its number
    static std::string newNumber();
    // Returns whether the last such request got no answer. If it followed an ad, the player needn't watch another one.
    static bool isUnanswered(const std::string& link, const Json& params);
    // Returns whether a recent purchase or claim got no answer. Repeating it costs nothing more, so only the server can
    // tell whether the player has enough money.
    static bool hasUnanswered();

private:
    bool isSuperseded() const;

    std::string request_, number_, choiceKey_;  // `request_` is empty if the caller keeps the number
    bool isRetry_ = false, callerReloads_ = false;
    int bagLoads_ = 0;
};

namespace PD {
// Reloads the bag and those parts of the account that purchases and claims change. Starts after a moment and retries
// until it succeeds. Then dispatches TM::ACCOUNT_RELOADED.
void reloadAccount();
}  // namespace PD
