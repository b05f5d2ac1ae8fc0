#pragma once
// Sends all HTTP requests and all actions of the phone shell, by link name. Also sends analytics events and error
// reports.

#include <functional>
#include <string>
#include <variant>

#include "engine/io/Json.h"

class Node;

// A decoded reply. A text that can't be decoded counts as a failure.
class Reply {
public:
    Reply(std::string text);
    const std::string text;
    const Json json;
    const Json& operator[](std::string_view key) const { return json[key]; }
    const Json& data() const { return json["data"]; }
    bool ok() const;              // of links: `code` is 0
    bool done() const;            // of ads and payments: `result` is 0
    bool unanswered() const;      // no reply came; the request may still have been executed
    std::string message() const;  // text for the player after a failure, never empty
};

struct RequestPara {
    bool withAnimi = true;  // shows the link's loading overlay until the reply comes
    bool withLog = true;
    bool forceCallBack = false;  // calls back even if the scene state has changed
    // The request charges or rewards the player. It is idempotent (IdempotentRequest.h), and calls back even if the
    // scene state has changed.
    bool changesAccount = false;
    // More parameters, such as the price that the player saw. If only they differ, it is still the same request.
    Json shownValues = {};
    bool anyLogin = false;  // calls back even after a new login, perhaps of another player
};

namespace Machine {
using Callback = std::function<void(const Reply&)>;

void init();  // forgets the ad orders and the receiver of notices of an earlier start

// Requests are never repeated and have no timeout here: the phone shell answers each one once.
void requestMsg(const std::string& linkName, Json params = {}, Callback callback = {}, RequestPara para = {});
// Dispatches the text of the reply as the event `eventKey`, in every scene state.
void requestEvent(const std::string& linkName, Json params, const std::string& eventKey, RequestPara para = {});

// Sends a request that pays, claims or leaves. `button` is disabled from the tap until the request has ended. `apply`
// credits or charges the player. It runs once, even if the screen is gone, and must not use the screen. `show` runs
// after it, if the button is still there.
struct ClaimPara {
    std::function<void(const Reply&)> apply, show;
    bool withAnimi = true;
    // A node that is disabled, too, with all that is in it, because it has other ways to the same goods. For a row of a
    // list, pass the list: `show` then runs even if the row has been rebuilt.
    Node* alsoDisabled = nullptr;
    bool callerReloads = false;  // after a refusal, the caller reloads what it shows; otherwise all windows do
    // The placement of an ad that the player must watch first. If the claim got no reply, he needn't watch it again.
    // `onAdWatched` runs when he has seen the whole ad. Otherwise a toast tells him the reason, and nothing is claimed.
    std::string adPlacement;
    std::function<void()> onAdWatched;
};
void claim(Node* button, const std::string& linkName, Json params, ClaimPara para);

// Sends one attempt of a request that changes the account. Only for `AM::sendUntilAnswered` and `AM::sendResult`, which
// repeat the request. Calls back in every scene state, and even after a new login.
struct AttemptPara {
    std::string number;    // from `IdempotentRequest::newNumber`, the same for all attempts
    bool isRetry = false;  // the player knows that an earlier attempt failed: only success has an effect
    bool withAnimi = true;
};
void sendAttempt(const std::string& linkName, Json params, Callback callback, AttemptPara para);

// Plays an ad for something other than a claim. `callback` learns whether the player has seen the whole ad. If not, a
// toast tells the reason. Nothing is called once `screen` is gone. If a request follows the ad, call
// `IdempotentRequest::isUnanswered` first: a repeated request needs no second ad.
void watchAd(Node* screen, const std::string& placement, std::function<void(bool seen)> callback);
// Returns whether the app comes back from an ad or a payment that the game has opened. Call it once for each return,
// because it returns true only once for each ad or payment.
bool consumePhonePage();

void uploadDot(const std::string& actentryid, const std::string& entrytype = {}, const std::string& actid = {},
               const std::string& subactid = {}, const std::string& materialid = {}, const std::string& ptype = {});
// Reports that a page or a button was shown, tapped or closed. `page` is its number in GPD.
void trackPage(int page, const std::string& ptype, const std::string& materialid = {});
void multipleTouchEnabled(bool on);
bool IsAndroid();
void errorLog(const std::string& message, const Json& type = {}, const Json& subtype = {}, const Json& content = {});
void getScriptLog(const std::string& log, const std::string& tag = {});
}  // namespace Machine
