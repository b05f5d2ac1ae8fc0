/*
 * Keeps the player's mails in PD::mailList and tells whether one of them still needs attention.
 * reqMailList replaces the whole list with the server's, while setMailState and removeMail change
 * the stored copy between loads. checkMailReadState works out the red dot from the list as it
 * stands, so it has to run after a change.
 */
#include "src/features/friends/Mail.h"

#include <algorithm>

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int kPlain = 0, kWithGoods = 1;  // kinds of mail

PD::ResetAtLogin resetState([] {
    PD::mailList.clear();
    PD::mailsLoaded = false;
});
PD::LoginPart part("mail_index", [](const Json&) { AM::reqMailList(); });

bool isPending(const PD::Mail& mail) {
    // Mail with goods stays pending until claimed, even if it was read. Other mail counts only if
    // it is of type 0 and unread.
    return mail.isClaimable() || (mail.type == kPlain && mail.state == PD::Mail::unread);
}
}  // namespace

namespace PD {
// Members are initialised in the order of the struct, so `type` must stay declared before
// `hasGoods`, which is derived from it.
Mail::Mail(const Json& record)
    : key(record["key"]),
      title(record["title"].text()),
      content(record["content"].text()),
      start(record["start_time"].integer()),
      end(record["end_time"].integer()),
      type(int(record["mail_type"].integer())),
      hasGoods(type == kWithGoods),
      state(int(record["view_status"].integer())) {
    if (!hasGoods) return;
    const int64_t gold = record["gold"].integer(), diamonds = record["diamonds"].integer();
    if (gold > 0) goods.push_back({TM::ID_GOLD, gold, {}});
    if (diamonds > 0) goods.push_back({TM::ID_DIAMOND, diamonds, {}});
    for (const Json& prop : record["prop"])
        goods.push_back({prop["id"].integer(), prop["num"].integer(), prop["parm"]});
}

void setMailState(const Json& key, Mail::State state) {
    // The larger state wins: marking a claimed mail (2) as read (1) leaves it at 2.
    for (Mail& mail : mailList)
        if (mail.key == key) mail.state = std::max<int>(mail.state, state);
}

void removeMail(const Json& key) {
    std::erase_if(mailList, [&](const Mail& mail) { return mail.key == key; });
}
}  // namespace PD

namespace AM {
void reqMailList(Loaded callback) {
    auto store = [](const Json& data) {
        PD::mailsLoaded = true;
        PD::mailList.clear();
        for (const Json& record : data["list"])
            if (record.isObject()) PD::mailList.emplace_back(record);
    };
    loadData("mail_index", {}, store, std::move(callback));
}

void checkMailReadState() {
    Events::dispatch(TM::UPDATE_MAIL_RED_POINT, std::any_of(PD::mailList.begin(), PD::mailList.end(), isPending));
}
}  // namespace AM
