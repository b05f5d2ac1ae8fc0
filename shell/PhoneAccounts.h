#pragma once
// Who plays on this phone, and the phone's own settings. Kept in one file of the user's; the game learns of them
// through the public parameters. Two windows may share the file: each changes it as it stands there by then.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class PhoneAccounts {
public:
    struct Account {
        std::string accid, token, nickname;
        bool visitor = false;
        double money = 0;  // play money in yuan, as of `month`
        int month = 0;     // since the year 0
    };
    static constexpr int kMonthlyMoney = 100;  // yuan that come into each purse

    // `file`: "" keeps nothing. `accid`: plays with this one; "": the one that played last, or a new one, by this name.
    PhoneAccounts(std::string file, std::string accid, const std::string& name = {});
    PhoneAccounts(const PhoneAccounts&) = delete;

    const Account& current() { return *find(currentAccid_); }        // who plays in this window
    const std::vector<Account>& all() const { return accounts_; }    // the one that was chosen last here at the end
    void refresh();                                                  // takes over what another window has changed
    void switchTo(const std::string& accid);                         // made when missing; "": a new one
    void rename(const std::string& accid, const std::string& name);  // "": it keeps its own
    void setVisitor(bool on);                                        // the current one
    double playMoney();                                              // of the current one
    // gameLeftOrRight, isPlayMusic ... as the game reads them. What another window sets counts here from the next start on.
    const Json& settings() const { return settings_; }
    void changeSettings(const Json& settings);  // some of them
    void save();
    // Payments that the server has not confirmed yet: {accid, id, params, paid, away}. What is paid comes from the purse, and
    // back when it was refused.
    const Json& orders() const { return orders_; }
    void keepOrder(const Json& order);
    void endOrder(const Json& order, bool refused);

private:
    void applyChange(std::function<void()> what);
    Json read();
    bool write();
    Account* find(const std::string& accid);
    void putLast(const std::string& accid);

    std::string file_, currentAccid_;
    std::vector<Account> accounts_;
    Json settings_, fileSettings_, orders_ = Json::list();  // `fileSettings_`: the settings of all windows
    std::vector<std::function<void()>> unwritten_;          // changes that the file lacks
};
