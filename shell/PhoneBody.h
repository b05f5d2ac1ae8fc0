#pragma once
// The inside of DesktopShell: links in DesktopShell.cpp, actions in PhoneActions.cpp, what they show in PhonePages.cpp.

#include <set>

#include "shell/DesktopShell.h"
#include "shell/PhoneAccounts.h"
#include "shell/PhonePages.h"

using TextCallback = std::function<void(const std::string& text)>;
using JsonCallback = std::function<void(Json)>;

struct DesktopShell::Body {
    Body(DesktopShell& owner, PhoneOptions given);
    ~Body();

    void request(std::string url, Json params, TextCallback reply);
    void finishRequest(int number, const std::string& text);
    void checkTimeouts(double seconds);
    void handleIdentityReply(const Json& reply);

    void runAction(const std::string& action, const Json& params, TextCallback reply);
    bool takeScript(const std::string& action, PhoneScript& script);

    void later(std::function<void()> fn);  // on a later tick, if the phone is still there
    void after(double seconds, std::function<void()> fn);
    void replyLater(const TextCallback& reply, std::string text);
    void logCall(const std::string& kind, const std::string& name, const Json& params);
    Json publicParams();
    void visitOtherApp(double seconds);  // the player is in another app for so long

    void bindAccount();
    const Json* findOpenOrder(const Json* params = nullptr);  // of who plays; for this purchase, else the first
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
    int lastRequest = 0, timeoutTimer = 0, clipTimer = 0, clipSound = 0, lastOrder = 0, lastPhoto = 0;
    std::map<std::string, std::deque<PhoneScript>> scripts;
    TextCallback listener;  // "commonFunc"
    std::set<std::string> granted;
    std::string
        followOrderId;  // the official account: the order under which the server thanks for it; "": no longer due
    double secondsToConfirm = 5;    // seconds until open orders are asked for
    bool isPaymentPending = false;  // a payment waits for an account to be bound
    bool offersVip = false;         // adverts have a way to days without them
    std::shared_ptr<int> lifetimeToken = std::make_shared<int>(0);
};

bool openInBrowser(const std::string& address);
