#pragma once
// PD: the player's mail, in the server's order. What is done to a mail is kept here, whatever screen is open, until the
// list is loaded again.

#include <cstdint>
#include <string>
#include <vector>

#include "src/parts/requests/Loading.h"

namespace PD {
struct Mail {
    enum State : int { unread, read, claimed };
    struct Goods {
        int64_t id = 0, num = 0;
        Json parm;  // a self-selected chest: what may be taken out of it
    };
    Mail() = default;
    explicit Mail(const Json& record);
    bool done() const { return state == (hasGoods ? claimed : read); }
    bool claimable() const { return hasGoods && state != claimed; }

    Json key;  // the server's own
    std::string title, content;
    int64_t start = 0, end = 0;  // in seconds
    int type = 0;
    bool hasGoods = false;
    int state = unread;
    std::vector<Goods> goods;  // the money first
};
inline std::vector<Mail> mailList;
inline bool mailsLoaded = false;  // else an empty list says nothing

void setMailState(const Json& key, Mail::State state);  // it only ever rises
void removeMail(const Json& key);
}  // namespace PD

namespace AM {
void reqMailList(Loaded callback = {});
void checkMailReadState();  // the hall's dot: is anything unread or unclaimed? Told as UPDATE_MAIL_RED_POINT
}  // namespace AM
