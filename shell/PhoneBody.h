#pragma once
// The inside of DesktopShell: links in DesktopShell.cpp, actions in PhoneActions.cpp, what they show in PhonePages.cpp.

#include <set>

#include "shell/DesktopShell.h"
#include "shell/PhoneAccounts.h"
#include "shell/PhonePages.h"

using Reply = std::function<void(const std::string& text)>;
using Answer = std::function<void(Json)>;

struct DesktopShell::Body {
    Body(DesktopShell& owner, PhoneOptions given);
    ~Body();

    void request(std::string url, Json params, Reply reply);
    void finish(int number, const std::string& text);
    void lookAtClock(double seconds);
    void identified(const Json& reply);

    void act(const std::string& action, const Json& params, Reply reply);
    bool takeScript(const std::string& action, PhoneScript& script);

    void later(std::function<void()> fn);  // on a later tick, if the phone is still there
    void after(double seconds, std::function<void()> fn);
    void tell(const Reply& reply, std::string text);
    void note(const std::string& kind, const std::string& name, const Json& params);
    Json publicParams();
    void leave(double seconds);  // the player is in another app for so long

    void bindAccount();
    const Json* openOrder(const Json* params = nullptr);  // of who plays; for this purchase, else the first
    void book(const Json& order, int tries, Answer answer);
    void confirm();
    void playClip(const Json& params, Answer answer);

    struct Waiting {
        int http = 0;
        double left = 0;
        Reply reply;
        std::string link, accid;
    };

    DesktopShell& self;
    PhoneOptions options;
    PhoneAccounts accounts;
    PhonePages pages;
    Json links;
    std::map<int, Waiting> waiting;
    int lastRequest = 0, watch = 0, clip = 0, tune = 0, lastOrder = 0, lastPhoto = 0;
    std::map<std::string, std::deque<PhoneScript>> scripts;
    Reply listener;  // "commonFunc"
    std::set<std::string> granted;
    std::string follows;  // the official account: the order under which the server thanks for it; "": no longer due
    double untilConfirmed = 5;  // seconds until open orders are asked for
    bool paysAgain = false;     // a payment waits for an account to be bound
    bool offersVip = false;     // adverts have a way to days without them
    std::shared_ptr<int> life = std::make_shared<int>(0);
};

bool openInBrowser(const std::string& address);
