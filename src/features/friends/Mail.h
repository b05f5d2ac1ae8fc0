#pragma once
// Stores the player's mails, in the server's order. Changes to a mail are also stored here, until the list is loaded
// again.

#include <cstdint>
#include <string>
#include <vector>

#include "src/parts/requests/Loading.h"

namespace PD {
struct Mail {
    enum State : int { unread, read, claimed };
    struct Goods {
        int64_t id = 0, num = 0;
        Json parm;  // the items of a chest from which the player may choose
    };
    Mail() = default;
    explicit Mail(const Json& record);
    bool isDone() const { return state == (hasGoods ? claimed : read); }
    bool isClaimable() const { return hasGoods && state != claimed; }

    Json key;  // the server's id of the mail
    std::string title, content;
    int64_t start = 0, end = 0;  // in seconds
    int type = 0;
    bool hasGoods = false;
    int state = unread;
    std::vector<Goods> goods;  // gold and diamonds first
};
inline std::vector<Mail> mailList;
inline bool mailsLoaded = false;  // false: not loaded yet, so an empty list means nothing

void setMailState(const Json& key, Mail::State state);  // never goes back to an earlier state
void removeMail(const Json& key);
}  // namespace PD

namespace AM {
void reqMailList(Loaded callback = {});
void checkMailReadState();  // dispatches UPDATE_MAIL_RED_POINT: whether a mail is unread or unclaimed
}  // namespace AM
