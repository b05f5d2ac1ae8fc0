#pragma once
// A gift code: what the server tells of it, and how it is asked about and claimed.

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

    static constexpr int64_t kUnlimited = -1;
    std::string props;  // "6,500|4,20"
    bool needsAd, received;
    Json uniqueId;                   // the server's own, sent back with the claim
    int64_t expiresAt, nextClaimAt;  // by the server's clock: it runs out; the player may claim one again
    int64_t remain;                  // codes left
};

namespace GiftCodes {
void requestPreview(const std::string& code, Machine::Callback answered);
Json claimParams(const std::string& code, const GiftCode& record);  // the parameters of "wx_gift_bag"
}  // namespace GiftCodes
