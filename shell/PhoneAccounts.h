#pragma once
// Who plays on this phone, and the phone's own settings. Kept in one file of the user's; the game learns of them
// through the public parameters.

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
    static constexpr int kMonthly = 100;  // yuan that come into each purse

    // `file`: "" keeps nothing. `accid`: plays with this one; "": the one that played last, or a new one, by this name.
    PhoneAccounts(std::string file, std::string accid, const std::string& name = {});

    Account& current() { return accounts_[current_]; }
    const std::vector<Account>& all() const { return accounts_; }    // the one that was chosen last at the end
    void choose(const std::string& accid);                           // made when missing; "": a new one
    void rename(const std::string& accid, const std::string& name);  // "": it keeps its own
    double purse();                                                  // of the current one
    void spend(const std::string& accid, double yuan);
    Json& settings() { return settings_; }  // gameLeftOrRight, isPlayMusic ... as the game reads them
    Json& orders() { return orders_; }      // payments that the server has not confirmed yet: {accid, id, params}
    void save();

private:
    void load();

    std::string file_;
    std::vector<Account> accounts_;
    size_t current_ = 0;
    Json settings_, orders_ = Json::list();
};
