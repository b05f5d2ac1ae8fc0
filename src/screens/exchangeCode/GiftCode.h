#pragma once
// A gift code, as the server describes it, and the requests to show and to claim it.

#include <functional>
#include <string>
#include <vector>

#include "src/parts/goods/ItemTexts.h"
#include "src/parts/requests/Machine.h"
#include "src/player/clock/GameDay.h"

struct GiftCode {
    explicit GiftCode(const Json& record)
        : props(record["props"].text()),
          needsAd(record["visitAdRequired"].flag()),
          received(record["received"].flag()),
          uniqueId(record["uniqueId"].isSet() ? record["uniqueId"] : Json("")),
          expiresAt(PD::deadlineIn(record["expireAt"].integer())),
          nextClaimAt(PD::deadlineIn(record["cd"].integer())),
          remain(record["remain"].integer()) {}

    static constexpr int64_t kUnlimited = -1;  // of `expiresAt` and `remain`
    std::string props;                         // such as "6,500|4,20": 500 of item 6 and 20 of item 4
    bool needsAd, received;
    Json uniqueId;                   // sent back with the claim
    int64_t expiresAt, nextClaimAt;  // server times; the player can claim no code before `nextClaimAt`
    int64_t remain;                  // codes left
};

namespace GiftCodes {
void requestPreview(const std::string& code, Machine::Callback callback);
// parameters of the link "wx_gift_bag", which claims the gift
Json claimParams(const std::string& code, const GiftCode& gift);
}  // namespace GiftCodes
