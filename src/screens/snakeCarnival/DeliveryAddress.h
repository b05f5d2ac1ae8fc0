#pragma once
// Where a parcel goes, and the form that asks for it. The form stays until its opener closes it.

#include <functional>
#include <string>

#include "src/parts/windows/BaseGame.h"

struct DeliveryAddress {
    std::string name, phone, address;

    Json toJson() const {
        return {{"mobile", phone}, {"real_name", name}, {"address", address}};
    }  // as requests have them

    // The last one that this player confirmed in the shop, kept on this device.
    static DeliveryAddress saved();
    void save() const;
};

using AddressConfirmed = std::function<void(const DeliveryAddress& address, BaseGame& form)>;
Ref<BaseGame> makeAddressForm(DeliveryAddress prefill, AddressConfirmed confirmed);
