#pragma once
// The implementation of DesktopShell. Links are in DesktopShell.cpp, actions in PhoneActions.cpp, and the phone's pages
// in PhonePages.cpp.

#include <set>

#include "shell/DesktopShell.h"
#include "shell/PhoneAccounts.h"
#include "shell/PhonePages.h"

using TextCallback = std::function<void(const std::string& text)>;
using JsonCallback = std::function<void(Json)>;

struct DesktopShell::Impl {
    Impl(DesktopShell& owner, PhoneOptions given);
    ~Impl();

    void request(std::string url, Json params, TextCallback reply);
    void finishRequest(int number, const std::string& text);
    void checkTimeouts(double seconds);
    void handleIdentityReply(const Json& reply);

    void runAction(const std::string& action, const Json& params, TextCallback reply);
    bool takeScript(const std::string& action, PhoneScript& script);

    void later(std::function<void()> fn);  // calls `fn` on a later tick, unless the phone is destroyed first
    void after(double seconds, std::function<void()> fn);
    void replyLater(const TextCallback& reply, std::string text);
    void logCall(const std::string& kind, const std::string& name, const Json& params);
    Json publicParams();
    void visitOtherApp(double seconds);  // puts the game into the background for so long

    void bindAccount();
    // Whether the order may be sent now: only for its buyer, and only to the server on which it was made.
    bool canSend(const Json& order);
    // Returns an order that may be sent now and that the server has not confirmed yet: the one with these parameters,
    // or the first one. Null if there is none.
    const Json* findOpenOrder(const Json* params = nullptr);
    void sendPurchase(const Json& order, int tries, JsonCallback answer);
    void confirmOrders();
    void playClip(const Json& params, JsonCallback answer);

    struct PendingRequest {
        int http = 0;
        double secondsLeft = 0;
        TextCallback reply;
        std::string link, accid;
    };

    DesktopShell& self;
    PhoneOptions options;
    PhoneAccounts accounts;
    PhonePages pages;
    Json links;
    std::map<int, PendingRequest> pendingRequests;
    int64_t serverId = 0;  // of the server on which the player has logged in; 0: not known yet, or an older server
    int lastRequest = 0, timeoutTimer = 0, clipTimer = 0, clipSound = 0, lastOrder = 0, lastPhoto = 0;
    std::map<std::string, std::deque<PhoneScript>> scripts;
    TextCallback listener;          // receives the phone's notices; set by the action "commonFunc"
    std::set<std::string> granted;  // permissions
    // Under this id, the server pays the reward for following the official account. "" if none is due.
    std::string followOrderId;
    double secondsToConfirm = 5;    // until open orders are sent again
    bool isPaymentPending = false;  // repeat the payment once the player has bound the account
    bool offersVip = false;         // ads have a button that offers the ad-free VIP
    std::shared_ptr<int> lifetimeToken = std::make_shared<int>(0);  // expires with the phone
};

bool openInBrowser(const std::string& address);
