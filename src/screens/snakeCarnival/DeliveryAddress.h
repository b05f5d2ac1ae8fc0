#pragma once
// The address to which a parcel is sent, and the form in which the player enters it. After the player has confirmed it,
// the form stays open until the code that opened it closes it.

#include <functional>
#include <string>

#include "src/parts/windows/BaseGame.h"

struct DeliveryAddress {
    std::string name, phone, address;

    // Returns the parameters for a request.
    Json toJson() const { return {{"mobile", phone}, {"real_name", name}, {"address", address}}; }

    // The address that this player last confirmed in the shop. It is stored on the device.
    static DeliveryAddress saved();
    void save() const;
};

using OnAddressConfirmed = std::function<void(const DeliveryAddress& address, BaseGame& form)>;
Ref<BaseGame> makeAddressForm(DeliveryAddress prefill, OnAddressConfirmed onConfirmed);
