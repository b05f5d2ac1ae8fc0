/*
 * Edits shared account data by replay. Each changing method packs its edit into a closure, and
 * `applyChange` reloads the file, runs the closure on what it finds there and writes everything
 * back. Closures stay in `unwritten_` until a write succeeds, and each `read` that finds the file
 * runs them again on the fresh contents. They must therefore hold copies of their values and look
 * accounts up by id.
 */
#include "shell/PhoneAccounts.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/FileOwner.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/FolderLock.h"

namespace {
constexpr int kTokenBytes = 192;  // 256 characters in base64
constexpr int kIdDigits = 10;

std::vector<unsigned char> randomBytes(size_t length) {
    std::vector<unsigned char> bytes(length);
    // The bytes start as zeros, so going on after a failure could give the same id and token each
    // time.
    if (RAND_bytes(bytes.data(), int(length)) != 1) throw std::runtime_error("the machine gives no random numbers");
    return bytes;
}

std::string newToken() {
    std::vector<unsigned char> bytes = randomBytes(kTokenBytes);
    // 192 is a multiple of 3, so the text has 192 * 4 / 3 = 256 characters and no padding.
    // `EVP_EncodeBlock` also writes a closing zero byte, which needs the extra place until
    // `resize` drops it.
    std::string text(kTokenBytes * 4 / 3 + 1, '\0');
    text.resize(size_t(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes.data(), kTokenBytes)));
    return text;
}

// All players may meet on one server, so the id must be unique everywhere.
std::string newId() {
    std::string id = "1";
    for (unsigned char byte : randomBytes(kIdDigits - 1)) id += char('0' + byte % 10);
    return id;
}
}  // namespace

PhoneAccounts::PhoneAccounts(std::string file, std::string accid, const std::string& name) : file_(std::move(file)) {
    fileSettings_ = {{"gameLeftOrRight", 1},  {"isPlayMusic", true},  {"isPlayEffect", true},
                     {"isPlayVibrate", true}, {"isGameLength", true}, {"red_packet_feedback_status", true}};
    FileOwner::requireAccess(file_);
    const Json saved = read();
    settings_ = fileSettings_;
    const bool first = accounts_.empty();
    // A negative index becomes a huge one here, so the range check below sends it to account 0
    // too.
    const size_t last = size_t(saved["current"].integer());
    if (!first) currentAccid_ = accounts_[last < accounts_.size() ? last : 0].accid;
    if (!accid.empty() || first) switchTo(accid);
    if (first) rename(currentAccid_, name);
}

void PhoneAccounts::applyChange(std::function<void()> change) {
    // Held from the read to the write. Otherwise two windows could load the same contents, and the
    // later write would undo the earlier one.
    const FolderLock lock(file_);
    unwritten_.push_back(std::move(change));
    // Without a file, memory already contains the older unwritten changes, so only the newest one
    // runs. Running them all would take an order's price twice.
    if (!read().exists()) unwritten_.back()();  // otherwise, `read` has applied it
    if (write()) unwritten_.clear();
    else if (unwritten_.size() == 1) Log::warn("the phone's accounts could not be saved");
}

void PhoneAccounts::refresh() {
    if (unwritten_.empty() && read().exists()) return;
    save();  // writes changes that could not be saved before, or the whole file if it is gone
}

// Loads the file. Then applies the changes that could not be saved, and adds accounts that the file has lost. Returns
// an absent value and changes nothing if there is no file.
Json PhoneAccounts::read() {
    const Json saved = file_.empty() ? Json() : Files::readSaved(file_);
    if (!saved.exists()) return saved;
    // Replaces the elements, so pointers and references to accounts, such as the one from
    // `current`, don't survive a read.
    const std::vector<Account> previous = std::exchange(accounts_, {});
    for (const Json& entry : saved["accounts"]) {
        Account account{entry["accid"].text(),   entry["token"].text(),   entry["nickname"].text(),
                        entry["visitor"].flag(), entry["money"].number(), int(entry["month"].integer())};
        if (!account.accid.empty() && !account.token.empty()) accounts_.push_back(account);
    }
    if (saved["orders"].isList()) orders_ = saved["orders"];
    for (const auto& [setting, value] : saved["settings"].members()) fileSettings_.set(setting, value);
    for (const auto& change : unwritten_) change();
    // `current` and `write` use the result of `find` without a check, so this window's account
    // must stay in the list.
    for (const Account& account : previous)
        if (!find(account.accid)) accounts_.push_back(account);
    putLast(currentAccid_);
    return saved;
}

