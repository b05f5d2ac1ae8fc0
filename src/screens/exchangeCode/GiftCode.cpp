/*
 * Builds the parameters for previewing and for claiming a gift code; both carry the same
 * `resourceVer`, and the claim adds the gift's own id.
 */
#include "src/screens/exchangeCode/GiftCode.h"

#include "src/features/start/MainConfig.h"

namespace GiftCodes {
void requestPreview(const std::string& code, Machine::Callback callback) {
    Machine::requestMsg("gift_bag_preview", {{"exchangeCode", code}, {"resourceVer", MainConfig::getNumber()}},
                        std::move(callback));
}

// A gift that came without a `uniqueId` sends an empty string here.
Json claimParams(const std::string& code, const GiftCode& gift) {
    return {
        {"exchangeCode", code}, {"isV2", true}, {"resourceVer", MainConfig::getNumber()}, {"uniqueId", gift.uniqueId}};
}
}  // namespace GiftCodes
