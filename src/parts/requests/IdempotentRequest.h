#pragma once
// What charges or grants is idempotent: done once, and the player sees what the server holds, whatever gets lost on the way:
//
//   1. The request carries a number (`requestId`).
//   2. Nobody answers. It may have been done all the same, so the bag and the player's record are asked for afresh until
//      they come, and the number is remembered for a while.
//   3. The same is asked again: it goes under the same number. What the player taps is asked again by the player's next
//      tap, what the game reports by `AM::sendUntilAnswered`.
//   4. The server has done it before: it repeats its answer, and says so (`repeated`).
//   5. What a repeated answer brings is in the record already, or will be: it is shown, but not added to purse and bag.
//      Both are asked for afresh.
//
// An answer that comes while the bag is being loaded may be in that load, or not: then it is loaded once more.

#include <cstdint>
#include <functional>
#include <string>

class Reply;
struct RequestPara;

class IdempotentRequest {
public:
    IdempotentRequest() = default;
    // `asked`: link and parameters; "": nothing is sent. Of what is chosen (`chooses`) the last counts: an earlier choice
    // that nobody has answered is done anew when it is made again.
    IdempotentRequest(std::string asked, const RequestPara& para, const std::string& chooses = "");
    const std::string& number() const { return number_; }
    // `book` adds what the answer brings.
    void handleReply(const Reply& reply, const std::function<void()>& book) const;

    static std::string newNumber();
    static bool isUnanswered(const std::string& asked);
    // Nobody has answered one of the last purchases or claims: asked again it costs nothing more. Until then the server
    // alone can tell what is too dear.
    static bool hasUnanswered();

private:
    bool isSuperseded() const;

    std::string request_, number_, choiceKey_;  // `asked_`: "" when whoever asks keeps the number
    bool isRetry_ = false, callerReloads_ = false;
    int bagLoads_ = 0;
};

namespace PD {
// Nobody has answered something that changes the account. So the bag and what purchases and claims change of the record are
// loaded again, a moment later and until they come. Then TM::AFRESH.
void reloadAccount();
}  // namespace PD
