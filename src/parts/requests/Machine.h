#pragma once
// The bridge to the phone shell: every HTTP request and every shell action, by link name;
// analytics dots; error reports.

#include <functional>
#include <string>
#include <variant>

#include "engine/io/Json.h"

class Node;

// What came back, decoded. A text that does not decode is a failure.
class Reply {
public:
    Reply(std::string text);
    const std::string text;
    const Json json;
    const Json& operator[](std::string_view key) const { return json[key]; }
    const Json& data() const { return json["data"]; }
    bool ok() const;              // links: `code` is 0
    bool done() const;            // ads and payment: `result` is 0
    bool unanswered() const;      // nobody has said anything: it may have been done all the same
    std::string message() const;  // what the player reads when it failed; never empty then
};

struct RequestPara {
    bool withAnimi = true;  // the link's loading overlay while it is out
    bool withLog = true;
    bool forceCallBack = false;   // also when the scene state has changed meanwhile
    bool changesAccount = false;  // it charges or grants (IdempotentRequest.h): called back as above, and done once
    std::string number = {};      // ... under this one (`newNumber`), and whoever asks will ask until it is answered
    bool isRetry =
        false;  // ... which the player has been told: this try shows and refreshes nothing unless it goes well
    bool callerReloads = false;  // ... and whoever asks loads what is shown again when it fails; else all windows do
    Json shownValues = {};       // what the player saw, such as a price: it goes along, and makes no other request
    bool anyLogin = false;       // also when a new login has begun: the answer does not concern the player's record
};

namespace Machine {
using Callback = std::function<void(const Reply&)>;

void init();  // picks the shell's bridge

// The pipeline never retries and has no time-out of its own; the shell answers each request once.
void requestMsg(const std::string& linkName, Json params = {}, Callback callback = {}, RequestPara para = {});
// The reply text is dispatched on the event bus under `eventKey`, in every scene state.
void requestEvent(const std::string& linkName, Json params, const std::string& eventKey, RequestPara para = {});

// What pays, claims or leaves. `button` is dead from the tap until the request has ended. `book` credits or charges: it
// runs once, whether or not the screen is still there, and must not touch it. `show` runs after it, only while the
// button is still there.
struct ClaimPara {
    std::function<void(const Reply&)> apply, show;
    bool withAnimi = true;
    // Dead meanwhile, too, with all that is in it: other ways to the same goods. Of a row in a list, the list: then the
    // claim goes on although the row has been made anew.
    Node* others = nullptr;
    bool callerReloads = false;  // as above
    // An advert comes first, by its placement, but not once more where nobody answered. `watched` runs when it was seen to
    // its end; else the player reads why not, and nothing is claimed.
    std::string ad;
    std::function<void()> onAdWatched;
};
void claim(Node* button, const std::string& linkName, Json params, ClaimPara para);
// An advert for anything else than a claim. Was it seen to its end? If not, the player reads why. Once `screen` has
// gone, nobody is called.
void watchAd(Node* screen, const std::string& placement, std::function<void(bool seen)> then);
// Asked at each return: it is from an advert or a payment that the game has opened. Each of these explains one return.
bool consumePhonePage();

void uploadDot(const std::string& actentryid, const std::string& entrytype = {}, const std::string& actid = {},
               const std::string& subactid = {}, const std::string& materialid = {}, const std::string& ptype = {});
// The usual kind: a page or a button of the game, by its number in GPD, was shown, tapped or closed.
void trackPage(int page, const std::string& ptype, const std::string& materialid = {});
void multipleTouchEnabled(bool on);
bool IsAndroid();
void errorLog(const std::string& message, const Json& type = {}, const Json& subtype = {}, const Json& content = {});
void getScriptLog(const std::string& log, const std::string& tag = {});
}  // namespace Machine
