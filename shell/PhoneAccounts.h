#pragma once
// The accounts that play on this device and the phone's own settings, saved in one file. The game gets them with the
// public parameters. Several windows may share the file, so each change is applied to the file's current contents.

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

class PhoneAccounts {
public:
    struct Account {
        std::string accid, token, nickname;
        bool visitor = false;
        double money = 0;  // play money in yuan, granted up to `month`
        int month = 0;     // month number since the year 0; 0: nothing granted yet
    };
    static constexpr int kMonthlyMoney = 100;  // yuan that each account is granted per month

    // Plays with the account `accid`, or with the one that played last if it is "". The first account of a file gets
    // the nickname `name`, unless that is "". If `file` is "", nothing is saved.
    PhoneAccounts(std::string file, std::string accid, const std::string& name = {});
    PhoneAccounts(const PhoneAccounts&) = delete;

    const Account& current() { return *find(currentAccid_); }      // of this window
    const std::vector<Account>& all() const { return accounts_; }  // the current one is the last
    void refresh();                                                // loads the changes of other windows
    void switchTo(const std::string& accid);  // creates the account if it is missing; "": a new one
    void rename(const std::string& accid, const std::string& name);  // ignores an empty name
    void setVisitor(bool on);                                        // of the current account
    double playMoney();  // of the current account, including this month's grant
    // Settings such as gameLeftOrRight and isPlayMusic, under the game's names for them. If another window changes
    // them, they change here at the next start.
    const Json& settings() const { return settings_; }
    void changeSettings(const Json& settings);  // changes only the settings that are given
    void save();
    // Payments that the server has not confirmed yet: {accid, id, params, paid, away, server}. `away`: made on another
    // server than the game's own. `server`: the id of the server, or 0 if it has none. `keepOrder` takes `paid` from
    // the buyer's play money. `endOrder` returns it if the server has refused the payment.
    const Json& orders() const { return orders_; }
    void keepOrder(const Json& order);
    void endOrder(const Json& order, bool refused);

private:
    void applyChange(std::function<void()> change);  // changes the file's current contents
    Json read();
    bool write();
    Account* find(const std::string& accid);
    void putLast(const std::string& accid);

    std::string file_, currentAccid_;
    std::vector<Account> accounts_;
    Json settings_;      // those of the file at the start, with this window's changes
    Json fileSettings_;  // as they are in the file
    Json orders_ = Json::list();
    std::vector<std::function<void()>> unwritten_;  // changes that could not be saved yet
};
