#include "shell/PhoneAccounts.h"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"

namespace {
constexpr int kTokenBytes = 192;  // 256 letters
constexpr int kIdDigits = 10;

std::vector<unsigned char> secret(size_t length) {
    std::vector<unsigned char> bytes(length);
    if (RAND_bytes(bytes.data(), int(length)) != 1) throw std::runtime_error("the machine gives no random numbers");
    return bytes;
}

std::string newToken() {
    std::vector<unsigned char> bytes = secret(kTokenBytes);
    std::string text(kTokenBytes * 4 / 3 + 1, '\0');
    text.resize(size_t(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes.data(), kTokenBytes)));
    return text;
}

// Players meet on one server, so the number must be nobody else's.
std::string newId() {
    std::string id = "1";
    for (unsigned char byte : secret(kIdDigits - 1)) id += char('0' + byte % 10);
    return id;
}
}  // namespace

PhoneAccounts::PhoneAccounts(std::string file, std::string accid, const std::string& name) : file_(std::move(file)) {
    settings_ = {{"gameLeftOrRight", 1},  {"isPlayMusic", true},  {"isPlayEffect", true},
                 {"isPlayVibrate", true}, {"isGameLength", true}, {"red_packet_feedback_status", true}};
    if (!file_.empty()) load();
    const bool first = accounts_.empty();
    if (!accid.empty() || first) choose(accid);
    if (!first || name.empty()) return;
    current().nickname = name;
    save();
}

void PhoneAccounts::load() {
    const Json kept = Files::readOwn(file_);
    for (const Json& one : kept["accounts"]) {
        Account account{one["accid"].text(),   one["token"].text(),   one["nickname"].text(),
                        one["visitor"].flag(), one["money"].number(), int(one["month"].integer())};
        if (!account.accid.empty() && !account.token.empty()) accounts_.push_back(account);
    }
    for (const auto& [name, value] : kept["settings"].members()) settings_.set(name, value);
    if (kept["orders"].isList()) orders_ = kept["orders"];
    current_ = size_t(kept["current"].integer());
    if (current_ >= accounts_.size()) current_ = 0;
}

double PhoneAccounts::purse() {
    const LocalTime now = Clock::local();
    const int month = now.year * 12 + now.month;
    Account& own = current();
    if (own.month >= month) return own.money;
    own.money += kMonthly * (own.month ? month - own.month : 1);
    own.month = month;
    save();
    return own.money;
}
void PhoneAccounts::spend(const std::string& accid, double yuan) {
    const auto own = std::ranges::find(accounts_, accid, &Account::accid);
    if (own == accounts_.end()) return;
    own->money -= yuan;
    save();
}

void PhoneAccounts::rename(const std::string& accid, const std::string& name) {
    const auto own = std::ranges::find(accounts_, accid, &Account::accid);
    if (own == accounts_.end() || name.empty() || own->nickname == name) return;
    own->nickname = name;
    save();
}

void PhoneAccounts::choose(const std::string& accid) {
    auto same = [&](const Account& account) { return account.accid == accid; };
    auto found = std::find_if(accounts_.begin(), accounts_.end(), same);
    if (found == accounts_.end()) {
        Account fresh{accid.empty() ? newId() : accid, file_.empty() ? "token-" + accid : newToken()};
        fresh.nickname = "小蛇" + fresh.accid.substr(fresh.accid.size() - std::min<size_t>(4, fresh.accid.size()));
        found = accounts_.insert(accounts_.end(), fresh);
    }
    std::rotate(found, found + 1, accounts_.end());
    current_ = accounts_.size() - 1;
    save();
}

void PhoneAccounts::save() {
    if (file_.empty()) return;
    Json accounts = Json::list();
    for (const Account& one : accounts_) {
        accounts.push({{"accid", one.accid},
                       {"token", one.token},
                       {"nickname", one.nickname},
                       {"visitor", one.visitor},
                       {"money", one.money},
                       {"month", one.month}});
    }
    Json all{{"accounts", accounts}, {"current", int64_t(current_)}, {"settings", settings_}, {"orders", orders_}};
    if (!Files::write(file_, all.dump(1))) Log::warn("the phone's accounts could not be saved");
}