bool PhoneAccounts::write() {
    if (file_.empty()) return true;
    Json accounts = Json::list();
    for (const Account& account : accounts_) {
        accounts.push({{"accid", account.accid},
                       {"token", account.token},
                       {"nickname", account.nickname},
                       {"visitor", account.visitor},
                       {"money", account.money},
                       {"month", account.month}});
    }
    const int64_t current = find(currentAccid_) - accounts_.data();
    const Json contents{{"accounts", accounts}, {"current", current}, {"settings", fileSettings_}, {"orders", orders_}};
    return Files::write(file_, contents.dump(1));
}

PhoneAccounts::Account* PhoneAccounts::find(const std::string& accid) {
    const auto found = std::ranges::find(accounts_, accid, &Account::accid);
    return found == accounts_.end() ? nullptr : &*found;
}

void PhoneAccounts::putLast(const std::string& accid) {
    const auto found = std::ranges::find(accounts_, accid, &Account::accid);
    // Keeps the order of the others: moving a in [a, b, c] gives [b, c, a].
    if (found != accounts_.end()) std::rotate(found, found + 1, accounts_.end());
}

void PhoneAccounts::save() {
    applyChange([] {});
}

void PhoneAccounts::changeSettings(const Json& settings) {
    for (const auto& [setting, value] : settings.members()) settings_.set(setting, value);
    applyChange([=, this] {
        for (const auto& [setting, value] : settings.members()) fileSettings_.set(setting, value);
    });
}

double PhoneAccounts::playMoney() {
    const LocalTime now = Clock::local();
    applyChange([this, accid = currentAccid_, month = now.year * 12 + now.month] {
        Account* account = find(accid);
        if (!account || account->month >= month) return;
        // An account last granted three months ago gets 100 * 3 = 300 yuan, and a new one gets
        // 100. A second call in the same month adds nothing.
        account->money += kMonthlyMoney * (account->month ? month - account->month : 1);
        account->month = month;
    });
    return current().money;
}

void PhoneAccounts::keepOrder(const Json& order) {
    // The order and its price form one change, so the file never gets one without the other.
    applyChange([=, this] {
        orders_.push(order);
        if (Account* buyer = find(order["accid"].text())) buyer->money -= order["paid"].number();
    });
}

void PhoneAccounts::endOrder(const Json& order, bool refused) {
    applyChange([=, this] {
        const Json* open = orders_.find("id", order["id"]);
        if (!open) return;  // the server has already confirmed it
        // Once the order is gone, a repeated call returns above, so a refusal pays the money back
        // only once.
        orders_.erase(open);
        if (Account* buyer = find(order["accid"].text()); buyer && refused) buyer->money += order["paid"].number();
    });
}

void PhoneAccounts::rename(const std::string& accid, const std::string& name) {
    const Account* account = find(accid);
    if (!account || name.empty() || account->nickname == name) return;
    applyChange([=, this] {
        if (Account* account = find(accid)) account->nickname = name;
    });
}

void PhoneAccounts::setVisitor(bool on) {
    // Stores the id now, because the player may have switched accounts when the change runs again.
    applyChange([=, this, accid = currentAccid_] {
        if (Account* account = find(accid)) account->visitor = on;
    });
}

void PhoneAccounts::switchTo(const std::string& accid) {
    // Id and token are chosen outside the change, so running it again adds the same account.
    Account chosen;
    if (const Account* known = find(accid)) {
        chosen = *known;
    } else {
        chosen = {accid.empty() ? newId() : accid, file_.empty() ? "token-" + accid : newToken()};
        // Takes the last four characters, or the whole id if it is shorter: 1234567890 gives
        // 小蛇7890.
        chosen.nickname = "小蛇" + chosen.accid.substr(chosen.accid.size() - std::min<size_t>(4, chosen.accid.size()));
    }
    currentAccid_ = chosen.accid;
    applyChange([=, this] {
        if (!find(chosen.accid)) accounts_.push_back(chosen);
        putLast(chosen.accid);
    });
}
